#include "TripTypes.h"
#include "Arithmetic.h"

namespace harbek {
namespace {

std::string Percent(int part, int whole) {
    return std::to_string(whole != 0 ? Round(part * 100.0 / whole) : 0) + "%";
}

} // namespace

Rate RateOfRow(const SqlRow& row) {
    const auto whole = [&](const char* column) { return Narrow<int>(row.Int(column)); };
    return {.VersionID = row.Int("VersionID"),
            .TitleID = row.Int("TitleID"),
            .CategoryID = row.Int("CategoryID"),
            .ICGroupID = row.Int("ICGroupID"),
            .DOWID = row.Int("DOWID"),
            .PeriodID = row.Int("PeriodID"),
            .UnitID = row.Int("UnitID"),
            .EqTypeID = row.Int("EqTypeID"),
            .NoOfStudies = whole("NoOfStudies"),
            .AvgSize = whole("AvgSize"),
            .DistIn = whole("DistIn"),
            .DistOut = whole("DistOut"),
            .TMin = whole("TMin"),
            .TMax = whole("TMax"),
            .AvgRate = row.Real("AvgRate"),
            .RateMin = row.Real("RateMin"),
            .RateMax = row.Real("RateMax"),
            .StdDev = row.Real("StdDev"),
            .XMin = row.Real("XMin"),
            .Xmax = row.Real("XMax"),
            .R2 = row.Real("R2"),
            .Coefficient = row.Real("Coefficient"),
            .Intercept = row.Real("Intercept")};
}

int ICGroupRow::ExtEnter() const {
    return SubChk(TotEnter, IntEnter);
}

int ICGroupRow::ExtExit() const {
    return SubChk(TotExit, IntExit);
}

std::string ICGroupRow::PerEnter() const {
    return Percent(IntEnter, TotEnter);
}

std::string ICGroupRow::PerExit() const {
    return Percent(IntExit, TotExit);
}

SqlValue OrNull(Id id) {
    return id > 0 ? SqlValue(id) : SqlValue();
}

TDateTime Today() {
    return std::floor(Now());
}

std::string IsoDate(TDateTime date) {
    return FormatDateTime("yyyy-mm-dd", date);
}

TDateTime DateIn(std::string_view column) {
    return ReadDateText(column.substr(0, column.find(' '))).value_or(Today());
}

double RoundTo(double value, int decimals) {
    // wider, so that the product makes no half where there was none
    const long double scale = std::pow(10.0L, decimals);
    return static_cast<double>(std::nearbyint(value * scale) / scale);
}

std::string TimeName(const std::string& day, const std::string& period) {
    return day + " " + (period.empty() ? kDailyName : period);
}

TripCount& operator+=(TripCount& sum, const TripCount& more) {
    return sum = {AddChk(sum.total, more.total), AddChk(sum.enter, more.enter),
                  AddChk(sum.exit, more.exit)};
}

TripCount operator-(const TripCount& a, const TripCount& b) {
    return {SubChk(a.total, b.total), SubChk(a.enter, b.enter), SubChk(a.exit, b.exit)};
}

} // namespace harbek
