#include "SimVehInfoFrm.h"
#include "NumberTexts.h"
#include "SimNetManagerUnit.h"
#include "SimVehTypesUnit.h"
#include "StoredText.h"
#include <QPainter>

namespace quillon {

namespace {

constexpr int kRows = 6, kTypeCell = 1;

struct Label {
    const char *us, *metric = nullptr;
};
constexpr Label kLabels[] = {{"Vehicle ID#:"},
                             {"Vehicle Type:"},
                             {"Driver Type:"},
                             {"Node:"},
                             {"Upstream Node:"},
                             {"Dist to SBar (ft):", "Dist to SBar (m):"},
                             {"Next Turn:"},
                             {"2nd Turn:"},
                             {"Speed (ft/s):", "Speed (m/s):"},
                             {"Accel (ft/s2):", "Accel (m/s2):"},
                             {"Current Lane:"},
                             {"Dest Lane:"}};

const char* TurnName(int code) {
    constexpr IndexedArray<const char*, 1, 10> kNames{
        {"U", "L2", "Left", "Thru", "Right", "R2", "", "Exit", "Sink", ""}};
    return kNames.Holds(code) ? kNames[code] : "";
}

std::string DestinationLane(const TVehStat& stat) {
    if (stat.mVehFlags.Has(VF_MERGE_LEFT)) return "*" + std::to_string(stat.lane);
    if (stat.mVehFlags.Has(VF_MERGE_RIGHT)) return "*" + std::to_string(stat.lane + 2);
    return std::to_string(stat.mDestLane + 1);
}

} // namespace

int TVehInfoBox::GetHeight(int def) const {
    return Round(1.15 * def);
}

TVehInfoBox::Texts TVehInfoBox::ValuesOf(int id, const TVehStat& stat, const std::string& type,
                                         bool metric) {
    const double scale = metric ? 10 : 1;
    return {std::to_string(id),
            type,
            std::to_string(stat.driverType),
            std::to_string(stat.node),
            std::to_string(stat.upNode),
            FixedToStr(Round(stat.dist), metric ? 1 : 0),
            TurnName(stat.turns_array[1]),
            TurnName(stat.turns_array[2]),
            FloatToStrErr(1, stat.mVehSpeed / (10 * scale)),
            FloatToStrErr(1, stat.mVehAccel / scale),
            std::to_string(stat.lane + 1),
            DestinationLane(stat)};
}

TVehInfoBox::Texts TVehInfoBox::Values() const {
    const TVehicle* vehicle = terrain.GetNetworkVehicle(vehID);
    if (!vehicle || !vehicle->IsOnLane()) return {"", "NA"};
    const TVehStat stat = vehicle->GetVehStat();
    return ValuesOf(vehID, stat, terrain.gVehicleTypes->GetName(stat.vehType),
                    terrain.NetIsMetric());
}

void TVehInfoBox::DrawBox(QPainter& canv, const QRect& rect) const {
    constexpr int kRight = Qt::AlignRight | Qt::AlignVCenter,
                  kLeft = Qt::AlignLeft | Qt::AlignVCenter;
    const Texts values = Values();
    const int column = rect.width() / 2, row = rect.height() / kRows,
              labelWidth = MulDiv(rect.width(), 101, 277);
    for (int cell = 0; cell < std::ssize(values); ++cell) {
        const Label& label = kLabels[cell];
        const QPoint corner =
            rect.topLeft() + QPoint(cell / kRows * column, cell % kRows * row + 1);
        canv.drawText(QRect(corner, QSize(labelWidth, row)), kRight,
                      terrain.NetIsMetric() && label.metric ? label.metric : label.us);
        // A type's name may reach into the other column, whose label is short there.
        const int end = cell == kTypeCell ? MulDiv(rect.width(), 170, 277) : column - 2;
        canv.drawText(QRect(corner + QPoint(labelWidth + 2, 0), QSize(end - labelWidth - 2, row)),
                      cell == kTypeCell ? kLeft : kRight,
                      ShownText(values[static_cast<std::size_t>(cell)]));
    }
}

} // namespace quillon
