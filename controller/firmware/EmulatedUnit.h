#pragma once
#include "ControllerSettings.h"
#include "DatabaseFile.h"
#include "EmulatorHost.h"
#include "FirmwareClock.h"
#include "MessageQueues.h"
#include "panel/PanelTimers.h"
#include "TaskScheduler.h"
#include "TransparentPort.h"
#include <functional>
#include <mutex>

namespace firmware {

// The frame's share of a unit's working state, cleared by every start-up.
struct FrameState {
    SchedulerState scheduler;
    ClockState clock;
    DatabaseState database;
    TransparentPortState transparentPort;
    PanelTimers panel;
    uint8_t runTenths, runSeconds; // left of the tick's second (10-1) and minute (60-1)
};

struct ChannelCounters { // they wrap
    uint16_t rxCount, notShown, rxCrcErrors, rxErrors, txCount, rxBytes, txBytes;
};
constexpr int kEthernetChannel = 4; // behind the async lines

// What a unit exchanges with its host; a start-up leaves it alone.
struct InstanceArea {
    uint32_t systemSeconds;
    uint8_t subTickCount; // run steps of this second
    uint8_t ioType, ioInputBytes[15], ioOutputBytes[13];
    uint8_t udpRxPending, udpTxPending;
    MessageBuffer udpRxBuffer, udpTxBuffer;
    uint32_t datagramsIn, datagramsOut, datagramsDropped;
    ChannelCounters channelCounters[kEthernetChannel + 1];
};

// Where the frame finds its parts in a unit's state, and the unit's constant tables.
struct UnitLayout {
    FrameState& frame;
    InstanceArea& instance;
    PanelDisplay& display;
    MessageQueues queues;
    Bytes database, transaction;
    std::span<const ByteRange> transactionRanges;
    const ClockSettings& clockSettings;
    const PortSettings& portSettings;
    const TaskTables& tasks;
    RepeatGroup repeatGroup;
};

// The far end of an async line: is given every message sent on it. It answers with
// EmulatedUnit::ReceiveOnLine.
using SerialLine = std::function<void(const MessageBuffer&)>;

// What the signal controller and the field station have in common. Nothing here is shared between
// units.
class EmulatedUnit : protected TaskRunner {
public:
    static constexpr int kStepsPerSecond = 30;
    static constexpr uint32_t kNoValue = 0x12345678;

    virtual ~EmulatedUnit() = default;
    EmulatedUnit(const EmulatedUnit&) = delete;

    // The host's operations. Whoever calls them from several threads holds `lock`.
    virtual void Run() = 0;
    virtual void Reset() = 0;
    virtual int GetData(int /*code*/, int /*index*/) { return -1; }
    // here: tenths, time and key
    virtual int SetData(int code, int index1, int index2, uint32_t value);
    virtual void GetUdpTx(BRENIX_UDPIO& datagram);
    virtual void SetUdpRx(const BRENIX_UDPIO& datagram);
    void GetScreen(BRENIX_SCREEN& screen) const;

    virtual Bytes State() = 0; // what a Place counts in

    // Reports an internal fault, or with `information` 1 a mere observation. Answers the value.
    uint32_t LogEvent(int module, int severity, int code, uint32_t value = kNoValue,
                      int information = 0);

    // false: no room
    bool ReceiveOnLine(int asyncLine, QueueId to, ConstBytes data, uint16_t stationAddress = 0);

    std::mutex lock;
    FrameState& frame;
    InstanceArea& instance;
    PanelDisplay& display;
    MessageQueues queues;
    TaskScheduler tasks;
    FirmwareClock clock;
    DatabaseFile database;
    TransparentPort transparentPort;
    SerialLine serialLine[4]; // without one, what is sent is lost
    const BuiltInCommunities communities = BuiltInCommunities::Read();
    bool fileOutputEnabled = true;

protected:
    EmulatedUnit(std::string_view name, const UnitLayout& layout);

    void OpenPorts(std::span<const QueueDefinition> named);
    void CountStep();
    void RequestSave(); // the changes stay noted unless the file gets written

    // The exchanges that end a run step.
    void WriteQueuedFile();
    void ExchangeParallelIo();
    void ServeAsyncLines();
    bool HandOutDatagram(QueueId from); // false: none waits
    void TakeInDatagram(QueueId to, QueueId replyQueue);
};

// One operation of an exported class: under the unit's lock, and no exception gets out. -1 without
// a unit or an answer.
template <class Unit, class Operation> int HostCall(Unit* unit, Operation operation) noexcept {
    if (!unit) return -1;
    try {
        const std::lock_guard hold(unit->lock);
        if constexpr (std::is_void_v<decltype(operation(*unit))>)
            operation(*unit);
        else
            return operation(*unit);
    } catch (const std::exception&) {
        // no memory for a file's name or content: the next call goes on
    }
    return -1;
}

} // namespace firmware
