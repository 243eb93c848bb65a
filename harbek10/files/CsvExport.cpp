#include "CsvExport.h"
#include "Arithmetic.h"
#include "GeneralNumber.h"
#include "SpreadsheetCells.h"

namespace harbek {
namespace {

std::string Figures(const TripCount& trips) {
    return std::to_string(trips.total) + "," + std::to_string(trips.enter) + "," +
           std::to_string(trips.exit) + "\r\n";
}

std::string Line(const char* type, const TripCount& trips) {
    return std::string(",,,,") + type + ",," + Figures(trips);
}

std::string LandUseLine(const SqlRow& row, const TripCount& trips) {
    const bool equation = row.Int("UseEquation") && row.Text("HasEquation") == "Yes";
    return row.Text("Code") + "," + QuotedIfItHolds(row.Text("LandUseName")) + "," +
           QuotedIfItHolds(row.Text("UnitName")) + "," + General(row.Real("UnitSize")) +
           ",Unadjusted," + (equation ? row.Text("Equation") : General(row.Real("AvgRate"))) + "," +
           Figures(trips);
}

} // namespace

std::string TripsAsCsv(TdmData& data, Id alt, TimeSlot time) {
    constexpr const char* kEmptyLine = ",,,,,,\r\n";
    std::string text = "ITE,Land Use,Units,Size,Type,Rate/EQ,Total,Enter,Exit\r\n";
    TripCount unadjusted, passBy;
    for (const SqlRow& row : data.DoBuildCSV(alt, time)) {
        const TripCount trips{Narrow<int>(row.Int("Total")), Narrow<int>(row.Int("Tenter")),
                              Narrow<int>(row.Int("Texit"))};
        const double fraction = data.DoGetPassByAmount(row.Int("LandUseID"), time);
        const int both = Round(trips.total * fraction); // who passes by enters and exits
        const TripCount passing{both, both / 2, both - both / 2};
        text += LandUseLine(row, trips) + Line("PassBy", passing);
        unadjusted += trips;
        passBy += passing;
    }
    const PhaseTotals totals =
        data.DoResultPhaseQuery({ResultLevel::Alternative, alt}, time).PhaseTotDataSet;
    return text + kEmptyLine + ",,,,Totals,,\r\n" + Line("Unadjusted Driveway Volume", unadjusted) +
           Line("Unadjusted Pass-By Trips", passBy) +
           Line("Internal Capture Trips", totals.internalCapture) + kEmptyLine +
           Line("Adjusted Driveway Volume", unadjusted - totals.internalCapture) +
           Line("Adjusted Pass-By Trips", totals.passBy) +
           Line("Adjusted Volume Added", totals.added);
}

} // namespace harbek
