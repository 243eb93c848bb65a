#include "database/Verification.h"
#include <optional>

namespace caldrin {
namespace {

enum FaultCode : uint8_t {
    kNoVerificationError,
    kConcurrentInOneRing,
    kNotMutual,
    kSequenceSamePhase,
    kForeignPhaseInRing,
    kPhaseOmitted,
    kGroupIsSplit,
    kGroupOrder,
    kOrderAcrossRings,
    kStartPhaseGroup,
    kFlashEntryGroup,
    kFlashExitGroup,
    kPreemptTrackPhaseGroup,
    kPreemptDwellPhaseGroup,
    kPreemptExitPhaseGroup,
    kStartPhaseRing,
    kFlashEntryRing,
    kFlashExitRing,
    kPreemptTrackPhaseRing,
    kPreemptDwellPhaseRing,
    kPreemptExitPhaseRing,
    kOverlapIncludedPhaseTwice,
    kOverlapModifierPhaseTwice,
    kPreemptTrackPhaseTwice,
    kPreemptDwellPhaseTwice,
    kPreemptDwellPedTwice,
    kPreemptExitPhaseTwice,
    kPreemptCyclingPhaseTwice,
    kPreemptCyclingPedTwice,
    kStartPhaseDisabled,
    kFlashEntryDisabled,
    kFlashExitDisabled,
    kPreemptTrackPhaseDisabled,
    kPreemptDwellPhaseDisabled,
    kPreemptExitPhaseDisabled,
    kPreemptDwellPedDisabled,
    kPreemptTrackOverlapDisabled,
    kPreemptDwellOverlapDisabled,
    kPreemptTrackOverlapTwice,
    kPreemptDwellOverlapTwice,
    kPreemptCyclingOverlapTwice,
    kInvalidErrorType,
};

// By FaultCode; "xx" stands for the number, "#" for the ring. No check gives kGroupOrder or the six
// ring faults.
constexpr std::string_view kFaultTexts[] = {
    "NO VERIFICATION ERROR",        "PHASE xx CONCURRENCY FAULT",  "PHASE xx MUTUAL FAULT",
    "SEQ xx SAME PHASE FAULT",      "SEQ xx RING # FAULT",         "SEQ xx RING # PHS OMITTED",
    "SEQ xx RING SEQ FAULT",        "SEQ xx CG SEQ FAULT",         "SEQ xx SEQUENCING FAULT",
    "START PHASE CG FAULT",         "FLASH ENTRY CG FAULT",        "FLASH EXIT CG FAULT",
    "PE TRACK PHASE CG FAULT",      "PE DWELL PHASE CG FAULT",     "PE EXIT PHASE CG FAULT",
    "START PHASE RING FAULT",       "FLASH ENTRY RING FAULT",      "FLASH EXIT RING FAULT",
    "PE TRACK PHASE RING FAULT",    "PE DWELL PHASE RING FAULT",   "PE EXIT PHASE RING FAULT",
    "OVLP INC PHASE MULTI FAULT",   "OVLP MOD PHASE MULTI FAULT",  "PE TRACK PHASE MULTI FAULT",
    "PE DWELL PHASE MULTI FAULT",   "PE DWELL PED MULTI FAULT",    "PE EXIT PHASE MULTI FAULT",
    "PE CYCLING PHASE MULTI FAULT", "PE CYCLING PED MULTI FAULT",  "START PHASE DISABLE FAULT",
    "FLASH ENTRY DISABLE FAULT",    "FLASH EXIT DISABLE FAULT",    "PE TRACK PHASE DISABLE FAULT",
    "PE DWELL PHASE DISABLE FAULT", "PE EXIT PHASE DISABLE FAULT", "PE DWELL PED PARENT FAULT",
    "PE TRACK OVERLAP FAULT",       "PE DWELL OVERLAP FAULT",      "PE TRACK OVLP MULTI FAULT",
    "PE DWELL OVLP MULTI FAULT",    "PE CYCLING OVLP MULTI FAULT", "INVALID ERROR TYPE",
};
static_assert(std::size(kFaultTexts) == kInvalidErrorType + 1);

struct Fault {
    FaultCode code;
    int number = 0, ring = 0;
};
using Finding = std::optional<Fault>;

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
        const auto sideBySide = [&](std::initializer_list<std::pair<ConstBytes, FaultCode>> lists) {
            for (size_t position = 0; position < lists.begin()->first.size(); ++position)
                for (const auto& [list, code] : lists)
                    if (!found && RepeatsAt(list, position)) found = {code};
        };
        for (const OverlapRecord& o : db.overlap)
            sideBySide({{o.overlapIncludedPhases, kOverlapIncludedPhaseTwice},
                        {o.overlapModifierPhases, kOverlapModifierPhaseTwice}});
        for (const PreemptRecord& p : db.preempt) {
            sideBySide({{p.preemptTrackPhase, kPreemptTrackPhaseTwice},
                        {p.preemptExitPhase, kPreemptExitPhaseTwice}});
            sideBySide({{p.preemptCyclingPhase, kPreemptCyclingPhaseTwice}});
            sideBySide({{p.preemptCyclingPed, kPreemptCyclingPedTwice}});
        }
        for (const PreemptOptionsRecord& p : db.preemptOptions)
            sideBySide({{p.preemptTrackOverlap, kPreemptTrackOverlapTwice},
                        {p.preemptCyclingOverlap, kPreemptCyclingOverlapTwice}});
        for (const PreemptDwellRecord& p : db.preemptDwell) {
            sideBySide({{p.preemptDwellPhase, kPreemptDwellPhaseTwice},
                        {p.preemptDwellPed, kPreemptDwellPedTwice}});
            sideBySide({{p.preemptDwellOverlap, kPreemptDwellOverlapTwice}});
        }
        return found;
    }

    Finding Concurrency() const {
        for (int p = 1; p <= kPhases; ++p)
            if (concurrencyMask(p) & ringPhaseMask(db.phase[p - 1].phaseRing))
                return Fault{kConcurrentInOneRing, p};
        for (int p = 1; p <= kPhases; ++p)
            for (int q = 1; q <= kPhases; ++q)
                if (concurrencyMask(p) & BitOf(q) && !PhasesMutuallyConcurrent(p, q))
                    return Fault{kNotMutual, p};
        return {};
    }

    Finding Sequences() const {
        // A diamond runs built-in sequences, not the stored ones.
        if (db.unit.sequenceModeSetting == kDiamondSequenceMode) return {};
        using Self = ConfigurationCheck;
        for (const auto check :
             {&Self::SamePhase, &Self::RingMembers, &Self::GroupsTogether, &Self::OrderAcrossRings})
            for (int sequence = 1; sequence <= kSequences; ++sequence)
                for (int ring = 1; ring <= kRings; ++ring)
                    if (const FaultCode code = (this->*check)(db.sequence[sequence - 1], ring))
                        return Fault{code, sequence, ring};
        return {};
    }

    Finding Groups() const {
        return FirstFailing([&](uint16_t mask) { return MaskIsConcurrencyGroup(mask); },
                            {kStartPhaseGroup, kFlashEntryGroup, kFlashExitGroup,
                             kPreemptTrackPhaseGroup, kPreemptDwellPhaseGroup,
                             kPreemptExitPhaseGroup},
                            [](int) { return Finding(); });
    }

    Finding Enabled() const {
        const auto enabled = [enabledPhaseMask = WithOption(kPhaseEnabled)](uint16_t phases) {
            return (phases & ~enabledPhaseMask) == 0;
        };
        const auto pedsAndOverlaps = [&](int preempt) -> Finding {
            if (!enabled(MaskOf(db.preemptDwell[preempt].preemptDwellPed)))
                return Fault{kPreemptDwellPedDisabled};
            for (int overlap = 1; overlap <= kOverlaps; ++overlap) {
                if (enabled(MaskOf(db.overlap[overlap - 1].overlapIncludedPhases))) continue;
                if (MaskOf(db.preemptDwell[preempt].preemptDwellOverlap) & BitOf(overlap))
                    return Fault{kPreemptDwellOverlapDisabled};
                if (MaskOf(db.preemptOptions[preempt].preemptTrackOverlap) & BitOf(overlap))
                    return Fault{kPreemptTrackOverlapDisabled};
            }
            return {};
        };
        return FirstFailing(enabled,
                            {kStartPhaseDisabled, kFlashEntryDisabled, kFlashExitDisabled,
                             kPreemptTrackPhaseDisabled, kPreemptDwellPhaseDisabled,
                             kPreemptExitPhaseDisabled},
                            pedsAndOverlaps);
    }

private:
    template <class Test> uint16_t PhasesWhere(Test test) const {
        uint16_t mask = 0;
        for (int phase = 1; phase <= kPhases; ++phase)
            mask |= test(db.phase[phase - 1]) ? BitOf(phase) : 0;
        return mask;
    }
    uint16_t WithOption(PhaseOption option) const {
        return PhasesWhere([=](const PhaseRecord& p) { return p.phaseOptions & option; });
    }
    uint16_t ringPhaseMask(int ring) const {
        return PhasesWhere([=](const PhaseRecord& p) { return p.phaseRing == ring; });
    }
    uint16_t concurrencyMask(int phase) const {
        return BitOf(phase) ? MaskOf(db.phase[phase - 1].phaseConcurrency) : 0;
    }
    bool PhasesMutuallyConcurrent(int p, int q) const {
        return concurrencyMask(p) & BitOf(q) && concurrencyMask(q) & BitOf(p);
    }

    bool MaskIsConcurrencyGroup(uint16_t mask) const {
        for (int phase = 1; phase <= kPhases; ++phase)
            if (mask & BitOf(phase) && mask & ~BitOf(phase) & ~concurrencyMask(phase)) return false;
        return true;
    }

    // The phases of start-up, flash entry and exit, then each preempt's track, dwell and exit
    // phases: a code for each.
    template <class Test, class More>
    Finding FirstFailing(Test holds, std::array<FaultCode, 6> codes, More moreOfPreempt) const {
        const uint16_t startPhaseMask =
            PhasesWhere([](const PhaseRecord& p) { return p.phaseStartup != kStartNotOn; });
        const uint16_t flashEntryMask = WithOption(kFlashEntry),
                       flashExitMask = WithOption(kFlashExit);
        const uint16_t ofUnit[] = {startPhaseMask, flashEntryMask, flashExitMask};
        for (int at = 0; at < 3; ++at)
            if (!holds(ofUnit[at])) return Fault{codes[at]};
        for (int preempt = 0; preempt < kPreempts; ++preempt) {
            const ConstBytes lists[] = {db.preempt[preempt].preemptTrackPhase,
                                        db.preemptDwell[preempt].preemptDwellPhase,
                                        db.preempt[preempt].preemptExitPhase};
            for (int at = 0; at < 3; ++at)
                if (!holds(MaskOf(lists[at]))) return Fault{codes[3 + at]};
            if (const Finding found = moreOfPreempt(preempt)) return found;
        }
        return {};
    }

    FaultCode SamePhase(const SequenceRecord& sequence, int ring) const {
        for (size_t position = 0; position < 8; ++position)
            if (RepeatsAt(sequence.sequenceData[ring - 1], position)) return kSequenceSamePhase;
        return kNoVerificationError;
    }

    FaultCode RingMembers(const SequenceRecord& sequence, int ring) const {
        const uint16_t sequenceRingMask = MaskOf(sequence.sequenceData[ring - 1]);
        if (ringPhaseMask(ring) & ~sequenceRingMask) return kPhaseOmitted;
        return sequenceRingMask == ringPhaseMask(ring) ? kNoVerificationError : kForeignPhaseInRing;
    }

    FaultCode GroupsTogether(const SequenceRecord& sequence, int ring) const {
        const uint8_t* phases = sequence.sequenceData[ring - 1];
        for (int first = 0; first < 7; ++first) {
            bool left = false;
            for (int later = first + 1; later < 8; ++later) {
                const bool shares = concurrencyMask(phases[first]) & concurrencyMask(phases[later]);
                if (shares && left) return kGroupIsSplit;
                left |= !shares;
            }
        }
        return kNoVerificationError;
    }

    FaultCode OrderAcrossRings(const SequenceRecord& sequence, int ring) const {
        for (int other = 1; other <= kRings; ++other) {
            int reached = 0;
            for (const uint8_t phase : sequence.sequenceData[ring - 1]) {
                int position = other == ring ? 0 : 8;
                while (position > 0 && !PhasesMutuallyConcurrent(
                                           phase, sequence.sequenceData[other - 1][position - 1]))
                    --position;
                if (position > 0 && position < reached) return kOrderAcrossRings;
                reached = std::max(reached, position);
            }
        }
        return kNoVerificationError;
    }

    const ControllerDatabase& db;
};

void SetVerifyError(SnmpState& snmp, const Fault& fault) {
    const std::string_view form = kFaultTexts[std::min(fault.code, kInvalidErrorType)];
    snmp.dbVerifyError[0] = uint8_t(form.size());
    uint8_t* text = snmp.dbVerifyError + 1;
    std::fill(std::ranges::copy(form, text).out, std::end(snmp.dbVerifyError), ' ');
    if (const size_t at = form.find("xx"); at != form.npos) {
        text[at] = uint8_t('0' + fault.number / 10);
        text[at + 1] = uint8_t('0' + fault.number % 10);
    }
    if (const size_t at = form.find('#'); at != form.npos) text[at] = uint8_t('0' + fault.ring);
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
    SetVerifyError(snmp, {kNoVerificationError});
}

void VerifyStart(Controller& c) {
    VerifyReset(c);
    c.work.snmp.verifyStep = 1;
    c.work.snmp.dbVerifyStatus = kVerifying;
}

void VerifyStep(Controller& c) {
    SnmpState& snmp = c.work.snmp;
    if (snmp.verifyStep == kIdle ||
        !IntervalTimer::StepIsDue(snmp.verifyCountdown, kRunsBetweenSteps))
        return;
    if (snmp.verifyStep > std::size(kChecks)) {
        snmp.dbVerifyStatus = std::exchange(snmp.verifyStep, kIdle) == kFailed
                                  ? kVerifiedWithFault
                                  : kVerifiedWithoutFault;
        c.database.state.dbCreateTransaction = kTransactionDone;
        return;
    }
    const auto check = kChecks[snmp.verifyStep++ - 1];
    if (const Finding found =
            check ? (ConfigurationCheck(c.state.transaction).*check)() : Finding()) {
        SetVerifyError(snmp, *found);
        snmp.verifyStep = kFailed;
    }
}

} // namespace caldrin
