#pragma once
#include "data.h"
#include "ReportRun.h"

class QWidget;

namespace harbek {

struct TripReport {
    QString title;
    ReportRun pages{};
};

// Prepares the program's reports. Nothing of the project changes.
class TfrmReports {
public:
    explicit TfrmReports(TdmData& module, QWidget* window = nullptr)
        : dmData(module), owner(window) {}

    TripReport DoLUDetailReport(const NamedList& landUses);
    TripReport DoNoteReport();
    TripReport DoIntCaptureReport(const Scope& scope); // of an alternative or a phase
    TripReport DoICReport();
    TripReport DoDrive1Report(const Scope& scope); // with the shares of the scope's phase
    TripReport DoProxOccReport(Id alternative);
    // the summary, of one to four times
    TripReport DoCustReport(const Scope& scope, const std::vector<TimeSlot>& columns);
    TripReport DoMultiTime(const Scope& scope); // one for each time in use

    std::string DataVersionLine(); // names an edition only when the project uses one of its rates

private:
    ReportData Variables();
    void AddSummary(TripReport& report, const Scope& scope, const std::vector<TimeSlot>& columns);
    ReportSource MatrixSource(Id icTime, TdmData::CaptureSide side);

    TdmData& dmData;
    QWidget* owner;
};

// Prepares a report under the wait cursor, then shows its pages modally.
void ShowReport(QWidget* owner, TdmData& data,
                const std::function<TripReport(TfrmReports&)>& prepare);

} // namespace harbek
