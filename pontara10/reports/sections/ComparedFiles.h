#pragma once
#include "HeaderMacros.h"
#include "PonMOECalcUnit.h"
#include "PonReportInfoUnit.h"
#include <map>
#include <set>

class IReportHost;
class TCNode;
class TSApproach;
class TSNetwork;

// What a report tells of one network's file.
struct TStatTracker : HeaderVariables {
    void setInfo(const TCNetwork& net, const std::string& curZone, int onlyNode = 0);

    int numInts = 0, sigInts = 0; // in the zone
    int popCycle = 0;             // the cycle of most of its signals; of two, the one found first
};

// The measures of a node's approaches that have a link, in the order of the columns.
struct ApproachMeasures {
    const TSApproach& approach;
    std::vector<std::pair<int, TMOEReportInfo>> byMovement; // of those with traffic
    TMOEReportInfo total;
};
std::vector<ApproachMeasures> MeasuresOf(TCNode& intersection);
TMOEReportInfo TotalOf(const std::vector<ApproachMeasures>& approaches);

// Measures of several intersections. One that lacks a delay would take the sum's away: it is left
// out, and named.
struct MoeSum : TMOEReportInfo {
    MoeSum() = default;
    MoeSum(const TMOEReportInfo& moe) : TMOEReportInfo(moe) {}
    void Add(int node, const TMOEReportInfo& moe);
    void Add(const MoeSum& sum);
    void TakeBackAllBut(const std::set<int>& nodes); // and so without a delay

    bool hasNodes = false;                 // though they may lack traffic
    std::map<int, TMOEReportInfo> leftOut; // by their nodes
};

struct ComparedFile {
    TStatTracker stats;
    MoeSum total;
    // as the selection lists them
    IndexedArray<std::vector<MoeSum>, rptFile1, rptFile2> arterials;
};
using ComparedFiles = std::vector<ComparedFile>;

// Reads and calculates the files that the selection compares; the open network as it stands, saved
// or not. A file that can't be read is named in the log.
ComparedFiles LoadComparisonFiles(const TReportInfo& selection, TSNetwork& open, IReportHost& host);
