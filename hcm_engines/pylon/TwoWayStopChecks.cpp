#include "TwoWayStopChecks.h"
#include "LongRefusals.h"
#include "TwoWayStopBasics.h"
#include <algorithm>
#include <span>
#include <vector>

namespace pylon {

const RefusalTexts hcm6thTexts{
    "HCM 6th Edition needs intersection node type to be 'Unsignalized'",
    "HCM 6th Edition does not support more than four approaches.",
    "HCM 6th Edition does not support more than two 'Free' approaches at the intersection.",
    "HCM 6th Edition does not support more than two 'Stop' controlled approaches at the "
    "intersection.",
    "HCM 6th Edition expects at least one 'Stop' controlled approach at the intersection.",
    "HCM 6th Edition expects at least one 'Free' controlled approach at the intersection.",
    "HCM 6th Edition does not support more than three lanes on the minor-street approach.",
    "HCM 6th Edition does not support more than three 'through' lanes on major-street approach.",
    "HCM 6th Edition does not support more than one exclusive lane on turning movements.",
    kMinorsOnOneSide6th,
    "Not compliant per HCM 6th methodology: Please adjust approach orientation.",
};

const RefusalTexts hcm2010Texts{
    "HCM 2010 needs intersection node type to be 'Unsignalized'",
    "HCM 2010 does not support more than four approaches.",
    "HCM 2010 does not support more than two 'Free' approaches at the intersection.",
    "HCM 2010 does not support more than two 'Stop' controlled approaches at the intersection.",
    "HCM 2010 expects at least one 'Stop' controlled approach at the intersection.",
    "HCM 2010 expects at least one 'Free' controlled approach at the intersection.",
    "HCM 2010 does not support more than three lanes on the minor-street approach.",
    "HCM 2010 does not support more than three 'through' lanes on major-street approach.",
    "HCM 2010 does not support more than one exclusive lane on turning movements.",
    kMinorsOnOneSide2010,
    "Not compliant per HCM 2010 methodology: Please adjust approach orientation.",
};

// Some movement of an approach under this control has one of these suffix letters and more lanes
// than allowed.
static bool anyMovementExceeds(std::span<const Approach> listed, int control,
                               std::string_view letters, int lanes) {
    return std::any_of(listed.begin(), listed.end(), [&](const Approach& approach) {
        return approach.signControl == control &&
               std::any_of(std::begin(approach.movementsAtIntersection),
                           std::end(approach.movementsAtIntersection), [&](const Movement& m) {
                               return hasName(m.recordName) && suffixLetter(m) != '\0' &&
                                      letters.find(suffixLetter(m)) != letters.npos &&
                                      m.numberOfLanes > lanes;
                           });
    });
}

// Two approaches of one kind lie between two neighbouring ones of the other kind. The compass is
// walked twice, since a gap may span its start.
static bool sameSide(const bool (&border)[8], const bool (&inner)[8]) {
    int between = 0;
    for (int p = 0; p < 16; ++p) {
        if (border[p % 8]) {
            if (between >= 2) return true;
            between = 0;
        }
        if (inner[p % 8]) ++between;
    }
    return false;
}

static bool minorsOnOneSide(const Intersection& node) {
    const Occupancy at = directionOccupancy(node);
    return std::count(at.free, at.free + 8, true) >= 2 &&
           std::count(at.stop, at.stop + 8, true) >= 2 &&
           (sameSide(at.free, at.stop) || sameSide(at.stop, at.free));
}

constexpr int halfTurn = 4; // steps around the compass

static int stepsApart(const Approach& a, const Approach& b) {
    const auto position = [](const Approach& approach) {
        return std::find(std::begin(compassNames), std::end(compassNames),
                         approach.recordName.view()) -
               compassNames;
    };
    const int steps = static_cast<int>(std::abs(position(a) - position(b)));
    return std::min(steps, 2 * halfTurn - steps);
}

static bool goesStraightOn(const Approach* approach) {
    return std::any_of(std::begin(approach->movementsAtIntersection),
                       std::end(approach->movementsAtIntersection),
                       [](const Movement& m) { return suffixLetter(m) == 'T'; });
}

// The free leg ends at the crossing street, or the free street turns a corner. Who gives way to
// whom is then not what the method assumes.
static bool stemIsFree(std::span<const Approach> listed) {
    std::vector<const Approach*> free, stop;
    for (const Approach& approach : listed) {
        if (approach.signControl == freeControl) free.push_back(&approach);
        if (approach.signControl == stopControl) stop.push_back(&approach);
    }
    if (std::none_of(free.begin(), free.end(), goesStraightOn)) return true;
    if (free.size() == 1 && stop.size() == 2) return stepsApart(*stop[0], *stop[1]) != halfTurn;
    if (free.size() != 2) return false;
    const int steps = stepsApart(*free[0], *free[1]);
    if (steps < halfTurn - 1) return true;
    return steps < halfTurn && !std::all_of(free.begin(), free.end(), goesStraightOn);
}

static std::string_view firstRefusal(const Intersection& node, const RefusalTexts& texts) {
    if (node.nodeType != 3) return texts.notUnsignalized;
    if (node.numberOfApproaches > 4) return texts.tooManyApproaches;

    const ControlCounts counts = countFreeAndStopApproaches(node);
    if (counts.free > 2) return texts.tooManyFree;
    if (counts.stop > 2) return texts.tooManyStop;
    if (counts.stop == 0) return texts.noStop;
    if (counts.free == 0) return texts.noFree;

    const std::span listed(node.approachesAtIntersection,
                           static_cast<std::size_t>(listedApproaches(node)));
    if (std::any_of(listed.begin(), listed.end(), [](const Approach& a) {
            return a.signControl == stopControl && a.numberOfLanes > 3;
        }))
        return texts.tooManyMinorLanes;
    if (anyMovementExceeds(listed, freeControl, "T", 3)) return texts.tooManyThroughLanes;
    if (anyMovementExceeds(listed, freeControl, "L", 1) ||
        anyMovementExceeds(listed, stopControl, "LR", 1))
        return texts.tooManyTurnLanes;
    if (minorsOnOneSide(node)) return texts.minorsOnOneSide;
    if (stemIsFree(listed)) return texts.stemIsFree;
    return {};
}

bool validateInput(HCM6th_TWSC_IN& record, const RefusalTexts& texts) {
    const std::string_view refusal = firstRefusal(record.IntersectionInformation, texts);
    if (refusal.empty()) return true;
    record.errorMessage = refusal; // the longest one loses its end
    return false;
}

} // namespace pylon
