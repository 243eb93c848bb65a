#pragma once
#include "modelHCM6th.h"
#include "viewModelBaseGrid.h"

class IMainWindow;

// The state of the 6th edition's screen for a signal: a record for each lane group, a field for
// each setting or result.
class TviewModelHCM6th : public TviewModelBaseGrid {
public:
    static constexpr int kHeaderHeight = 44; // pixels, of the records' pictures and labels

    explicit TviewModelHCM6th(IMainWindow& main);

    // Binds to the node and analyses it, which may ask the user. What is refused can be mended
    // here, so the node stays, without results.
    void SetNode(TSSignal& node);
    void CreateHCM6thDataset(); // its fields, records and an empty table
    // Fills the table; after the first run with a new analysis. The status bar says why there are
    // no results.
    void SetupHCM6thDataset(bool aFirstRun);

private:
    void Analyse();
    void DoBuildGridColumns(); // viewModelHCM6th_Parameters.cpp
    std::vector<TGridRow> DoBuildGridRows() const;
    bool DatasetFits() const; // the node's movements and the network's units

    IMainWindow& Main;
    THCM6thModel fHCM6thModel;
    bool builtMetric = false;
};
