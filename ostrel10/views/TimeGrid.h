#pragma once
#include "SIM_Grid.h"

namespace ostrel {

enum class CountKind { Vehicles, WeekendVehicles, Pedestrians, Bicycles, Delays, Gaps, Trains };

// A day of quarter hours down, the approaches across: row r begins at (r - 2) x 900 s. Two rows and
// two columns are titles.
class TimeGrid : public SIM_Grid {
public:
    enum class Zero { IsACount, RemovesTheRecord };
    TimeGrid(CGridCtrl& control, COstrelDoc& document, CountKind kind, Zero zero);

    // then Update
    void SetWeekend(bool on) { kind = on ? CountKind::WeekendVehicles : CountKind::Vehicles; }
    void SetShowIncludedOnly(bool on) { showIncludedOnly = on; }
    void SetQuarterHourMode() { SetMode(true); }
    // sums of the hour from each row on, which can't be edited
    void SetHourlyMode() { SetMode(false); }
    void ScrollToFirstValue();

    bool Update(const Intersection* intersection) override;
    int SetValue(Intersection& intersection, int row, int col) override;
    int DeleteValue(Intersection& intersection, int row, int col); // -1: there was nothing

private:
    void Setup();
    void SetMode(bool quarterHours);
    void FitColumns(const Intersection& intersection);
    void FillQuarterHours(Approach& approach, int col);
    void FillHours(const Approach& approach, int col);
    Approach* ApproachOf(const Intersection& intersection, int col) const;

    CountKind kind;
    const Zero zero;
    bool showIncludedOnly = false, quarterHourMode = true;
};

} // namespace ostrel
