#include "PonSignalsBoxesUnit.h"
#include "PonNetworkTerrain.h"

SIM_SignalsBoxesArm::SIM_SignalsBoxesArm(const SIM_NetworkTerrain& terrain, const LineInfo& arm,
                                         const LineInfo& leftLane, const LineInfo& rightLane)
    : mTerrain(terrain) {
    const PointInfo foot = arm.p1;
    PointInfo top = foot;
    top.z += 250 * terrain.adjust;
    mSignalPoleLineInfo = LineBetween(foot, top);

    // It reaches half a head beyond the farthest lane's centre, on both sides when the pole stands
    // between the lanes.
    const int beyond = terrain.settings.sizes[miSignalHeads] / 2;
    const StationInfo onLeft = PointToStation(leftLane, foot),
                      onRight = PointToStation(rightLane, foot);
    const PointInfo rightEnd = StationToPoint(rightLane, {onRight.station, beyond});
    PointInfo from = top, to = top;
    if (onLeft.offset < 0) {
        from = rightEnd;
    } else {
        if (onRight.offset < 0) from = rightEnd;
        to = StationToPoint(leftLane, {onLeft.station, -beyond});
    }
    from.z = to.z = top.z;
    mSignalArmLineInfo = LineBetween(from, to);
}

void SIM_SignalsBoxesArm::CreateSignalsBoxByBulbs(int lane, const LineInfo& laneLine,
                                                  const LaneBulbs& bulbs) {
    if (lane < 0 || lane > mSignalsBoxes.last) return;
    auto head = std::make_unique<SIM_SignalsBox>(mTerrain);
    head->SetSignalBoxByBulbs(bulbs);
    if (head->SignalsBoxType() == EMPTY_BOX_TYPE)
        head.reset();
    else
        head->InitSignalBoxPoints(mSignalArmLineInfo, laneLine);
    mSignalsBoxes[lane] = std::move(head);
}

void SIM_SignalsBoxesArm::DrawSignalsBoxesArm(SIM_Scene& scene) const {
    if (std::ranges::none_of(mSignalsBoxes, [](const auto& head) { return head != nullptr; }))
        return;
    const SceneRef poles = mTerrain.mLayers[miSignalPoles];
    const int size = mTerrain.settings.sizes[miSignalPoles];
    scene.AddCircle(poles, mSignalPoleLineInfo.p1, size, 0, LayerColour);
    scene.AddLine(poles, LayerColour, size, mSignalPoleLineInfo.p1, mSignalPoleLineInfo.p2);
    scene.AddLine(poles, LayerColour, size, mSignalArmLineInfo.p1, mSignalArmLineInfo.p2);
    for (const auto& head : mSignalsBoxes)
        if (head) head->DrawSignalBox(scene);
}

void SIM_SignalsBoxesArm::DrawSignalsBoxesBulbs(SIM_Scene& scene) const {
    for (const auto& head : mSignalsBoxes)
        if (head) head->DrawSignalBoxBulbs(scene);
}
