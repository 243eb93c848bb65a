#pragma once
#include "SignalNodeSheet.h"
#include "viewFramePropertyGrid.h"
#include "viewModelHCM6th.h"
#include "viewPontaraChildBase.h"

class SplitPicBox;

// The 6th edition's screen for a signal: its settings by movement in a folding grid, and for the
// whole node the node's sheet at the left and its splits below.
class TviewHCM6thForm : public TviewPontaraChildBaseForm {
public:
    explicit TviewHCM6thForm(IMainWindow& main);
    ~TviewHCM6thForm() override;

    eChildWindow PropFormType() const override { return cwDXHCM6thAuto; }
    // with a message nothing changes
    std::string SetNodeApproachNetwork(int node_id, int approach_id, TSNetwork* network) override;
    void UpdateUI() override;
    void SaveData() override;
    void FormKeyDown(uint16_t& key, Shift shift) override;

    TFramePropertyGrid& Grid() const { return *FramePropertyGrid; }

private:
    void InitializeForm();
    void FillFrames(); // all but the grid, which follows its table
    void GotoD(int d);
    void ShowNetworkSettings();

    TviewModelHCM6th viewModelHCM6th;
    ApproachToolBar* FrameNavigationBar;
    ModeTabs* HCM6thModeTabControl;
    TFramePropertyGrid* FramePropertyGrid;
    SplitPicBox* FrameSplitPicImage;
    THCM6thNodeForm* mHCM6thNodeForm;
    Departure departure;
    bool binding = false; // the analysis of a new node may edit it
};
