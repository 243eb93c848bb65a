#include "panel/Panel.h"
#include "SafeFileWriter.h"

namespace caldrin {
namespace {

constexpr const char* kImageFile = "imagedump.dat";
constexpr uint32_t kImageLayout = 1;

uint32_t Checksum(ControllerState& image) { // FNV-1a, with its own field taken as 0
    const uint32_t stored = std::exchange(image.work.panel.image.imageChecksum, 0);
    uint32_t sum = 2166136261;
    for (uint8_t byte : BytesOf(image)) sum = uint32_t(uint64_t(sum ^ byte) * 16777619);
    image.work.panel.image.imageChecksum = stored;
    return sum;
}

bool Compare(uint8_t function, uint32_t actual, uint32_t target) {
    const bool results[] = {actual == target, actual != target,  (actual < target),
                            actual <= target, (actual > target), actual >= target};
    return results[function - 1];
}

} // namespace

int WriteImageDump(Controller& c) {
    c.work.panel.image.imageLayout = kImageLayout;
    c.work.panel.image.imageChecksum = Checksum(c.state);
    return ReplaceFile(kImageFile, {reinterpret_cast<const char*>(&c.state), sizeof c.state}).empty() ? 0 : 1;
}

int ReadImageDump(Controller& c) {
    const std::string content = ReadWholeFile(kImageFile);
    if (content.size() != sizeof c.state) return 1;
    const auto image = std::make_unique<ControllerState>();
    std::memcpy(image.get(), content.data(), content.size());
    const ImageDumpState& stamp = image->work.panel.image;
    if (image->database.databaseSignature != kDatabaseSignature || stamp.imageLayout != kImageLayout ||
        stamp.imageChecksum != Checksum(*image))
        return 1;
    // The ports and the display go on as they are, and with them the operator's place and the pass that is running.
    image->module = c.state.module;
    image->work.panel.engine = c.work.panel.engine;
    image->work.frame.panel = c.frame.panel;
    image->work.frame.scheduler = c.frame.scheduler;
    c.state = *image;
    return 0;
}

void CheckImageDumpTriggers(Controller& c) {
    constexpr uint8_t kOnlyWhileArmed = 1, kWritesImage = 2;
    const ImageTriggers& triggers = c.db.imageTriggers;
    ImageDumpState& image = c.work.panel.image;
    if (triggers.triggerFlags & kOnlyWhileArmed && !image.imageDumpArmed) return;
    image.ioTriggerActive = c.work.io.input[kInImageDumpTrigger];
    for (int t = 0; t < 2; ++t) {
        if (triggers.triggerFunction[t] < 1 || triggers.triggerFunction[t] > 6) continue;
        if (Le32 word; triggers.triggerOffset[t] <= sizeof c.state - sizeof word) {
            std::memcpy(&word, &c.State()[triggers.triggerOffset[t]], sizeof word);
            image.triggerTarget[t] = triggers.triggerValue[t] & triggers.triggerMask[t];
            image.triggerActual[t] = word & triggers.triggerMask[t];
        }
        image.triggerResult[t] = Compare(triggers.triggerFunction[t], image.triggerActual[t], image.triggerTarget[t]);
    }
    if (!image.imageDumpArmed || !(image.ioTriggerActive || image.triggerResult[0] || image.triggerResult[1])) return;
    image.imageDumpArmed = 0;
    image.imageDumpTriggered = 1;
    if (triggers.triggerFlags & kWritesImage) WriteImageDump(c);
}

} // namespace caldrin
