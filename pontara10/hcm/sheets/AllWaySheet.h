#pragma once
#include "StopNodeSheet.h"

// An all-way stop: the inputs by movement, the results by approach, and below them those by lane.
template <class E> class AllWaySheet : public StopSheet<E> {
public:
    explicit AllWaySheet(IMainWindow& main);
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010AWSCForm); }

protected:
    SheetRows Rows() const override;
    void Filled() override;

private:
    LaneSheet* lanes;
};

using THCM2010AWSCForm = AllWaySheet<Hcm2010>;
using THCM6thAWSCForm = AllWaySheet<Hcm6th>;
