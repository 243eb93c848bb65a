#include "PonDetectTemplUnit.h"
#include "PonNetworkUnit.h"

void TCDetectTemplate::CreateB(TBaseClass* /*owner*/, int /*id*/, TCNetwork& net) {
    mOwner = &net;
    clear();
}

void TCDetectTemplate::CreateFromFile(RecordReader& reader, int size) {
    mOwner = &reader.net;
    TBaseClass::CreateFromFile(reader, size);
    mDetectsNumber = std::clamp(mDetectsNumber, 0, 5);
    name = name.str(); // a stored length may lie
}

void TCDetectTemplate::Install(std::unique_ptr<TBaseClass> self, RecordReader& reader) {
    self.release();
    const std::string text = name;
    if (!reader.net.SetTemplate(std::unique_ptr<TCDetectTemplate>(this)))
        reader.Drop("detector template " + text + " beyond the hundredth");
}

void TCDetectTemplate::clear() {
    TBaseClass::clear();
    const int c = mOwner->MetricCoeff();
    for (int i = 0; i < 5; ++i) {
        Detects[i + 1] = {};
        Detects[i + 1].mDetectorPosition = static_cast<int16_t>(100 * c * i);
        Detects[i + 1].mDetectorSize = static_cast<int16_t>(6 * c);
        Detects[i + 1].mDetectorType = 3;
    }
}

std::unique_ptr<TCDetectTemplate> TCDetectTemplate::Duplicate(TCNetwork& owner) const {
    std::unique_ptr<TCDetectTemplate> copy(
        static_cast<TCDetectTemplate*>(owner.Make(OT_DETECT_TEMPLATE).release()));
    copy->mOwner = &owner;
    copy->assign(*this);
    return copy;
}

void TCDetectTemplate::SetDefault(int movement) {
    const auto c = static_cast<int16_t>(mOwner->MetricCoeff());
    const auto detector = [](int position, int size) {
        DetectorRecord record{};
        record.mDetectorPosition = static_cast<int16_t>(position);
        record.mDetectorSize = static_cast<int16_t>(size);
        record.mDetectorType = 3;
        return record;
    };
    Detects.fill({});
    if (movement == LN_LEFT_TURN || movement == LN_RIGHT_TURN) {
        mDetectsNumber = 1;
        Detects[1] = detector(0, 20 * c);
    } else if (movement == LN_THRU) {
        mDetectsNumber = 2;
        Detects[1] = detector(0, 6 * c);
        Detects[2] = detector(94 * c, 6 * c);
    }
}

void TCDetectTemplate::SetnumDetects(int count) {
    if (count < 0 || count > 5) ThrowRangeError("number of detectors");
    const int c = mOwner->MetricCoeff();
    if (count > mDetectsNumber) {
        if (mDetectsNumber == 0) {
            const DetectorRecord old = Detects[1];
            Detects[1] = {};
            std::copy(old.channels + 1, old.channels + 4, Detects[1].channels + 1);
            Detects[1].mDetectorSize = static_cast<int16_t>(6 * c);
            Detects[1].mDetectorType = 3;
        }
        for (int k = std::max(2, mDetectsNumber + 1); k <= count; ++k) {
            Detects[k] = Detects[k - 1];
            Detects[k].mDetectorPosition =
                Narrow<int16_t>(Detects[k - 1].mDetectorPosition + 50 * c);
            Detects[k].mDetectorSize = static_cast<int16_t>(6 * c);
            Detects[k].Delay = Detects[k].queue = 0;
        }
    }
    mDetectsNumber = count;
}

void TCDetectTemplate::MakeNameUnique() {
    if (name.empty()) name = "DT1";
    if (name.length >= 14) name = name.str().substr(0, 13);
    const auto taken = [this](const std::string& text) {
        return std::any_of(mOwner->detectTemplates.begin(), mOwner->detectTemplates.end(),
                           [&](const auto& other) {
                               return other && other.get() != this && other->GetName() == text;
                           });
    };
    std::string stem = name;
    if (!taken(stem)) return;
    const std::size_t digits = stem.find_last_not_of("0123456789") + 1;
    int64_t number = digits < stem.size() ? std::stoll(stem.substr(digits)) : 0;
    stem.resize(digits);
    std::string text;
    do {
        const std::string suffix = std::to_string(++number);
        // The number tells templates apart, so a long stem gives way to it.
        text = stem.substr(0, 15 - suffix.size()) + suffix;
    } while (taken(text));
    name = text;
}

namespace {
bool Extends(const DetectorRecord& detector) {
    return (detector.mDetectorType & 2) != 0 && detector.queue < 1;
}
} // namespace

int TCDetectTemplate::GetDetectLast() const {
    int nearest = -1;
    for (int i = 1; i <= mDetectsNumber; ++i)
        if (Extends(Detects[i]))
            nearest = nearest < 0 ? Detects[i].mDetectorPosition
                                  : std::min<int>(nearest, Detects[i].mDetectorPosition);
    return std::max(nearest, 0);
}

int TCDetectTemplate::GetDetectMax() const {
    int farthest = 0;
    for (int i = 1; i <= mDetectsNumber; ++i)
        if (Extends(Detects[i]))
            farthest = std::max(farthest, Detects[i].mDetectorPosition + Detects[i].mDetectorSize);
    return farthest;
}
