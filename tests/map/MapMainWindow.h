#pragma once
#include "PonMapFrm.h"
#include "RibbonItem.h"
#include <map>
#include <vector>

// Stands in for the main program around a map window: it keeps the selection and hands it back, as
// the main window does.
class MapMainWindow : public IMainWindow, public IEditorHost {
public:
    MapMainWindow() {
        panel.resize(800, 600);
        ChildFormPanel = &panel;
        FLoadedNetwork = &net;
        net.ClearUpdate();
        net.undoMang.Clear();
        map = new TMapWnd(*this);
        map->show();
        panel.show();
        map->FormPrepare(*this);
    }

    // IEditorHost
    void Log(const std::string& category, const std::string& text) override {
        log.push_back(category + ": " + text);
    }
    bool IsLoaded(const TCNetwork& network) const override { return &network == &net; }
    void UpdateUI() override {
        ++refreshes;
        if (map) map->UpdateUI();
    }

    // Working windows
    void DoOpenPropertyForm(eChildWindow kind, int chosen, int approach, bool, TFormView) override {
        opened.push_back({kind, chosen, approach});
        if (kind == front && chosen == node && approach == direction) return; // it is shown already
        if (chosen >= 0) {
            if (chosen > 0) selected.Clear();
            node = chosen;
            direction = approach;
        }
        map->SetNodeApproachNetwork(node, direction, &net);
    }
    void DoShowPropForm(eChildWindow kind) override { opened.push_back({kind, -1, 0}); }
    void DoSetCurFormType(eChildWindow kind) override { front = kind; }
    eChildWindow DoGetCurFormType() const override { return front; }
    eChildWindow DoGetUserFormType() const override { return cwLane; }
    TChildForm* ChildForm(eChildWindow kind) const override {
        return kind == cwMap ? map : nullptr;
    }
    void DoFrameSaveData() override {}

    // Selection
    int DoGetCurrentI() const override { return node; }
    void DoSetCurrentI(int value) override { node = value; }
    int DoGetCurrentD() const override { return direction; }
    void DoSetCurrentD(int value) override { direction = value; }
    TGridCell DoGetCurrentCell() const override { return cell; }
    void DoSetCurrentCell(const TGridCell& value) override { cell = value; }
    void DoGetCurrentArt(std::string&, std::string&) const override {}
    void DoGotoArt(const std::string&, const std::string&) override {}
    void DoToggleInt(int toggled) override {
        if (node > 0 && direction == 0) selected.AddIfNew(node);
        node = direction = 0;
        const int at = selected.IntegerValueListIndex(toggled);
        at < 0 ? void(selected.AddIntegerValueToList(toggled)) : selected.Delete(at);
        map->SetIMulti(selected);
    }
    void DoSelectInts(const LineInfo& box, bool add) override {
        if (!add) selected.Clear();
        node = direction = 0;
        for (int id = 1; id <= net.mMaxNodeId; ++id)
            if (const TCNode* inside = net.NetNode(id);
                inside && Between(inside->mCNodePoint.x, box.x1, box.x2) &&
                Between(inside->mCNodePoint.y, box.y1, box.y2))
                selected.AddIfNew(id);
        map->SetIMulti(selected);
    }
    void DoCopyIntList(TIntegerValuesList& nodes) const override { nodes.Assign(selected); }

    // Status and commands
    void DoSetStatus(const std::string& text, int32_t) override { status = text; }
    void DoClearStatus() override { status.clear(); }
    void DoShowCoords(const PointInfo&) override {}
    void DoClearCoords() override {}
    void DoShowcapMin(bool, bool, bool) override {}
    void DoCopyPic(const QRect&, QPainter&, int, bool, QPainter::CompositionMode) override {}
    void DoCopyPicColored(const QRect&, QPainter&, int, bool, int32_t,
                          QPainter::CompositionMode) override {}
    RibbonItem* Item(const std::string& name) const override {
        auto& item = items[name];
        if (!item) {
            item = std::make_unique<RibbonItem>(QString::fromStdString(name), "");
            item->setCheckable(true);
        }
        return item.get();
    }
    void InfoBtnClick(RibbonItem* item) override { switched = item->objectName().toStdString(); }
    void DiagramChange(RibbonItem* item) override { switched = item->objectName().toStdString(); }
    void GridInfoBtn(eGridInfo) override {}
    void SetGridInfoBtns() override {}
    void DoAddToViewport(const LineInfo& corners) override { viewports.push_back(corners); }
    void DoCheckViewportMenuStatus() override {}

    // Files
    std::string DoGetNetworkFileName() const override { return "town"; }
    std::string DoGetNetworkFilePath() const override { return {}; }
    bool DoNodeExists(int id) const override { return net.NetNode(id); }
    int DoFrameScaleFactor() const override { return 1; }
    void DoWriteRecentFiles(const std::string&) override {}
    void DoDisableTimeTrackerButtons(bool, bool) override {}
    void DoUpdateUI() override { UpdateUI(); }

    struct Opened {
        eChildWindow kind;
        int node, approach;
        bool operator==(const Opened&) const = default;
    };
    std::vector<Opened> opened;
    std::vector<LineInfo> viewports;
    std::vector<std::string> log;
    std::string status, switched;
    int refreshes = 0, node = 0, direction = 0;
    eChildWindow front = cwNone;
    TGridCell cell;
    TIntegerValuesList selected;
    mutable std::map<std::string, std::unique_ptr<RibbonItem>> items;

    TMapWnd* map = nullptr;
    TSNetwork net{*this};
    QWidget panel; // owns the map, which goes before the network

private:
    static bool Between(int value, int a, int b) {
        return std::min(a, b) <= value && value <= std::max(a, b);
    }
};
