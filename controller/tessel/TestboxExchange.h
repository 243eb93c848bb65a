#pragma once
#include "ActuatedCIData.h"
#include "IoMap.h"
#include "SerialPort.h"

namespace tessel {

using CallImage = std::array<uint8_t, 28>; // the controller's inputs
using LampImage = std::array<uint8_t, 14>; // its outputs

// One port's place in the shared block. Images are by function, not by pin.
struct TestboxSlot {
    TActuatedCIData shared;
    int32_t mNodeCopy;
    uint8_t reserved[12];

    struct Link { // the thread's own
        uint8_t mPortIndex;
        MmuCard mMmuCard;
        int8_t mLinkCounter; // 0: the link is down; else 1 + the frames sent since the last pause
        CallImage mSentImage;
        uint8_t reserved1[72];
        CallImage mOutputImage;
        uint8_t reserved2[72];
        LampImage mInputImage;
        uint8_t reserved3[86];
        uint8_t mCardType;
        uint8_t reserved4[3];
        int32_t mFailCount; // receives in a row
    } link;
};
static_assert(sizeof(TestboxSlot) == 560 && offsetof(TestboxSlot, link) == 232 &&
              offsetof(TestboxSlot, link.mLinkCounter) == 251 &&
              offsetof(TestboxSlot, link.mInputImage) == 452 &&
              offsetof(TestboxSlot, link.mCardType) == 552);

// The talk with one test box: the monitor's card until the box answers, then the calls. Each answer
// sets the channels.
class TestboxExchange {
public:
    // Reads the node's card and opens the slot's port. Slot and maps outlive it.
    TestboxExchange(TestboxSlot& slot, const IoMapFile& maps);

    void SendTestboxFrame();
    void ReceiveTestboxFrame();

private:
    void SendCard();
    CallImage BuildCallImage() const;
    CallImage MapOutputImage(const CallImage& functions) const;
    LampImage MapInputImage(const LampImage& pins) const;
    void DecodeChannelStates();
    void CountFailure();

    TActuatedCIData& shared;
    TestboxSlot::Link& link;
    const IoMap* const map; // null: functions and pins are the same
    SerialPort port;
};

} // namespace tessel
