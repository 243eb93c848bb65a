#include "CountedTimes.h"
#include <algorithm>

static constexpr const char* kRepeated = "the same time is counted already";

void CountedTimes::Add(const CountFile& file, LeftOutLines& leftOut, int day, int time) {
    if (tables.empty() || tables.back().columns != file.Movements() ||
        tables.back().leftOut != &leftOut)
        tables.push_back({file.Movements(), &leftOut});
    records.push_back({day, static_cast<int16_t>(time), static_cast<int16_t>(file.duration),
                       file.IsStoredHour(), file.LineNumber(),
                       static_cast<uint32_t>(tables.size() - 1),
                       static_cast<uint32_t>(counts.size())});
    for (const CountFile::Column& column : *file.Movements()) {
        counts.push_back(file.CountIn(column));
        if (counts.back().quality == cqNone && column.number > 0)
            leftOut.Add(file.LineNumber(),
                        "\"" + file.GetFieldData(column.number) + "\" is no count");
    }
}

void CountedTimes::ForEach(const std::function<void(const Interval&)>& action) {
    const auto begin = [](const Record& record) {
        return std::tuple(record.day, record.time, record.duration, !record.isStored);
    };
    if (!std::ranges::is_sorted(records, {}, begin)) std::ranges::stable_sort(records, {}, begin);
    std::vector<Interval> day;
    for (auto from = records.cbegin(); from != records.cend();) {
        const auto to = std::find_if(from + 1, records.cend(), [from](const Record& other) {
            return other.day != from->day || other.time != from->time || from->time < 0 ||
                   other.duration != from->duration;
        });
        Merge(from, to, day.emplace_back());
        from = to;
        if (from != records.cend() && from->day == day.back().day) continue;
        LeaveOutOverlaps(day);
        std::ranges::for_each(day, action);
        day.clear();
    }
}

// Each movement once. A later count takes the place of one that is marked as worse.
void CountedTimes::Merge(Records::const_iterator from, Records::const_iterator to,
                         Interval& merged) const {
    merged.day = from->day;
    merged.time = from->time;
    merged.duration = from->duration;
    merged.isStored = from->isStored;
    merged.line = from->line;
    merged.leftOut = tables[from->table].leftOut;
    TMovementCounts& sum = merged.counts;
    for (auto record = from; record != to; ++record) {
        const auto& [columns, leftOut] = tables[record->table];
        auto count = counts.begin() + record->firstCount;
        bool repeats = false;
        for (const auto& [number, approach, movement] : *columns) {
            const auto [vehicles, quality] = *count++;
            if (vehicles == CountFile::kEmptyCell && to - from > 1) continue;
            const bool isCounted = sum.intervals[approach][movement] > 0;
            if (isCounted && quality >= sum.quality[approach][movement]) {
                repeats = repeats || number > 0;
                continue;
            }
            sum.Set(approach, movement, std::max(vehicles, 0), quality);
            sum.intervals[approach][movement] = 1;
        }
        if (repeats) leftOut->Add(record->line, kRepeated);
    }
    if (to - from > 1) sum.SumUp();
}

void CountedTimes::LeaveOutOverlaps(std::vector<Interval>& day) {
    const auto isAsLong = [&](const Interval& each) {
        return each.duration == day.front().duration;
    };
    if (std::ranges::all_of(day, isAsLong)) return;
    std::set<const Interval*> leftOut;
    for (const Interval& hour : day) {
        std::vector<const Interval*> inside;
        TMovementCounts sum;
        for (const Interval& part : day)
            if (part.duration < hour.duration && hour.time >= 0 && part.time >= hour.time &&
                part.time < hour.time + hour.duration && !leftOut.contains(&part)) {
                inside.push_back(&part);
                sum.Add(part.counts);
            }
        if (inside.empty()) continue;
        if (!hour.isStored || sum.counts == hour.counts.counts) {
            hour.leftOut->Add(hour.line, kRepeated);
            leftOut.insert(&hour);
            continue;
        }
        for (const Interval* part : inside)
            part->leftOut->Add(part->line, "an hour that was written later holds");
        leftOut.insert(inside.begin(), inside.end());
    }
    std::vector<Interval> others;
    for (const Interval& each : day)
        if (!leftOut.contains(&each)) others.push_back(each);
    day = std::move(others);
}
