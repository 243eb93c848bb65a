#pragma once
#include "HcmSheetBase.h"
#include "NodeSheet.h"
#include "RoundaboutCalc.h"

// A roundabout as a whole: its place, its totals and its circle. The totals are those that its
// owner gives it.
template <class E> class RoundaboutNodeSheet : public NodeSheet {
public:
    explicit RoundaboutNodeSheet(IMainWindow& main)
        : NodeSheet(main, ClassIn<E>("RoundaboutNodeForm"), TitleIn<E>("ROUNDABOUT")) {}
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010RoundaboutNodeForm); }

    struct Totals {
        double ratio = 0, delay = 0;
        std::string level = "-";
    } totals;

protected:
    SheetRows Rows() const override;
};

// Its legs and their lanes.
template <class E> class RoundaboutSheet : public HcmSheet<E> {
public:
    explicit RoundaboutSheet(IMainWindow& main);
    eChildWindow PropFormType() const override {
        return KindIn<E>(cwHCM2010RoundaboutPropertyForm);
    }

protected:
    eChildWindow AutoKind() const override { return cwHCM2010RoundaboutPropertyForm; }
    std::string Analyse(TCNode& node) override;
    void SetupColumns(eChildWindow) override;
    SheetRows Rows() const override;

private:
    RoundaboutNodeSheet<E>* nodeSheet;
    std::optional<RoundaboutCalc<E>> calculator; // of the last refill
};

using THCM2010RoundaboutForm = RoundaboutSheet<Hcm2010>;
using THCM6thRoundaboutForm = RoundaboutSheet<Hcm6th>;
using THCM2010RoundaboutNodeForm = RoundaboutNodeSheet<Hcm2010>;
using THCM6thRoundaboutNodeForm = RoundaboutNodeSheet<Hcm6th>;
