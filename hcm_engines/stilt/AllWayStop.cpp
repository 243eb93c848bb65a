#include "AllWayStop.h"
#include "AllWayStopBasics.h"
#include "LongRefusals.h"

namespace stilt {

const RefusalTexts hcm6thTexts{
    "HCM 6th Edition unsignalized methodology does not support signalized intersections.",
    "HCM 6th Edition methodology does not support more than four approaches.",
    kNotAllStop6th,
    kTooManyAllWayLanes6th,
};
const RefusalTexts hcm2010Texts{
    "ERROR: Intersection is not unsignalized.",
    "ERROR: HCM 2010 supports maximum of four approaches.",
    "ERROR: All approaches need to be stop-controlled.",
    "ERROR: HCM 2010 supports maximum of three lanes.",
};

static std::string_view firstRefusal(Intersection& node, const RefusalTexts& texts) {
    if (node.nodeType != 3) return texts.notUnsignalized;
    if (node.numberOfApproaches > 4) return texts.tooManyApproaches;
    const std::span approaches = approachesOf(node);
    const auto any = [&](auto test) {
        return std::any_of(approaches.begin(), approaches.end(), test);
    };
    if (any([](const Approach& a) { return a.numberOfLanes > 0 && a.signControl != 1; }))
        return texts.notAllStop;
    if (any([](const Approach& a) { return a.numberOfLanes > 3; })) return texts.tooManyLanes;
    return {};
}

int computeAllWayStop(HCM6th_AWSC_IN& record, const RefusalTexts& texts) {
    Intersection& node = record.IntersectionInformation;
    if (const std::string_view refusal = firstRefusal(node, texts); !refusal.empty()) {
        record.errorMessage.fill(refusal);
        record.isIntersectionCompliant = 2;
        return 2;
    }
    const bool hasDiagonalLeg = prepareLanes(node);
    record.isIntersectionCompliant = hasDiagonalLeg;
    if (hasDiagonalLeg) record.errorMessage = "Warning: Intersection is non-standard.";
    iterateHeadways(node);
    computeResults(node);
    return hasDiagonalLeg;
}

} // namespace stilt
