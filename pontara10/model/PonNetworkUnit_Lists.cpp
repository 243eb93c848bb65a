#include "CodePageText.h"
#include "NumberTexts.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <array>
#include <cctype>

namespace {

constexpr std::array kControlTypeNames = {"Pretimed",
                                          "Actuated-Uncoordinated",
                                          "Semi Act-Uncoord",
                                          "Actuated-Coordinated",
                                          "Unsignalized",
                                          "Roundabout",
                                          "Multiple",
                                          "None",
                                          "Bend",
                                          "Reserved"};

void AddNewText(std::vector<std::string>& list, const std::string& text) {
    if (std::ranges::none_of(list, [&](const std::string& one) { return SameText(one, text); }))
        list.push_back(text);
}

SIM_StatTypeEnum KindOf(const TCNode& node) {
    if (node.IsSignal()) return SIG_STAT_TYPE;
    if (node.IsIntersection()) return UNSIG_STAT_TYPE;
    return node.IsBend() ? BEND_STAT_TYPE : EXT_STAT_TYPE;
}

// "#12A" of "Main Road #12A North"; empty without a route.
std::string RouteToken(const std::string& street) {
    const auto start = street.find('#');
    if (start == std::string::npos) return "";
    const auto end = std::find_if(street.begin() + static_cast<std::ptrdiff_t>(start) + 1,
                                  street.end(), [](char c) {
                                      const auto code = static_cast<unsigned char>(c);
                                      return code <= 64 && !std::isdigit(code);
                                  });
    return {street.begin() + static_cast<std::ptrdiff_t>(start), end};
}

} // namespace

// ---- zones ----

std::vector<std::string> TCNetwork::ListZones() const {
    std::vector<std::string> zones;
    for (TCNode* node : Nodes())
        if (node->IsIntersection()) AddNewText(zones, node->mNodeZone);
    return zones;
}

std::optional<std::string> TCNetwork::MissingZone(const std::string& zones) const {
    const std::vector<std::string> all = ListZones();
    for (std::size_t start = 0; zones != "%any%";) {
        const auto comma = zones.find(',', start);
        const std::string name = zones.substr(start, comma - start);
        const auto isIt = [&](const auto& zone) { return ZoneInList(zone, name); };
        if (std::ranges::none_of(all, isIt)) return name;
        if (comma == std::string::npos) break;
        start = comma + 1;
    }
    return std::nullopt;
}

void TCNetwork::RememberZones(const std::string& zones) {
    constexpr std::size_t kMost = sizeof mNetworkCurZone.characters;
    constexpr const char* kEllipsis = "\x85"; // or a shorter list could be taken the next time
    mNetworkCurZone = zones.size() > kMost ? zones.substr(0, kMost - 1) + kEllipsis : zones;
}

bool TCNetwork::ZoneInList(const std::string& zone, const std::string& zones) {
    if (zones == "%any%") return true;
    for (std::size_t start = 0;;) {
        const auto comma = zones.find(',', start);
        if (SameText(zones.substr(start, comma - start), zone)) return true;
        if (comma == std::string::npos) return false;
        start = comma + 1;
    }
}

bool TCNetwork::NodeInZone(int id, const std::string& zones) const {
    if (zones == "%any%") return true;
    const TCNode* node = NetNode(id);
    return node && ZoneInList(node->mNodeZone, zones);
}

bool TCNetwork::IsIntInScope(int node, const std::string& zones, int current) const {
    return current < 1 ? NodeInZone(node, zones) : node == current;
}

// ---- names ----

std::vector<NodeNameItem> TCNetwork::NodeNamesList(bool controllerNames, SIM_StatTypeEnumSet kinds,
                                                   const std::string& zones) const {
    std::vector<NodeNameItem> items;
    for (TCNode* node : Nodes()) {
        if (!kinds.Has(KindOf(*node)) || !NodeInZone(node->mNodeId, zones)) continue;
        const int id = node->mNodeId;
        std::string text = node->GetIntNameEx(kinds.Has(NODE_NUM_STAT_TYPE));
        if (controllerNames) {
            const std::size_t type =
                node->Plan() ? node->Plan()->mTimePlanControlType : node->mUnsigNodeType;
            text +=
                std::string(" ") + (type < kControlTypeNames.size() ? kControlTypeNames[type] : "");
        } else if (node->GetIntName(false).empty())
            text = IntToAnsiStr(id) + ": No Name";
        items.push_back({text, id});
        if (!kinds.Has(MULTI_STAT_TYPE) || !node->IsIntersection()) continue;
        std::string first, second, third;
        static_cast<const TCIntersection&>(*node).Get3Names(first, second, third);
        // Once for each street that it can be looked up by: "Oak & Main", "Main & Oak".
        for (const std::string& other : {second, third}) {
            if (other.empty()) continue;
            const std::string turned = other + " & " + first;
            items.push_back({turned == text ? first + " & " + other : turned, id});
        }
    }
    return items;
}

std::vector<std::string> TCNetwork::ListArterials() const {
    std::vector<std::string> arterials;
    for (TCNode* node : Nodes()) {
        if (!node->IsIntersection()) continue;
        for (int slot = 1; slot <= 9; ++slot) {
            const std::string street = node->GetApproachName(slot);
            int entry = 0;
            if (street.empty() || node->FindNextIntersection(slot, entry, true) == 0) continue;
            AddNewText(arterials, street);
            if (const std::string route = RouteToken(street); !route.empty())
                AddNewText(arterials, route);
        }
    }
    return arterials;
}
