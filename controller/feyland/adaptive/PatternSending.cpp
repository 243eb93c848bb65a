#include "adaptive/SectionMaster.h"
#include "sections/Sections.h"

namespace feyland {
namespace {

constexpr int kWindowOpens = 20, kWindowCloses = 5; // seconds before a plan starts

enum class Readiness { Ready, NothingDue, Failed };

// Drops every plan whose window has opened, and answers the nearest of those that can still be
// sent.
const PlanRecord* TakeDuePlan(SectionMaster& master, SslRecord& record) {
    const PlanRecord* due = nullptr;
    for (PlanRecord& plan : record.planSlots) {
        const int64_t lead = int64_t(plan.startTime) - master.now;
        if (!plan.valid || lead > kWindowOpens) continue;
        plan.valid = 0;
        if (lead < kWindowCloses)
            master.Log("SG_SL_PatternCommandReady: Plan rejected, data is window open",
                       {.data = plan.startTime - kWindowOpens,
                        .time = master.now,
                        .sslIndex = record.sslIndex});
        else if (!due || plan.startTime <= due->startTime)
            due = &plan;
    }
    return due;
}

Readiness SG_SL_PatternCommandReady(SectionMaster& master, Ssl ssl) {
    SslRecord& record = ssl.record;
    master.Log("SG_SL_PatternCommandReady: Checking, intersection for being ready",
               {.time = master.now, .sslIndex = record.sslIndex});
    const PlanRecord* plan = TakeDuePlan(master, record);
    if (!plan) return Readiness::NothingDue;
    record.patternActive = 1;
    const auto allocate = [&](uint8_t mode) {
        return SG_SL_CalcSplits(ssl, {plan->cycleLength, plan->coordPhase, plan->greenBand, mode});
    };
    // The critical movement may demand more by now than the plan's cycle has room for.
    const bool critical = master.context.mode == kCriticalMovement;
    if (!allocate(master.context.mode) && !(critical && allocate(kBalanced))) {
        master.Log("SG_SL_PatternCommandReady: failed to calc new split, data is cyc len",
                   {.data = plan->cycleLength, .sslIndex = record.sslIndex});
        master.Fail(ssl, kNoSplitAllocation);
        return Readiness::Failed;
    }
    SslPattern& pattern = record.pattern;
    pattern.activeCycleStartTime = plan->startTime;
    pattern.activeCycleLength = plan->cycleLength;
    pattern.activeOffset = uint8_t(plan->startTime % kSecondsOfDay % plan->cycleLength);
    Copy(pattern.splits, record.calcSplits);
    pattern.activeStartTime = plan->startTime - kWindowOpens;
    master.Log("SG_SL_PatternCommandReady: plan being sent, data is implement time",
               {.data = pattern.activeStartTime, .time = master.now, .sslIndex = record.sslIndex});
    return Readiness::Ready;
}

} // namespace

SsmState SG_SM_SendPattern(SectionMaster& master) {
    for (const Ssl ssl : master.Listed()) {
        const SectionMaster::Figures figures{
            .time = master.now, .ssmIndex = master.section, .sslIndex = ssl.record.sslIndex};
        switch (SG_SL_PatternCommandReady(master, ssl)) {
        case Readiness::Ready:
            master.Log("SG_SM_SendPattern: Pattern ready to send", figures);
            break;
        case Readiness::NothingDue: // the coming exchange is to pass over it
            if (uint8_t& state = master.AreaOf(ssl).command.state; state == kExchangeIdle)
                state = kExchangeAnswered;
            break;
        case Readiness::Failed:
            master.Log("SG_SM_SendPattern: failed to create a plan", figures);
            return master.Fail(kNoPatternMade);
        }
    }
    return SG_STATE_CMDPATTERN;
}

} // namespace feyland
