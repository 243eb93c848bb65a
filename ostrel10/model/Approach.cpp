#include "Approach.h"
#include "HourStarts.h"
#include "TextFields.h"

namespace ostrel {
namespace {

template <typename Record>
Record* FindInterval(const CollectionOf<Record>& records, Time begin, Time end) {
    return records.FindIf([&](const Record& each) {
        return each.beginTime.value == begin && each.endTime.value == end;
    });
}

UnitVolume* FindMovement(const CollectionOf<UnitVolume>& records, Time begin, int32_t movement) {
    return records.FindIf([&](const UnitVolume& each) {
        return each.beginTime.value == begin && each.movement.value == movement;
    });
}

template <typename Counts>
double Sum(const CollectionOf<UnitVolume>& records, Time from, Time to, Counts counts) {
    double sum = 0;
    const bool withinTheDay = from >= 0 && to < kDay; // nearly every window, and much the quicker
    for (const UnitVolume& record : records) {
        const double share = withinTheDay ? record.GetVolumeInWindow(from, to)
                                          : record.GetVolumeInTimeOfDayWindow(from, to);
        if (share != 0 && counts(record.movement.value)) sum += share;
    }
    return sum;
}

// With the part of it that lies in the hour
template <typename Action>
void ForEachDelayInHour(const CollectionOf<Delay>& delays, Time start, Action action) {
    for (const Time from :
         {start, start - kDay}) // an hour past midnight goes on at the day's start
        for (const Delay& delay : delays) {
            const Time begin = std::max(delay.beginTime.value, from),
                       end = std::min(delay.endTime.value, from + kHour);
            if (begin < end) action(delay, begin, end);
        }
}

auto Only(int32_t wanted) {
    return [wanted](int32_t movement) { return movement == wanted; };
}

auto IncludedIn(const Approach& approach) {
    return [&approach](int32_t movement) { return approach.Includes(movement); };
}

bool Any(int32_t) {
    return true;
}

} // namespace

Approach::Approach() : DomainObject("Approach") {
    Register("approachID", approachID,
             {{"direction", direction},
              {"include", include},
              {"includedMovements", includedMovements},
              {"leftLanes", leftLanes},
              {"thruLanes", thruLanes},
              {"rightLanes", rightLanes},
              {"totalLanes", totalLanes},
              {"sharing", sharing},
              {"leftShare", leftShare},
              {"thruShare", thruShare},
              {"rightShare", rightShare},
              {"pct85Speed", pct85Speed},
              {"speedLimit", speedLimit},
              {"adjCoordSignal", adjCoordSignal},
              {"adjIntDist", adjIntDist},
              {"major", major},
              {"acceptablePlatooning", acceptablePlatooning},
              {"medianRefuge", medianRefuge},
              {"lYearlyGrowthPct", lYearlyGrowthPct},
              {"tYearlyGrowthPct", tYearlyGrowthPct},
              {"rYearlyGrowthPct", rYearlyGrowthPct},
              {"vehicleVolumes", vehicleVolumes},
              {"weekendVehicleVolumes", weekendVehicleVolumes},
              {"pedVolumes", pedVolumes},
              {"bicycleVolumes", bicycleVolumes},
              {"trainVolumes", trainVolumes},
              {"gaps1", gaps1},
              {"gaps2", gaps2},
              {"delays", delays},
              {"crossingRailMovements", crossingRailMovements},
              {"trackDistance", trackDistance},
              {"busesPercentage", busesPercentage},
              {"trucksPercentage", trucksPercentage},
              {"unknownTrainArrivalTimes", unknownTrainArrivalTimes}});
}

void Approach::BeginCounts() {
    if (!include.IsSet() && vehicleVolumes.GetCount() == 0) include.SetQuietly(1);
}

void Approach::UpdateDerivedValues() {
    const auto lanesOf = [this](int32_t movements) {
        const auto lanes = [&](int32_t movement, const IntProperty& count) {
            return movements & movement ? count.value : 0.0;
        };
        return Truncated(lanes(kLeft, leftLanes) + lanes(kThrough, thruLanes) +
                         lanes(kRight, rightLanes));
    };
    totalLanes.value = lanesOf(includedMovements.value);
    railCrossingLanes = lanesOf(includedMovements.value & crossingRailMovements.value);
}

void Approach::UpdateLaneTotals() {
    UpdateDerivedValues();
    Announce();
}

bool Approach::BringsTraffic() const {
    return totalLanes.value > 0 || !GetVehicleVolumeTimes().empty();
}

std::string Approach::GetDirectionText() const {
    const int index = GetDirectionIndex();
    return index < 0 ? "" : kDirections[index].boundText;
}

UnitVolume* Approach::FindVehicleVolume(Time begin, int32_t movement) const {
    return FindMovement(vehicleVolumes, begin, movement);
}

UnitVolume* Approach::FindWeekendVehicleVolume(Time begin, int32_t movement) const {
    return FindMovement(weekendVehicleVolumes, begin, movement);
}

UnitVolume* Approach::FindPedVolume(Time begin, Time end) const {
    return FindInterval(pedVolumes, begin, end);
}

UnitVolume* Approach::FindBicycleVolume(Time begin, Time end) const {
    return FindInterval(bicycleVolumes, begin, end);
}

Delay* Approach::FindDelay(Time begin, Time end) const {
    return FindInterval(delays, begin, end);
}

Gap* Approach::FindGap(Time begin, Time end, bool secondList) const {
    return FindInterval(secondList ? gaps2 : gaps1, begin, end);
}

double Approach::GetVolumeInHour(Time start) const {
    return Sum(vehicleVolumes, start, start + kHour, IncludedIn(*this));
}

double Approach::GetMovementVolumeInHour(Time start, int32_t movement) const {
    return GetMovementVolumeInWindow(start, start + kHour, movement);
}

double Approach::GetWeekendVolumeInHour(Time start) const {
    return Sum(weekendVehicleVolumes, start, start + kHour, IncludedIn(*this));
}

double Approach::GetWeekendMovementVolumeInHour(Time start, int32_t movement) const {
    return Sum(weekendVehicleVolumes, start, start + kHour, Only(movement));
}

double Approach::GetMovementVolumeInWindow(Time from, Time to, int32_t movement) const {
    return Sum(vehicleVolumes, from, to, Only(movement));
}

double Approach::GetPedVolumeInHour(Time start) const {
    return Sum(pedVolumes, start, start + kHour, Any);
}

double Approach::GetBicycleVolumeInHour(Time start) const {
    return Sum(bicycleVolumes, start, start + kHour, Any);
}

double Approach::GetTrainVolumeInHour(Time start) const {
    return Sum(trainVolumes, start, start + kHour, Any);
}

int32_t Approach::GetTrainsPerDay() const {
    double trains = 0;
    for (const UnitVolume& record : trainVolumes) trains += record.volume.value;
    return Truncated(trains);
}

double Approach::GetDelayInHour(Time start) const {
    double total = 0;
    ForEachDelayInHour(delays, start, [&](const Delay& delay, Time begin, Time end) {
        total += delay.delayTime.value * Sum(vehicleVolumes, begin, end, IncludedIn(*this));
    });
    return total;
}

bool Approach::HasDelayInHour(Time start) const {
    bool any = false;
    ForEachDelayInHour(delays, start, [&](const Delay&, Time, Time) { any = true; });
    return any;
}

int32_t Approach::GetGapCountInHour(Time start, bool secondList) const {
    const auto within = [](const Gap& gap, Time from, Time to) {
        return DateTimeProperty::IsBetween(gap.beginTime.value, from, to) &&
               gap.endTime.value <= to && gap.endTime.value > from;
    };
    const Time end = start + kHour;
    std::optional<double> count;
    for (const Gap& gap : secondList ? gaps2 : gaps1)
        if (within(gap, start, std::min(end, kDay)) || (end > kDay && within(gap, 0, end - kDay)))
            count = count.value_or(0) + gap.count.value;
    return count ? Truncated(*count) : -1;
}

Times Approach::GetVehicleVolumeTimes() const {
    HourStarts starts;
    for (const UnitVolume& record : vehicleVolumes)
        if (record.volume.value > 0) starts.Add(record.beginTime.value);
    return starts.Sorted();
}

Times Approach::GetWeekendVolumeTimes() const {
    return HourStarts().AddBeginTimes(weekendVehicleVolumes).Sorted();
}

Times Approach::GetPedVolumeTimes() const {
    return HourStarts().AddBeginTimes(pedVolumes).Sorted();
}

Times Approach::GetBicycleVolumeTimes() const {
    return HourStarts().AddBeginTimes(bicycleVolumes).Sorted();
}

Times Approach::GetGapTimes() const {
    return HourStarts().AddBeginTimes(gaps1).AddBeginTimes(gaps2).Sorted();
}

Times Approach::GetDelayTimes() const {
    return HourStarts().AddBeginTimes(delays).Sorted();
}

} // namespace ostrel
