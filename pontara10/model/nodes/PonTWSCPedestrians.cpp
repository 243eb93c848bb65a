#include "PonTWSCPedestrians.h"
#include "InUsUnits.h"
#include "PonNodeUnit.h"
#include "PonTIAVolumes.h"
#include <algorithm>
#include <cmath>

namespace {

bool HasMedian(const TCApproach& approach, const DrawnCrossing& street) {
    constexpr double kWidestGapWithoutMedian = 5; // feet
    return LengthInFeet(approach.ApproachNet(), street.medianWidth) > kWidestGapWithoutMedian;
}

double Growth(double exponent) { // stays finite
    return std::exp(std::min(exponent, 500.0));
}

// Lengths and volumes are stored in 16 bits. Nobody gets across at the largest of them, nor beyond
// it.
int16_t Held(double value) {
    return static_cast<int16_t>(std::clamp<double>(value, INT16_MIN, INT16_MAX));
}

} // namespace

const CrosswalkFields& TWSCPedestrians::FieldsOf(TWSCCrosswalk crosswalk) const {
    return crosswalk == TWSCCrosswalk::Main ? edition.mainCrosswalk : edition.additionalCrosswalk;
}

// ---- inputs ----

std::optional<DrawnCrossing> TWSCPedestrians::Measured() const {
    return approach.ApproachNet().MeasureCrossing(approach.Node().mNodeId, approach.mApproachId);
}

bool TWSCPedestrians::GetMedianPresent() const {
    const auto street = Measured();
    const bool stored = approach.*edition.medianPresent != 0;
    const bool present = street ? HasMedian(approach, *street) : stored;
    if (present != stored)
        for (const HcmEdition& affected : {kHcm2010, kHcm6th}) {
            // it leaves the older one alone
            if (edition.index == kHcm6th.index && affected.index != edition.index) continue;
            for (const CrosswalkFields* fields :
                 {&affected.mainCrosswalk, &affected.additionalCrosswalk})
                approach.*fields->lengthByUser = 0;
        }
    return present;
}

void TWSCPedestrians::SetMedianPresent(bool present) const {
    approach.*edition.medianPresent = present;
}

int TWSCPedestrians::GetCrossWalkLength(TWSCCrosswalk crosswalk, bool aIsDefault) const {
    const CrosswalkFields& fields = FieldsOf(crosswalk);
    int16_t& stored = approach.*fields.length;
    const auto street = Measured();
    const bool isEntered = approach.*fields.lengthByUser && stored != 0;
    if (!street || (isEntered && !aIsDefault)) return stored;
    double length = street->wholeLength;
    if (HasMedian(approach, *street)) length = street->nearLength;
    if (crosswalk == TWSCCrosswalk::Additional) length = street->farLength;
    const int16_t measured = Held(std::floor(length + 0.5));
    if (aIsDefault) return measured;
    approach.*fields.lengthByUser = 0; // an emptied one
    return stored = measured;
}

int TWSCPedestrians::GetCrossWalkWidth() const {
    return Held(approach.CWWidth);
}

namespace {

// The through movement that comes the other way on the major street
const TCLaneGroup* OtherFreeThrough(const TCApproach& approach) {
    for (int d = 9; d >= 1; --d) {
        const TCApproach* other = approach.Node().GetApproach(d);
        if (other && other != &approach && other->mApproachUnsigType == UNSIGNAL_FREE)
            return other->GetLaneGroup(LN_THRU);
    }
    return nullptr;
}

int Lanes(const TCLaneGroup* group) {
    return group ? group->mLaneGroupLanesNumber : 0;
}

int GrownVolume(const TCLaneGroup* group) {
    return group ? Round(GetTIAGrownVolume(*group)) : 0;
}

} // namespace

int TWSCPedestrians::GetThroughLanesCrossed(TWSCCrosswalk crosswalk) const {
    int lanes = 0;
    if (crosswalk == TWSCCrosswalk::Additional) {
        const auto street = Measured();
        lanes = street ? street->farThroughLanes : 0;
    } else
        lanes = Lanes(approach.GetLaneGroup(LN_THRU)) +
                (GetMedianPresent() ? 0 : Lanes(OtherFreeThrough(approach)));
    return approach.*FieldsOf(crosswalk).lanesCrossed = Narrow<int16_t>(lanes);
}

int TWSCPedestrians::GetVehicularVolumeCrossed(TWSCCrosswalk crosswalk) const {
    double volume = 0;
    if (crosswalk == TWSCCrosswalk::Main) volume = GrownVolume(approach.GetLaneGroup(LN_THRU));
    if (crosswalk == TWSCCrosswalk::Additional || !GetMedianPresent())
        volume += GrownVolume(OtherFreeThrough(approach));
    return approach.*FieldsOf(crosswalk).volumeCrossed = Held(volume);
}

int TWSCPedestrians::GetPedestrianVolume(TWSCCrosswalk crosswalk) const {
    const CrosswalkFields& fields = FieldsOf(crosswalk);
    return approach.*fields.pedestriansByUser ? approach.*fields.pedestrians : 0;
}

int TWSCPedestrians::GetYieldRate(TWSCCrosswalk crosswalk) const {
    const CrosswalkFields& fields = FieldsOf(crosswalk);
    return approach.*fields.yieldRateByUser ? approach.*fields.yieldRate : 0;
}

bool TWSCPedestrians::GetPedestrianPlatooning(TWSCCrosswalk crosswalk) const {
    const CrosswalkFields& fields = FieldsOf(crosswalk);
    return approach.*fields.platooningByUser && approach.*fields.platooning;
}

template <typename T>
void TWSCPedestrians::Set(T ApproachBlock::*field, uint8_t ApproachBlock::*byUser,
                          int value) const {
    const NodeEdit edit(approach.Node(), NODE_CHANGE_PED);
    // first: a median that is new drops a length that was entered before
    SetMedianPresent(GetMedianPresent());
    approach.*field = Narrow<T>(value);
    approach.*byUser = 1;
    approach.Node().PerformTWSCPedestrianAnalysis(edition);
}

void TWSCPedestrians::SetCrossWalkLength(TWSCCrosswalk crosswalk, int length) const {
    Set(FieldsOf(crosswalk).length, FieldsOf(crosswalk).lengthByUser, length);
}
void TWSCPedestrians::SetPedestrianVolume(TWSCCrosswalk crosswalk, int volume) const {
    Set(FieldsOf(crosswalk).pedestrians, FieldsOf(crosswalk).pedestriansByUser, volume);
}
void TWSCPedestrians::SetYieldRate(TWSCCrosswalk crosswalk, int percent) const {
    Set(FieldsOf(crosswalk).yieldRate, FieldsOf(crosswalk).yieldRateByUser, percent);
}
void TWSCPedestrians::SetPedestrianPlatooning(TWSCCrosswalk crosswalk, bool platoons) const {
    Set(FieldsOf(crosswalk).platooning, FieldsOf(crosswalk).platooningByUser, platoons);
}

// ---- the analysis ----

TWSCPedCrossing TWSCPedestrians::Cross(TWSCCrosswalk crosswalk) const {
    // A metric network keeps the speed in metres a second. The procedure's width is one in feet.
    constexpr double kDecimetresPerMetre = 10;
    const TCNode& node = approach.Node();
    const bool metric = approach.ApproachNet().mIsMetric;
    return TWSCPedCrossingDelay(
        {.platooning = GetPedestrianPlatooning(crosswalk),
         .pedestrians = GetPedestrianVolume(crosswalk),
         .vehicles = GetVehicularVolumeCrossed(crosswalk),
         .yieldRate = GetYieldRate(crosswalk),
         .lanes = GetThroughLanesCrossed(crosswalk),
         .walkSpeed = node.TWSCPedWalkSpeed(edition) * (metric ? kDecimetresPerMetre : 1),
         .clearanceTime = node.TWSCPedClearanceTime(edition),
         .width = Round(LengthInFeet(approach.ApproachNet(), GetCrossWalkWidth())),
         .length = GetCrossWalkLength(crosswalk)});
}

void TWSCPedestrians::PerformAnalysis() const {
    const bool median = GetMedianPresent();
    SetMedianPresent(median);
    TWSCPedResults& results = approach.mTWSCPedResults[edition.index];
    results.crossings[0] = Cross(TWSCCrosswalk::Main);
    results.ApproachDelay = results.crossings[0].AvgPedDelay;
    if (median) {
        results.crossings[1] = Cross(TWSCCrosswalk::Additional);
        results.ApproachDelay += results.crossings[1].AvgPedDelay;
    }
    results.ApproachLOS = TWSCPedLOS(results.ApproachDelay);
}

TWSCPedCrossing TWSCPedCrossingDelay(const TWSCPedCrossingInput& in) {
    // across a busy street both grow beyond any number
    constexpr double kLargestPlatoon = 1e6, kEndlessDelay = 1e9;
    const double headway = in.length > 0 && in.clearanceTime > 0 && in.walkSpeed > 0
                               ? in.length / in.walkSpeed + in.clearanceTime
                               : 0;
    const double walkers = in.pedestrians / 3600.0, traffic = in.vehicles / 3600.0;
    const int lanes = std::max(in.lanes, 1);

    // A platoon walks in rows, and each further row needs two seconds more.
    int rows = 1;
    if (in.platooning && in.width > 0) {
        const double gathered =
            walkers * Growth(traffic * headway) + traffic * std::exp(-walkers * headway);
        const int platoon = walkers + traffic == 0
                                ? 0
                                : Round(std::min(gathered / (walkers + traffic), kLargestPlatoon));
        rows = Round(8.0 * (platoon - 1) / in.width + 1);
    }
    const double groupHeadway = headway + 2.0 * (rows - 1);
    const double blocked = 1 - std::exp(-traffic * groupHeadway / lanes);
    const double delayed = 1 - std::pow(1 - blocked, lanes);
    const double arrivals = traffic * groupHeadway;
    // of all
    const double gapDelay =
        traffic == 0 ? 0 : std::min((Growth(arrivals) - arrivals - 1) / traffic, kEndlessDelay);
    const double waitingDelay = delayed == 0 ? 0 : gapDelay / delayed; // of those who wait

    double delay = gapDelay;
    // Vehicles come at the same time in all lanes, and so often before there is a gap. Who waits is
    // let across when the motorist yields in every blocked lane.
    const double events = std::nearbyint(gapDelay * traffic / lanes);
    const double yield = std::clamp(in.yieldRate / 100.0, 0.0, 1.0);
    const double letAcross =
        std::pow(yield * blocked + 1 - blocked, lanes) - std::pow(1 - blocked, lanes);
    if (events > 0 && letAcross > 0) {
        const double vehicleHeadway = lanes / traffic;
        const double eachTime = std::min(letAcross / delayed, 1.0); // of those who still wait
        const double yielded = -std::expm1(events * std::log1p(-eachTime)); // to, in the end
        // The sum over all events. The first comes after half a headway.
        const double headways = yielded * (1 / eachTime - 0.5) - events * (1 - yielded);
        delay = delayed * (headways * vehicleHeadway + (1 - yielded) * waitingDelay);
    }
    if (!std::isfinite(delay)) throw FloatError("Invalid floating point operation");
    return {static_cast<float>(headway), static_cast<float>(blocked), static_cast<float>(delayed),
            static_cast<float>(waitingDelay), static_cast<float>(delay)};
}

char TWSCPedLOS(double delay) {
    constexpr std::pair<double, char> kLimits[] = {
        {5, 'A'}, {10, 'B'}, {20, 'C'}, {30, 'D'}, {45, 'E'}};
    if (delay < 0) return 'F';
    for (const auto& [limit, letter] : kLimits)
        if (delay <= limit) return letter;
    return 'F';
}
