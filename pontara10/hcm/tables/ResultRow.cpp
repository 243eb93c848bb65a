#include "ResultRow.h"
#include "Arithmetic.h"
#include "NumberTexts.h"
#include "PonApproachUnit.h"
#include <algorithm>

namespace {
double Factor(int decimals) {
    return std::pow(10.0, std::max(decimals, 0));
}
} // namespace

std::string RowFormat::Printed(const Figure& figure) const {
    if (figure.kind != Figure::Kind::Number) return figure.text;
    if (input == Input::Check) return figure.number ? "Yes" : "No";
    if (input != Input::Choice) return FixedToStr(figure.number, decimals);
    return figure.number >= 0 && figure.number < std::ssize(choices) ? choices[figure.number]
                                                                     : std::string();
}

int Scaled(double value, int decimals) {
    constexpr double kLargest = std::numeric_limits<int32_t>::max();
    return Round(std::clamp(value * Factor(decimals), -kLargest, kLargest));
}

std::string HalvesAway(double value, int decimals) {
    return FloatToStrFixed(decimals, std::round(value * Factor(decimals)) / Factor(decimals));
}

double RoundToDecimals(double value, int n) {
    return std::trunc(value * Factor(n) + 0.5) / Factor(n);
}

const char* RightChannelName(const TCApproach& approach) {
    constexpr std::array kNames = {"None", "Yield", "Free", "Stop", "Signal"};
    return approach.mRightChannelType < kNames.size() ? kNames[approach.mRightChannelType] : "-";
}
