#include "LanesAndSharing.h"
#include "LaneArrows.h"
#include "PonNodeUnit.h"
#include <QPainter>

namespace {

constexpr int kMostLanes = 8;

int WaysOfSharing(const ShareDirections& shares) {
    return (shares.right ? 2 : 1) * (shares.left ? 2 : 1);
}

} // namespace

int CountLanesAndSharing(const ShareDirections& shares) {
    return kMostLanes * WaysOfSharing(shares) + 1;
}

int EncodeLanesAndSharing(const ShareDirections& shares, const LanesAndSharing& choice) {
    if (choice.lanes <= 0) return 0;
    int way = shares.left && choice.left ? 1 : 0;
    if (shares.right) way = way * 2 + (choice.right ? 1 : 0);
    return (choice.lanes - 1) * WaysOfSharing(shares) + 1 + way;
}

LanesAndSharing DecodeLanesAndSharing(const ShareDirections& shares, int index) {
    LanesAndSharing choice;
    if (index <= 0) return choice;
    int rest = index - 1;
    const auto flag = [&](bool present) {
        if (!present) return false;
        const bool set = rest % 2 != 0;
        rest /= 2;
        return set;
    };
    choice.right = flag(shares.right);
    choice.left = flag(shares.left);
    choice.lanes = rest + 1;
    return choice;
}

std::optional<int> LanesAndSharingAfterKey(const ShareDirections& shares, int index,
                                           char character) {
    LanesAndSharing choice = DecodeLanesAndSharing(shares, index);
    switch (character) {
    case ',':
    case '<':
    case 'L':
    case 'l':
    case 'U':
    case 'u': choice.left = !choice.left; break;
    case '.':
    case '>':
    case 'R':
    case 'r': choice.right = !choice.right; break;
    default:
        if (character < '0' || character > '9') return std::nullopt;
        choice.lanes = std::min(character - '0', kMostLanes);
    }
    return EncodeLanesAndSharing(shares, choice);
}

std::string LanesAndSharingText(const LanesAndSharing& choice) {
    return std::to_string(choice.lanes) + (choice.right ? "R" : "") + (choice.left ? "L" : "");
}

ShareDirections ShareDirectionsOf(const TCApproach* approach, int movement) {
    ShareDirections shares;
    if (approach && approach->mAppSourceNodeId > 0)
        approach->GetShareDirections(movement, shares.right, shares.left);
    return shares;
}

int LanesAndSharingOf(const TCApproach& approach, int movement) {
    const TCLaneGroup* group = approach.GetLaneGroup(movement);
    if (!group) return approach.Node().GetLinkMainLanesNumber(approach.mApproachId, false);
    const ShareDirections shares = ShareDirectionsOf(&approach, movement);
    const auto shared = [&](int other) {
        const TCLaneGroup* beside = approach.GetLaneGroup(other);
        return beside && beside->mIsSharedBySettings != 0;
    };
    return EncodeLanesAndSharing(
        shares, {group->mLaneGroupLanesNumber, shared(shares.right), shared(shares.left)});
}

void SetLanesAndSharing(TCApproach& approach, int movement, int index) {
    TCLaneGroup* group = approach.GetLaneGroup(movement);
    // 0 takes the lanes of the intersection at the link's end
    if (!group) return approach.SetData(index + 1, IT_TRAVEL_LANES);
    const ShareDirections shares = ShareDirectionsOf(&approach, movement);
    const LanesAndSharing choice = DecodeLanesAndSharing(shares, index);
    TCNode& node = approach.Node();
    const NodeEdit edit(node, {});
    // The analyses ask again about turns from shared lanes.
    node.mHCM2010TurningMovementVolumeAdjustmentsApprovedByUser = 0;
    node.mHCM2010PermittedProtectedFromSharedLaneConvertedToProtected = 0;
    node.mHCM6thTurningMovementVolumeAdjustmentsApprovedByUser = 0;
    node.mHCM6thPermittedProtectedFromSharedLaneConvertedToProtected = 0;
    group->SetData(choice.lanes, IT_LANE_GROUP_LANES);
    if (TCLaneGroup* left = approach.GetLaneGroup(shares.left))
        left->SetData(choice.left, IT_SHARED);
    if (TCLaneGroup* right = approach.GetLaneGroup(shares.right))
        right->SetData(choice.right, IT_SHARED);
}

void DrawLanesAndSharing(QPainter& canvas, const QRect& place, int movement,
                         const LanesAndSharing& choice, bool selected) {
    canvas.save();
    canvas.setClipRect(place, Qt::IntersectClip);
    DrawLaneArrows(canvas,
                   {place.right() - 2, place.top() + (place.height() - kLaneSymbolHeight) / 2},
                   {static_cast<DirectionEnum>(movement), choice.lanes, choice.right, choice.left},
                   selected ? Qt::white : Qt::black);
    canvas.restore();
}
