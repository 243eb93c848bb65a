#include "ClockText.h"
#include "SimUnits.h"
#include "Wrapping.h"

namespace quillon {

QString ClockText(int32_t time, QString format) {
    const int seconds = ModCycle(time, 24 * kTicksPerHour) / 10, hours = seconds / 3600,
              onDial = (hours + 11) % 12 + 1;
    const auto twoDigits = [](int value) { return QString::number(value).rightJustified(2, '0'); };
    return format.replace("hh", twoDigits(onDial))
        .replace("h", QString::number(onDial))
        .replace("mm", twoDigits(seconds / 60 % 60))
        .replace("ss", twoDigits(seconds % 60))
        .replace("A/P", hours < 12 ? "A" : "P");
}

} // namespace quillon
