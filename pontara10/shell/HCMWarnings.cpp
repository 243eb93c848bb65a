#include "HCMWarnings.h"
#include "PonNodeUnit.h"

namespace {

constexpr uint8_t NodeBlock::*kNodeAnswers[] = {
    &NodeBlock::mHCM2010_flagUserApprovedReducingPedGreenToBeLessThanMaxGreen,
    &NodeBlock::mHCM6th_flagUserApprovedReducingPedGreenToBeLessThanMaxGreen,
    &NodeBlock::mHCM2010UserApproavedIgnoreUTurns,
    &NodeBlock::mHCM6thUserApproavedIgnoreUTurns,
    &NodeBlock::mHCM2010UserApprovedOverlapModification,
    &NodeBlock::mHCM6thUserApprovedOverlapModification,
};
constexpr uint8_t NodeBlock::*kSignalAnswers[] = {
    &NodeBlock::mHCM2010TurningMovementVolumeAdjustmentsApprovedByUser,
    &NodeBlock::mHCM6thTurningMovementVolumeAdjustmentsApprovedByUser,
    &NodeBlock::mHCM2010PermittedProtectedFromSharedLaneConvertedToProtected,
    &NodeBlock::mHCM6thPermittedProtectedFromSharedLaneConvertedToProtected,
};
constexpr uint8_t ApproachBlock::*kApproachAnswers[] = {
    &ApproachBlock::mHCM2010FlagUserApprovedThruOnSharedLR,
    &ApproachBlock::mHCM6thFlagUserApprovedThruOnSharedLR,
};
constexpr uint8_t LaneGroupBlock::*kTypedHeadways[] = {
    &LaneGroupBlock::mHCM2010TWSC_UserChangedCriticalHeadway,
    &LaneGroupBlock::mHCM2010TWSC_UserChangedCriticalHeadwayStage1,
    &LaneGroupBlock::mHCM2010TWSC_UserChangedCriticalHeadwayStage2,
    &LaneGroupBlock::mHCM2010TWSC_UserChangedFollowUpHeadway,
    &LaneGroupBlock::mHCM6thTWSC_UserChangedCriticalHeadway,
    &LaneGroupBlock::mHCM6thTWSC_UserChangedCriticalHeadwayStage1,
    &LaneGroupBlock::mHCM6thTWSC_UserChangedCriticalHeadwayStage2,
    &LaneGroupBlock::mHCM6thTWSC_UserChangedFollowUpHeadway,
};

template <typename Object, typename Flags> bool Clear(Object& object, const Flags& flags) {
    bool any = false;
    for (const auto flag : flags) {
        any = any || object.*flag;
        object.*flag = 0;
    }
    return any;
}

} // namespace

bool ResetHCMWarnings(TCNetwork& network) {
    bool any = false;
    for (TCNode* node : network.Nodes()) {
        any |= Clear(*node, kNodeAnswers);
        if (node->IsSignal()) any |= Clear(*node, kSignalAnswers);
        for (const auto& approach : node->mApproachs) {
            if (!approach) continue;
            if (node->IsSignal()) any |= Clear(*approach, kApproachAnswers);
            for (int movement = 1; movement <= 6; ++movement)
                if (TCLaneGroup* group = approach->GetLaneGroup(movement))
                    Clear(*group, kTypedHeadways);
        }
    }
    if (any) network.mNetworkIsChanged = true;
    return any;
}
