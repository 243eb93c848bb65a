#include "ApproachInfoGrid.h"
#include "LaneArrows.h"
#include "NumberInput.h"
#include "StoredText.h"
#include "TextFields.h"

namespace ostrel {

namespace {

using CellKind = CGridCtrl::CellKind;
constexpr int kColumns = 1 + 3 * kDirectionCount, kRowHeight = 18, kMovementWidth = 47,
              kDecimals = 2;

struct Row {
    const char* title;
    CellKind kind;
    PropertyBase& (*property)(Approach&, int turn); // turn: 0 left, 1 through, 2 right
};
template <auto... Members> PropertyBase& Of(Approach& approach, int turn) {
    PropertyBase* const members[] = {&(approach.*Members)...};
    return *members[turn % sizeof...(Members)];
}
constexpr Row kRows[] = {
    {"", CellKind::Title, nullptr},
    {"Include in Analyses", CellKind::Check, Of<&Approach::include>},
    {"Name", CellKind::Text, Of<&Approach::nameProperty>},
    {"Major", CellKind::Check, Of<&Approach::major>},
    {"Acceptable Platooning", CellKind::Check, Of<&Approach::acceptablePlatooning>},
    {"Adj. Coord. Signal", CellKind::Check, Of<&Approach::adjCoordSignal>},
    {"Adj. Intersection Distance", CellKind::Text, Of<&Approach::adjIntDist>},
    {"Median Refuge", CellKind::Check, Of<&Approach::medianRefuge>},
    {"Speed Limit (mph)", CellKind::Text, Of<&Approach::speedLimit>},
    {"85th Percentile Speed", CellKind::Text, Of<&Approach::pct85Speed>},
    {"Include in Analyses", CellKind::Title, nullptr},
    {"", CellKind::Check, Of<&Approach::includedMovements>},
    {"Lanes & Sharing", CellKind::PictureList,
     Of<&Approach::leftLanes, &Approach::thruLanes, &Approach::rightLanes>},
    {"Yearly Growth Pct", CellKind::Text,
     Of<&Approach::lYearlyGrowthPct, &Approach::tYearlyGrowthPct, &Approach::rYearlyGrowthPct>},
    {"Rail Crossing", CellKind::Check, Of<&Approach::crossingRailMovements>}};
constexpr int kRowCount = std::size(kRows);

IntProperty& ShareOf(Approach& approach, int turn) {
    return static_cast<IntProperty&>(
        Of<&Approach::leftShare, &Approach::thruShare, &Approach::rightShare>(approach, turn));
}

// The lane pictures by their numbers: the blank, then 16 for left turns, 32 for through lanes and 8
// for right turns.
struct lanesSharingItem {
    int turn, lanes, sharing;
    bool operator==(const lanesSharingItem&) const = default;
};

const std::vector<lanesSharingItem>& LanePictures() {
    static const auto pictures = [] {
        std::vector<lanesSharingItem> all{{-1, 0, 0}};
        for (const auto& [turn, forms] : {std::pair{0, 2}, {1, 4}, {2, 1}})
            for (int lanes = 1; lanes <= 8; ++lanes)
                for (int sharing = 0; sharing < forms; ++sharing)
                    all.push_back({turn, lanes, sharing});
        return all;
    }();
    return pictures;
}

std::vector<int> LaneChoices(int turn) {
    std::vector choices{0};
    for (int picture = 0; picture < std::ssize(LanePictures()); ++picture)
        if (LanePictures()[picture].turn == turn) choices.push_back(picture);
    return choices;
}

int LanePictureOf(int turn, int lanes, int sharing) {
    constexpr int kPossible[] = {1, 3, 0}; // what each turn's lanes can be shared with
    const lanesSharingItem wanted{turn, std::min(lanes, 8), sharing & kPossible[turn]};
    const auto found = std::ranges::find(LanePictures(), wanted);
    return found == LanePictures().end() ? 0 : static_cast<int>(found - LanePictures().begin());
}

void DrawLanes(QPainter& canvas, const QRect& place, int picture) {
    if (picture <= 0 || picture >= std::ssize(LanePictures())) return;
    constexpr DirectionEnum movements[] = {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN};
    const auto [turn, lanes, sharing] = LanePictures()[picture];
    const int inset = std::max((place.width() - 9 * std::min(lanes + 1, 4)) / 2, 1);
    DrawLaneArrows(canvas, place.topRight() + QPoint(-inset, 1),
                   {movements[turn], lanes, (sharing & 2) != 0, (sharing & 1) != 0});
}

} // namespace

ApproachInfoGrid::ApproachInfoGrid(CGridCtrl& control, COstrelDoc& doc) : SIM_Grid(control, doc) {
    grid.KindOfCell = [](int row, int) { return kRows[row].kind; };
    grid.Choices = [](int, int col) { return LaneChoices((col - 1) % 3); };
    grid.DrawPicture = DrawLanes;
    grid.OnCellLook = [this](int col, int row, TCellLook& look) { ShadeRows(col, row, look); };
    Setup();
}

void ApproachInfoGrid::Setup() {
    grid.SetRowCount(kRowCount);
    grid.SetColCount(kColumns);
    grid.SetDefaultColWidth(kMovementWidth);
    grid.SetColor(QColor(240, 238, 230));
    int titleWidth = 0;
    for (int row = 0; row < kRowCount; ++row) {
        grid.SetCells(0, row, kRows[row].title);
        titleWidth = std::max(titleWidth, grid.fontMetrics().horizontalAdvance(kRows[row].title));
    }
    grid.SetColWidths(0, titleWidth + 8);
    for (int col = 1; col < kColumns; col += 3) {
        grid.SetCells(col, 0, DirectionName(col / 3));
        for (int row = 0; row < arMovementTitles; ++row) grid.MergeCells({col, row, col + 2, row});
        for (int turn = 0; turn < 3; ++turn)
            grid.SetCells(col + turn, arMovementTitles, std::string(1, "LTR"[turn]));
    }
}

void ApproachInfoGrid::ShowOnly(const std::vector<ApproachRow>& rows) {
    for (int row = 1; row < kRowCount; ++row)
        grid.SetRowHeights(row, std::ranges::count(rows, row) ? kRowHeight : 0);
}

// The visible rows are plain and shaded in turn, and begin anew below the movements' titles.
void ApproachInfoGrid::ShadeRows(int col, int row, TCellLook& look) const {
    look.alignment = col == 0 ? Qt::AlignRight | Qt::AlignVCenter : Qt::Alignment(Qt::AlignCenter);
    if (col == 0 || row == 0) return;
    int shown = 0;
    for (int above = row;
         above > 0 && (above != arMovementTitles || grid.GetRowHeights(above) == 0); --above)
        shown += grid.GetRowHeights(above) > 0;
    if (row == arMovementTitles)
        look.back = QColor(228, 231, 234);
    else if (shown % 2 == 0)
        look.back = QColor(240, 240, 240);
    else
        look.back = Qt::white;
}

void ApproachInfoGrid::ClearCells() {
    for (int row = 1; row < kRowCount; ++row)
        for (int col = 1; row != arMovementTitles && col < kColumns; ++col)
            grid.SetCells(col, row, "");
}

std::string ApproachInfoGrid::TextOf(Approach& approach, int row, int turn) const {
    const PropertyBase& property = kRows[row].property(approach, turn);
    if (row != arMovements && row != arRailCrossing && row != arLanes)
        return StoredText(ShownValue(property));
    const int32_t value = static_cast<const IntProperty&>(property).value;
    return std::to_string(row == arLanes ? LanePictureOf(turn, value, ShareOf(approach, turn).value)
                                         : (value & kMovements[turn]) != 0);
}

bool ApproachInfoGrid::Update(const Intersection* intersection) {
    ClearCells();
    if (!intersection) return false;
    for (int col = 1; col < kColumns; ++col) {
        Approach* approach = intersection->FindApproach(DirectionIndexToBit((col - 1) / 3));
        const int turn = (col - 1) % 3;
        for (int row = turn == 0 ? arInclude : arMovements; approach && row < kRowCount; ++row)
            if (kRows[row].property) grid.SetCells(col, row, TextOf(*approach, row, turn));
    }
    return true;
}

int ApproachInfoGrid::SetValue(Intersection& intersection, int row, int col) {
    Approach* approach = intersection.FindApproach(DirectionIndexToBit((col - 1) / 3));
    if (!approach || !kRows[row].property) return -1;
    const int turn = (col - 1) % 3;
    std::string text = grid.GetCells(col, row);
    PropertyBase& property = kRows[row].property(*approach, turn);
    if (!text.empty() && !dynamic_cast<StringProperty*>(&property)) {
        const bool isReal = dynamic_cast<DoubleProperty*>(&property) != nullptr;
        const auto typed = TypedNumber(ShownText(text), isReal ? kDecimals : 0);
        const double least = row == arGrowth ? -100 : 0;
        if (!typed || ToReal(*typed) < least) return -1;
        text = Decimals(ToReal(*typed), isReal ? kDecimals : 0);
    }
    const int32_t number = ToInteger(text);
    if (row == arLanes) {
        if (!std::ranges::count(LaneChoices(turn), number)) return -1;
        static_cast<IntProperty&>(property).Set(LanePictures()[number].lanes);
        ShareOf(*approach, turn).Set(LanePictures()[number].sharing);
    } else if (row == arMovements || row == arRailCrossing) {
        auto& bits = static_cast<IntProperty&>(property);
        // only one approach crosses
        if (row == arRailCrossing && number && bits.value == 0) intersection.ClearGradeCrossings();
        bits.Set(number ? bits.value | kMovements[turn] : bits.value & ~kMovements[turn]);
    } else if (auto* flag = dynamic_cast<BoolProperty*>(&property)) {
        flag->Set(number > 0);
    } else if (auto* whole = dynamic_cast<IntProperty*>(&property)) {
        whole->Set(number);
    } else if (auto* real = dynamic_cast<DoubleProperty*>(&property)) {
        real->Set(ToReal(text));
    } else {
        static_cast<StringProperty&>(property).Set(text);
    }
    return 0;
}

} // namespace ostrel
