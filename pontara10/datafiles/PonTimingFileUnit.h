#pragma once
#include "PonEngineTypes.h"
#include "PonTextDataUnit.h"

class TCTimePlan;

// Timing plans by plan id and intersection: cycle, offset and its reference, splits, leading
// phases. A plan that several signals share stands once, under its first node. Reading leaves
// locked plans alone.
class TTimingFile : public TSmartTextFile {
public:
    // With WriteTiming, written records say from which run they come, and with which weights.
    explicit TTimingFile(TCNetwork& network, OptRunState state = {});

    // Why `file` would hold only a part of this name; empty when it holds all
    static std::string PlanNameTrouble(const std::filesystem::path& file, const std::string& plan);
    // How many intersections have timings in the file that a write would replace by others
    int CountReplacedIn(const std::filesystem::path& file);

    std::string vGetDescription() const override { return "Timing Plans"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    bool VTakesRecords(const TTextFile& old) const override;
    void VProcessReadRecord(int node, const std::string& planId) override;
    void VScanAddHeaders() override;
    void VScanAddRecord() override;

private:
    TCTimePlan* PlanUnder(int node) const; // null unless the node is the first of its plan
    void SetCycleAndReference(const TCTimePlan& plan);
    void SetRunFields(const TCTimePlan& plan);
    int GetTenths(SIM_FieldEnum field) const;
    TimePlanInput ReadTiming(const TCTimePlan& plan);
    bool HasOtherTiming(const TCTimePlan& plan); // than this one
    void ReadReference(TimePlanInput& input, const TCTimePlan& plan) const;

    const OptRunState run;
    std::set<int> replaced; // nodes, by the scan
};
