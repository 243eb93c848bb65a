#include "CsvExport.h"
#include "Arithmetic.h"
#include "GeneralNumber.h"

namespace harbek {
namespace {

std::string Cell(const std::string& text) {
    if (text.find_first_of(",\"\r\n") == std::string::npos) return text;
    std::string quoted = "\"";
    for (const char c : text) quoted += c == '"' ? std::string(2, c) : std::string(1, c);
    return quoted + "\"";
}

std::string Figures(const TripCount& trips) {
    return std::to_string(trips.total) + "," + std::to_string(trips.enter) + "," +
           std::to_string(trips.exit) + "\r\n";
}

std::string Line(const char* type, const TripCount& trips) {
    return std::string(",,,,") + type + ",," + Figures(trips);
}

std::string LandUseLine(const SqlRow& row, const TripCount& trips) {
    const bool equation = row.Int("UseEquation") && row.Text("HasEquation") == "Yes";
    return row.Text("Code") + "," + Cell(row.Text("LandUseName")) + "," +
           Cell(row.Text("UnitName")) + "," + General(row.Real("UnitSize")) + ",Unadjusted," +
           (equation ? row.Text("Equation") : General(row.Real("AvgRate"))) + "," + Figures(trips);
}

// Pass-by shrinks as the driveway volume does.
TripCount Scaled(const TripCount& passBy, const TripCount& adjusted, const TripCount& unadjusted) {
    TripCount scaled;
    for (const auto side : {&TripCount::enter, &TripCount::exit})
        if (unadjusted.*side != 0)
            scaled.*side =
                Round(static_cast<double>(adjusted.*side) / unadjusted.*side * passBy.*side);
    scaled.total = AddChk(scaled.enter, scaled.exit);
    return scaled;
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
        TripCount passing{Round(trips.total * fraction), Round(trips.enter * fraction)};
        passing.exit = SubChk(passing.total, passing.enter);
        text += LandUseLine(row, trips) + Line("PassBy", passing);
        unadjusted += trips;
        passBy += passing;
    }
    const ICGroupRow all = data.DoCalcICTrip({ResultLevel::Alternative, alt}, time).back();
    const TripCount captured{AddChk(all.IntEnter, all.IntExit), all.IntEnter, all.IntExit};
    const TripCount adjusted = unadjusted - captured,
                    adjustedPassBy = Scaled(passBy, adjusted, unadjusted);
    return text + kEmptyLine + ",,,,Totals,,\r\n" + Line("Unadjusted Driveway Volume", unadjusted) +
           Line("Unadjusted Pass-By Trips", passBy) + Line("Internal Capture Trips", captured) +
           kEmptyLine + Line("Adjusted Driveway Volume", adjusted) +
           Line("Adjusted Pass-By Trips", adjustedPassBy) +
           Line("Adjusted Volume Added", adjusted - adjustedPassBy);
}

} // namespace harbek
