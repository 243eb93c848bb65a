#pragma once
#include "PonReportFormat.h"
#include <filesystem>

class TCNetwork;

namespace quillon {

// The numbers are in settings files.
enum eReportOption : uint8_t {
    rptOverall,
    rptMOE,
    rptQueue,
    rptActuated,
    rptByInterval,
    rptShowBend,
    rptArterial,
    rptTotDelay,
    rptDelayVeh,
    rptStopDelay,
    rptStopDelayVeh,
    rptStops,
    rptStopsVeh,
    rptDist,
    rptTime,
    rptSpeed,
    rptFuel,
    rptFuelEcon,
    rptEmm,
    rptVehEntered,
    rptVehsExited,
    rptWaitingBefore,
    rptWaitingAfter,
    rptToll,
    rptMultiple,
    rptArterialRuns,
    rptDensity,
    rptOccupancy
};
using sReportOptions = EnumSet<eReportOption>;

// The columns of the performance report; from sctRun on they are runs.
enum eReportSection : uint8_t { sctApp, sctMove, sctLane, sctRun, sctAppRun, sctTotal };

// Which of the simulation's reports are wanted, of what, and how they look; a network keeps it in
// its settings file.
class TReportInfo : public TReportFormat {
public:
    static constexpr const char* kAnyZone = "%any%";
    static constexpr std::size_t kMostArterials = 30;

    explicit TReportInfo(const TCNetwork& net);

    void clear() override;
    void ReadFromIni(Source source) override;

    sReportOptions Options;
    eReportSection section = sctMove;
    std::vector<std::string> arts;
    std::vector<std::filesystem::path> fileNames; // histories, for rptMultiple; not stored
    int32_t IntSel = 0;                           // the one intersection, if any
    std::string curZone = kAnyZone;

protected:
    void WriteKeys(IniFile& file) const override;
    const char* WriteLabel() const override { return "TReportInfo.WriteToIni"; }
};

} // namespace quillon
