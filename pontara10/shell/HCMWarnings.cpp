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
        if (!node->IsSignal()) continue;
        any |= Clear(*node, kSignalAnswers);
        for (const auto& approach : node->mApproachs)
            if (approach) any |= Clear(*approach, kApproachAnswers);
    }
    if (any) network.mNetworkIsChanged = true;
    return any;
}
