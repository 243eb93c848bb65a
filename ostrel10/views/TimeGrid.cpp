#include "TimeGrid.h"
#include "NumberInput.h"
#include "StoredText.h"
#include "TextFields.h"

namespace ostrel {

namespace {

constexpr int kFirst = 2, kRows = 98; // the first row and the first column of values
constexpr int kValueWidth = 40, kTimeWidth = 50;

struct Layout {
    std::vector<const char*> subTitles; // of the columns of one approach
    QColor lines, stripe;
};

const Layout& LayoutOf(CountKind kind) {
    static const Layout vehicles{{"L", "T", "R"}, {255, 251, 234}, {255, 241, 217}};
    static const Layout delays{{""}, {241, 254, 254}, {213, 253, 253}};
    static const Layout gaps{{"g1", "g2"}, {247, 246, 255}, {232, 231, 248}};
    static const Layout others{{""}, {255, 255, 244}, {253, 253, 213}};
    switch (kind) {
    case CountKind::Vehicles:
    case CountKind::WeekendVehicles: return vehicles;
    case CountKind::Delays: return delays;
    case CountKind::Gaps: return gaps;
    default: return others;
    }
}

int ColumnsEach(CountKind kind) {
    return static_cast<int>(LayoutOf(kind).subTitles.size());
}

int32_t DirectionBitOfColumn(CountKind kind, int col) {
    return DirectionIndexToBit((col - kFirst) / ColumnsEach(kind));
}

Time BeginOf(int row) {
    return (row - kFirst) * kQuarterHour;
}

std::string ClockText(Time time) {
    return QString::asprintf("%d:%02d", static_cast<int>(time / kHour % 24),
                             static_cast<int>(time / 60 % 60))
        .toStdString();
}

// The records behind one column.
struct Counts {
    CountKind kind;
    DomainObjectCollection& records;
    int32_t movement; // of vehicles, else 0

    Counts(CountKind kind, Approach& approach, int col)
        : kind(kind), records(RecordsOf(kind, approach, col)),
          movement(ColumnsEach(kind) == 3 ? kMovements[(col - kFirst) % 3] : 0) {}

    static DomainObjectCollection& RecordsOf(CountKind kind, Approach& approach, int col) {
        switch (kind) {
        case CountKind::Vehicles: return approach.vehicleVolumes;
        case CountKind::WeekendVehicles: return approach.weekendVehicleVolumes;
        case CountKind::Pedestrians: return approach.pedVolumes;
        case CountKind::Bicycles: return approach.bicycleVolumes;
        case CountKind::Delays: return approach.delays;
        case CountKind::Gaps: return col % 2 ? approach.gaps2 : approach.gaps1;
        default: return approach.trainVolumes;
        }
    }

    struct Record {
        DomainObject& object;
        Time begin;
        PropertyBase& value;
    };

    std::vector<Record> All() const {
        std::vector<Record> all;
        for (int i = 0; i < records.GetCount(); ++i) {
            DomainObject& object = *records.GetAt(i);
            if (kind == CountKind::Delays) {
                all.push_back({object, static_cast<Delay&>(object).beginTime.value,
                               static_cast<Delay&>(object).delayTime});
            } else if (kind == CountKind::Gaps) {
                all.push_back({object, static_cast<Gap&>(object).beginTime.value,
                               static_cast<Gap&>(object).count});
            } else {
                auto& count = static_cast<UnitVolume&>(object);
                if (movement == 0 || count.movement.Equals(movement))
                    all.push_back({object, count.beginTime.value, count.volume});
            }
        }
        return all;
    }

    // U-turns and second turns of a network count for nothing. They show among the left turns, but
    // never hide them or take what is typed there.
    std::vector<Record> WithoutMovement() const {
        std::vector<Record> strays;
        if (movement != kLeft) return strays;
        for (UnitVolume& count : static_cast<CollectionOf<UnitVolume>&>(records))
            if (!std::ranges::count(kMovements, count.movement.value))
                strays.push_back({count, count.beginTime.value, count.volume});
        return strays;
    }

    std::optional<Record> RecordIn(int row) const { // of several, the last
        std::optional<Record> shown;
        for (const Record& record : All())
            if (record.begin >= BeginOf(row) && record.begin < BeginOf(row + 1))
                shown.emplace(record);
        return shown;
    }

    std::shared_ptr<DomainObject> Make(Time begin, const std::string& text) const {
        const Time end = begin + kQuarterHour;
        if (kind == CountKind::Delays) return std::make_shared<Delay>(begin, end, ToReal(text));
        if (kind == CountKind::Gaps) return std::make_shared<Gap>(begin, end, ToInteger(text));
        auto count = std::make_shared<UnitVolume>(begin, end, ToInteger(text), movement);
        count->type.value = movement ? kVehicleCount : kOtherCount;
        return count;
    }
};

} // namespace

TimeGrid::TimeGrid(CGridCtrl& control, COstrelDoc& doc, CountKind kind, Zero zero)
    : SIM_Grid(control, doc), kind(kind), zero(zero) {
    grid.holdsCounts = true;
    grid.OnDelete = [this](int row, int col) {
        return DeleteValue(*document.GetCurrentIntersection(), row, col);
    };
    grid.OnCellLook = [this](int col, int row, TCellLook& look) {
        look.alignment = Qt::AlignCenter;
        if (col >= kFirst && row >= kFirst && row % 2) look.back = LayoutOf(this->kind).stripe;
    };
    Setup();
}

void TimeGrid::Setup() {
    const int each = ColumnsEach(kind),
              approaches = kind == CountKind::Trains ? 1 : kDirectionCount;
    grid.SetRowCount(kRows);
    grid.SetColCount(kFirst + approaches * each);
    grid.SetFixedRows(kFirst);
    grid.SetFixedCols(kFirst);
    grid.SetDefaultColWidth(kValueWidth);
    grid.SetLineColors(LayoutOf(kind).lines, CGridCtrl::kTitleLines);
    if (each == 3) grid.SetOptions(grid.Options() += goColSizing);
    for (const int col : {0, 1}) {
        grid.SetColWidths(col, kTimeWidth);
        grid.SetCells(col, 1, col ? "End" : "Begin");
    }
    grid.SetCells(0, 0, "Time Period");
    grid.MergeCells({0, 0, 1, 0});
    for (int index = 0; index < approaches; ++index) {
        const int col = kFirst + index * each;
        grid.SetCells(col, 0, kind == CountKind::Trains ? "Trains" : DirectionName(index));
        grid.MergeCells({col, 0, col + each - 1, each == 1});
        for (int i = 0; i < each; ++i) grid.SetCells(col + i, 1, LayoutOf(kind).subTitles[i]);
    }
    SetMode(true);
}

void TimeGrid::SetMode(bool quarterHours) {
    grid.SetEditable(quarterHours);
    quarterHourMode = quarterHours;
    for (int row = kFirst; row < kRows; ++row) {
        grid.SetCells(0, row, ClockText(BeginOf(row)));
        grid.SetCells(1, row, ClockText(BeginOf(row) + (quarterHours ? kQuarterHour : kHour)));
    }
}

Approach* TimeGrid::ApproachOf(const Intersection& intersection, int col) const {
    if (kind == CountKind::Trains) return intersection.FindGradeCrossingApproach();
    return intersection.FindApproach(DirectionBitOfColumn(kind, col));
}

// ---- showing ----

bool TimeGrid::Update(const Intersection* intersection) {
    ClearCells();
    if (!intersection) return false;
    if (showIncludedOnly && kind != CountKind::Trains) FitColumns(*intersection);
    for (int col = kFirst; col < grid.ColCount(); ++col)
        if (Approach* approach = ApproachOf(*intersection, col);
            approach && grid.GetColWidths(col) > 0)
            quarterHourMode ? FillQuarterHours(*approach, col) : FillHours(*approach, col);
    return true;
}

void TimeGrid::FitColumns(const Intersection& intersection) {
    for (int col = kFirst; col < grid.ColCount(); ++col) {
        const Approach* approach = ApproachOf(intersection, col);
        const bool shown =
            approach && approach->include.IsSet() &&
            (kind != CountKind::Gaps || col % 2 == 0 || approach->medianRefuge.IsSet());
        if (shown != (grid.GetColWidths(col) > 0)) grid.SetColWidths(col, shown ? kValueWidth : 0);
    }
}

void TimeGrid::FillQuarterHours(Approach& approach, int col) {
    const Counts counts(kind, approach, col);
    for (const auto& records : {counts.WithoutMovement(), counts.All()})
        for (const auto& [object, begin, value] : records)
            if (begin >= 0 && begin < kDay)
                grid.SetCells(col, static_cast<int>(begin / kQuarterHour) + kFirst,
                              StoredText(ShownValue(value)));
}

void TimeGrid::FillHours(const Approach& approach, int col) {
    const int32_t movement = kMovements[(col - kFirst) % 3];
    const auto inHour = [&](Time start) {
        switch (kind) {
        case CountKind::Vehicles: return approach.GetMovementVolumeInHour(start, movement);
        case CountKind::WeekendVehicles:
            return approach.GetWeekendMovementVolumeInHour(start, movement);
        case CountKind::Pedestrians: return approach.GetPedVolumeInHour(start);
        case CountKind::Bicycles: return approach.GetBicycleVolumeInHour(start);
        default: return 0.0;
        }
    };
    for (int row = kFirst; row < kRows; ++row)
        if (const int32_t sum = Truncated(inHour(BeginOf(row))); sum > 0)
            grid.SetCells(col, row, std::to_string(sum));
}

void TimeGrid::ScrollToFirstValue() {
    const auto hasValue = [this](int row) {
        for (int col = kFirst; col < grid.ColCount(); ++col)
            if (!grid.GetCells(col, row).empty()) return true;
        return false;
    };
    int row = kFirst;
    while (row < kRows && !hasValue(row)) ++row;
    grid.SetLeftCol(kFirst);
    grid.SetTopRow(row == kRows ? kFirst
                                : std::min(row, grid.Layout().Rows.FurthestFirst(kRows - 1)));
}

// ---- editing ----

int TimeGrid::SetValue(Intersection& intersection, int row, int col) {
    Approach* approach = ApproachOf(intersection, col);
    if (!approach) {
        if (zero == Zero::RemovesTheRecord || kind == CountKind::Delays || kind == CountKind::Gaps)
            return Refuse("Approach does not exist. Add approach in Site Information tab.");
        return -1;
    }
    const std::string typed = grid.GetCells(col, row);
    const std::string text =
        typed.empty() ? "0" : TypedNumber(ShownText(typed), kind == CountKind::Delays).value_or("");
    auto number = ReadCount(text);
    if (!number)
        return Refuse("\"" + typed + "\" is no count. Please enter a number from 0 to " +
                      std::to_string(kLargestCount) + ".");
    if (kind != CountKind::Delays) number = std::round(*number); // an average of several days
    const std::string stored = Decimals(*number, kind == CountKind::Delays ? 2 : 0);
    if (kind != CountKind::Delays && !typed.empty()) grid.SetCells(col, row, stored);
    const Counts counts(kind, *approach, col);
    const auto record = counts.RecordIn(row);
    const bool isZero = *number == 0;
    if (!record && !isZero && kind == CountKind::Vehicles) {
        approach->BeginCounts();
        if (BeginOf(row) >= kHour) intersection.DropHourWithoutTime(*approach);
    }
    if (!record)
        counts.records.Add(counts.Make(BeginOf(row), stored), true);
    else if (isZero && zero == Zero::RemovesTheRecord)
        counts.records.Remove(record->object, true);
    else if (kind == CountKind::Delays)
        static_cast<DoubleProperty&>(record->value).Set(ToReal(stored));
    else
        static_cast<IntProperty&>(record->value).Set(ToInteger(stored));
    return 0;
}

int TimeGrid::DeleteValue(Intersection& intersection, int row, int col) {
    Approach* approach = ApproachOf(intersection, col);
    if (!approach) return -1;
    const Counts counts(kind, *approach, col);
    const auto record = counts.RecordIn(row);
    if (record) counts.records.Remove(record->object, true);
    return record ? 0 : -1;
}

} // namespace ostrel
