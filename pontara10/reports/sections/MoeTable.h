#pragma once
#include "ComparedFiles.h"
#include "ReportTable.h"

// Measures of effectiveness, a column for each thing that is summed up.
enum class MoeTableKind { LaneGroups, Approaches, Directions, Total, ArterialByFile, TotalByFile };

struct MoeColumn {
    std::string name;
    MoeSum moe;
    // for the kinds of totals; must live until the table is filled
    const TStatTracker* file = nullptr;
};

struct MoeTable {
    MoeTableKind kind;
    std::string title;
    std::vector<MoeColumn> columns{};

    // names are broken as wide as the context's columns are
    void Fill(TSReportImage& image, TPrintContext& context, EnumSet<Moe> measures, bool metric);
};

std::string TotalsTitle(const std::string& zone); // "Network Totals", "Zone A Totals"
// "Main", "Main, Zone A", "Main at 3: Elm & Main"
std::string StreetTitle(const std::string& street, const std::string& zone,
                        const TCNode* only = nullptr);
