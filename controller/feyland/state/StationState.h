#pragma once
#include "database/StationDatabase.h"
#include "EmulatedUnit.h"
#include "state/AdaptiveState.h"
#include "state/ExchangeState.h"
#include "state/FrontPanelState.h"
#include "state/SectionState.h"
#include "state/SensorState.h"
#include "state/SnmpState.h"
#include "state/UnitState.h"

// All that one station knows, as plain data without pointers: managed objects and panel fields
// address it by offset. Tables are indexed from 0.
namespace feyland {

constexpr QueueId OwnQueue(int number) {
    return QueueId(FirstOwnQueue + number);
}
constexpr QueueId COMMANDQUEUE = OwnQueue(0), RESPONSEQUEUE = OwnQueue(1);
constexpr QueueId UDPINQUEUE = OwnQueue(2), UDPOUTQUEUE = OwnQueue(3),
                  UDPCMDRESPQUEUE = OwnQueue(4);
constexpr QueueId ASYNC1OUTQUEUE = OwnQueue(5), AS1CMDRESPQUEUE = OwnQueue(6);
// of async lines 2-4, as the next
constexpr QueueId ASYNC2OUTQUEUE[3] = {OwnQueue(7), OwnQueue(9), OwnQueue(11)};
constexpr QueueId AS2CMDRESPQUEUE[3] = {OwnQueue(8), OwnQueue(10), OwnQueue(12)};
constexpr int kQueues = OwnQueue(13), kPoolSize = 256;

struct Working {
    FrameState frame;
    UnitState unit;
    SnmpState snmp;
    FrontPanelState panel;
    SectionState sections;
    ExchangeState exchange;
    SensorState sensors;
    AdaptiveState adaptive;
};

// The communication layer: what the firmware shares with its ports and its display.
struct DataModule {
    struct LineAddresses {
        uint16_t station, master;
    };

    QueueRecord queues[kQueues];
    MessageBuffer buffers[kPoolSize + MessageQueues::kSystemPoolSize];
    PortRecord ports[kPorts];
    PortSettings portSettings; // as the ports run with them
    LineAddresses lineAddresses[4];
    uint16_t groupID;
    uint16_t linkCounter[4]; // of the host's UDP link: datagrams out, errors, datagrams in, further
                             // errors
    PanelDisplay display;
    HistoryOutbox historyOutbox;
};

struct StationState {
    Working work; // cleared by a start-up, with both databases
    StationDatabase database, transaction;
    DataModule module; // these two survive a start-up
    InstanceArea instance;
};
static_assert(std::is_trivial_v<StationState> && std::is_standard_layout_v<StationState>);

// The Place of a field: STATION_PLACE(database.controlMode[0].manualOperation).
#define STATION_PLACE(field) firmware::Place(offsetof(feyland::StationState, field))

} // namespace feyland
