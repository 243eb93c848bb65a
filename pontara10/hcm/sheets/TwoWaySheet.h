#pragma once
#include "StopNodeSheet.h"

// A two-way stop: inputs, headways and capacities by movement, and below them the results by lane.
template <class E> class TwoWaySheet : public StopSheet<E> {
public:
    explicit TwoWaySheet(IMainWindow& main);
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010TWSCForm); }

protected:
    SheetRows Rows() const override;
    void Filled() override;

private:
    bool PedestriansCanBeAnalysed() const;
    bool CarriesApproachResults(Cell c) const;

    LaneSheet* lanes;
};

// The pedestrians who cross its major street: for each free approach its main crosswalk, itself,
// and the crosswalk behind a median.
template <class E> class TwoWayPedSheet : public StopSheet<E> {
public:
    explicit TwoWayPedSheet(IMainWindow& main);
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010TWSCPedForm); }
    void UpdateToolBar() override { this->ShowTabsWithoutApproachButtons(); }

protected:
    std::string Analyse(TCNode& node) override;
    void SetupColumns(eChildWindow) override;
    SheetRows Rows() const override;
};

using THCM2010TWSCForm = TwoWaySheet<Hcm2010>;
using THCM6thTWSCForm = TwoWaySheet<Hcm6th>;
using THCM2010TWSCPed = TwoWayPedSheet<Hcm2010>;
using THCM6thTWSCPed = TwoWayPedSheet<Hcm6th>;
