#include "database/Verification.h"
#include <optional>

namespace caldrin {
namespace {

struct Fault {
    std::string_view text; // "xx" stands for the number, "#" for the ring
    int number = 0, ring = 0;
};
using Finding = std::optional<Fault>;

constexpr Fault kNoFault{"NO VERIFICATION ERROR"};

uint16_t MaskOf(ConstBytes list) {
    uint16_t mask = 0;
    for (const uint8_t number : list) mask |= BitOf(number);
    return mask;
}

bool RepeatsAt(ConstBytes list, size_t position) {
    return MaskOf(list.first(position)) & BitOf(list[position]);
}

class ConfigurationCheck {
public:
    explicit ConfigurationCheck(const ControllerDatabase& db) : db(db) {}

    Finding MultipleUse() const {
        Finding found;
        const auto sideBySide = [&](std::initializer_list<std::pair<ConstBytes, std::string_view>> lists) {
            for (size_t position = 0; position < lists.begin()->first.size(); ++position)
                for (const auto& [list, text] : lists)
                    if (!found && RepeatsAt(list, position)) found = {text};
        };
        for (const OverlapRecord& o : db.overlap)
            sideBySide({{o.overlapIncludedPhases, "OVLP INC PHASE MULTI FAULT"},
                        {o.overlapModifierPhases, "OVLP MOD PHASE MULTI FAULT"}});
        for (const PreemptRecord& p : db.preempt) {
            sideBySide({{p.preemptTrackPhase, "PE TRACK PHASE MULTI FAULT"}, {p.preemptExitPhase, "PE EXIT PHASE MULTI FAULT"}});
            sideBySide({{p.preemptCyclingPhase, "PE CYCLING PHASE MULTI FAULT"}});
            sideBySide({{p.preemptCyclingPed, "PE CYCLING PED MULTI FAULT"}});
        }
        for (const PreemptOptionsRecord& p : db.preemptOptions)
            sideBySide(
                {{p.preemptTrackOverlap, "PE TRACK OVLP MULTI FAULT"}, {p.preemptCyclingOverlap, "PE CYCLING OVLP MULTI FAULT"}});
        for (const PreemptDwellRecord& p : db.preemptDwell) {
            sideBySide({{p.preemptDwellPhase, "PE DWELL PHASE MULTI FAULT"}, {p.preemptDwellPed, "PE DWELL PED MULTI FAULT"}});
            sideBySide({{p.preemptDwellOverlap, "PE DWELL OVLP MULTI FAULT"}});
        }
        return found;
    }

    Finding Concurrency() const {
        for (int p = 1; p <= kPhases; ++p)
            if (Concurrent(p) & OfRing(db.phase[p - 1].phaseRing)) return Fault{"PHASE xx CONCURRENCY FAULT", p};
        for (int p = 1; p <= kPhases; ++p)
            for (int q = 1; q <= kPhases; ++q)
                if (Concurrent(p) & BitOf(q) && !PhasesMutuallyConcurrent(p, q)) return Fault{"PHASE xx MUTUAL FAULT", p};
        return {};
    }

    Finding Sequences() const {
        using Self = ConfigurationCheck;
        for (const auto check : {&Self::SamePhase, &Self::RingMembers, &Self::GroupsTogether, &Self::OrderAcrossRings})
            for (int sequence = 1; sequence <= kSequences; ++sequence)
                for (int ring = 1; ring <= kRings; ++ring)
                    if (const char* text = (this->*check)(db.sequence[sequence - 1], ring)) return Fault{text, sequence, ring};
        return {};
    }

    Finding Groups() const {
        return FirstFailing([&](uint16_t mask) { return MaskIsConcurrencyGroup(mask); },
                            {"START PHASE CG FAULT", "FLASH ENTRY CG FAULT", "FLASH EXIT CG FAULT", "PE TRACK PHASE CG FAULT",
                             "PE DWELL PHASE CG FAULT", "PE EXIT PHASE CG FAULT"},
                            [](int) { return Finding(); });
    }

    Finding Enabled() const {
        const auto enabled = [mask = WithOption(kPhaseEnabled)](uint16_t phases) { return (phases & ~mask) == 0; };
        const auto pedsAndOverlaps = [&](int preempt) -> Finding {
            if (!enabled(MaskOf(db.preemptDwell[preempt].preemptDwellPed))) return Fault{"PE DWELL PED PARENT FAULT"};
            for (int overlap = 1; overlap <= kOverlaps; ++overlap) {
                if (enabled(MaskOf(db.overlap[overlap - 1].overlapIncludedPhases))) continue;
                if (MaskOf(db.preemptDwell[preempt].preemptDwellOverlap) & BitOf(overlap)) return Fault{"PE DWELL OVERLAP FAULT"};
                if (MaskOf(db.preemptOptions[preempt].preemptTrackOverlap) & BitOf(overlap))
                    return Fault{"PE TRACK OVERLAP FAULT"};
            }
            return {};
        };
        return FirstFailing(enabled,
                            {"START PHASE DISABLE FAULT", "FLASH ENTRY DISABLE FAULT", "FLASH EXIT DISABLE FAULT",
                             "PE TRACK PHASE DISABLE FAULT", "PE DWELL PHASE DISABLE FAULT", "PE EXIT PHASE DISABLE FAULT"},
                            pedsAndOverlaps);
    }

private:
    template <class Test> uint16_t PhasesWhere(Test test) const {
        uint16_t mask = 0;
        for (int phase = 1; phase <= kPhases; ++phase) mask |= test(db.phase[phase - 1]) ? BitOf(phase) : 0;
        return mask;
    }
    uint16_t WithOption(PhaseOption option) const {
        return PhasesWhere([=](const PhaseRecord& p) { return p.phaseOptions & option; });
    }
    uint16_t OfRing(int ring) const {
        return PhasesWhere([=](const PhaseRecord& p) { return p.phaseRing == ring; });
    }
    uint16_t Concurrent(int phase) const { return BitOf(phase) ? MaskOf(db.phase[phase - 1].phaseConcurrency) : 0; }
    bool PhasesMutuallyConcurrent(int p, int q) const { return Concurrent(p) & BitOf(q) && Concurrent(q) & BitOf(p); }

    bool MaskIsConcurrencyGroup(uint16_t mask) const {
        for (int phase = 1; phase <= kPhases; ++phase)
            if (mask & BitOf(phase) && mask & ~BitOf(phase) & ~Concurrent(phase)) return false;
        return true;
    }

    // The phases of start-up, flash entry and exit, then each preempt's track, dwell and exit phases: a text for each.
    template <class Test, class More>
    Finding FirstFailing(Test holds, std::array<std::string_view, 6> texts, More moreOfPreempt) const {
        const uint16_t ofUnit[] = {PhasesWhere([](const PhaseRecord& p) { return p.phaseStartup != kStartNotOn; }),
                                   WithOption(kFlashEntry), WithOption(kFlashExit)};
        for (int at = 0; at < 3; ++at)
            if (!holds(ofUnit[at])) return Fault{texts[at]};
        for (int preempt = 0; preempt < kPreempts; ++preempt) {
            const ConstBytes lists[] = {db.preempt[preempt].preemptTrackPhase, db.preemptDwell[preempt].preemptDwellPhase,
                                        db.preempt[preempt].preemptExitPhase};
            for (int at = 0; at < 3; ++at)
                if (!holds(MaskOf(lists[at]))) return Fault{texts[3 + at]};
            if (const Finding found = moreOfPreempt(preempt)) return found;
        }
        return {};
    }

    const char* SamePhase(const SequenceRecord& sequence, int ring) const {
        for (size_t position = 0; position < 8; ++position)
            if (RepeatsAt(sequence.sequenceData[ring - 1], position)) return "SEQ xx SAME PHASE FAULT";
        return nullptr;
    }

    const char* RingMembers(const SequenceRecord& sequence, int ring) const {
        const uint16_t listed = MaskOf(sequence.sequenceData[ring - 1]);
        return OfRing(ring) & ~listed ? "SEQ xx RING # PHS OMITTED" : listed != OfRing(ring) ? "SEQ xx RING # FAULT" : nullptr;
    }

    const char* GroupsTogether(const SequenceRecord& sequence, int ring) const {
        const uint8_t* phases = sequence.sequenceData[ring - 1];
        for (int first = 0; first < 7; ++first) {
            bool left = false;
            for (int later = first + 1; later < 8; ++later) {
                const bool shares = Concurrent(phases[first]) & Concurrent(phases[later]);
                if (shares && left) return "SEQ xx RING SEQ FAULT";
                left |= !shares;
            }
        }
        return nullptr;
    }

    const char* OrderAcrossRings(const SequenceRecord& sequence, int ring) const {
        for (int other = 1; other <= kRings; ++other) {
            int reached = 0;
            for (const uint8_t phase : sequence.sequenceData[ring - 1]) {
                int position = other == ring ? 0 : 8;
                while (position > 0 && !PhasesMutuallyConcurrent(phase, sequence.sequenceData[other - 1][position - 1]))
                    --position;
                if (position > 0 && position < reached) return "SEQ xx SEQUENCING FAULT";
                reached = std::max(reached, position);
            }
        }
        return nullptr;
    }

    const ControllerDatabase& db;
};

void SetVerifyError(SnmpState& snmp, const Fault& fault) {
    snmp.dbVerifyError[0] = uint8_t(fault.text.size());
    uint8_t* text = snmp.dbVerifyError + 1;
    std::ranges::copy(fault.text, text);
    if (const size_t at = fault.text.find("xx"); at != fault.text.npos) {
        text[at] = uint8_t('0' + fault.number / 10);
        text[at + 1] = uint8_t('0' + fault.number % 10);
    }
    if (const size_t at = fault.text.find('#'); at != fault.text.npos) text[at] = uint8_t('0' + fault.ring);
}

// By step from 1; the fifth checks nothing.
constexpr Finding (ConfigurationCheck::*kChecks[])() const = {&ConfigurationCheck::MultipleUse,
                                                              &ConfigurationCheck::Concurrency,
                                                              &ConfigurationCheck::Sequences,
                                                              &ConfigurationCheck::Groups,
                                                              nullptr,
                                                              &ConfigurationCheck::Enabled};
constexpr uint8_t kIdle = 0, kFailed = 9, kRunsBetweenSteps = 10;

} // namespace

void VerifyReset(Controller& c) {
    SnmpState& snmp = c.work.snmp;
    snmp.verifyStep = kIdle;
    snmp.verifyCountdown = kRunsBetweenSteps;
    snmp.dbVerifyStatus = kVerifiedWithoutFault;
    SetVerifyError(snmp, kNoFault);
}

void VerifyStart(Controller& c) {
    VerifyReset(c);
    c.work.snmp.verifyStep = 1;
    c.work.snmp.dbVerifyStatus = kVerifying;
}

void VerifyStep(Controller& c) {
    SnmpState& snmp = c.work.snmp;
    if (snmp.verifyStep == kIdle || !IntervalTimer::StepIsDue(snmp.verifyCountdown, kRunsBetweenSteps)) return;
    if (snmp.verifyStep > std::size(kChecks)) {
        snmp.dbVerifyStatus = std::exchange(snmp.verifyStep, kIdle) == kFailed ? kVerifiedWithFault : kVerifiedWithoutFault;
        c.database.state.dbCreateTransaction = kTransactionDone;
        return;
    }
    const auto check = kChecks[snmp.verifyStep++ - 1];
    if (const Finding found = check ? (ConfigurationCheck(c.state.transaction).*check)() : Finding()) {
        SetVerifyError(snmp, *found);
        snmp.verifyStep = kFailed;
    }
}

} // namespace caldrin
