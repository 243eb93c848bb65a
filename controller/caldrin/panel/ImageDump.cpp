#include "panel/Panel.h"

namespace caldrin {
namespace {

constexpr uint32_t LayoutNumber(std::initializer_list<Place> landmarks) {
    uint64_t number = 0;
    for (const Place place : landmarks) number = (number * 8191 + place) & UINT32_MAX;
    return uint32_t(number);
}

constexpr ImageForm kImageForm{
    sizeof(ControllerState), STATE_PLACE(work.panel.image.stamp),
    LayoutNumber({STATE_PLACE(work.plan), STATE_PLACE(work.rings.ringCurrentPhase),
                  STATE_PLACE(work.coord), STATE_PLACE(work.detectors),
                  STATE_PLACE(work.overlaps.overlapGreen), STATE_PLACE(work.preempt),
                  STATE_PLACE(work.io), STATE_PLACE(work.panel), STATE_PLACE(work.master),
                  STATE_PLACE(database), STATE_PLACE(module)})};

enum TriggerFlag : uint8_t { kOnlyWhileArmed = 1, kWritesImage = 2 };
enum TriggerFunction : uint8_t { kEqual = 1, kUnequal, kBelow, kAtMost, kAbove, kAtLeast };

bool Compare(uint8_t function, uint32_t actual, uint32_t target) {
    switch (function) {
    case kEqual: return actual == target;
    case kUnequal: return actual != target;
    case kBelow: return actual < target;
    case kAtMost: return actual <= target;
    case kAbove: return actual > target;
    default: return actual >= target;
    }
}

// The status screen shows the watched word to anybody, so it may not lie in a secret, nor in a
// message, which may carry one.
bool MayBeWatched(int64_t offset) {
    constexpr int64_t kWord = sizeof(Le32);
    const auto touches = [&](Place start, int64_t size) {
        return offset + kWord > start && offset < start + size;
    };
    return offset + kWord <= int64_t(sizeof(ControllerState)) && //
           !HoldsSecret(offset - STATE_PLACE(database), kWord) &&
           !HoldsSecret(offset - STATE_PLACE(transaction), kWord) &&
           !touches(STATE_PLACE(module.buffers), sizeof DataModule::buffers) &&
           !touches(STATE_PLACE(instance.udpRxBuffer), sizeof(MessageBuffer)) &&
           !touches(STATE_PLACE(instance.udpTxBuffer), sizeof(MessageBuffer));
}

void EvaluateTrigger(Controller& c, int t) {
    const ImageTriggers& triggers = c.db.imageTriggers;
    ImageDumpState& image = c.work.panel.image;
    if (triggers.triggerFunction[t] < kEqual || triggers.triggerFunction[t] > kAtLeast) return;
    if (Le32 word; MayBeWatched(triggers.triggerOffset[t])) {
        std::memcpy(&word, &c.State()[triggers.triggerOffset[t]], sizeof word);
        image.triggerTarget[t] = triggers.triggerValue[t] & triggers.triggerMask[t];
        image.triggerActual[t] = word & triggers.triggerMask[t];
    }
    image.results.triggerResult[t] =
        Compare(triggers.triggerFunction[t], image.triggerActual[t], image.triggerTarget[t]);
}

} // namespace

int WriteImageDump(Controller& c) {
    return WriteImageFile(kImageForm, c.State()) ? 0 : 1;
}

int ReadImageDump(Controller& c) {
    const std::string content = ReadImageFile(kImageForm);
    if (content.empty()) return 1;
    const auto image = std::make_unique<ControllerState>();
    std::memcpy(image.get(), content.data(), content.size());
    if (image->database.databaseSignature != kDatabaseSignature) return 1;
    // The ports, the display and the host's side go on as they are, and with them the operator and
    // the pass that is running.
    image->module = c.state.module;
    image->instance = c.instance;
    image->work.panel.engine = c.work.panel.engine;
    image->work.frame.panel = c.frame.panel;
    image->work.frame.scheduler = c.frame.scheduler;
    c.state = *image;
    return 0;
}

void CheckImageDumpTriggers(Controller& c) {
    const uint8_t flags = c.db.imageTriggers.triggerFlags;
    ImageDumpState& image = c.work.panel.image;
    TriggerResults& results = image.results;
    if (flags & kOnlyWhileArmed && !image.imageDumpArmed) return;
    results.ioTriggerActive = c.work.io.input[kInImageDumpTrigger];
    for (const int t : {0, 1}) EvaluateTrigger(c, t);
    if (image.imageDumpArmed &&
        (results.ioTriggerActive || results.triggerResult[0] || results.triggerResult[1])) {
        image.imageDumpArmed = 0;
        image.imageDumpTriggered = 1;
        if (flags & kWritesImage) WriteImageDump(c);
    }
    std::ranges::fill(image.statusCopy, results);
}

} // namespace caldrin
