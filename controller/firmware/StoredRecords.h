#pragma once
#include "FirmwareBasics.h"
#include <string_view>

// Records that the databases of the controller and of the field station have in common.
namespace firmware {

struct Ipv4Address {
    uint8_t octet[4]; // as written: 10.0.0.1 begins with 10
    bool operator==(const Ipv4Address&) const = default;
    explicit operator bool() const { return *this != Ipv4Address{}; }
};

struct ClockSettings {
    uint8_t globalDaylightSaving; // 3: automatic
    uint8_t gmtOffsetWest, gmtOffsetHours, reserved;
    Le<int32_t> controllerStandardTimeZone; // seconds; only stored
    // month 0: the rule of the United States; week 0 first .. 4 last Sunday
    uint8_t dstSpringMonth, dstSpringWeek;
    uint8_t dstFallMonth, dstFallWeek;
};

struct ScheduleRecord {
    Le16 timeBaseScheduleMonth;      // bit m: month m; 0: all
    Le32 timeBaseScheduleDate;       // bit d: day d; 0: all
    uint8_t timeBaseScheduleDay;     // bit 1 Sunday .. 7 Saturday; 0: never
    uint8_t timeBaseScheduleDayPlan; // from 0
};
struct DayPlanEvent {
    uint8_t dayPlanHour, dayPlanMinute, dayPlanActionNumber;
};
struct DayPlan {
    DayPlanEvent event[16];
};
struct TimeBaseAction {
    uint8_t timebaseAscPattern, timebaseAscAuxillaryFunction, timebaseAscSpecialFunction;
};

struct SerialPortRecord {
    uint8_t baudCode, fcm, reserved[8];
};
struct AsyncChannelRecord {
    uint8_t hardwarePort, echoChannel, mode, reserved[7];
};
struct SyncChannelRecord {
    uint8_t hardwarePort, reserved[9];
};
struct PortFunctionRecord {
    uint8_t asyncLine, reserved[9]; // 1-4, 0: none
};
struct IpRecord {
    Ipv4Address address, mask, broadcast, gateway;
    Le16 port;
    uint8_t reserved[6];
};
enum PortFunction : uint8_t { kFlashNoticePort = 0, kGpsPort = 4, kRelayPort = 5, kMasterPort = 6 };
struct PortSettings {
    SerialPortRecord serialPort[8];
    AsyncChannelRecord asyncChannel[4];
    SyncChannelRecord syncChannel[4];
    PortFunctionRecord portFunction[8]; // by PortFunction
    IpRecord ip[4]; // the unit's own, then the two hosts that may send it requests
};

// An instance of a managed object, by its row in the unit's object table; row 0: none.
struct ObjectReference {
    Le16 objectNumber;
    uint8_t firstIndex, secondIndex;
};

constexpr int kDynamicObjects = 13, kDynamicVariables = 127;
enum DynamicObjectStatus : uint8_t {
    kDynamicInUse = 1,
    kDynamicBeingDefined = 2,
    kDynamicEmpty = 3
};
struct DynamicObjectConfig {
    uint8_t dynObjConfigStatus;
    uint8_t dynObjConfigOwner[41]; // a length, then the text
};
struct DynamicObjects {
    DynamicObjectConfig config[kDynamicObjects];
    ObjectReference dynObjVariable[kDynamicObjects][kDynamicVariables];
};

struct UserCommunity {
    uint8_t communityNameUser[16];
    Le32 communityNameAccessMask; // 0: may only read
};
struct Communities {
    uint8_t communityNameAdmin[16];
    UserCommunity user[4];
};
struct CommunityLengths {
    uint8_t admin, reserved[3], user[4]; // 0: no such community
};
// Names are cut to their fields; the access masks stay.
void SetCommunityNames(Communities& communities, CommunityLengths& lengths, std::string_view admin,
                       std::string_view user);

struct LinkTimers {
    Le32 lapbAdmnT1AckTimer, lapbAdmnT2AckDelayTimer, lapbAdmnT3DisconnectTimer,
        lapbAdmnT4IdleTimer;
};
struct AccessCodeRecord {
    Le16 code;
    uint8_t level, spare;
};

static_assert(sizeof(ClockSettings) == 12 && sizeof(PortSettings) == 336 &&
              sizeof(DynamicObjects) == 7150);

} // namespace firmware
