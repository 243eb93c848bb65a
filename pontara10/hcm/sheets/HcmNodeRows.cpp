#include "HcmNodeRows.h"
#include "ActivityLog.h"
#include "NodeSheet.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"

Refuse ToActivityLog(const char* type) {
    return [type](const std::string& reason) { AddToActivityLog(type, reason); };
}

bool IsLocked(const TCNode& node) {
    return node.Plan() && node.Plan()->mTimePlanIsLocked;
}

SheetRow NetworkSetting(SheetRow row, std::function<int(const TSNetwork&)> get,
                        std::function<void(TSNetwork&, int)> set) {
    row.show = [get](Cell c) { return get(c.net); };
    row.store = [get, set](Cell c, const Entry& entry) {
        if (entry.value == get(c.net)) return;
        set(c.net, entry.value);
        c.net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
    };
    return row;
}

namespace rows {

SheetRow SignalControlType(const NodeSheet& sheet, Refuse refuse, std::string unsupported) {
    SheetRow row = ControlType(sheet);
    row.store = [=, store = row.store](Cell c, const Entry& entry) {
        const SIM_ControlTypeEnum type = ListIndexToControlType(entry.value);
        if (type == MULTIPLE_CONTROLLER_TYPE) return;
        if (IsLocked(*c.node)) return refuse(kTimingsLocked);
        if (!IsUnsignalizedControlType(type)) return store(c, entry);
        if (!unsupported.empty()) refuse(unsupported);
    };
    return row;
}

SheetRow SignalCycleLength(const NodeSheet& sheet, Refuse refuse) {
    constexpr int kLongestCycle = 9000;
    SheetRow row = CycleLength(sheet);
    row.limits.max = kLongestCycle;
    row.store = [refuse, store = row.store, none = row.limits.min](Cell c, const Entry& entry) {
        if (!IsLocked(*c.node)) return store(c, entry);
        if (entry.value > none && entry.value != c.node->Plan()->mTimePlanCycle)
            refuse(kTimingsLocked);
    };
    return row;
}

SheetRow AnalysisPeriod() {
    return NetworkSetting(
        {.label = "Analysis Time Period (h):",
         .tip = "Analysis Time Period (h)",
         .type = riDecimal,
         .decimals = 2,
         .limits = {1, 10000}},
        [](const TSNetwork& net) { return Round(net.mAnalysisPeriodMins * 10.0 / 6); },
        [](TSNetwork& net, int hundredths) {
            net.mAnalysisPeriodMins = MulDiv(hundredths, 60, 100);
        });
}

SheetRow OfLastNode(const NodeSheet& sheet, SheetRow row) {
    const auto last = [&sheet](SheetCell cell) {
        if (const std::vector<TCNode*> nodes = sheet.Nodes(); !nodes.empty())
            cell.node = nodes.back();
        return cell;
    };
    row.where = [last, where = row.where](Cell c) {
        return last(c).node && (!where || where(last(c)));
    };
    row.show = [last, show = row.show](Cell c) { return show(last(c)); };
    return row;
}

} // namespace rows
