#include "Counts.h"
#include "NumberTexts.h"
#include "TextFields.h"

namespace ostrel {

std::optional<double> ReadCount(std::string_view text) {
    const auto count = NumberIn(text);
    return count && *count >= 0 && *count <= kLargestCount ? count : std::nullopt;
}

std::string FormatTimeOfDay(Time time) {
    const auto seconds = static_cast<int32_t>((time % kDay + kDay) % kDay);
    return IntToStrZeroPad(seconds / 3600, 2) + ':' + IntToStrZeroPad(seconds / 60 % 60, 2) + ':' +
           IntToStrZeroPad(seconds % 60, 2);
}

UnitVolume::UnitVolume() : DomainObject("UnitVolume") {
    Register("unitVolumeID", unitVolumeID,
             {{"type", type},
              {"movement", movement},
              {"beginTime", beginTime},
              {"endTime", endTime},
              {"volume", volume}});
}

UnitVolume::UnitVolume(Time begin, Time end, int32_t counted, int32_t ofMovement) : UnitVolume() {
    beginTime.value = begin;
    endTime.value = end;
    volume.value = counted;
    movement.value = ofMovement;
}

double UnitVolume::GetVolumeInTimeOfDayWindow(Time from, Time to) const {
    if (from > to) return 0;
    const Time start = from % kDay, end = to % kDay;
    if (from / kDay >= to / kDay) return GetVolumeInWindow(start, end);
    if ((to - from) / kDay > 1 || end > start) return GetVolumeInWindow(0, kDay);
    return GetVolumeInWindow(0, end) + GetVolumeInWindow(start, kDay);
}

Delay::Delay() : DomainObject("Delay") {
    Register("delayID", delayID,
             {{"beginTime", beginTime}, {"endTime", endTime}, {"delayTime", delayTime}});
}

Delay::Delay(Time begin, Time end, double minutes) : Delay() {
    beginTime.value = begin;
    endTime.value = end;
    delayTime.value = minutes;
}

Gap::Gap() : DomainObject("Gap") {
    Register(
        "gapID", gapID,
        {{"beginTime", beginTime}, {"endTime", endTime}, {"lo", lo}, {"hi", hi}, {"count", count}});
}

Gap::Gap(Time begin, Time end, int32_t counted) : Gap() {
    beginTime.value = begin;
    endTime.value = end;
    count.value = counted;
}

} // namespace ostrel
