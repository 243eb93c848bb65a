#pragma once
#include "SheetRow.h"

// The network's defaults as the settings dialog shows them: each said once, with how it is read,
// written and given to all.

enum class DefaultKind { Number, Check, List };

struct NetworkDefault {
    const char* name; // of its control
    std::string caption;
    DefaultKind kind = DefaultKind::Number;
    RowLimits limits{};
    int decimals = 0;
    MetricRow metric{};
    // of a list, whose value is the place of its choice; -1 for none of them
    std::vector<std::string> choices{};
    std::string tip{};

    struct Field {
        std::function<int(const TSNetwork&)> get;
        std::function<void(TSNetwork&, int value)> set;
    } field;
    // left out: no "Set All". Answers how many intersections it has changed.
    std::function<int(TSNetwork&, int value, const std::string& zones)> setAll{};
};

struct DefaultsPage {
    const char* caption;
    std::vector<NetworkDefault> settings;
};
const std::vector<DefaultsPage>& NetworkDefaultPages();
