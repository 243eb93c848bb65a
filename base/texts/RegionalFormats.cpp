#include "RegionalFormats.h"
#include <utility>

namespace {
RegionalFormats& Current() {
    static RegionalFormats formats;
    return formats;
}
} // namespace

const RegionalFormats& Regional() {
    return Current();
}

void SetRegional(RegionalFormats formats) {
    const auto year = formats.shortDate.find("yy");
    if (year != std::string::npos && formats.shortDate.find("yyyy") == std::string::npos)
        formats.shortDate.insert(year, "yy");
    if (formats.timeSeparator.empty()) formats.timeSeparator = ":";
    if (formats.amText.empty()) formats.amText = "am";
    if (formats.pmText.empty()) formats.pmText = "pm";
    Current() = std::move(formats);
}
