#pragma once
#include <QString>

namespace quillon {

// A time of the run, in ticks, on a clock of twelve hours. "h" or "hh", "mm", "ss" and "A/P" stand
// for its parts.
QString ClockText(int32_t time, QString format);

} // namespace quillon
