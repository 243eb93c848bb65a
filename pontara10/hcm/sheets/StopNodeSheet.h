#pragma once
#include "HcmSheetBase.h"
#include "NodeSheet.h"
#include "StopAnalysis.h"
#include "TableRows.h"

enum class StopRole { AllWay, TwoWay, TwoWayPeds };

// An intersection with stop signs as a whole. Its owner gives it the analysis; on its own it
// analyses an all-way stop.
template <class E> class StopNodeSheet : public NodeSheet {
public:
    explicit StopNodeSheet(IMainWindow& main, StopRole role = StopRole::AllWay);
    eChildWindow PropFormType() const override { return KindIn<E>(cwHCM2010AWSCNodeForm); }

    StopAnalysis<E> analysis;

protected:
    void Calculate() override;
    SheetRows Rows() const override;

private:
    SheetRows ResultRows() const;

    const StopRole role;
};

// What the sheets of stop signs share: that node sheet at their left, one run of the engine at
// every refill, and no keys of their own.
template <class E> class StopSheet : public HcmSheet<E> {
public:
    StopSheet(IMainWindow& main, const char* className, const std::string& title, StopRole role);
    void FormKeyDown(uint16_t& key, Shift shift) override;

protected:
    eChildWindow AutoKind() const override {
        return role == StopRole::AllWay ? cwHCM2010AWSCForm : cwHCM2010TWSCForm;
    }
    const char* LogType() const override {
        return role == StopRole::AllWay ? E::logType : E::shortName;
    }
    std::string Analyse(TCNode& node) override;
    void SetupColumns(eChildWindow) override { TPropForm::SetupColumns(cwTiming); }
    void EmbedLanes(TPropForm* lanes); // below the movements
    const StopAnalysis<E>& Analysis() const { return nodeSheet->analysis; }

private:
    const StopRole role;
    StopNodeSheet<E>* nodeSheet;
};

// Results by lane below a sheet of movements; nothing in it can be edited. Its owner gives it the
// lanes before every refill.
class LaneSheet : public TPropForm {
public:
    LaneSheet(IMainWindow& main, eChildWindow kind, std::string className,
              const std::string& title);
    eChildWindow PropFormType() const override { return kind; }
    std::string SetNodeApproachNetwork(int, int, TSNetwork*) override { return {}; }
    void FormKeyDown(uint16_t&, Shift) override {}

    // The lanes may point into the record, which is kept as long.
    template <class Lane>
    void SetLanes(std::vector<Lane> lanes, const ResultRows<Lane>& table,
                  std::shared_ptr<const void> record) {
        laneNames.clear();
        for (const Lane& lane : lanes) laneNames.push_back(lane.name);
        laneRows =
            SheetRowsOf(table, [kept = std::make_shared<const std::vector<Lane>>(std::move(lanes)),
                                record](Cell c) {
                return c.parameter < std::ssize(*kept) ? &(*kept)[c.parameter] : nullptr;
            });
    }

protected:
    void SetupColumns(eChildWindow) override;
    SheetRows Rows() const override { return laneRows; }
    void Filled() override;

private:
    const eChildWindow kind;
    std::vector<std::string> laneNames;
    SheetRows laneRows;
};

using THCM2010AWSCNodeForm = StopNodeSheet<Hcm2010>;
using THCM6thAWSCNodeForm = StopNodeSheet<Hcm6th>;
