#pragma once
#include "IndexedArray.h"
#include "PonReportFormat.h"
#include <vector>

class TCNetwork;

// The numbers are bits in settings files: never renumber.
enum TReportType : uint8_t {
    rptInt1, // seven tables of an intersection, whose rows the user chooses
    rptInt2,
    rptInt3,
    rptInt4,
    rptInt5,
    rptInt6,
    rptInt7,
    rptICU,
    rptHCMSig,
    rptHCMUnsig,
    rptHCM2010SignalizedDetail,
    rptHCM2010RoundaboutDetail,
    rptHCM2010SignalizedPedestrians,
    rptHCM2010SignalizedBicycles,
    rptHCM2010AWSCDetail,
    rptHCM2010TWSCDetail,
    rptHCM6thSignalizedSummary,
    rptHCM6thSignalizedDetail,
    rptHCM6thSignalizedPedestrians,
    rptHCM6thSignalizedBicycles,
    rptHCM6thRoundaboutDetail,
    rptHCM6thAWSCDetail,
    rptHCM6thTWSCDetail,
    rptHCM6thTWSCPedestrians,
    rptArt,
    rptNet1, // measures of effectiveness, in short and in detail
    rptNet2,
    rptFile1, // the same of several files side by side
    rptFile2,
    rptPhase,
    rptACSplit,
    rptACStart,
    rptACDetail,
    rptLeft,
    rptCoordinatability,
    rptTimeTracker,
    rptHCM2010SignalizedSummary,
    rptNat, // no report: coordinatability is judged at natural cycles
    rpt25,  // no report
    rptHCM2010TWSCPedestrians,
    kReportTypes // a new one goes before this number of them
};
using TReportSet = EnumSet<TReportType, uint64_t>;

const char* ReportTitle(TReportType type); // up to rptFile2; the other reports have their own

// Which rows an intersection's table has.
enum eReportOption {
    irLaneInputs,
    irLaneOutputs,
    irVolumeInputs,
    irVolumeOutputs,
    irSimulation,
    irDetectors,
    irLOS,
    irTimingInputs,
    irVCDelay,
    irActuatedInputs,
    irActuatedGreens,
    irStops,
    irQueues,
    irSkipUnused,
    irICUD // the columns of both ends of a diamond interchange
};
using TReportOptions = EnumSet<eReportOption>;

enum class Moe {
    ControlDelay,
    QueueDelay,
    DelayPerVehicle,
    TotalDelay,
    StopsPerVehicle,
    TotalStops,
    Speed,
    Fuel,
    Emissions,
    Unserved,
    DilemmaZone
};
enum class MoeDetail { LaneGroup, Approach, Intersection, Arterial, Total };

// Which reports are written, with what in them, and of which part of the network.
class TReportInfo : public TReportFormat {
public:
    static constexpr std::size_t kMostArterials = 199, kMostFiles = 101;
    static constexpr const char* kAnyZone = "%any%";

    explicit TReportInfo(const TCNetwork& net, std::string a_sect = "report70");

    void clear() override;
    void ReadFromIni(Source source) override; // arterials and files never come from the defaults

    static int64_t SetReportTypeSetAsInt64(TReportSet set);
    static TReportSet GetReportTypeSetAsInt64(int64_t bits);

    TReportSet FReportTypeSet;
    IndexedArray<TReportOptions, rptInt1, rptInt7> FIntReportOptions;
    IndexedArray<EnumSet<Moe>, rptNet1, rptFile2> FMOEReportOptions;
    IndexedArray<EnumSet<MoeDetail>, rptNet1, rptFile2> FMOEReportDetail;
    // "#12" stands for all names that hold it
    IndexedArray<std::vector<std::string>, rptArt, rptFile2> FArterials;
    std::vector<std::filesystem::path> FReportFileNames; // of the networks that are compared
    int FReportNodeId = 0;                               // 0: all of the zone
    int FReportApproachId = 0; // with a node: the coordinatability of this link alone
    std::string FCurZone;

protected:
    void WriteKeys(IniFile& file) const override;
    const char* WriteLabel() const override { return "TReportInfo.WriteToIni"; }
};
