#include "ScheduleSearch.h"
#include <bit>
#include <tuple>

namespace firmware {

bool ScheduleSearch::ScheduleSearchSlice(std::span<const ScheduleRecord> schedule,
                                         const BcdTime& today, int entries) {
    const auto bit = [](unsigned number) { return number < 32 ? 1u << number : 0; };
    const uint32_t scheduleMonthBit = bit(FromBcd(today.month)),
                   scheduleDayBit = bit(today.dayOfWeek), scheduleDateBit = bit(FromBcd(today.day));
    const auto count = [](uint32_t bits) { return uint8_t(std::popcount(bits >> 1)); };
    for (; entries > 0 && scheduleScanIndex < schedule.size(); --entries, ++scheduleScanIndex) {
        const ScheduleRecord& record = schedule[scheduleScanIndex];
        const uint32_t months =
            record.timeBaseScheduleMonth ? uint32_t(record.timeBaseScheduleMonth) : 0xFFFE;
        const uint32_t dates =
            record.timeBaseScheduleDate ? uint32_t(record.timeBaseScheduleDate) : 0xFFFFFFFE;
        const uint32_t days = record.timeBaseScheduleDay;
        if (!(months & scheduleMonthBit) || !(days & scheduleDayBit) || !(dates & scheduleDateBit))
            continue;
        const std::tuple breadth(count(months), count(days), count(dates));
        if (breadth >= std::tuple(bestMonthCount, bestDayCount, bestDateCount)) continue;
        std::tie(bestMonthCount, bestDayCount, bestDateCount) = breadth;
        scheduleFound = 1;
        scheduleEntryIndex = scheduleScanIndex;
        activeDayPlanIndex = record.timeBaseScheduleDayPlan;
    }
    const bool scheduleScanWrapped = scheduleScanIndex >= schedule.size();
    if (scheduleScanWrapped) scheduleScanIndex = 0;
    return scheduleScanWrapped;
}

std::optional<DayPlanChoice> EventInForce(std::span<const DayPlan> plans, ConstBytes links,
                                          unsigned plan, const BcdTime& now) {
    if (plan >= plans.size()) return {};
    const int minuteOfDay = FromBcd(now.hour) * 60 + FromBcd(now.minute);
    std::optional<DayPlanChoice> choice;
    int latest = -1;
    for (const unsigned searched : {plan, links[plan] - 1u}) {
        if (searched >= plans.size()) continue;
        for (uint8_t index = 0; index < std::size(plans[searched].event); ++index) {
            const DayPlanEvent& event = plans[searched].event[index];
            const int begins = event.dayPlanHour * 60 + event.dayPlanMinute;
            if (!event.dayPlanActionNumber || begins > minuteOfDay || begins <= latest) continue;
            latest = begins;
            choice = {index, event.dayPlanActionNumber, uint16_t(begins)};
        }
    }
    return choice;
}

} // namespace firmware
