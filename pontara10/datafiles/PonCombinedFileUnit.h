#pragma once
#include "Geography.h"
#include "PonTextDataUnit.h"
#include "TempDat.h"

class TCNode;
class TSApproach;
class TSNetwork;
class TSTimePlan;

// A whole network as one text file for spreadsheets and other programs: a section each for its
// settings, nodes, links, lane groups, timing plans and phases. It holds less than the network's
// own file. "*" in front of a value marks it as the user's; without it the program computes the
// value.
class TCombinedFile : public TSmartTextFile {
public:
    explicit TCombinedFile(TSNetwork& network);

    bool writeFile(const std::filesystem::path& file); // false leaves the old file
    // Merging takes only what belongs to nodes that are there; it is one step to undo. False
    // changes nothing.
    bool ReadFile(const std::filesystem::path& file, bool merge);
    // Of the open transaction: a file may hold values that others would index or multiply with.
    static void RepairChangedNodes(TSNetwork& network);

private:
    void WriteCombinedSection(int section);
    bool HasOtherUnits(const std::filesystem::path& file) const;
    bool ReadSections(bool merge, TTempDatTable& staging);
    bool ReadCombinedSection(int section, bool merge, TTempDatTable& staging);
    void FinishReading(bool merge, const TTempDatTable& staging);

    TSNetwork& network;
};

// A section of the file. It goes on where the file stands and takes all nodes.
class TCombinedSection : public TSmartTextFile {
public:
    TCombinedSection(TSNetwork& network, TTableType kind, std::vector<std::string> records = {});
    void SetRecordNames(int node, const std::string& zone);

    static int ReadSpeed(const std::string& text);

protected:
    std::string Distance(int value) const; // in the network's units
    int ReadDistance(const std::string& text) const;

    TSNetwork& network;
    std::vector<std::string> records;
    bool bNewNodes = false;
};

class TNetworkFile : public TCombinedSection {
public:
    explicit TNetworkFile(TSNetwork& network) : TCombinedSection(network, ttNetwork) {}
    std::string sectionName() const override { return "[Network]"; }
    std::string vGetDescription() const override { return "Network Settings"; }
    void VAddFields(int node) override;
    void AddGroup(int node, int only, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;
};

class TNodeFile : public TCombinedSection {
public:
    explicit TNodeFile(TSNetwork& network) : TCombinedSection(network, ttNode) { bNewNodes = true; }
    std::string sectionName() const override { return "[Nodes]"; }
    std::string vGetDescription() const override { return "Node Data"; }
    bool VInScope(int node) const override;
    void VAddRecord(int node, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

    CoordinateCheck coordinates; // of what was read

private:
    void SetKind(int node, int type);
};

class TLinkFile : public TCombinedSection {
public:
    explicit TLinkFile(TSNetwork& network);
    // the links themselves first, then their data; merging the data alone
    void ReadLinkSection(bool merge);
    static void LogLonelyNodes(TSNetwork& network); // they are about to vanish
    std::string sectionName() const override { return "[Links]"; }
    std::string vGetDescription() const override { return "Link Data"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

private:
    void ConnectNode(TCNode& node);
    void ReadValue(TSApproach& approach, int record, const std::string& text);

    // Without them a distance is that to the next intersection, as the warrant program writes it.
    bool namesNeighbours = false;
};

class TLaneFile : public TCombinedSection {
public:
    TLaneFile(TSNetwork& network, TTempDatTable& table);
    std::string sectionName() const override { return "[Lanes]"; }
    std::string vGetDescription() const override { return "Lane Group Data"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

    // gives the lane groups their phases
    static void DoTempDat(TSNetwork& network, const TTempDatTable& staging);

private:
    bool IsOfStudy() const; // the warrant program has written the table

    TTempDatTable& staging;
};

class TTimePlanFile : public TCombinedSection {
public:
    TTimePlanFile(TSNetwork& network, TTempDatTable& table)
        : TCombinedSection(network, ttTimingPlan), staging(table) {}
    std::string sectionName() const override { return "[Timeplans]"; }
    std::string vGetDescription() const override { return "Timing Plan Settings"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void AddGroup(int node, int only, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

    // Reference phases need their places in the rings, and a locked plan would take no timings.
    static void FinishPlans(TSNetwork& network, const TTempDatTable& staging);
    // The file doesn't tell which street is the main one; the phases of its through traffic do.
    static void FindMainStreets(TSNetwork& network);

private:
    TTempDatTable& staging;
};

class TPhasingFile : public TCombinedSection {
public:
    explicit TPhasingFile(TSNetwork& network);
    std::string sectionName() const override { return "[Phases]"; }
    std::string vGetDescription() const override { return "Phasing Data"; }
    bool VInScope(int node) const override;
    void VAddFields(int node) override;
    void VAddRecord(int node, int record) override;
    void VProcessReadRecord(int node, const std::string& text) override;

private:
    void ReadRings(TSTimePlan& plan);
    void ReadPhaseValue(TSTimePlan& plan, int record, int phase, const std::string& text);
};
