#include "snmp/MessageNames.h"
#include "transport/Exchange.h"

namespace feyland {
namespace {

struct Varbinds { // slots of a message definition
    uint8_t first, count;
};
constexpr Varbinds kWholeMessage{0, 10}, kStatus{0, 8}, kStatusOfSpecFuncts{9, 8},
    kTwoSensors{0, 8}, kOneSensor{0, 4};

bool FMSmsgDefHasVarbinds(const MessageDefinition& definition, Varbinds varbinds) {
    return std::ranges::any_of(
        std::span(definition.variable).subspan(varbinds.first, varbinds.count),
        [](const MessageVariable& variable) {
            return variable.objectNumber && variable.sslIndex.length;
        });
}

void FMScommandQueue(Station& s, int section, int intersection, int slot, Varbinds varbinds) {
    MessageBuffer* buffer = s.queues.Take();
    if (!buffer) return s.SyslogSend(kLogAlert, "<%d>Command queue full!");
    CommandMessage command{.slot = s.db.commandSetup[section][slot - 1],
                           .intersection = uint8_t(intersection),
                           .section = uint8_t(section),
                           .ifType = s.db.intersectionSetup[intersection].ifType,
                           .first = varbinds.first,
                           .count = varbinds.count};
    const ExchangeReference reference{uint8_t(intersection), uint8_t(slot)};
    if (uint8_t* state = AdaptiveStateOf(s, reference)) {
        if (*state != kExchangeRequested) return s.queues.Free(buffer);
        *state = kExchangeSent;
        command.adaptiveState = reference;
    }
    buffer->SetContent(BytesOf(command));
    PutOrReport(s, COMMANDQUEUE, buffer, kLogCritical, "<%d>CMD Que Overrun @ %d", kAtDispatch);
}

// Status and sensors are more than one request holds.
void QueueForMember(Station& s, int section, int intersection, int slot) {
    const auto queue = [&](Varbinds varbinds) {
        FMScommandQueue(s, section, intersection, slot, varbinds);
    };
    s.SyslogSend(kLogDebug, "<%d>FMScommand(): %s -> intersection %d", CommandTypeName(slot),
                 intersection + 1);
    if (s.work.sections.counters[intersection].silenceSeconds >=
        s.db.controlMode[section].intersectionFailTime)
        return;
    if (slot == kStatusSlot) {
        queue(kStatus);
        if (FMSmsgDefHasVarbinds(s.db.messageDefinition[kStatusSlot - 1], kStatusOfSpecFuncts))
            queue(kStatusOfSpecFuncts);
    } else if (slot == kDetectorSlot) {
        for (auto left = std::ranges::count(s.db.sensor, intersection + 1,
                                            &SensorRecord::sensorSourceIntersection);
             left > 0; left -= 2)
            queue(left > 1 ? kTwoSensors : kOneSensor);
    } else {
        queue(kWholeMessage);
    }
}

void DispatchSlot(Station& s, int section, int firstMember, int slot) {
    const CommandSlot& setup = s.db.commandSetup[section][slot - 1];
    if (setup.commandIntersection == kSlotOff) return;
    const bool due = ClassIsDue(s, setup.commandFrequency);
    const bool pending =
        std::exchange(s.work.sections.control[section].commandPending[slot - 1], 0);
    if (setup.commandIntersection == kEachIntersection) {
        if (due || pending)
            for (const int intersection : MembersOf(s, section))
                QueueForMember(s, section, intersection, slot);
        return;
    }
    if (setup.commandIntersection != kWholeSection)
        s.SyslogSend(kLogInfo, "<%d>FMScommand(): individual intersection %d", firstMember + 1);
    for (const bool reason : {due, pending})
        if (reason) FMScommandQueue(s, section, firstMember, slot, kWholeMessage);
}

} // namespace

void FMScommand(Station& s) {
    for (int section = 0; section < kSections; ++section) {
        auto members = MembersOf(s, section);
        if (members.empty()) continue;
        for (int slot = 1; slot <= kCommandSlots; ++slot)
            DispatchSlot(s, section, members.front(), slot);
    }
}

} // namespace feyland
