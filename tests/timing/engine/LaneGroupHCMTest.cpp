#include "N1.h"
#include "PonGrapHelpUnit.h"
#include <gtest/gtest.h>

TEST(LaneGroupHCM, DelayOfAPlainThroughMovement) {
    N1 n1;
    n1.signal().mSignal_HCM_Cycle = 90;
    TSLaneGroup& group = n1.through("EB");
    group.CalcLaneGroupHCMDelay();
    EXPECT_NEAR(group.HCM_SatFlow[SIM_PROTECTED], 1900, 1e-9);
    EXPECT_EQ(group.HCM_Cap, 760);
    EXPECT_EQ(group.mHCM_Green, 36);
    EXPECT_NEAR(group.HCM_Delay1, 21.99, 0.01);
    EXPECT_NEAR(group.HCM_Delay2, 4.43, 0.01);
    EXPECT_NEAR(group.HCM_PF, 1, 0.001);
    EXPECT_NEAR(group.HCM_Delay, 26.41, 0.02);

    group.mSatFlowRateProt = MakeOverridden(0); // volume, but nobody can leave
    group.CalcLaneGroupHCMDelay();
    EXPECT_EQ(group.HCM_X, -1);
    EXPECT_EQ(group.HCM_Delay, -1);
}

// 400 people an hour cross the leg that the right turns enter, in 20 of 100 s: they are in the way
// for 0.608 of the time. With a second lane to turn into, 0.3 turning vehicles of all leave 0.89056
// of the flow.
TEST(LaneGroupHCM, TurnsWaitForPedestrians) {
    N1 n1;
    n1.signal().mSignal_HCM_Cycle = 100;
    TSLaneGroup& group = n1.through("EB");
    group.mAssignedSharedVolumes[LN_THRU] = 350;
    group.mAssignedSharedVolumes[LN_RIGHT_TURN] = 150;
    TSLaneGroup& right = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("EB"), LN_RIGHT_TURN);
    right.mLaneGroupConflictPeds = 400;
    TSPhase& phase = n1.phase(4);
    phase.mIsPedestrianPhase = true;
    phase.mWalkTime = 70;
    phase.mFlashDontWalkTime = 130;
    group.mLGPhaseProtPerm[0] = SIM_PERMITTED;
    n1.net
        .GetApprch(right.mDestinationNodeId,
                   n1.signal().GetReverseApproachId(right.mDestinationApproachId))
        ->mInputApproachLanesNumberPlus1 = 3;
    group.Calc_PedBike(0, 0.3, true);
    EXPECT_NEAR(group.HCM_fRPB, 0.89056, 1e-5);
    EXPECT_EQ(group.HCM_fLPB, 1);
}

namespace {

// A left turn's queue over some cycles, a hundredth of a second after the other: seconds a vehicle.
double SimulatedDelay(const TSLaneGroup& g, double cycle, double protectedGreen, bool lags) {
    const double permitted = g.mHCM_Green - protectedGreen,
                 free = std::max(permitted - g.HCM_gQ, 4.0);
    const double arrivals = g.HCM_Volume / 3600 / std::max(g.HCM_X, 1.0),
                 red = cycle - g.mHCM_Green;
    const double onProtected = g.HCM_SatFlow[SIM_PROTECTED] / 3600;
    const double onPermitted = permitted * g.HCM_SatFlow[SIM_PERMITTED] / 3600 / free;
    struct Stretch {
        double length, rate;
    };
    const Stretch leading[] = {
        {red, 0}, {protectedGreen, onProtected}, {permitted - free, 0}, {free, onPermitted}};
    const Stretch lagging[] = {
        {red, 0}, {permitted - free, 0}, {free, onPermitted}, {protectedGreen, onProtected}};
    constexpr double step = 0.01;
    double queue = 0, waited = 0;
    for (int n = 0; n < 6; ++n) {
        waited = 0;
        for (const auto& [length, rate] : lags ? lagging : leading)
            for (double t = 0; t < length - step / 2; t += step) {
                queue = std::max(queue + (arrivals - rate) * step, 0.0);
                waited += queue * step;
            }
    }
    return waited / (arrivals * cycle);
}

} // namespace

TEST(LaneGroupHCM, LeftTurnsInAProtectedAndAPermittedPart) {
    for (const bool lags : {false, true})
        for (const int volume : {40, 120, 200, 260}) {
            N1 n1;
            n1.signal().mSignal_HCM_Cycle = 90;
            {
                NetTrans trans(n1.net);
                TSLaneGroup& left =
                    *SLaneGroup(n1.signal(), NetworkBuilder::Slot("SB"), LN_LEFT_TURN);
                left.mLaneGroupLanesNumber = 1;
                left.mLaneGroupVolume = static_cast<int16_t>(volume);
                left.SetPhases({{{1, 0, 0, 0}}}, {{{6, 0, 0, 0}}}, false);
                left.SetExtendPhases();
                n1.signal().AddToNodeCurrentChanges({dirVol, dirLane, dirSetPhases});
                trans.end();
                n1.phase(1).SetPhaseData(150, itmaxSplit);
                n1.phase(2).SetPhaseData(350, itmaxSplit);
                if (lags) n1.phase(1).SetPhaseData(1, itLagging);
            }
            TSLaneGroup& left = *SLaneGroup(n1.signal(), NetworkBuilder::Slot("SB"), LN_LEFT_TURN);
            left.CalcLaneGroupHCMDelay();
            EXPECT_GT(left.HCM_X, 0);
            EXPECT_NEAR(left.HCM_Delay1, SimulatedDelay(left, 90, 11, lags), 0.1)
                << volume << (lags ? " lagging" : " leading") << ", x " << left.HCM_X;

            // Entered, its factor says the same; one of 0.95 knows nobody who is in the way.
            const double computed = left.HCM_Delay1;
            const auto enter = [&left](int factor1000) {
                left.mFfLT1000[SIM_PERMITTED] = MakeOverridden(factor1000);
                left.CalcLaneGroupHCMDelay();
            };
            enter(Round(1000 * left.HCM_fLT[SIM_PERMITTED]));
            EXPECT_NEAR(left.HCM_Delay1, computed, 0.1);
            enter(950);
            EXPECT_EQ(left.HCM_gQ, 0);
        }
}
