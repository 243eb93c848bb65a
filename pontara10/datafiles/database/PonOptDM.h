#pragma once
#include "PonCalcNetworkUnit.h"
#include "PonMainDM.h"
#include <filesystem>
#include <optional>

// What a summary file holds: every lane group, or sums of them.
enum class SummaryKind { Detail, ByCycle, ByCycleNode, Delay };

// The results of cycle-length optimisations, and of runs that the user collects one by one: kept in
// the database, written as summary files and timing files. Database and network must outlive it.
class TdmOpt : public IOptimisationRecords {
public:
    TdmOpt(TdmMain& main, TCalcNetwork& network);

    OptRunState& Run() const { return net.mOptRun; } // where the calculation reads it
    bool UseMetric() const { return net.mIsMetric; }
    SqlConnection& Database() const { return main.conSqlite; }
    void SetTimeStamp();

    // An optimisation: a row for each lane group and cycle. Of the rows that can't be stored the
    // user hears once.
    void Clear();
    void MOENetInfo(const Place& place, const TOptMOEData& moeInfo,
                    const TNonMOEData& Extra) override;
    // MOESummary: hours, and each lane group's share of its cycle's figures a vehicle
    void RebuildMOE();

    // Collected runs. A line is comma text in the order of the table's columns; one that is short
    // or has no number where one belongs is reported and left out.
    void ResetRawSummary();
    void RawMOENetInfo(const std::string& RawData);

    // Summary files (PonOptDM_Outputs.cpp). Rows are added to the file, under a header when it is
    // new. False, after a message and with the file as it was, when it could not be written.
    bool WriteSummary(const std::filesystem::path& file) {
        return WriteSummaryOf(OptTable::MOESummary, file);
    }
    bool WriteRawSummary(const std::filesystem::path& file) {
        return WriteSummaryOf(OptTable::RawMOESummary, file);
    }
    enum class UnitCaption { None, Fuel, AverageSpeed, Queue50, Queue95, CO, NOX, VOC };
    static std::string GetUnitCaption(bool metric, UnitCaption kind);

    // Names: "Prefix name.csv", by default of the network and in its folder.
    std::string GetFilePrefix() const; // of FilePrefixID
    std::filesystem::path GetFilename(const std::filesystem::path& DestFile,
                                      const std::string& Prefix) const;
    // in the place of another kind's
    std::filesystem::path WithFilePrefix(const std::filesystem::path& file) const;
    // asks; the same when cancelled
    std::filesystem::path GetTimingFile(const std::filesystem::path& DestFile) const;
    std::filesystem::path GetMOEFile(const std::filesystem::path& DestFile) const;

    // The timings of a zone, under a plan id for each cycle that an optimisation tries.
    void CreateTimingFile(const std::string& zone);
    void SetTimingFilter() override;
    void WriteTimingData() override;
    void FreeTimingFile() { mZone.reset(); }
    // since it was created; the activity log says why
    bool TimingFileFailed() const { return timingFileFailed; }

    int Cycle = 0; // that is being tried, tenths of a second
    std::string Plan = "OptCycle";
    std::filesystem::path TimingFile;
    SummaryKind FilePrefixID = SummaryKind::Detail;

private:
    bool WriteSummaryOf(OptTable table, const std::filesystem::path& file);
    void ReportFailedInsert(const std::string& message);

    TdmMain& main;
    TCalcNetwork& net;
    SqlStatement insertMeasures, insertRaw;
    bool failedInsertReported = false;
    std::optional<std::string> mZone; // while there is a timing file
    std::string timingPlanId;
    bool timingFileFailed = false;
};

// Asks whether an output file that exists is to be deleted or added to, and deletes it. False:
// cancelled, or it can't be deleted and the user has been told.
bool AskDeleteExisting(const std::filesystem::path& file, const std::string& kind);
