#include "PonPhaseUnit.h"
#include "PonGrapHelpUnit.h"
#include "PonNetworkUnit.h"
#include "PonTimePlanUnit.h"

void TActInfo::clear() {
    const TActInfo kept = *this;
    *this = {};
    tcTermCode = kept.tcTermCode;
}

const char* TCPhase::RecallName(int recall) {
    constexpr const char* names[] = {"None", "Min", "Ped", "Max", "C-Max", "C-Min"};
    return recall >= NO_RECALL && recall <= COORD_MIN_RECALL ? names[recall] : "";
}

void TCPhase::CreateB(TBaseClass* plan, int id, TCNetwork& net) {
    mPhaseNet = &net;
    mPhaseTimePlan = static_cast<TCTimePlan*>(plan);
    mPhaseId = Narrow<int16_t>(id);
    clear();
    mPhaseDualEntry = IsEven(id);
    mNodeId = static_cast<int16_t>(mPhaseTimePlan->mTimePlanNodesIds[1]);
}

void TCPhase::CreateSimple(TCNetwork& net) {
    mPhaseNet = &net;
    clear();
}

void TCPhase::CreateFromFile(RecordReader& reader, int size) {
    mPhaseNet = &reader.net;
    mPhaseTimePlan = reader.plan.get();
    TBaseClass::CreateFromFile(reader, size);
    if (reader.net.mNetworkFileVersion < 72) mPhaseWeightDelay = 10;
}

void TCPhase::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    const int id = mPhaseId;
    if (!reader.plan) return reader.Drop("phase " + std::to_string(id) + " without a timing plan");
    if (id < 1 || id > kMaxPhaseId || reader.plan->mTimePlanRings[id] == 0)
        return reader.Drop("phase " + std::to_string(id) + " outside the rings of its timing plan");
    mNodeId = static_cast<int16_t>(reader.plan->mTimePlanNodesIds[1]);
    if (mExtendedSplit < 0 || mExtendedSplit > reader.plan->mTimePlanCycle)
        mExtendedSplit = std::max<int>(maxSplit, 0);
    self.release();
    reader.plan->SetPhase(id, std::unique_ptr<TCPhase>(this));
}

void TCPhase::clear() {
    // Number and node stay; everything else takes the network's defaults.
    const int16_t id = mPhaseId, node = mNodeId;
    const uint8_t recall = mPhaseRecall;
    TBaseClass::clear();
    mPhaseId = id;
    mNodeId = node;
    mPhaseRecall = static_cast<SIM_RecallTypeEnum>(recall);

    const TCNetwork& net = *mPhaseNet;
    mPhaseMinGreen = net.mingreen;
    minSplit = maxSplit = net.minSplit;
    mPhaseYellowTime = net.yellowTime;
    mPhaseAllRedtime = net.allRedTime;
    bSwappable = net.defSwappable;
    mPhaseWeightDelay = net.DefaultPhaseWeightDelay;
    mVehicleExtension10 = net.DefaultMaxExt10;
    mMinimumGap10 = net.DefaultMinExt10;
    mTimeBeforeReduce = net.DefaultTimeBefore;
    mTimeToReduce = net.DefaultTimeToReduce;
    mWalkTime = net.DefaultWalk;
    mFlashDontWalkTime = net.DefaultDontWalk;
    nNumPeds = net.DefNumPeds;
    mPhaseInhibitMax = net.defInhibit;
    if (!mPhaseTimePlan) return;
    const bool reference = mPhaseTimePlan->IsRefPhase(id);
    switch (mPhaseTimePlan->mTimePlanControlType) {
    case PRETIMED_CONTROLLER_TYPE: mPhaseRecall = MAX_RECALL; break;
    case SEMI_CONTROLLER_TYPE:
    case ACT_COORDINATED_CONTROLLER_TYPE: mPhaseRecall = reference ? MAX_RECALL : NO_RECALL; break;
    default: mPhaseRecall = reference ? MIN_RECALL : NO_RECALL;
    }
}

void TCPhase::AssignPhase(const TCPhase& source) {
    assign(source);
}

void TCPhase::SetMins() {
    const int clearance = PhaseYelPlusRedTime();
    int least = std::max<int>(minSplit, mPhaseMinGreen + clearance);
    if (mIsPedestrianPhase) least = std::max(least, mWalkTime + mFlashDontWalkTime + clearance);
    minSplit = Narrow<int16_t>(least);
    maxSplit = std::max<int16_t>(maxSplit, minSplit);
}

int TCPhase::GetExtendedSplitFinishTime() const {
    return mPhaseTimePlan ? ModCycle(mPhaseOffset + mExtendedSplit, mPhaseTimePlan->mTimePlanCycle)
                          : 0;
}
