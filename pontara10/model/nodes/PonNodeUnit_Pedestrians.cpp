#include "CommonExceptionsUnit.h"
#include "PonNodeUnit.h"

double TCNode::TWSCPedClearanceTime(const HcmEdition& edition) const {
    constexpr double kOtherwise = 3;
    return this->*edition.clearanceTimeByUser ? this->*edition.clearanceTime : kOtherwise;
}

double TCNode::TWSCPedWalkSpeed(const HcmEdition& edition) const {
    return this->*edition.walkSpeedByUser ? this->*edition.walkSpeed : mNodeNet->mPedSpeed;
}

void TCNode::SetTWSCPedClearanceTime(const HcmEdition& edition, bool byUser, double value) {
    const NodeEdit edit(*this, NODE_CHANGE_PED);
    this->*edition.clearanceTime = static_cast<float>(value);
    this->*edition.clearanceTimeByUser = byUser;
    PerformTWSCPedestrianAnalysis(edition);
}

void TCNode::SetTWSCPedWalkSpeed(const HcmEdition& edition, bool byUser, double value) {
    const NodeEdit edit(*this, NODE_CHANGE_PED);
    this->*edition.walkSpeed = static_cast<float>(value);
    this->*edition.walkSpeedByUser = byUser;
    PerformTWSCPedestrianAnalysis(edition);
}

void TCNode::PerformTWSCPedestrianAnalysis(const HcmEdition& edition) {
    try {
        for (const auto& approach : mApproachs)
            if (approach && approach->mApproachUnsigType == UNSIGNAL_FREE)
                TWSCPedestrians(*approach, edition).PerformAnalysis();
    } catch (std::exception& error) {
        RaisePreparedException(error, "TCNode.Perform" + std::string(edition.key) +
                                          "_TWSC_PedestrianAnalysis");
    }
}
