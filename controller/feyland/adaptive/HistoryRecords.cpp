#include "adaptive/HistoryRecords.h"
#include <cstdarg>
#include <cstdio>

namespace feyland {
namespace {

int TakeOutboxSlot(HistoryOutbox& outbox) {
    for (int slot = 0; slot < int(std::size(outbox.slot)); ++slot)
        if (!outbox.slot[slot].inUse) {
            outbox.slot[slot].inUse = 1;
            return slot;
        }
    return -1;
}

// Written straight into a slot of its own; without one, nowhere.
class Statement {
public:
    Statement(Station& station, const char* head)
        : station(station), slot(TakeOutboxSlot(station.state.module.historyOutbox)) {
        if (slot >= 0) rest = station.state.module.historyOutbox.slot[slot].text;
        Append("%s", head);
    }

    [[gnu::format(printf, 2, 3)]] void Append(const char* format, ...) {
        if (rest.empty()) return;
        va_list values;
        va_start(values, format);
        const int length = std::vsnprintf(rest.data(), rest.size(), format, values);
        va_end(values);
        rest = rest.subspan(std::min(size_t(length), rest.size()));
    }
    void BeginValues(const char* keyword, const SslRecord& record) {
        const HostCalendar now = CalendarOf(station.hostClock());
        Append("%s", keyword);
        Append("%d,", record.sslIndex + 1);
        Append("'%4d/%02d/%02d %02d:%02d:%02d'", now.year, now.month, now.day, now.hour, now.minute,
               now.second);
    }
    void Value(int value) { Append(",%d", value); }
    void Values(ConstBytes values) {
        for (const uint8_t value : values) Value(value);
    }
    int Close() {
        Append(")");
        return slot;
    }

private:
    Station& station;
    const int slot;
    std::span<char> rest;
};

int WriteArrivals(Station& station, const SslRecord& record, const char* head, ConstBytes samples) {
    Statement statement(station, head);
    for (int column = 0; column < kArrivalSamples; ++column) statement.Append(",d%d", column);
    statement.BeginValues(") values ( ", record);
    statement.Value(record.arrivalCount);
    statement.Values(samples);
    return statement.Close();
}

int WriteVolumeRecord(Station& station, const SslRecord& record) {
    return WriteArrivals(station, record, "INSERT INTO VOLUME (ID, CURRDT, COORDDUR ",
                         record.arrivalVolume);
}

int WriteOccupancyRecord(Station& station, const SslRecord& record) {
    return WriteArrivals(station, record, "INSERT INTO OCCUPANCY (ID, CURRDT, COORDDUR ",
                         record.arrivalOccupancy);
}

int WritePatternRecord(Station& station, const SslRecord& record) {
    Statement statement(
        station,
        "INSERT INTO PATCMD (ID, CURRDT, IMPTIME, CYCLE, OFFSET, S0, S1, S2, S3, S4, S5, S6, S7  ");
    statement.BeginValues(") VALUES ( ", record);
    statement.Value(int32_t(record.pattern.activeStartTime));
    statement.Value(record.pattern.activeCycleLength);
    statement.Value(record.pattern.activeOffset);
    statement.Values(record.pattern.splits);
    return statement.Close();
}

int WriteGreenUtilRecord(Station& station, const SslRecord& record) {
    Statement statement(station, "INSERT INTO GRNUTIL (ID, CURRDT, STATTIME, SG0, SG1, SG2, SG3, "
                                 "SG4, SG5, SG6, SG7, GU0, GU1, "
                                 "GU2, GU3, GU4, GU5, GU6, GU7 ");
    statement.BeginValues(") VALUES ( ", record);
    statement.Value(int32_t(record.controllerTime));
    statement.Values(record.smoothedGreenUtil);
    statement.Values(record.rawGreenUtil);
    return statement.Close();
}

} // namespace

void WriteHistoryRecords(Station& station, const SslRecord& record) {
    WritePatternRecord(station, record);
    WriteGreenUtilRecord(station, record);
    WriteVolumeRecord(station, record);
    WriteOccupancyRecord(station, record);
}

} // namespace feyland
