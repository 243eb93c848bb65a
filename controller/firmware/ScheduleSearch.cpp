#include "ScheduleSearch.h"
#include <bit>
#include <tuple>

namespace firmware {

bool ScheduleSearch::Scan(std::span<const ScheduleRecord> schedule, const BcdTime& today, int entries) {
    const auto names = [](uint32_t bits, unsigned number) { return number < 32 && bits >> number & 1; };
    const auto count = [](uint32_t bits) { return uint8_t(std::popcount(bits >> 1)); };
    for (; entries > 0 && cursor < schedule.size(); --entries, ++cursor) {
        const ScheduleRecord& record = schedule[cursor];
        const uint32_t months = record.timeBaseScheduleMonth ? uint32_t(record.timeBaseScheduleMonth) : 0xFFFE;
        const uint32_t dates = record.timeBaseScheduleDate ? uint32_t(record.timeBaseScheduleDate) : 0xFFFFFFFE;
        const uint32_t days = record.timeBaseScheduleDay;
        if (!names(months, FromBcd(today.month)) || !names(days, today.dayOfWeek) || !names(dates, FromBcd(today.day))) continue;
        const std::tuple breadth(count(months), count(days), count(dates));
        if (breadth >= std::tuple(bestMonths, bestDays, bestDates)) continue;
        std::tie(bestMonths, bestDays, bestDates) = breadth;
        found = 1;
        entry = cursor;
        dayPlan = record.timeBaseScheduleDayPlan;
    }
    if (cursor < schedule.size()) return false;
    cursor = 0;
    return true;
}

std::optional<DayPlanChoice> EventInForce(std::span<const DayPlan> plans, ConstBytes links, unsigned plan, const BcdTime& now) {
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
            choice = {index, event.dayPlanActionNumber};
        }
    }
    return choice;
}

} // namespace firmware
