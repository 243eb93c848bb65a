#include "StreetEdits.h"
#include "PonNodeUnit.h"

void SetStreetName(TCApproach& approach, const std::string& name) {
    const NodeEdit here(approach.Node(), {dirLane});
    approach.mApproachName = name;
    if (TCApproach* back = approach.ReverseApp()) {
        const NodeEdit there(back->Node(), {dirLane});
        back->mApproachName = name;
    }
}

void SetLinkHidden(TCApproach& approach, bool hidden) {
    NetTrans trans(approach.ApproachNet());
    approach.SetData(hidden, itLinkIsHidden);
    if (TCApproach* back = approach.ReverseApp()) back->SetData(hidden, itLinkIsHidden);
    trans.end();
}

namespace {

// One link further along the street; false where it ends.
bool GiveNameAndSpeed(TCNode*& node, int& approach, const std::string& name, int speed) {
    TCApproach* leg = node->GetApproach(approach);
    TCNode* next = leg ? node->GetNodeNet().NetNode(leg->mAppSourceNodeId) : nullptr;
    if (!next) return false;
    const int back = leg->mReverseApproachId;
    node->SaveForUndo();
    next->SaveForUndo();
    const auto give = [&](TCApproach& to) {
        to.SetData(speed, itSpeed);
        to.mApproachName = name;
    };
    give(*leg);
    TCApproach* opposite = next->GetApproach(back);
    if (opposite) give(*opposite);
    for (TCNode* changed : {node, next}) changed->AddToNodeCurrentChanges({dirLane, dirSetLGs});
    if (!opposite) return false;
    node = next;
    approach = next->FindClassicThruApproachId(back);
    return approach != 0;
}

} // namespace

void PropagateAlongArterial(TCNode& start, int approach) {
    constexpr int kMostLinks = 51; // a street may lead back to itself
    const TCApproach* from = start.GetApproach(approach);
    if (!from) return;
    const std::string name = from->mApproachName;
    const int speed = from->mApproachSpeed;
    NetTrans trans(start.GetNodeNet());
    for (int way : {start.FindClassicThruApproachId(approach), approach}) {
        TCNode* node = &start;
        for (int link = 0;
             link < kMostLinks && way != 0 && GiveNameAndSpeed(node, way, name, speed); ++link) {}
    }
    trans.end();
}
