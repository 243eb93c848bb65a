#include "PonBufferedFile.h"
#include "SpreadsheetCells.h"
#include "StudyCombinedFile.h"
#include "TextFields.h"

namespace ostrel {
namespace {

std::string ClockTime(Time time) {
    return FormatTimeOfDay(time).substr(0, 5);
}

std::string Cells(std::initializer_list<int32_t> numbers) {
    std::string cells;
    for (const int32_t number : numbers) cells += ',' + std::to_string(number);
    return cells;
}

// A line of the record's name, the intersection's number and the cells of each direction. Those of
// an approach that isn't included stay empty, or a reader would take it for one that is there. So
// do the lanes of one for which nobody has entered any, and the volumes of one that nobody has
// counted at that time: it is not without them.
template <typename CellsOf>
std::string Line(const char* record, const Intersection& intersection, int cells, CellsOf cellsOf) {
    std::string line = record + Cells({intersection.id.value});
    for (const int32_t bit : kDirectionBits) {
        const Approach* approach = intersection.FindApproach(bit);
        const bool included = approach && approach->include.IsSet();
        line += included ? cellsOf(*approach) : std::string(cells, ',');
    }
    return line;
}

std::string CellOfText(std::string text) {
    std::ranges::replace(text, ',', '.');
    std::ranges::replace_if(
        text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
    return QuotedIfItHolds(text, "\"");
}

} // namespace

int StudyCombinedFile::Write(Time from, Time to) {
    for (const std::string& line :
         {std::string("[Network]"), std::string("Network Settings"), std::string("RECORDNAME,DATA"),
          "ScenarioTime," + ClockTime(from), std::string()})
        archive.WriteLineStr(line);
    const int written = study ? WriteNodes() : 0;
    if (written > 0) {
        WriteLinks();
        WriteLaneGroups(from, to);
    }
    return written;
}

int StudyCombinedFile::WriteNodes() {
    for (const char* line : {"[Nodes]", "Node Data", "INTID,TYPE,X,Y,Z"})
        archive.WriteLineStr(line);
    for (const Intersection& intersection : study->intersections) {
        const SiteInfo& site = intersection.siteInfo;
        const bool typed = !intersection.type.Equals(kTypeUnset);
        archive.WriteLineStr(intersection.id.ToString() + ',' +
                             (typed ? intersection.type.ToString() : "") +
                             Cells({site.x.value, site.y.value, site.z.value}));
    }
    archive.WriteLineStr("");
    return study->intersections.GetCount();
}

void StudyCombinedFile::WriteLinks() {
    for (const char* line : {"[Links]", "Link Data", "RECORDNAME,INTID,NB,SB,EB,WB,NE,NW,SE,SW"})
        archive.WriteLineStr(line);
    for (const Intersection& intersection : study->intersections) {
        if (intersection.id.Equals(0)) continue;
        archive.WriteLineStr(Line("Name", intersection, 1, [](const Approach& each) {
            return ',' + CellOfText(each.GetName());
        }));
        archive.WriteLineStr(Line("Distance", intersection, 1, [](const Approach& each) {
            return ',' + each.adjIntDist.ToString();
        }));
    }
    archive.WriteLineStr("");
}

void StudyCombinedFile::WriteLaneGroups(Time from, Time to) {
    from -= from % 60;
    to -= to % 60;
    const double scale = to > from ? 1 / (static_cast<double>(to - from) / kHour) : 0;
    const auto hasLanes = [](const Approach& each) {
        return each.leftLanes.value + each.thruLanes.value + each.rightLanes.value > 0;
    };
    const auto lanes = [&](const Approach& each) {
        if (!hasLanes(each)) return std::string(3, ',');
        return Cells({each.leftLanes.value, each.thruLanes.value, each.rightLanes.value});
    };
    const auto shared = [&](const Approach& each) {
        if (!hasLanes(each)) return std::string(3, ',');
        return Cells({each.leftShare.value, each.thruShare.value, each.rightShare.value});
    };
    const auto isCounted = [&](const UnitVolume& count) {
        return count.beginTime.value < to && count.endTime.value > from;
    };
    const auto volumes = [&](const Approach& each) {
        if (!each.vehicleVolumes.FindIf(isCounted)) return std::string(3, ',');
        const auto perHour = [&](int32_t movement) {
            return Truncated(each.GetMovementVolumeInWindow(from, to, movement) * scale);
        };
        return Cells({perHour(kLeft), perHour(kThrough), perHour(kRight)});
    };
    for (const char* line : {"[Lanes]", "Lane Group Data",
                             "RECORDNAME,INTID,NBL,NBT,NBR,SBL,SBT,SBR,EBL,EBT,EBR,WBL,WBT,WBR,NEL,"
                             "NET,NER,NWL,NWT,NWR,SEL,SET,SER,SWL,SWT,SWR"})
        archive.WriteLineStr(line);
    for (const Intersection& intersection : study->intersections) {
        if (intersection.id.Equals(0)) continue;
        archive.WriteLineStr(Line("Lanes", intersection, 3, lanes));
        archive.WriteLineStr(Line("Shared", intersection, 3, shared));
        archive.WriteLineStr(Line("Volume", intersection, 3, volumes));
    }
    archive.WriteLineStr("");
}

} // namespace ostrel
