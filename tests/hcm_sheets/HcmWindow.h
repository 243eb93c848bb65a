#pragma once
#include "CommonExceptionsUnit.h"
#include "LogLines.h"
#include "PonMainFrm.h"
#include "PonPropUnit.h"
#include "ScriptedPrompts.h"
#include "SignalFixture.h"
#include "Town.h"
#include <QApplication>
#include <QTest>

// The main window with a network that a test has built, and the grids of the sheet in front.
class HcmWindow : public testing::Test {
protected:
    struct AgreeingPrompts : ScriptedPrompts {
        AgreeingPrompts() : ScriptedPrompts({}) {}
        int Message(const MessagePrompt& prompt) override {
            return prompt.buttons & mbOK ? mrOk : mrYes;
        }
    };

    HcmWindow() {
        SetExceptionWindow([](const TPontaraException& error, TExceptionLevel) {
            ADD_FAILURE() << error.sObjectMethod << ": " << error.sExceptionMessage;
        });
    }
    ~HcmWindow() override { SetExceptionWindow({}); }

    void Start(TSNetwork& built) {
        built.FTimeTrackerDisabled = 1; // it would ask for a name
        built.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy);
        window.Start((folder / "net.pon").string());
        window.show();
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    }
    void StartWithSignal() {
        TestSignal signal;
        Start(signal.net);
    }

    void Open(eChildWindow kind, int approach = 0) {
        window.DoSetCurrentI(1);
        window.DoOpenPropertyForm(kind, 1, approach, true, approach ? fvSidePanel : fvFullScreen);
        Settle();
    }
    eChildWindow InFront() {
        Settle();
        return window.DoGetCurFormType();
    }
    static void Settle() { QTest::qWait(1); }

    std::vector<TPropSheet*> Grids() const {
        std::vector<TPropSheet*> grids;
        for (QWidget* child : window.GetCurrentChildForm()->findChildren<QWidget*>())
            if (auto* grid = dynamic_cast<TPropSheet*>(child); grid && grid->isVisible())
                grids.push_back(grid);
        return grids;
    }

    struct Place {
        TPropSheet* grid;
        int col, row;
    };
    // A column is a movement ("EBL") or a number.
    Place Find(const std::string& column, const std::string& label) const {
        for (TPropSheet* grid : Grids())
            for (int row = 1; row < grid->RowCount(); ++row)
                for (int col = 1;
                     col < grid->ColCount() && grid->RowInfo(row).RowLabel.ends_with(label); ++col)
                    if (column == std::to_string(col) ||
                        column ==
                            MovementName(grid->GetColApproachId(col), grid->GetColDirection(col)))
                        return {grid, col, row};
        throw std::out_of_range("no cell " + column + ", " + label);
    }
    std::string Text(const std::string& column, const std::string& label) const {
        const Place place = Find(column, label);
        return place.grid->GetCells(place.col, place.row);
    }
    void Go(const std::string& column, const std::string& label) {
        const Place place = Find(column, label);
        place.grid->setFocus();
        place.grid->FocusCellAt(place.col, place.row, true);
    }
    void Enter(const std::string& column, const std::string& label, const char* text) {
        Go(column, label);
        QTest::keyClicks(QApplication::focusWidget(), text);
        Press(Qt::Key_Tab);
    }
    void Press(Qt::Key key, Qt::KeyboardModifiers held = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, held);
    }
    void Undo() { window.Item("dxbUndo")->trigger(); }

    TemporaryFolder folder;
    AgreeingPrompts prompts;
    LogLines log;
    Town town;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};
