#pragma once
#include "FakeMainWindow.h"
#include "IconStrip.h"
#include "NetworkBuilder.h"
#include "PonApproachIds.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"
#include "PonPropUnit.h"
#include "UnsigAnalysis.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QDialog>
#include <QTest>
#include <QTimer>

// The editor around the network: it refreshes the sheet on show and counts how often.
class SheetHost : public IEditorHost {
public:
    bool IsLoaded(const TCNetwork&) const override { return true; }
    void UpdateUI() override {
        ++refreshes;
        if (refresh) refresh();
    }
    bool PerformUnsigCalc(TCUnsig& stop) override {
        ::PerformUnsigCalc(stop);
        return true;
    }
    void Status(const std::string& text) override { status = text; }
    int refreshes = 0;
    std::function<void()> refresh;
    std::string status;
};

// Main Street runs east and west, Oak Avenue and Elm Street north and south; 5 is a bend.
//
//             22              25
//              |               |
//     21 ----- 1 ----- 5 ----- 2 ----- 23
//              |
//             24
class SheetTest : public testing::Test {
protected:
    SheetTest() : main(net) {
        NetTrans trans(net, false);
        net.mDefaultMainStreetOrientation = 1; // east-west
        NetworkBuilder town(net);
        town.Signal(1, 0, 0);
        town.Bend(5, 500, 0);
        town.Signal(2, 1000, 0);
        town.External(21, -800, 0);
        town.External(22, 0, 900);
        town.External(23, 1800, 0);
        town.External(24, 0, -900);
        town.External(25, 1000, 900);
        town.Street("Main Street", 35, {21, 1, 5, 2, 23});
        town.Street("Oak Avenue", 30, {22, 1, 24});
        town.Street("Elm Street", 25, {25, 2});
        town.Connect();
        for (const char* leg : {"EB", "WB"}) town.Leg(1, leg, {1, 120}, {2, 640}, {0, 80, true});
        for (const char* leg : {"NB", "SB"})
            town.Leg(1, leg, {0, 60, true}, {1, 210}, {0, 90, true});
        for (const char* leg : {"EB", "WB", "SB"}) town.Leg(2, leg, {1, 70}, {2, 510}, {1, 40});
        town.Timing(2, PRETIMED_CONTROLLER_TYPE, 0, {{2, 60}, {4, 30}, {6, 60}});
        town.Bays(1, "EB", 150, 0);
        town.Timing(1, ACT_COORDINATED_CONTROLLER_TYPE, 12, {{2, 47}, {4, 33}, {6, 47}, {8, 33}});
        trans.end();
        main.drawIcon = [](const QRect& place, QPainter& canvas, int icon, bool centre,
                           QPainter::CompositionMode mode) {
            DrawStripIcon(canvas, place, icon, centre, mode);
        };
    }
    template <typename Form> std::unique_ptr<Form> Open(int node, int approach = 0) {
        main.node = node;
        main.approach = approach;
        auto form = std::make_unique<Form>(main);
        main.panel.show();
        form->show();
        main.panel.activateWindow();
        form->FormPrepare(main);
        host.refresh = [shown = form.get()] { shown->UpdateUI(); };
        QApplication::processEvents();
        return form;
    }
    static int Column(TPropSheet& sheet, const char* label) {
        for (int col = 1; col < sheet.ColCount(); ++col)
            if (MovementName(sheet.GetColApproachId(col), sheet.GetColDirection(col)) == label)
                return col;
        return 0;
    }
    static int RowOf(TPropSheet& sheet, const std::string& label) {
        for (int row = 1; row < sheet.RowCount(); ++row)
            if (sheet.RowInfo(row).RowLabel == label) return row;
        ADD_FAILURE() << "no row " << label;
        return 1;
    }
    static std::string Text(TPropSheet& sheet, int col, const std::string& label) {
        return sheet.GetCells(col, RowOf(sheet, label));
    }
    void Go(TPropSheet& sheet, int col, const std::string& label) {
        sheet.setFocus();
        sheet.FocusCellAt(col, RowOf(sheet, label), true);
    }
    void Enter(TPropSheet& sheet, int col, const std::string& label, const char* text) {
        Go(sheet, col, label);
        Type(text);
        Press(Qt::Key_Tab);
    }
    // Runs inside the next modal dialog, which must be closed by it.
    void InDialog(QDialog& dialog, std::function<void()> steps) {
        QTimer::singleShot(0, &dialog, [&dialog, steps] {
            dialog.activateWindow();
            QApplication::processEvents();
            steps();
        });
    }
    TSTimePlan& Plan(int node = 1) { return *AsSignal(net.NetNode(node))->SPlan(); }
    int UndoAll() {
        int steps = 0;
        for (; net.undoMang.CanUndo(); ++steps) net.undoMang.PerformUndo();
        return steps;
    }
    void Press(Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); }
    void Type(const std::string& text) {
        for (const char character : text) {
            if (std::isupper(character)) Press(Qt::Key_Shift); // comes first on a keyboard
            QTest::keyClick(QApplication::focusWidget(), character);
        }
    }

    SheetHost host;
    TSNetwork net{host};
    FakeMainWindow main;
};
