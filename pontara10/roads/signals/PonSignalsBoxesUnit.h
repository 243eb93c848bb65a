#pragma once
#include "PonSignalsBoxUnit.h"
#include <memory>

// A pole with an arm across the lanes of one approach, and a signal head for each lane that needs
// one. An arm without heads is not there.
class SIM_SignalsBoxesArm {
public:
    // The first line's start is the foot of the pole; lanes as they run towards the node.
    SIM_SignalsBoxesArm(const SIM_NetworkTerrain& terrain, const LineInfo& arm,
                        const LineInfo& leftLane, const LineInfo& rightLane);

    void CreateSignalsBoxByBulbs(int lane, const LineInfo& laneLine, const LaneBulbs& bulbs);
    SIM_SignalsBox* Head(int lane) const {
        return lane >= 0 && lane < 32 ? mSignalsBoxes[lane].get() : nullptr;
    }

    void DrawSignalsBoxesArm(SIM_Scene& scene) const;
    void DrawSignalsBoxesBulbs(SIM_Scene& scene) const;

    LineInfo mSignalArmLineInfo{}, mSignalPoleLineInfo{};
    IndexedArray<std::unique_ptr<SIM_SignalsBox>, 0, 31> mSignalsBoxes; // by lane

private:
    const SIM_NetworkTerrain& mTerrain;
};
