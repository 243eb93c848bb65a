// The detectors of a lane group and what actuated control needs to know of them.
#include "PonDetectTemplUnit.h"
#include "PonNodeUnit.h"

namespace {

bool Extends(const DetectorRecord& detector) {
    return (detector.mDetectorType & 2) != 0 && detector.queue < 1;
}

} // namespace

void TCLaneGroup::clearDetectors(int count) {
    const int c = mLaneGroupNet->MetricCoeff();
    for (int i = mDetectsNumber; i < count; ++i) {
        DetectorRecord& detector = mLaneGroupDetects[i];
        if (i == 0) {
            detector = {};
            detector.mDetectorSize = static_cast<int16_t>(6 * c);
            detector.mDetectorType = 3;
        } else {
            detector = mLaneGroupDetects[i - 1];
            detector.mDetectorType = static_cast<int16_t>(detector.mDetectorType & ~4);
            detector.Delay = detector.queue = 0;
            detector.mDetectorPosition = Narrow<int16_t>(detector.mDetectorPosition + 150 * c);
        }
    }
}

void TCLaneGroup::AdjustLeadTrailDetectPositions() {
    const int c = mLaneGroupNet->MetricCoeff();
    constexpr int none = 9999;
    int leading = 0, trailing = none;
    for (int i = 0; i < mDetectsNumber; ++i) {
        DetectorRecord& detector = mLaneGroupDetects[i];
        detector.mDetectorSize =
            static_cast<int16_t>(std::min<int>(detector.mDetectorSize, 100 * c));
        if (detector.mDetectorPosition + detector.mDetectorSize > 900 * c)
            detector.mDetectorPosition = static_cast<int16_t>(900 * c - detector.mDetectorSize);
        if (!Extends(detector)) continue;
        leading = std::max(leading, detector.mDetectorPosition + detector.mDetectorSize);
        trailing = std::min<int>(trailing, detector.mDetectorPosition);
    }
    mLeadingDetectorPositionPlusSize = Narrow<int16_t>(leading);
    mTrailingDetectorPosition = Narrow<int16_t>(trailing == none ? 0 : trailing);
}

void TCLaneGroup::SetDetectsFromTemplate(const TCDetectTemplate* from) {
    if (!from) return;
    mDetectsNumber = from->mDetectsNumber;
    DetectTemplate = from->GetName();
    for (int i = 0; i < 5; ++i) mLaneGroupDetects[i] = from->Detects[i + 1];
    AdjustLeadTrailDetectPositions();
}

void TCLaneGroup::SetTemplateDetects(TCDetectTemplate* to) const {
    if (!to) return;
    to->mDetectsNumber = mDetectsNumber;
    for (int i = 0; i < 5; ++i) to->Detects[i + 1] = mLaneGroupDetects[i];
}

void TCLaneGroup::setDetectFromOld() {
    const int a = mLaneGroupNet->MetricCoeff(), size = 6 * a;
    const int leading = mLeadingDetectorPositionPlusSize, trailing = mTrailingDetectorPosition;
    const int zone = leading - trailing, stored = mDetectsNumber;
    // A first detector that only calls stays; the others spread over the old detection zone.
    const int first = stored >= 1 && !Extends(mLaneGroupDetects[0]) ? 1 : 0;
    const int count =
        std::min(5, zone > 100 * a ? (zone - size) / (150 * a) + first + 2 : first + 1);
    mDetectsNumber = count;
    for (int i = first; i < count; ++i) {
        DetectorRecord& detector = mLaneGroupDetects[i];
        if (i >= stored) {
            detector = {};
            detector.mDetectorType = 3;
            detector.mDetectorSize = static_cast<int16_t>(size);
        }
        detector.mDetectorPosition =
            Narrow<int16_t>(i == first ? trailing : trailing + (zone - size) * i / (count - 1));
        if (count - first == 1) detector.mDetectorSize = Narrow<int16_t>(zone);
    }
}

namespace {

// Tenths of a second over a distance at the approach's speed.
int TimeOver(const TCApproach& approach, int distance) {
    return MulDiv(distance, 36000,
                  approach.mApproachSpeed * (approach.ApproachNet().mIsMetric ? 10000 : 5280));
}

} // namespace

int TCLaneGroup::MaxTravelTIme() const {
    return mLaneGroupApproach->mApproachSpeed == 0
               ? 0
               : TimeOver(*mLaneGroupApproach, mLeadingDetectorPositionPlusSize);
}

int TCLaneGroup::CrossTravelTIme() const {
    return mLaneGroupApproach->mApproachSpeed == 0
               ? 0
               : TimeOver(*mLaneGroupApproach,
                          mLeadingDetectorPositionPlusSize - mTrailingDetectorPosition);
}

void TCLaneGroup::SetTravelTime() {
    if (mLaneGroupApproach->mApproachSpeed == 0) return;
    maxTravelTimeOld = MaxTravelTIme();
    crossTravelTimeOld = CrossTravelTIme();
}
