#include "HCMSheets.h"
#include "PonNodeUnit.h"
#include <algorithm>

namespace {

struct RequestSheets {
    const char* category;
    eChildWindow signal, roundabout, allWayStop, twoWayStop;
    const char* noLanes;
};
constexpr const char* kNoLanes6th = "HCM 6th Edition AWSC requires movement information to run analysis.";
constexpr RequestSheets kSheets[] = {
    {"HCM2010", cwHCM2010AutoForm, cwHCM2010RoundaboutPropertyForm, cwHCM2010AWSCForm, cwHCM2010TWSCForm,
     "No movement information to compute AWSC HCM 2010"},
    {"HCM 6th", cwDXHCM6thAuto, cwHCM6thRoundaboutPropertyForm, cwHCM6thAWSCForm, cwHCM6thTWSCForm, kNoLanes6th},
    {"HCM 6th", cwHCM6thAutoForm, cwHCM6thRoundaboutPropertyForm, cwHCM6thAWSCForm, cwHCM6thTWSCForm, kNoLanes6th},
};

bool HasLanes(const TCNode& node) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement) {
            const TCLaneGroup* group = node.GetAdjacentNodeId(approach) > 0 ? node.GetLG(approach, movement) : nullptr;
            if (group && group->mLaneGroupLanesNumber > 0) return true;
        }
    return false;
}

// Nobody drives through without a sign.
bool IsAllWayStop(const TCNode& node) {
    int legs[4]; // northbound, southbound, eastbound, westbound; 0 for none
    node.MapDataDirs(legs);
    return std::ranges::none_of(legs, [&node](int leg) {
        const TCApproach* approach = leg > 0 ? node.GetApproach(leg) : nullptr;
        return approach && approach->mApproachUnsigType == UNSIGNAL_FREE;
    });
}

} // namespace

HCMSheet HCMSheetFor(const TCNode& node, HCMRequest request) {
    const RequestSheets& sheets = kSheets[static_cast<int>(request)];
    HCMSheet answer{cwNone, sheets.category, {}};
    if (node.IsSignal()) {
        answer.kind = sheets.signal;
    } else if (node.IsUnsig() && node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE) {
        answer.kind = sheets.roundabout;
    } else if (node.IsUnsig() && node.mUnsigNodeType == UNSIGNALLED_CONTROLLER_TYPE) {
        answer.kind = IsAllWayStop(node) ? sheets.allWayStop : sheets.twoWayStop;
        if (!HasLanes(node)) answer.obstacle = sheets.noLanes;
    }
    return answer;
}
