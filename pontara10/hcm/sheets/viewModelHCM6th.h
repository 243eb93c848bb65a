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

    // Analyses the node, which may ask the user. With a message the former node stays bound.
    std::string SetNode(TSSignal* Value);
    void CreateHCM6thDataset(); // its fields, records and an empty table
    // Fills the table; after the first run with a new analysis. When that refuses, it says so,
    // unbinds and shows the map.
    void SetupHCM6thDataset(bool aFirstRun);

private:
    void DoBuildGridColumns(); // viewModelHCM6th_Parameters.cpp
    std::vector<TGridRow> DoBuildGridRows() const;
    bool DatasetFits() const; // the node's movements and the network's units

    IMainWindow& Main;
    THCM6thModel fHCM6thModel;
    bool builtMetric = false;
};
