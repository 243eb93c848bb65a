#pragma once
#include "PonMainWindow.h"

// A main window for tests of its working windows: it keeps what they tell it and opens nothing.
class FakeMainWindow : public IMainWindow {
public:
    explicit FakeMainWindow(TSNetwork& network) {
        FLoadedNetwork = &network;
        panel.resize(1400, 900);
        ChildFormPanel = &panel;
    }

    struct Opened {
        eChildWindow kind;
        int node, approach;
        TFormView view;
        bool operator==(const Opened&) const = default;
    };

    void DoOpenPropertyForm(eChildWindow kind, int toNode, int toApproach, bool,
                            TFormView view) override {
        opened.push_back({kind, toNode, toApproach, view});
    }
    void DoShowPropForm(eChildWindow) override {}
    void DoSetCurFormType(eChildWindow kind) override { current = kind; }
    eChildWindow DoGetCurFormType() const override { return current; }
    eChildWindow DoGetUserFormType() const override { return current; }
    TChildForm* ChildForm(eChildWindow) const override { return nullptr; }
    void DoFrameSaveData() override {}

    int DoGetCurrentI() const override { return node; }
    void DoSetCurrentI(int value) override { node = value; }
    int DoGetCurrentD() const override { return approach; }
    void DoSetCurrentD(int value) override { approach = value; }
    TGridCell DoGetCurrentCell() const override { return cell; }
    void DoSetCurrentCell(const TGridCell& value) override { cell = value; }
    void DoGetCurrentArt(std::string&, std::string&) const override {}
    void DoGotoArt(const std::string&, const std::string&) override {}
    void DoToggleInt(int) override {}
    void DoSelectInts(const LineInfo&, bool) override {}
    void DoCopyIntList(TIntegerValuesList& to) const override { to = selected; }

    void DoSetStatus(const std::string& text, int32_t) override { status = text; }
    void DoClearStatus() override { status.clear(); }
    void DoShowCoords(const PointInfo&) override {}
    void DoClearCoords() override {}
    void DoShowcapMin(bool capacity, bool minimum, bool conflict) override {
        warnings = {capacity, minimum, conflict};
    }

    void DoCopyPic(const QRect& place, QPainter& canvas, int icon, bool centre,
                   QPainter::CompositionMode mode) override {
        if (drawIcon) drawIcon(place, canvas, icon, centre, mode);
    }
    void DoCopyPicColored(const QRect&, QPainter&, int, bool, int32_t,
                          QPainter::CompositionMode) override {}

    RibbonItem* Item(const std::string&) const override { return nullptr; }
    void InfoBtnClick(RibbonItem*) override {}
    void DiagramChange(RibbonItem*) override {}
    void GridInfoBtn(eGridInfo) override {}
    void SetGridInfoBtns() override {}
    void DoAddToViewport(const LineInfo&) override {}
    void DoCheckViewportMenuStatus() override {}

    std::string DoGetNetworkFileName() const override { return "test"; }
    std::string DoGetNetworkFilePath() const override { return {}; }
    bool DoNodeExists(int) const override { return true; }
    int DoFrameScaleFactor() const override { return 1; }
    void DoWriteRecentFiles(const std::string&) override {}
    void DoDisableTimeTrackerButtons(bool, bool) override {}
    void DoUpdateUI() override {}

    QWidget panel;
    std::vector<Opened> opened;
    eChildWindow current = cwMap;
    int node = 0, approach = 0;
    TIntegerValuesList selected;
    std::array<bool, 3> warnings{}; // capacity, minimum, conflict
    TGridCell cell;
    std::string status;
    std::function<void(const QRect&, QPainter&, int, bool, QPainter::CompositionMode)> drawIcon;
};
