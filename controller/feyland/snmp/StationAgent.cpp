#include "host/Routines.h"
#include "snmp/MaintenanceObjects.h"
#include "snmp/MessageNames.h"
#include "snmp/StationObjects.h"

namespace feyland {
namespace {

// What the station's own logic relies on, and no SET may change.
constexpr int kFixedCommands = 6, kFixedMessageObjects = 18, kFixedDefinitions = 6;
// The objects that a message may carry
constexpr Oid kFirstCarried = NemaOid("4.2.6.3.1"), kLastCarried = NemaOid("4.2.10.25.1.1.2");

uint32_t SpeedOf(const SerialPortRecord& port) {
    constexpr uint32_t kSpeeds[] = {1200, 2400, 4800, 9600, 19200, 38400};
    return kSpeeds[port.baudCode < std::size(kSpeeds) ? port.baudCode : 0];
}

// What the station adds to the firmware's agent.
class StationAgent final : AgentHost {
public:
    enum class Serving { Central, OwnManager };

    StationAgent(Station& s, Serving serving) : s(s), serving(serving) {
        if (serving == Serving::OwnManager) agent.ActAsManager();
    }

    SnmpAgent* operator->() { return &agent; }

private:
    int Guard(SnmpAgent&, SnmpResolution& resolution) override {
        const auto [first, second, third, fourth] = resolution.index;
        const auto refusedIf = [&](bool fixed) {
            return fixed && agent.Setting() ? kNoSuchName : kNoError;
        };
        const ScheduleSearch& today = s.work.sections.timeBase.search;
        switch (resolution.object->handler) {
        case kUdpErrors:
            resolution.scratchValue = s.state.module.linkCounter[1] + s.state.module.linkCounter[3];
            break;
        case kSerialSpeed:
            resolution.scratchValue = SpeedOf(s.state.module.portSettings.serialPort[first - 1]);
            break;
        case kDayPlanStatus:
            resolution.scratchValue = today.scheduleFound ? today.activeDayPlanIndex + 1 : 0;
            break;
        case kSyncStatus: s.work.exchange.syncStatusStored = 1; break;
        case kCommandColumn: return refusedIf(second <= kFixedCommands);
        case kMessageObjectColumn: return refusedIf(first <= kFixedMessageObjects);
        case kDefinitionCommunity: // it opens the intersections: others than the admin read it
                                   // empty
            if (!agent.AdminRequest() && !agent.Setting())
                resolution.valueLocation = STATION_PLACE(work.snmp.nothing);
            [[fallthrough]];
        case kDefinitionColumn:
        case kVariableIndex:
        case kDefinitionStatus: return refusedIf(first <= kFixedDefinitions);
        case kDynamicEntry:
            return agent.Setting() && DynamicStatus(first) != kDynamicBeingDefined ? kGenErr
                                                                                   : kNoError;
        }
        return kNoError;
    }

    int Check(const SnmpResolution& resolution, const SnmpValue& value) override {
        if (resolution.object->type != kReference) return kNoError;
        const SnmpObject* named = FindRowByOid(value.Octets());
        return named && named->Tag() == kTagOid ? kBadValue : kNoError;
    }

    int GetSpecial(SnmpAgent&, const SnmpResolution& resolution, SnmpValue& value) override {
        switch (resolution.object->handler) {
        case kMemoryObject: return ReadMemory(s, agent.AdminRequest(), value);
        case kBufferObject: return ReadUploadBuffer(value);
        case kConsoleObject: return ReadConsole(s, value);
        case kDynamicData: return agent.GetDynamicObject(resolution.index[0], value);
        case kDynamicStatus:
            value.SetInteger(kTagInteger, DynamicStatus(resolution.index[0]));
            break;
        case kTransactionMode:
            value.SetInteger(kTagInteger, s.database.state.dbCreateTransaction);
            break;
        case kDayPlanAction: GetDayPlanAction(ActionOf(resolution), value); break;
        }
        return kNoError;
    }

    int SetSpecial(SnmpAgent&, const SnmpResolution& resolution, const SnmpValue& value,
                   SetPass pass) override {
        const uint8_t handler = resolution.object->handler, first = resolution.index[0];
        if (handler == kDynamicData) return agent.SetDynamicObject(first, value.Octets(), pass);
        if (pass == SetPass::Check) return kNoError;
        switch (handler) {
        case kMemoryObject: return WriteMemory(s, agent.AdminRequest(), value.Octets());
        case kBufferObject: return AcknowledgeUploadBuffer(value.Octets());
        case kConsoleObject: return WriteConsole(s, value.Octets());
        case kDynamicStatus: return agent.SetDynamicStatus(first, value.integer, kGenErr);
        case kTransactionMode: return SetTransactionMode(value.integer);
        case kDayPlanAction: return SetDayPlanAction(ActionOf(resolution), value);
        case kVariableIndex:
            return SetVariableIndex(DefinitionOf(first).variable[resolution.index[1] - 1],
                                    value.Octets());
        case kDefinitionStatus: return SetDefinitionStatus(first, uint8_t(value.integer));
        case kReSync: return SetReSync(value.integer);
        default: return kNoError;
        }
    }

    void Stored(const SnmpResolution& resolution, const SnmpValue& value) override {
        const uint8_t handler = resolution.object->handler;
        if (handler == kGlobalTime)
            s.clock.SetClockFromDateTime(ClockForm::LocalSeconds, {.seconds = value.integer});
        // What is not saved starts no delay: a central system that sends the time every few seconds
        // would put the save off for ever.
        const bool saved = resolution.valueLocation - STATION_PLACE(database) < sizeof s.db ||
                           handler == kDynamicStatus || handler == kDayPlanAction;
        if (saved && serving == Serving::Central) s.NoteChange();
    }

    uint8_t DynamicStatus(int number) {
        return agent.Field(s.db.dynamicObjects.config[number - 1].dynObjConfigStatus);
    }
    MessageDefinition& DefinitionOf(int number) {
        return agent.Field(s.db.messageDefinition[number - 1]);
    }
    uint8_t& ActionOf(const SnmpResolution& event) {
        return agent.Field(
            s.db.dayPlanSetup[event.index[0] - 1].event[event.index[1] - 1].dayPlanActionNumber);
    }

    // The station has nothing to verify: that step is done at once.
    int SetTransactionMode(uint32_t wanted) {
        const int status = agent.SetTransactionMode(wanted, true);
        if (status == kNoError && wanted == kTransactionVerifying)
            s.database.state.dbCreateTransaction = kTransactionDone;
        return status;
    }

    static int SetVariableIndex(MessageVariable& variable, ConstBytes index) {
        variable.sslIndex.length = uint8_t(index.size());
        std::ranges::copy(index, variable.sslIndex.octets);
        return kNoError;
    }

    int SetReSync(uint32_t minute) {
        constexpr uint32_t kMinutesOfDay = 1440, kNever = 65535;
        if (minute >= kMinutesOfDay && minute != kNever) return kBadValue;
        agent.Field(s.db.reSync) = uint16_t(minute);
        return kNoError;
    }

    int SetDefinitionStatus(int number, uint8_t status) {
        const auto sound = [this](const MessageVariable& variable) { return IsSound(variable); };
        if (status == kDefinitionInUse &&
            !std::ranges::all_of(DefinitionOf(number).variable, sound))
            return kNoSuchName;
        s.work.sections.msgDefStatus[number - 1] = status;
        return kNoError;
    }

    bool IsSound(const MessageVariable& variable) {
        if (variable.objectNumber < 1 || variable.objectNumber > kMessageObjects) return false;
        const MessageObject& object = agent.Field(s.db.messageObject[variable.objectNumber - 1]);
        if (object.sslOid.length == 0 && variable.sslIndex.length != 0) return false;

        uint8_t octets[sizeof object.ssmOid + sizeof variable.ssmIndex];
        uint8_t* const index = std::ranges::copy(object.ssmOid.Octets(), octets).out;
        const ConstBytes name(octets, std::ranges::copy(variable.ssmIndex.Octets(), index).out);
        const SnmpObject* named = FindRowByOid(name);
        if (named && !(named->oid < kFirstCarried) && !(kLastCarried < named->oid)) return true;
        char text[48];
        OidToText(name, text);
        s.SyslogSend(kLogWarning, "<%d>Failed to recognize %s object  %s ", "ssm", text);
        return false;
    }

    Station& s;
    const Serving serving;
    SnmpAgent agent{s,
                    s.work.snmp.agent,
                    {StationObjectTable(), kDynamicDataOid, s.db.communities, s.db.communityLengths,
                     s.db.dynamicObjects, s.state.module.portSettings,
                     s.db.generalParms.masterID != 0},
                    *this};
};

StationAgent Manager(Station& s) {
    return {s, StationAgent::Serving::OwnManager};
}

} // namespace

void StationAgentTask(Station& s) {
    if (s.queues[SNMPQUEUE].count) StationAgent(s, StationAgent::Serving::Central)->Step();
}

void SetStationIdentification(Station& s) {
    constexpr std::string_view kVersion = "Version: 1.48.0A";
    SnmpState& snmp = s.work.snmp;
    snmp = {.sysDescr = "Bellweir FMS", .moduleNode = {8}, .moduleMake = "Bellweir, Inc."};
    kVersion.copy(snmp.moduleModel, sizeof snmp.moduleModel);
    kVersion.copy(snmp.moduleVersion, sizeof snmp.moduleVersion);
    StationObjectTable(); // built now, so that no run step allocates
}

int SNMP_GetObjectSpec(Station& s, SnmpResolution& found, const Oid& name) {
    return Manager(s)->SnmpResolveName(found, name);
}

int SNMP_GetObjectValue(Station& s, const SnmpResolution& object, SnmpValue& value) {
    return Manager(s)->SnmpGetValue(object, value);
}

int StoreAnswer(Station& s, const SnmpResolution& object, const SnmpValue& value) {
    if (object.object->access == kSpecial && object.object->handler != kLocalSpecFunct)
        return kNoSuchName;
    if (object.valueLocation == STATION_PLACE(work.snmp.nothing)) return kNoSuchName;
    StationAgent manager = Manager(s);
    const int status = manager->SnmpValidateSet(object, value);
    return status ? status : manager->SnmpSetValue(object, value);
}

const SnmpObject* FindRowByOid(ConstBytes berContent) {
    return StationObjectTable().Holding(OidFromBer(berContent));
}

} // namespace feyland
