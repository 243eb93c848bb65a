#pragma once
#include "PonNetworkSUnit.h"
#include "PonTIADM.h"
#include <array>

// The traffic impact analysis as the loaded network sees it. The network's text (mTIALines) is the
// truth: the tables are filled from it when a file is opened, and it is replaced only when the user
// saves his work on them.
class TrafficImpactStudy : public ITrafficImpact {
public:
    explicit TrafficImpactStudy(SqlConnection& shared) : dmTIA(shared) {}

    // In place of what the tables hold. Damage goes to the activity log and costs no more than the
    // records that it hits.
    bool ReadStudy(const std::optional<std::vector<std::string>>& lines) override;
    // The tables as the network's text. Their volumes come into its lane groups by
    // WriteTIAVolumeStructure, which belongs into the step that recalculates with them.
    void SaveTIAFile(TSNetwork& net);
    bool HasText() const { return hasText; } // one has been read or stored

    // As they were when the study was last read or stored
    double GetFutureYears() const override { return scenario.Year; }
    double GetGrowthRate() const override { return scenario.GrowthRate; }
    bool HasVolumes(int node) const override;
    int GetDevelopmentVolumeFromDatabase(const TCLaneGroup& group) const override;
    void ExchangeNodes(TCNetwork& net, int one, int other) override;

    // Undoing an edit that is older than the study, or drawing a street again, leaves lane groups
    // with other development volumes than the study's. True where that is so.
    bool DiffersFrom(const TCNetwork& net) const;

    TdmTIA dmTIA;

private:
    void TakeResults();

    bool hasText = false;
    FutureScenario scenario;
    std::map<std::pair<int, int>, std::array<int, 6>> volumes; // by node and approach
};
