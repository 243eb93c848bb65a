#pragma once
#include "Gantry2010.h"
#include <cstring>
#include <memory>

// Four legs under a dual-ring controller: through movements 2, 4, 6, 8, beside them the left turns
// 5, 7, 1, 3 and the right turns 12, 14, 16, 18. All lanes are level, all vehicles cars; without
// further settings every left turn has a lane and a leading protected phase, and right turns share
// the through lane.
class TestIntersection {
public:
    TestIntersection() : r(std::make_unique<T_HCM_SIGNAL_IN>()) {
        std::memset(r.get(), 0, sizeof *r);
        r->AnalysisTime = 0.25f;
        r->SatFlowRate = 1900;
        r->Sneakers = 2;
        r->maxIterations = 30;
        r->DistBetweenStoredVeh = 8;
        r->QueLengthPercent = 95;
        r->LeftTurnEquivalency = 1.05f;
        r->RightTurnEquivalency = 1.18f;
        r->HeavyVehEquivalency = 2;
        r->CriticalLeftTurnGap = 4.5f;
        r->FollowUpLeftTurnGap_excl = 2.5f;
        r->FollowUpLeftTurnGap_shrd = 4.5f;
        r->StoredCarLength = 25;
        r->StoredTruckLength = 45;
        r->PortionPushingButton = 0.51f;
        r->DecelRate = 4;
        r->AccelRate = 3.5f;
        r->StopSpeed = 5;
        r->CriticalMergeGap = 3.7f;
        r->RefPhase[0] = r->RefPhase[1] = -1;
        for (int row = 0; row < 2; ++row)
            for (int m = 0; m < 19; ++m)
                r->IntLaneUseFactorN[row][m] = r->IntPedBikeSatFlowAdjN[row][m] =
                    r->IntParkBusSatFlowAdjN[row][m] = r->IntLaneGradeHVAreaFactorsN[row][m] = 1;
        for (int p = 1; p <= 8; ++p) {
            r->PhasePassTimeN[1][p] = 2;
            r->PhaseMinGreenN[1][p] = 5;
            r->PhaseYellowN[1][p] = 3;
            r->PhaseRedClearN[1][p] = 1;
            r->PhaseMaxGreenN[1][p] = p % 2 ? 15 : 30;
        }
        for (const int through : {2, 4, 6, 8}) {
            for (const int m : {LeftBeside(through), through, through + 10}) {
                r->IntStartUpLostTimeN[1][m] = r->IntEndUseN[1][m] = 2;
                r->IntPlatoonRatioN[1][m] = r->IntFilterFactorN[1][m] = 1;
                r->IntSpeedLimitN[1][m] = 35;
                r->IntSatFlowN[1][m] = 1900;
                r->IntDetectorLengthN[1][m] = 40;
                r->IntBayLengthN[1][m] = 250;
                r->IntReceivedLanesN[1][m] = 1;
                r->IntRightLaneInfluenceN[1][m] = "Yes";
                r->IntLaneGroupVolumeUseN[1][m] = "Not used";
            }
            ProtectedLeft(through, "Prot.");
            Lanes(through, 1, 1, 0);
        }
    }

    static int LeftBeside(int through) { return (through + 3) % 8 ? (through + 3) % 8 : 8; }

    void Lanes(int through, int left, int own, int right) {
        r->IntLanesN[1][LeftBeside(through)] = left;
        r->IntLanesN[1][through] = own;
        r->IntLanesN[1][through + 10] = right;
    }
    void Volumes(int through, float left, float ahead, float right) {
        r->IntVolumeN[1][LeftBeside(through)] = left;
        r->IntVolumeN[1][through] = ahead;
        r->IntVolumeN[1][through + 10] = right;
    }
    void ProtectedLeft(int through, const char* mode) {
        const int left = LeftBeside(through);
        Assign(through, through, 0, through);
        Assign(left, left, left, 0);
        r->PhaseLeftModeN[1][through] = "--";
        r->PhaseLeftModeN[1][left] = mode;
        r->PhaseSequenceN[1][through] = "--";
        r->PhaseSequenceN[1][left] = "Lead";
    }
    // The left turn runs with its through movement. Split phases of opposite approaches follow one
    // another in one ring.
    void LeftWithThrough(int through, const char* mode = "Perm.") {
        const int left = LeftBeside(through);
        const bool split = std::string_view(mode) == "Split";
        Assign(through, 0, 0, 0);
        Assign(left, 0, 0, 0);
        Assign(split ? std::min(left, through) : through, through, left, through);
        r->PhaseLeftModeN[1][through] = mode;
        r->PhaseLeftModeN[1][left] = "";
        r->PhaseSequenceN[1][left] = "";
    }
    void Recall(int32_t (&kind)[2][9]) {
        for (int p = 1; p <= 8; ++p) kind[1][p] = 1;
    }
    void Pretimed() {
        Recall(r->PhaseRecall2MaxN);
        for (auto& zone : r->IntDetectorLengthN[1]) zone = 0;
    }

    int Run() { return HCM_Signalized(r.get()); }

    T_HCM_SIGNAL_IN* operator->() { return r.get(); }
    T_HCM_SIGNAL_IN& operator*() { return *r; }

private:
    void Assign(int timer, int phase, int left, int through) {
        const int assigned[4] = {phase, left, through, through ? through + 10 : 0};
        std::copy(assigned, assigned + 4, r->TimerPhaseAssign[1][timer]);
    }
    std::unique_ptr<T_HCM_SIGNAL_IN> r;
};
