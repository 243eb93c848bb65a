#pragma once
#include <string>
#include <string_view>

// Refusals of the stop-control engines that are longer than the errorMessage of their records.

constexpr std::string_view kMinorsOnOneSide6th =
    "HCM 6th Edition does not support the intersection geometry. Minor approaches are expected on "
    "either side of major street.";
constexpr std::string_view kMinorsOnOneSide2010 =
    "HCM 2010 does not support the intersection geometry. Minor approaches are expected on either "
    "side of major street.";
constexpr std::string_view kNotAllStop6th =
    "HCM 6th Edition all-way stop-controlled intersection methodology requires all approaches to "
    "be stop-controlled.";
constexpr std::string_view kTooManyAllWayLanes6th =
    "HCM 6th Edition all-way stop-controlled intersection methodology supports maximum of three "
    "lanes.";

// What a record has kept of one of them, whole again; any other message as it is.
inline std::string WholeRefusal(std::string_view message) {
    constexpr std::size_t kLeastKept = 99;
    for (const std::string_view text :
         {kMinorsOnOneSide6th, kMinorsOnOneSide2010, kNotAllStop6th, kTooManyAllWayLanes6th})
        if (message.size() >= kLeastKept && text.starts_with(message)) return std::string(text);
    return std::string(message);
}
