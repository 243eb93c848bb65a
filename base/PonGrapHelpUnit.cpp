#include "PonGrapHelpUnit.h"
#include "ActivityLog.h"
#include "CodePageText.h"
#include <cstring>

bool StreetNameMatches(std::string_view name, std::string_view pattern) {
    if (pattern.empty()) return false;
    if (pattern.front() == '#')
        return UpperCase(name).find(UpperCase(pattern)) != std::string::npos;
    return SameText(name, pattern);
}

void Assert(bool condition, const std::string& message) {
    if (!condition) AddToActivityLog("Assert", message);
}

char DelayToLOS(double seconds) {
    if (seconds < 0 || seconds > 80) return 'F';
    if (seconds <= 10) return 'A';
    if (seconds <= 20) return 'B';
    if (seconds <= 35) return 'C';
    if (seconds <= 55) return 'D';
    return 'E';
}

bool BlockDiffers(const void* start, const void* end, const void* buffer) {
    return std::memcmp(start, buffer,
                       static_cast<const char*>(end) - static_cast<const char*>(start)) != 0;
}
