#include "CountedTimes.h"
#include <algorithm>

static bool IsCounted(const Count& cell) {
    return cell.vehicles != CountFile::kEmptyCell && cell.quality != cqNone;
}
// A 0 for a whole hour may be a spreadsheet's sum of cells that nobody has filled in.
static bool TellsOfLeg(const Count& cell, int duration) {
    return IsCounted(cell) && cell.quality < cqBad &&
           (cell.vehicles > 0 || duration < 4 * kQuarterHour);
}

void CountedTimes::Add(const CountFile& file, LeftOutLines& leftOut, int day, int time) {
    if (tables.empty() || tables.back().read != file.CurrentTable() ||
        tables.back().leftOut != &leftOut)
        tables.push_back({file.CurrentTable(), &leftOut, ""});
    Table& table = tables.back();
    if (time < 0 && table.noTimeText.empty()) table.noTimeText = file.NoTimeText();
    const auto firstCount = static_cast<uint32_t>(counts.size());
    bool isFilled = file.IsStoredHour(); // its volumes of 0 are empty
    Legs legs;
    int64_t vehicles = 0;
    for (const CountFile::Column& column : table.read->movements) {
        counts.push_back(file.CountIn(column));
        isFilled = isFilled || IsCounted(counts.back());
        if (TellsOfLeg(counts.back(), file.duration))
            legs.set(static_cast<std::size_t>(column.approach));
        vehicles += std::max<int>(counts.back().vehicles, 0);
        if (counts.back().quality == cqNone && column.number > 0)
            leftOut.Add(file.LineNumber(),
                        "\"" + file.GetFieldData(column.number) + "\" is no count");
    }
    records.push_back({day, static_cast<int16_t>(time), static_cast<int16_t>(file.duration),
                       file.IsStoredHour(), table.read->isOfAllVehicles, isFilled,
                       file.LineNumber(), static_cast<uint32_t>(tables.size() - 1), firstCount});
    if (isFilled) NoteCounted(day, time, file.duration, legs, vehicles);
}

void CountedTimes::AddBeside(const CountFile& file, int day, int time) {
    bool isFilled = false;
    Legs legs;
    int64_t vehicles = 0;
    for (const CountFile::Column& column : file.CurrentTable()->movements) {
        const Count cell = file.CountIn(column);
        isFilled = isFilled || IsCounted(cell);
        if (TellsOfLeg(cell, file.duration)) legs.set(static_cast<std::size_t>(column.approach));
        vehicles += std::max<int>(cell.vehicles, 0);
    }
    if (isFilled) NoteCounted(day, time, file.duration, legs, vehicles);
}

static CountedQuarters::Hours HoursOf(int time, int duration) {
    CountedQuarters own;
    own.Add(std::max(time, 0), duration); // a day's only row may have no time
    return own.InHours();
}

void CountedTimes::NoteCounted(int day, int time, int duration, Legs legs, int64_t vehicles) {
    const Hours own = HoursOf(time, duration);
    CountedDay& known = counted[day];
    if (time >= 0 && duration < 4 * kQuarterHour) {
        known.quarters.Add(time, duration);
        // Where ten come in a quarter hour, none in the next one is hardly chance.
        if (vehicles * kQuarterHour >= int64_t{10} * duration) known.busy.Add(time, duration);
    }
    for (int leg = 1; leg <= 9; ++leg)
        if (legs.test(static_cast<std::size_t>(leg))) known.ofLegs[leg] |= own;
}

const CountedTimes::CountedDay& CountedTimes::CountedOn(int day) const {
    static const CountedDay nobody;
    const auto known = counted.find(day);
    return known == counted.end() ? nobody : known->second;
}

void CountedTimes::ForEach(const std::function<void(const Interval&)>& action, bool ofGivenDays) {
    // Earlier versions wrote an hour again where they didn't know it below another's table.
    const auto begin = [this](const Record& record) {
        const bool mayBeFormer = record.isStored && tables[record.table].read->isBelowOthers;
        return std::tuple(record.day, record.time, record.duration, !record.isStored, mayBeFormer,
                          !record.isOfAllVehicles);
    };
    if (!std::ranges::is_sorted(records, {}, begin)) std::ranges::stable_sort(records, {}, begin);
    HoursOfLegs everCounted;
    for (const auto& [day, known] : counted)
        for (int leg = 1; leg <= 9; ++leg) everCounted[leg] |= known.ofLegs[leg];
    Legs uneven;
    for (const auto& [day, known] : counted)
        for (int leg = 1; leg <= 9; ++leg)
            if (known.ofLegs[leg] != everCounted[leg]) uneven.set(static_cast<std::size_t>(leg));
    Day day;
    for (auto from = records.cbegin(); from != records.cend();) {
        const auto to = std::find_if(from + 1, records.cend(), [from](const Record& other) {
            return other.day != from->day || other.time != from->time || from->time < 0 ||
                   other.duration != from->duration;
        });
        Merge(from, to, day.emplace_back());
        from = to;
        if (from != records.cend() && from->day == day.back().day) continue;
        LeaveOutOverlaps(day);
        LeaveOutUnfilled(day);
        LeaveOutUndated(day, ofGivenDays);
        LeaveOutUntimed(day);
        FindUncountedLegs(day, everCounted, uneven);
        std::ranges::for_each(day, action);
        day.clear();
    }
}

// Each movement once. A later count takes the place of one that is marked as worse, but not one of
// some vehicles that of all.
void CountedTimes::Merge(Records::const_iterator from, Records::const_iterator to,
                         Interval& merged) const {
    merged.day = from->day;
    merged.time = from->time;
    merged.duration = from->duration;
    merged.isStored = from->isStored;
    merged.line = from->line;
    merged.table = from->table;
    TMovementCounts& sum = merged.counts;
    for (auto record = from; record != to; ++record) {
        const Table& table = tables[record->table];
        const bool isOfSome = from->isOfAllVehicles && !record->isOfAllVehicles;
        auto count = counts.begin() + record->firstCount;
        bool repeats = false;
        for (const auto& [number, approach, movement] : table.read->movements) {
            const bool isFilled = IsCounted(*count);
            if (isFilled) merged.countedLegs.set(static_cast<std::size_t>(approach));
            Interval::Cells& cells = merged.cells[approach][movement];
            cells = std::max(cells, isFilled ? Interval::Filled : Interval::AllEmpty);
            const auto [vehicles, quality] = *count++;
            if (vehicles == CountFile::kEmptyCell && to - from > 1) continue;
            const bool isCounted = sum.intervals[approach][movement] > 0;
            if (isCounted && (isOfSome || quality >= sum.quality[approach][movement])) {
                repeats = repeats || number > 0;
                continue;
            }
            sum.Set(approach, movement, std::max(vehicles, 0), quality);
            sum.intervals[approach][movement] = 1;
        }
        if (repeats) table.leftOut->Add(record->line, RepeatedIn(from->table, record->table));
    }
    if (to - from > 1) sum.SumUp();
}

void CountedTimes::LeaveOut(const Interval& interval, const std::string& reason,
                            LeftOutLines::Loss loss) const {
    tables[interval.table].leftOut->Add(interval.line, reason, loss);
}

void CountedTimes::LeaveOutEmpty(const Interval& interval) const {
    LeaveOut(interval, "nothing is counted there", LeftOutLines::OfEmptyRows);
}

std::string CountedTimes::RepeatedIn(uint32_t table, uint32_t own) const {
    const std::string text = "the same time is counted already";
    if (table == own) return text;
    const CountFile::Table& other = *tables[table].read;
    return text + " in the table of line " + std::to_string(other.line) +
           (other.title.empty() ? "" : ", below \"" + other.title + "\"");
}

void CountedTimes::LeaveOutUnfilled(Day& day) const {
    std::erase_if(day, [this](const Interval& each) {
        if (each.isStored || each.countedLegs.any()) return false;
        const bool isPartOfHour = each.time >= 0 && each.duration < 4 * kQuarterHour;
        if (isPartOfHour && CountedOn(each.day).quarters.Surround(each.time) && !IsGap(each))
            return false;
        LeaveOutEmpty(each);
        return true;
    });
}

// Whether a camera has failed: its day is busy before and afterwards, and another, on which the
// same streets were counted, all that hour. It may have failed and come back within a quarter hour,
// which then has few vehicles.
bool CountedTimes::IsGap(const Interval& empty) const {
    const CountedDay& own = CountedOn(empty.day);
    return own.busy.Surround(empty.time, 6) && std::ranges::any_of(counted, [&](const auto& other) {
               constexpr auto isCounted = [](const Hours& ofLeg) { return ofLeg.any(); };
               return other.first != empty.day && other.second.busy.FillHourOf(empty.time) &&
                      std::ranges::equal(other.second.ofLegs, own.ofLegs, {}, isCounted, isCounted);
           });
}

// Whether they are of another day, nobody knows.
void CountedTimes::LeaveOutUndated(Day& day, bool ofGivenDays) const {
    if (day.empty() || day.front().day >= 0) return;
    CountedQuarters dated;
    bool isWritten = false;
    for (const Record& each : records) {
        if (each.day < 0 || each.time < 0 || !each.isFilled) continue;
        dated.Add(each.time, each.duration);
        isWritten = isWritten || each.isStored;
    }
    std::erase_if(day, [&](const Interval& each) {
        const bool again = (isWritten && ofGivenDays) ||
                           (each.time < 0 ? dated.Any() : dated.Overlap(each.time, each.duration));
        if (again) LeaveOut(each, "counts that have a date hold over one without");
        return again;
    });
}

// One row may be a day's peak hour; of several nobody knows what they are.
void CountedTimes::LeaveOutUntimed(Day& day) const {
    const auto timed =
        std::ranges::find_if(day, [](const Interval& each) { return each.time >= 0; });
    if (timed == day.end() && day.size() < 2) return;
    for (auto each = day.begin(); each != timed; ++each)
        LeaveOut(*each, tables[each->table].noTimeText);
    day.erase(day.begin(), timed);
}

// Whether a longer count of all vehicles has what its parts have, and more.
static bool Covers(const CountedTimes::Interval& sum,
                   const std::vector<const CountedTimes::Interval*>& parts,
                   const TMovementCounts& ofParts) {
    bool lacksSome = std::ranges::any_of(parts, [&](const CountedTimes::Interval* part) {
        return part->time + part->duration > sum.time + sum.duration;
    });
    ForEachMovement([&](int approach, int movement) {
        lacksSome =
            lacksSome || ofParts.counts[approach][movement] > sum.counts.counts[approach][movement];
    });
    return !lacksSome && sum.counts.total > ofParts.total;
}

void CountedTimes::LeaveOutOverlaps(Day& day) const {
    const auto isAsLong = [&](const Interval& each) {
        return each.duration == day.front().duration;
    };
    if (std::ranges::all_of(day, isAsLong)) return;
    const auto isOfAllVehicles = [this](const Interval* each) {
        return tables[each->table].read->isOfAllVehicles;
    };
    const auto isFilled = [](const Interval* each) { return each->countedLegs.any(); };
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
        // Only the hours of a form were typed. A 0 may be a spreadsheet's sum of its empty
        // quarters: the program leaves the cells of its own hours without traffic empty.
        const bool isOwnHour = hour.isStored && !isFilled(&hour);
        const bool isFormsHour = (hour.counts.total > 0 || isOwnHour) &&
                                 std::ranges::none_of(inside, isFilled) &&
                                 !CountedOn(hour.day).quarters.Overlap(hour.time, hour.duration);
        if (inside.empty() || isFormsHour) continue;
        const bool holds = hour.isStored ? sum.counts != hour.counts.counts
                                         : isOfAllVehicles(&hour) &&
                                               std::ranges::none_of(inside, isOfAllVehicles) &&
                                               Covers(hour, inside, sum);
        if (!holds) {
            if (hour.isStored || isFilled(&hour))
                LeaveOut(hour, RepeatedIn(inside.front()->table, hour.table));
            else
                LeaveOutEmpty(hour);
            leftOut.insert(&hour);
            continue;
        }
        for (const Interval* part : inside)
            LeaveOut(*part, hour.isStored ? "an hour that was written later holds"
                                          : RepeatedIn(hour.table, part->table));
        leftOut.insert(inside.begin(), inside.end());
    }
    std::vector<Interval> others;
    for (const Interval& each : day)
        if (!leftOut.contains(&each)) others.push_back(each);
    day = std::move(others);
}

// The hours in which a leg's empty cells say nothing, since another day has counts: a day without
// any of the leg, at whatever time the other has them; a morning or an evening without any, and an
// hour without one before, in and behind it, where the other has them then.
static CountedQuarters::Hours UncountedHours(CountedQuarters::Hours ofDay,
                                             CountedQuarters::Hours ofLeg,
                                             CountedQuarters::Hours everCounted) {
    if (ofLeg.none() && everCounted.any()) return ~CountedQuarters::Hours();
    CountedQuarters::Hours uncounted = everCounted & ~(ofLeg | ofLeg << 1 | ofLeg >> 1), period;
    for (std::size_t hour = 0; hour <= ofDay.size(); ++hour) {
        if (hour < ofDay.size() && ofDay.test(hour)) {
            period.set(hour);
            continue;
        }
        if ((period & ofLeg).none() && (period & everCounted).any()) uncounted |= period;
        period.reset();
    }
    return uncounted;
}

void CountedTimes::FindUncountedLegs(Day& day, const HoursOfLegs& everCounted, Legs uneven) const {
    if (day.empty()) return;
    HoursOfLegs ofLegs = CountedOn(day.front().day).ofLegs;
    Hours ofDay;
    for (const Interval& each : day) {
        const Hours own = HoursOf(each.time, each.duration);
        ofDay |= own;
        for (int leg = 1; leg <= 9; ++leg)
            if (each.countedLegs.test(static_cast<std::size_t>(leg)) && each.counts.worst < cqBad)
                ofLegs[leg] |= own;
    }
    for (const Hours& ofLeg : ofLegs) ofDay |= ofLeg;
    for (int leg = 1; leg <= 9; ++leg) {
        const auto bit = static_cast<std::size_t>(leg);
        if (!uneven.test(bit)) continue;
        const Hours uncounted = UncountedHours(ofDay, ofLegs[leg], everCounted[leg]);
        for (Interval& each : day) {
            each.unevenLegs.set(bit, ofLegs[leg].any());
            const auto hour = static_cast<std::size_t>(std::max(each.time, 0) / 60);
            if (!each.countedLegs.test(bit)) each.uncountedLegs.set(bit, uncounted.test(hour));
        }
    }
}
