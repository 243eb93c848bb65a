#include "TestboxExchange.h"

namespace tessel {
namespace {

constexpr unsigned kBaud = 28800;
// frame and answer take 16 ms
constexpr std::chrono::milliseconds kWriteTimeout(500), kReadTimeout(100);
constexpr int kFramesBeforePause = 50, kFailuresBorne = 50;

constexpr uint8_t kFrameStart = 0xFF;
struct CardFrame {
    uint8_t start = kFrameStart, kind = 0;
    MmuCard card;
    uint8_t type;
};
struct OutputFrame {
    uint8_t start = kFrameStart, kind = 1;
    CallImage pins;
};
struct InputFrame {
    uint8_t start;
    LampImage pins;
};
static_assert(sizeof(CardFrame) == 21 && sizeof(OutputFrame) == 30 && sizeof(InputFrame) == 15);

template <class Frame> std::span<uint8_t> BytesOf(Frame& frame) {
    return {reinterpret_cast<uint8_t*>(&frame), sizeof frame};
}

const IoMap* MapOf(const IoMapFile& maps, int typ, int number) {
    static constexpr IoMap kNothingMapped{};
    if (typ < 1 || typ > kMappedTypes) return nullptr;
    return number >= 0 && number < kMapsOfAType ? &maps[typ - 1][number] : &kNothingMapped;
}

} // namespace

TestboxExchange::TestboxExchange(TestboxSlot& slot, const IoMapFile& maps)
    : shared(slot.shared), link(slot.link), map(MapOf(maps, shared.typ, shared.map)),
      port(SerialDevice(shared.port - 1), kBaud) {
    link = {.mPortIndex = uint8_t(shared.port - 1),
            .mMmuCard = ReadMmuCard(shared.id),
            .mCardType = uint8_t(shared.typ)};
}

void TestboxExchange::SendTestboxFrame() {
    if (link.mLinkCounter == 0) return SendCard();
    link.mOutputImage = BuildCallImage();
    if (link.mOutputImage == link.mSentImage && link.mLinkCounter > kFramesBeforePause) {
        link.mLinkCounter = 1;
        return;
    }
    if (link.mLinkCounter < INT8_MAX) ++link.mLinkCounter;
    link.mSentImage = link.mOutputImage;
    OutputFrame frame{.pins = MapOutputImage(link.mOutputImage)};
    port.Write(BytesOf(frame), kWriteTimeout);
}

void TestboxExchange::ReceiveTestboxFrame() {
    InputFrame frame{};
    if (port.Read(BytesOf(frame), kReadTimeout) < sizeof frame || frame.start != kFrameStart)
        return CountFailure();
    link.mInputImage = MapInputImage(frame.pins);
    DecodeChannelStates();
    link.mFailCount = 0;
    if (link.mLinkCounter == 0) link.mLinkCounter = 1;
    WriteShared(shared.active, 1);
}

void TestboxExchange::SendCard() {
    CardFrame frame{.card = link.mMmuCard, .type = link.mCardType};
    port.Write(BytesOf(frame), kWriteTimeout);
}

// Detectors 25 to 40 too stand in plain order, though the map has them elsewhere: users' maps may
// allow for that.
CallImage TestboxExchange::BuildCallImage() const {
    CallImage image{};
    for (int detector = 0; detector < kDetectorFunctions; ++detector)
        if (ReadShared(shared.phaseCall[detector])) BitPlace::Plain(detector).SetIn(image);
    for (int call = 1; call <= kPedFunctions; ++call)
        if (ReadShared(shared.pedCall[call - 1])) PedCallBit(call).SetIn(image);
    return image;
}

CallImage TestboxExchange::MapOutputImage(const CallImage& functions) const {
    if (!map) return functions;
    CallImage pins{};
    for (const MapEntry& entry : map->inputs)
        if (entry.function != 0 && entry.functionBit.IsSetIn(functions)) entry.pinBit.SetIn(pins);
    return pins;
}

LampImage TestboxExchange::MapInputImage(const LampImage& pins) const {
    if (!map) return pins;
    LampImage functions{};
    for (const MapEntry& entry : map->outputs)
        if (entry.function != 0 && entry.pinBit.IsSetIn(pins)) entry.functionBit.SetIn(functions);
    return functions;
}

// A dark channel stays what it was.
void TestboxExchange::DecodeChannelStates() {
    for (int channel = 1; channel <= kBoxChannels; ++channel) {
        const auto lit = [&](Lamp lamp) {
            return LampBit(channel, lamp).IsSetIn(link.mInputImage);
        };
        uint8_t& state = shared.mChannelsState[channel - 1];
        if (lit(Lamp::Red))
            WriteShared(state, kChannelRed);
        else if (lit(Lamp::Yellow))
            WriteShared(state, kChannelYellow);
        else if (lit(Lamp::Green))
            WriteShared(state, kChannelGreen);
    }
}

void TestboxExchange::CountFailure() {
    port.DiscardReceived(); // frames have no checksum: the rest of a broken one must not begin the
                            // next
    WriteShared(shared.active, 0);
    if (++link.mFailCount <= kFailuresBorne) return;
    link.mFailCount = 0;
    link.mLinkCounter = 0;
}

} // namespace tessel
