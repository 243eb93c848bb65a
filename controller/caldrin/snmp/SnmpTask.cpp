#include "database/EventLogs.h"
#include "database/Verification.h"
#include "host/Routines.h"
#include "snmp/ComposedObjects.h"
#include "snmp/ObjectTable.h"
#include <numeric>

namespace caldrin {
namespace {

// Eight flags as the bits of a status group (from 1).
uint8_t GroupBits(const uint8_t* flags, int group) {
    uint8_t bits = 0;
    for (int bit = 0; bit < 8; ++bit) bits |= (flags[8 * (group - 1) + bit] != 0) << bit;
    return bits;
}

uint8_t PhaseStatusGroup(const Working& work, int column, int group) {
    const RingState& rings = work.rings;
    const uint8_t* const flags[] = {rings.phaseRedOn,        rings.phaseYellowOn,
                                    rings.phaseGreenOn,      rings.phaseDontWalkOn,
                                    rings.phasePedClearOn,   rings.phaseWalkOn,
                                    work.calls.phaseVehCall, work.calls.phasePedCall};
    if (column < 10) return GroupBits(flags[column - 2], group);
    unsigned mask = 0;
    for (const uint8_t phase : column == 10 ? rings.ringCurrentPhase : rings.ringNextPhase)
        mask |= BitOf(phase);
    return uint8_t(mask >> 8 * (group - 1));
}

uint8_t AlarmGroup(const FieldIoState& io, int group) {
    uint8_t alarms[16];
    std::copy_n(io.input + kInAlarm7, 10, std::copy_n(io.input + kInAlarm, 6, alarms));
    return GroupBits(alarms, group);
}

uint32_t UdpGroupHandler(const PortSettings& ports) {
    const uint8_t* ip = ports.ip[0].address.octet;
    return uint32_t(ip[0]) << 24 | ip[1] << 16 | ip[2] << 8 | ip[3];
}

uint32_t Rs232PortHandler(const SerialPortRecord& port) {
    constexpr uint16_t kSpeeds[] = {600, 1200, 2400, 4800, 9600, 14400, 19200, 28800};
    return kSpeeds[port.baudCode % std::size(kSpeeds)];
}

uint32_t ComputedValue(const Controller& c, ObjectHandler handler, int column, int row) {
    const Working& work = c.work;
    const auto byColour = [column](auto red, auto yellow, auto green) {
        if (column == 2) return red;
        return column == 3 ? yellow : green;
    };
    switch (handler) {
    case kUdpGroup: return UdpGroupHandler(c.db.ports);
    case kRs232Port: return Rs232PortHandler(c.db.ports.serialPort[row - 1]);
    case kPhaseStatusGroup: return PhaseStatusGroup(work, column, row);
    case kChannelStatusGroup:
        return uint8_t(
            byColour(work.io.channelReds, work.io.channelYellows, work.io.channelGreens) >>
            8 * (row - 1));
    case kOverlapStatusGroup:
        return GroupBits(byColour(work.overlaps.overlapOutRed, work.overlaps.overlapOutYellow,
                                  work.overlaps.overlapOutGreen),
                         row);
    case kRingStatus: { // the state, then a bit each for gap out, max out and force off
        const uint8_t reason = work.rings.own[row - 1].ringTermination;
        return work.rings.own[row - 1].ringStatusCode |
               (reason >= 1 && reason <= 3 ? 4 << reason : 0);
    }
    case kSpecialFunctionStatus: return row <= 8 && work.remote.specialFunctionOutputs[row - 1];
    case kAlarmGroup: return AlarmGroup(work.io, row);
    case kEventCount:
        return std::accumulate(work.log.eventClassNumRowsInLog,
                               std::end(work.log.eventClassNumRowsInLog), 0u);
    case kScheduleStatus:
        return work.timeBase.search.scheduleFound ? work.timeBase.search.scheduleEntryIndex + 1 : 0;
    default: return 0;
    }
}

class ControllerAgentHost final : public AgentHost {
public:
    explicit ControllerAgentHost(Controller& c) : c(c) {}

    // Answers of the locals belong to the system master.
    bool Arrived(MessageBuffer& message) override {
        if (message.replyQueue != NoQueue &&
            message.replyQueue == AsyncLineQueue(c.transparentPort.LineOf(kRelayPort)))
            c.work.master.relayHoldTenths = 10 * c.db.comm.relayHoldSeconds;
        const MasterDatabase& master = c.db.master;
        if (master.masterEnable != 2 || message.fromOwnUnit || !message.peer.address ||
            !std::ranges::count(master.localIpAddress, message.peer.address))
            return false;
        c.queues.Send(MASTERQUEUE, &message);
        return true;
    }

    bool Present(const SnmpObject& object, const ObjectIndexes& index) override {
        if (object.handler == kEventLogEntry)
            return FindEventLogEntry(c, index[0], index[1]).has_value();
        return object.handler == kDetectorSample && (c.work.detectors.volumeValid[index[0] - 1] ||
                                                     c.work.detectors.occupancyValid[index[0] - 1]);
    }

    int Guard(SnmpAgent& agent, SnmpResolution& resolution) override {
        const SnmpObject& object = *resolution.object;
        const int row = resolution.index[0];
        if (object.flags & kComputed)
            resolution.scratchValue =
                ComputedValue(c, ObjectHandler(object.handler), object.oid.Ids().back(), row);
        if (object.handler == kDynObjectVariable) return DynObjectVariableHandler(agent, row);
        return object.handler == kEventLogEntry ? EventLogEntryHandler(resolution) : kNoError;
    }

    int Check(const SnmpResolution& resolution, const SnmpValue& value) override {
        return resolution.object->handler == kBlockGetControl
                   ? BlockHeaderCheck(c, value.Octets(), true)
                   : kNoError;
    }

    int GetSpecial(SnmpAgent& agent, const SnmpResolution& resolution, SnmpValue& value) override {
        switch (resolution.object->handler) {
        case kMemoryWindow: return ReadMemoryWindow(c, agent.AdminRequest(), value);
        case kBufferUpload: return ReadUploadDescriptor(c, value);
        case kTerminalPassThrough: return ReadTerminal(c, value);
        case kDynamicData: return agent.GetDynamicObject(resolution.index[0], value);
        case kBlockData: return ReadBlock(c, agent, value);
        case kDynamicStatus:
            value.SetInteger(kTagInteger, DynamicStatus(agent, resolution.index[0]));
            break;
        case kCreateTransaction:
            value.SetInteger(kTagInteger, c.database.state.dbCreateTransaction);
            break;
        case kDayPlanAction: GetDayPlanAction(ActionOf(agent, resolution), value); break;
        }
        return kNoError;
    }

    int SetSpecial(SnmpAgent& agent, const SnmpResolution& resolution, const SnmpValue& value,
                   SetPass pass) override {
        const uint8_t handler = resolution.object->handler;
        if (handler == kDynamicData)
            return agent.SetDynamicObject(resolution.index[0], value.Octets(), pass);
        if (handler == kBlockData) return WriteBlock(c, agent, value.Octets(), pass);
        if (pass == SetPass::Check) return kNoError;
        switch (handler) {
        case kMemoryWindow: return WriteMemoryWindow(c, agent.AdminRequest(), value.Octets());
        case kBufferUpload: return AcknowledgeUpload(c, value.Octets());
        case kTerminalPassThrough: return WriteTerminal(c, value.Octets());
        case kDynamicStatus:
            return agent.SetDynamicStatus(resolution.index[0], value.integer, kBadValue);
        case kCreateTransaction: return SetTransactionMode(agent, value.integer);
        default: return SetDayPlanAction(ActionOf(agent, resolution), value);
        }
    }

    void Stored(const SnmpResolution& resolution, const SnmpValue& value) override {
        const uint8_t handler = resolution.object->handler;
        if (handler == kGlobalTime) SetGlobalTime(value.integer);
        if (handler == kRemoteControl || (handler == kSystemSync && ApplySystemSync(value.integer)))
            c.work.remote.backupCountdown = c.work.now.comm.unitBackupTime;
        c.work.unit.timeBaseRefreshRequest = kOn;
        // A command is no configuration: a central system that sends one every few seconds must not
        // put the save off for ever.
        constexpr ByteRange kDatabase{STATE_PLACE(database),
                                      STATE_PLACE(database) + sizeof(ControllerDatabase) - 1};
        const bool configuration = kDatabase.Holds(resolution.valueLocation) ||
                                   handler == kDynamicStatus || handler == kDayPlanAction;
        if (configuration) c.database.DatabaseNoteChange(kConfigurationChanged);
        if (handler == kIoAssignment) c.database.DatabaseNoteChange(kIoMapChanged, 10);
    }

private:
    int DynObjectVariableHandler(SnmpAgent& agent, int number) {
        return agent.Setting() && DynamicStatus(agent, number) != kDynamicBeingDefined ? kGenErr
                                                                                       : kNoError;
    }

    int EventLogEntryHandler(SnmpResolution& resolution) {
        const auto place = FindEventLogEntry(c, resolution.index[0], resolution.index[1]);
        if (place) resolution.valueLocation += *place * sizeof(EventLogEntry);
        return place ? kNoError : kNoSuchName;
    }

    uint8_t DynamicStatus(SnmpAgent& agent, int number) {
        return agent.Field(c.db.dynamicObjects.config[number - 1].dynObjConfigStatus);
    }

    uint8_t& ActionOf(SnmpAgent& agent, const SnmpResolution& event) {
        return agent.Field(
            c.db.dayPlan[event.index[0] - 1].event[event.index[1] - 1].dayPlanActionNumber);
    }

    int SetTransactionMode(SnmpAgent& agent, uint32_t wanted) {
        const int status =
            agent.SetTransactionMode(wanted, c.work.snmp.dbVerifyStatus == kVerifiedWithoutFault);
        if (status == kNoError && wanted == kTransactionVerifying) VerifyStart(c);
        return status;
    }

    void SetGlobalTime(uint32_t seconds) {
        c.clock.UpdateLocalTime();
        if (std::abs(int64_t(seconds) - c.frame.clock.localSeconds) > 1)
            c.work.coord.clockChanged = kOn;
        c.clock.SetClockFromDateTime(ClockForm::LocalSeconds, {.seconds = seconds});
        c.frame.clock.hourChangePending = 7;
    }

    bool ApplySystemSync(uint32_t second) {
        CoordState& coord = c.work.coord;
        if (second < 30 || second > coord.todMax)
            return c.work.remote.systemSyncControl = 255, false;
        coord.todUp = uint16_t(second);
        coord.todCount = uint16_t(coord.todMax - second);
        coord.todDivider = 59;
        return true;
    }

    Controller& c;
};

} // namespace

void SnmpInitDefaults(Controller& c) {
    constexpr std::string_view kStandards =
        "1103:v01.26\r\n1201:v02.27\r\n1202:v02.18\r\n2001CLB\r\nRFC1155\r\nRFC1213\r\n";
    SnmpState& snmp = c.work.snmp;
    snmp = {.sysDescr = "Bellweir v76",
            .moduleNode = "\1",
            .moduleMake = "Bellweir, Inc.",
            .moduleModel = "v76",
            .moduleVersion = "76"};
    // with its zero
    snmp.baseStandardsLength = uint8_t(
        kStandards.copy(snmp.controllerBaseStandards, sizeof snmp.controllerBaseStandards) + 1);
    ControllerObjects(); // built now, so that no run step allocates
    VerifyReset(c);
}

void SnmpTask(Controller& c) {
    if (c.queues[SNMPQUEUE].count) {
        CountEventLogRows(c);
        ControllerAgentHost host(c);
        const AgentSetup setup{ControllerObjects(),
                               kDynamicDataOid,
                               c.db.communities,
                               c.db.communityLengths,
                               c.db.dynamicObjects,
                               c.db.ports,
                               c.db.comm.lenientScalarWord != 0};
        SnmpAgent(c, c.work.snmp.agent, setup, host).Step();
    }
    VerifyStep(c);
}

} // namespace caldrin
