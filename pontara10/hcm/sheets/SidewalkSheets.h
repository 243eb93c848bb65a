#pragma once
#include "HcmSheetBase.h"
#include "NodeSheet.h"
#include "SidewalkTables.h"

// Pedestrians and bicycles at a signal: a column for each leg, and at its left what holds for the
// whole node.

template <class E> class PedNodeSheet : public NodeSheet {
public:
    explicit PedNodeSheet(IMainWindow& main)
        : NodeSheet(main, ClassIn<E>("PedNodeForm"), TitleIn<E>("PEDESTRIANS")) {}
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010PedNodeForm); }

protected:
    SheetRows Rows() const override;
};

template <class E> class BicycleNodeSheet : public NodeSheet {
public:
    explicit BicycleNodeSheet(IMainWindow& main)
        : NodeSheet(main, ClassIn<E>("BicycleNodeForm"), TitleIn<E>("BICYCLE MODE")) {}
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010BicycleNodeForm); }

protected:
    SheetRows Rows() const override;
};

template <class E> class SidewalkSheet : public HcmSheet<E> {
public:
    // It takes the node sheet over.
    SidewalkSheet(IMainWindow& main, eChildWindow own, const char* className,
                  const std::string& title, NodeSheet* nodeSheet);
    eChildWindow PropFormType() const override { return kind; }
    void UpdateToolBar() override { this->ShowTabsWithoutApproachButtons(); }

protected:
    eChildWindow AutoKind() const override { return cwHCM2010AutoForm; }
    void SetupColumns(eChildWindow) override { this->SetColumns(LegColumns(*this->Node())); }

private:
    const eChildWindow kind;
};

template <class E> class PedSheet : public SidewalkSheet<E> {
public:
    explicit PedSheet(IMainWindow& main)
        : SidewalkSheet<E>(main, KindIn<E>(cwHCM2010PedForm), "PedForm", TitleIn<E>("CROSSWALK"),
                           new PedNodeSheet<E>(main)) {}

protected:
    std::string Analyse(TCNode& node) override;
    SheetRows Rows() const override;

private:
    mutable PedCalc<E> calculator; // the rows' entries go through it
};

template <class E> class BicycleSheet : public SidewalkSheet<E> {
public:
    explicit BicycleSheet(IMainWindow& main)
        : SidewalkSheet<E>(main, KindIn<E>(cwHCM2010BicycleForm), "BicycleForm",
                           "HCM BICYCLE SETTINGS", new BicycleNodeSheet<E>(main)) {}

protected:
    std::string Analyse(TCNode& node) override;
    SheetRows Rows() const override;

private:
    mutable BicycleCalc<E> calculator;
};

using THCM2010PedForm = PedSheet<Hcm2010>;
using THCM6thPedForm = PedSheet<Hcm6th>;
using THCM2010PedNodeForm = PedNodeSheet<Hcm2010>;
using THCM6thPedNodeForm = PedNodeSheet<Hcm6th>;
using THCM2010BicycleForm = BicycleSheet<Hcm2010>;
using THCM6thBicycleForm = BicycleSheet<Hcm6th>;
using THCM2010BicycleNodeForm = BicycleNodeSheet<Hcm2010>;
using THCM6thBicycleNodeForm = BicycleNodeSheet<Hcm6th>;
