#include "ErrorMemoLines.h"
#include <algorithm>
#include <array>
#include <limits>
#include <tuple>

namespace {
constexpr std::array<const char*, 6> kTypes = {"Fatal",   "Error", "Warning",
                                               "Volumes", "Info",  "Tip"};
constexpr int kInfo = 4, kTip = 5, kOther = 100;
} // namespace

void ErrorMemoLines::Clear() {
    lines.clear();
    infos = tips = 0;
}

void ErrorMemoLines::Add(const std::string& type, int node, const std::string& text) {
    const auto known = std::find(kTypes.begin(), kTypes.end(), type);
    const int order = known == kTypes.end() ? kOther : static_cast<int>(known - kTypes.begin());
    int number = 0;
    if (order == kInfo) number = ++infos;
    if (order == kTip) number = ++tips;
    std::string line = type;
    if (number > 0) line += " " + std::to_string(number);
    line += node != 0 ? "\tNd. " + std::to_string(node) + "\t" : "\t\t";
    lines.push_back({order, number, node, line + " " + text});
}

void ErrorMemoLines::SortByType() {
    std::stable_sort(lines.begin(), lines.end(), [](const Line& a, const Line& b) {
        return std::tie(a.order, a.number) < std::tie(b.order, b.number);
    });
}

void ErrorMemoLines::SortByNode() {
    const auto place = [](const Line& line) {
        return line.node != 0 ? line.node : std::numeric_limits<int>::max();
    };
    std::stable_sort(lines.begin(), lines.end(),
                     [&](const Line& a, const Line& b) { return place(a) < place(b); });
}
