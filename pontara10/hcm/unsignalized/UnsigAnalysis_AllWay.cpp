// All-way stops: a lane's headway depends on how often the other legs are occupied, and theirs on
// its own.
#include "PonGrapHelpUnit.h"
#include "QueueingFormulas.h"
#include "UnsigAnalysis.h"

namespace {

using Slot = DataDirections::Slot;

constexpr int kMostQueuedLanes = 2; // of a leg, beside a channelised right turn
constexpr int kTwoLaneGroup = 7;

// Which lanes of the other legs hold a vehicle; from the highest bit: opposing, conflicting from
// the left, conflicting from the right, of each the left lane first.
constexpr std::array<uint8_t, 64> kCombinations{
    0b000000, 0b100000, 0b010000, 0b110000, 0b000100, 0b001000, 0b000010, 0b000001,
    0b001100, 0b000011, 0b000101, 0b001001, 0b001010, 0b000110, 0b010100, 0b101000,
    0b010010, 0b100100, 0b011000, 0b010001, 0b100010, 0b100001, 0b000111, 0b001101,
    0b001110, 0b101100, 0b111000, 0b110010, 0b110001, 0b011100, 0b100011, 0b001011,
    0b110100, 0b010011, 0b110011, 0b001111, 0b111100, 0b010101, 0b100110, 0b011010,
    0b010110, 0b011001, 0b101001, 0b100101, 0b101010, 0b100111, 0b011110, 0b011101,
    0b101011, 0b101110, 0b010111, 0b111001, 0b101101, 0b011011, 0b110110, 0b110101,
    0b111010, 0b101111, 0b110111, 0b111011, 0b011111, 0b111110, 0b111101, 0b111111};

// The degree-of-conflict cases take the combinations in their order.
struct ConflictCase {
    std::size_t combinations;
    std::size_t degree; // 0 nobody, 1 opposing, 2 one crossing leg, 3 two legs, 4 all
    IndexedArray<double, 1, 7> saturationHeadway; // by geometry group
};
constexpr ConflictCase kConflictCases[] = {{1, 0, {{3.9, 3.9, 4.0, 4.3, 4.0, 4.5, 4.5}}},
                                           {2, 1, {{4.7, 4.7, 4.8, 5.1, 4.8, 5.3, 5.0}}},
                                           {1, 1, {{4.7, 4.7, 4.8, 5.1, 4.8, 5.3, 6.2}}},
                                           {4, 2, {{5.8, 5.8, 5.9, 6.2, 5.9, 6.4, 6.4}}},
                                           {2, 2, {{5.8, 5.8, 5.9, 6.2, 5.9, 6.4, 7.2}}},
                                           {12, 3, {{7.0, 7.0, 7.1, 7.4, 7.1, 7.6, 7.6}}},
                                           {12, 3, {{7.0, 7.0, 7.1, 7.4, 7.1, 7.6, 7.8}}},
                                           {3, 3, {{7.0, 7.0, 7.1, 7.4, 7.1, 7.6, 9.0}}},
                                           {8, 4, {{9.6, 9.6, 9.7, 10.0, 9.7, 10.2, 9.7}}},
                                           {12, 4, {{9.6, 9.6, 9.7, 10.0, 9.7, 10.2, 9.7}}},
                                           {6, 4, {{9.6, 9.6, 9.7, 10.0, 9.7, 10.2, 10.0}}},
                                           {1, 4, {{9.6, 9.6, 9.7, 10.0, 9.7, 10.2, 11.5}}}};

template <typename Action> void ForEachCombination(Action action) { // (its place, its case)
    std::size_t place = 0;
    for (const ConflictCase& conflict : kConflictCases)
        for (std::size_t i = 0; i < conflict.combinations; ++i) action(place++, conflict);
}

void CheckSumOfProbabilities(double sum) {
    if (sum < 0.99 || sum > 1.01) Assert(false, "Worksheet 4b probabilities");
}

class AllWayStop {
public:
    AllWayStop(const DataDirections& legs, double period);

    bool HasTooManyLanes() const;
    void Calculate(); // once the lanes have their flows

private:
    static Slot ConflictingApproach(Slot slot, SIM_MovementType towards) {
        return DataDirections::Destination(slot, towards);
    }
    int GeometryGroup(Slot slot) const;
    void AdjustHeadways(Slot slot, TSApproach& approach) const;
    std::array<double, 64> Probabilities(Slot slot) const;
    std::array<double, kMostQueuedLanes> DepartureHeadway(Slot slot) const;
    void CalcDepartureHeadways() const;
    double Capacity(TSApproach& approach, int lane) const;
    double AllWayDelay(Slot slot, int lane) const;

    const DataDirections& dirs;
    double hours;
    std::array<int, 4> numLanes{}, GroupNumber{}; // by slot
};

AllWayStop::AllWayStop(const DataDirections& legs, double period) : dirs(legs), hours(period) {
    dirs.ForEachLeg([&](Slot slot, const TSApproach& approach) {
        const TSLaneGroup* right = dirs.Group(slot, SIM_RIGHT_MOVEMENT);
        const bool channelised =
            right && approach.LaneGroupIsRightChannel(right->mLaneGroupDirection);
        numLanes[slot] =
            approach.ApproachLanesNumber() - (channelised ? right->mLaneGroupLanesNumber : 0);
    });
    for (const Slot slot : DataDirections::kSlots) GroupNumber[slot] = GeometryGroup(slot);
}

bool AllWayStop::HasTooManyLanes() const {
    return std::ranges::any_of(DataDirections::kSlots, [&](Slot slot) {
        const TSApproach* approach = dirs.Approach(slot);
        return approach && (numLanes[slot] > kMostQueuedLanes ||
                            approach->ApproachLanesNumber() > UnsignalisedLanes::size);
    });
}

int AllWayStop::GeometryGroup(Slot slot) const {
    if (numLanes[slot] != 1) return numLanes[slot] == 2 ? kTwoLaneGroup : 1;
    const Slot left = ConflictingApproach(slot, SIM_LEFT_MOVEMENT),
               right = ConflictingApproach(slot, SIM_RIGHT_MOVEMENT);
    const bool wideCrossing = std::max(numLanes[left], numLanes[right]) > 1;
    switch (numLanes[ConflictingApproach(slot, SIM_THRU_MOVEMENT)]) {
    case 1: return wideCrossing ? 2 : 1;
    case 2:
        if (!wideCrossing) return 3;
        return dirs.Approach(left) && dirs.Approach(right) ? 6 : 4;
    default: return 1;
    }
}

void AllWayStop::AdjustHeadways(Slot slot, TSApproach& approach) const {
    constexpr double kHeavyVehicle = 1.7;
    const bool twoLanes = GroupNumber[slot] == kTwoLaneGroup;
    const double leftTurn = twoLanes ? 0.5 : 0.2, rightTurn = twoLanes ? -0.7 : -0.6;
    for (int lane = 1; lane <= approach.UNS_totLanes; ++lane)
        if (approach.mUnsigLaneVolume[lane] > 0)
            approach.UNS_hAdj[lane] = (leftTurn * approach.UNSLaneVolumeLeft[lane] +
                                       rightTurn * approach.UNSLaneVolumeRight[lane] +
                                       kHeavyVehicle * approach.UNSLaneVolumeHV[lane]) /
                                      approach.mUnsigLaneVolume[lane];
}

std::array<double, 64> AllWayStop::Probabilities(Slot slot) const {
    std::array<double, 6> occupied{}; // in the order of a combination's bits
    auto next = occupied.begin();
    for (const SIM_MovementType towards :
         {SIM_THRU_MOVEMENT, SIM_LEFT_MOVEMENT, SIM_RIGHT_MOVEMENT}) {
        const Slot other = ConflictingApproach(slot, towards);
        for (int lane = 1; lane <= kMostQueuedLanes; ++lane)
            *next++ =
                lane <= numLanes[other] ? std::min(dirs.Approach(other)->UNS_Vc[lane], 1.0) : 0;
    }
    std::array<double, 64> probabilities;
    std::ranges::transform(kCombinations, probabilities.begin(), [&](unsigned combination) {
        double probability = 1;
        unsigned bit = 0b100000;
        for (const double share : occupied) {
            probability *= combination & bit ? share : 1 - share;
            bit >>= 1;
        }
        return probability;
    });
    return probabilities;
}

// Of the leg's lanes. One vehicle's case is not independent of the next one's, which shifts a
// little to the easier cases.
std::array<double, kMostQueuedLanes> AllWayStop::DepartureHeadway(Slot slot) const {
    constexpr double alpha = 0.01;
    const std::array<double, 64> probabilities = Probabilities(slot);
    std::array<double, 5> of{}; // by degree
    ForEachCombination([&](std::size_t place, const ConflictCase& conflict) {
        of[conflict.degree] += probabilities[place];
    });
    CheckSumOfProbabilities(of[0] + of[1] + of[2] + of[3] + of[4]);
    const std::array<double, 5> shift{alpha * (of[1] + 2 * of[2] + 3 * of[3] + 4 * of[4]),
                                      alpha * (of[2] + 2 * of[3] + 3 * of[4] - of[1]) / 3,
                                      alpha * (of[3] + 2 * of[4] - 3 * of[2]) / 6,
                                      alpha * (of[4] - 6 * of[3]) / 27, -alpha * 10 * of[4] / 27};
    double all = 0, possible = 0, headway = 0;
    ForEachCombination([&](std::size_t place, const ConflictCase& conflict) {
        const double adjusted = probabilities[place] + shift[conflict.degree];
        all += adjusted;
        if (probabilities[place] <= 0) return;
        possible += adjusted;
        headway += adjusted * conflict.saturationHeadway[GroupNumber[slot]];
    });
    CheckSumOfProbabilities(all);
    const UnsignalisedLanes& adjustment = dirs.Approach(slot)->UNS_hAdj;
    return {headway + possible * adjustment[1], headway + possible * adjustment[2]};
}

void AllWayStop::CalcDepartureHeadways() const {
    constexpr double kFirstGuess = 3.2, kSettled = 0.1;
    constexpr int kMostPasses = 9;
    const auto utilisation = [](const TSApproach& leg, int lane) {
        return leg.mUnsigLaneVolume[lane] * leg.UNS_hDFinal[lane] / 3600;
    };
    dirs.ForEachLeg([&](Slot, TSApproach& leg) {
        for (int lane = 1; lane <= leg.UNS_totLanes; ++lane) {
            leg.UNS_hDFinal[lane] = kFirstGuess;
            leg.UNS_cSH[lane] = 1;
            leg.UNS_Vc[lane] = utilisation(leg, lane);
        }
    });
    bool isLast = false;
    for (int pass = 1; !isLast; ++pass) {
        bool converged = true;
        dirs.ForEachLeg([&](Slot slot, TSApproach& leg) {
            const auto headways = DepartureHeadway(slot);
            for (int lane = 1; lane <= numLanes[slot]; ++lane) {
                const double headway = headways[static_cast<std::size_t>(lane - 1)];
                converged &=
                    std::abs(headway - std::exchange(leg.UNS_hDFinal[lane], headway)) <= kSettled;
            }
        });
        isLast = converged || pass == kMostPasses;
        dirs.ForEachLeg([&](Slot slot, TSApproach& leg) {
            for (int lane = 1; lane <= numLanes[slot]; ++lane)
                leg.UNS_Vc[lane] =
                    isLast ? utilisation(leg, lane) : std::min(utilisation(leg, lane), 1.0);
        });
    }
}

// The flow that fills the lane while all others keep theirs.
double AllWayStop::Capacity(TSApproach& approach, int lane) const {
    constexpr int kMostTrials = 5;
    constexpr double kFirstTrial = 900, kNearEnough = 10;
    double& flow = approach.mUnsigLaneVolume[lane];
    const double trueFlow = flow;
    for (int trial = 0; trial < kMostTrials; ++trial) {
        const double utilisation = approach.UNS_Vc[lane];
        const double next = utilisation == 0 ? kFirstTrial : (flow + 3 * flow / utilisation) / 4;
        if (std::abs(next - flow) < kNearEnough) break;
        flow = next;
        CalcDepartureHeadways();
    }
    return std::exchange(flow, trueFlow);
}

double AllWayStop::AllWayDelay(Slot slot, int lane) const {
    const TSApproach& approach = *dirs.Approach(slot);
    const double moveUp = GroupNumber[slot] == kTwoLaneGroup ? 3.2 : 2.0;
    const SignQueue queue{approach.UNS_hDFinal[lane], approach.UNS_Vc[lane], hours};
    return std::fmin(queue.headway - moveUp + queue.Waiting() + kSlowingForSign,
                     THCMUnsigAnalysis::kNoCapacity);
}

void AllWayStop::Calculate() {
    dirs.ForEachLeg([&](Slot slot, TSApproach& leg) { AdjustHeadways(slot, leg); });
    CalcDepartureHeadways();
    dirs.ForEachLeg([&](Slot, TSApproach& leg) {
        for (int lane = 1; lane <= leg.UNS_totLanes; ++lane)
            leg.UNS_Capacity[lane] = Capacity(leg, lane);
    });
    CalcDepartureHeadways();
    dirs.ForEachLeg([&](Slot slot, TSApproach& leg) {
        for (int lane = 1; lane <= leg.UNS_totLanes; ++lane)
            leg.mUnsigLaneDelay[lane] = AllWayDelay(slot, lane);
    });
}

} // namespace

void THCMUnsigAnalysis::CalcAllWay() {
    AllWayStop stop(dirs, Hours());
    if (stop.HasTooManyLanes()) {
        node->UNS_IntType = uTooManyLanes;
        return;
    }
    NumberMovements();
    AssignLaneFlows();
    stop.Calculate();
    CalcApproachDelays();
}
