#include "adaptive/SectionMaster.h"
#include <numeric>

namespace feyland {
namespace {

constexpr int kWindowOpens = 35, kWindowCloses = 20; // seconds before the head's cycle ends
constexpr int kMostPlansOutOfStep = 9, kFallbackPlans = 10, kMostCyclesAhead = 20;
constexpr uint32_t kEarliestStart = 30;

// The first end of a cycle from `time` on, by the last plan or else by what the SSL reports; 0:
// none is near.
uint32_t NextCycleBoundary(const SectionMaster& master, const SslRecord& record, uint32_t time) {
    const PlanRecord& plan = record.planSlots[master.context.planSlot % kPlanSlots];
    const uint32_t cycle = plan.cycleLength ? plan.cycleLength : record.reportedCycle;
    uint32_t boundary =
        (plan.cycleLength ? plan.startTime : record.controllerTime - record.cycleTimer) + cycle;
    for (int cycles = 0; cycles < kMostCyclesAhead; ++cycles, boundary += cycle)
        if (boundary >= time) return boundary;
    return 0;
}

const SslRecord* PathHead(const SectionMaster& master) {
    const SslRecord* head = nullptr;
    for (const Ssl ssl : master.Listed()) {
        if (ActivePath(master, ssl).upstreamInt) continue;
        if (head) return nullptr;
        head = &ssl.record;
    }
    return head;
}

// The fuller the approach when the green begins, the earlier the next one starts.
int StepOfArrivals(SslRecord& record) {
    const int count = std::min<int>(record.arrivalCount, kArrivalSamples);
    if (!std::exchange(record.arrivalNew, 0) || count == 0) return 0;
    const int tenths =
        std::accumulate(record.arrivalOccupancy, record.arrivalOccupancy + count, 0) * 10 / count;
    if (tenths > 20) return -3;
    if (tenths > 12) return -2;
    if (tenths > 6) return -1;
    return tenths > 1 ? 0 : 1;
}

void SG_SL_OffsetStep(SslRecord& record, const PathOfSsl& path) {
    const int accumulated = std::clamp(record.offsetAccum + StepOfArrivals(record),
                                       -path.maxStartReduce, path.maxStartIncrease);
    record.offsetStepOwn = int16_t(accumulated - record.offsetAccum);
    record.offsetAccum = int16_t(accumulated);
}

class PlanCalculation {
public:
    explicit PlanCalculation(SectionMaster& master) : master(master), context(master.context) {}

    SsmState Run() {
        context.outOfStepCount = context.inStep ? 0 : context.outOfStepCount + 1;
        if (context.outOfStepCount > kMostPlansOutOfStep) return master.Fail(kLongOutOfStep);
        if (!FindDepths()) return master.Fail(kEndlessChain);
        SumOffsetSteps();
        if (!SG_SM_CalcCycleLengthAndGreenBand(master, context.plan, OffsetSteps::Used)) {
            Log("SG_SM_CalcNextPlan failure to generate cyc/greenband");
            return SG_STATE_FAIL;
        }
        if (!FindStartTimes()) return master.Fail(kNoPlanWindow);
        StorePlan();
        Log("SG_SM_CalcNextPlan: new plan calc'd, data is next cyc len", context.plan.cycleLength);

        PlanRecord fallback = context.plan;
        if (!SG_SM_CalcCycleLengthAndGreenBand(master, fallback, OffsetSteps::Ignored)) {
            Log("SG_SM_CalcNextPlan failure to generate cyc/greenband for fallback");
            return SG_STATE_FAIL;
        }
        StoreFallbacks(fallback);
        return SG_STATE_POLLSTATUS;
    }

private:
    void Log(const char* text, uint32_t data = 0) const {
        master.Log(text, {.data = data, .time = master.now, .ssmIndex = master.section});
    }
    int Upstream(Ssl ssl) const { return ActivePath(master, ssl).upstreamInt; }

    // False: a chain runs in a circle, or leaves the list.
    bool FindDepths() {
        for (const Ssl ssl : master.Listed()) {
            int& steps = depth[master.IndexOf(ssl)] = 0;
            for (int number = Upstream(ssl); number != 0;
                 number = Upstream(master.Member(number))) {
                const bool listed = SectionMaster::IsSslNumber(number) &&
                                    std::ranges::count(context.sslList, number);
                if (!listed || ++steps == kSslsOfSection) return false;
            }
        }
        return true;
    }

    // Visits every SSL after its upstream neighbour, until a visit answers false.
    template <class Visit> bool InDepthOrder(Visit visit) {
        for (int level = 0; level < kSslsOfSection; ++level)
            for (const Ssl ssl : master.Listed())
                if (depth[master.IndexOf(ssl)] == level && !visit(ssl, master.IndexOf(ssl)))
                    return false;
        return true;
    }

    void SumOffsetSteps() {
        for (const Ssl ssl : master.Listed()) SG_SL_OffsetStep(ssl.record, ActivePath(master, ssl));
        Clear(context.offsetStep);
        InDepthOrder([&](Ssl ssl, int index) {
            if (const int upstream = Upstream(ssl))
                ssl.record.offsetStepOwn += context.ssl[upstream - 1].offsetStepOwn;
            context.offsetStep[index] = ssl.record.offsetStepOwn;
            return true;
        });
    }

    bool FindStartTimes() {
        return InDepthOrder([&](Ssl ssl, int index) {
            const int upstream = Upstream(ssl);
            start[index] =
                NextCycleBoundary(master, ssl.record, upstream ? start[upstream - 1] : master.now);
            if (start[index] >= kEarliestStart) return true;
            master.Log("SG_SM_CalcNextPlan: did not find a zero or enough head room",
                       {.time = master.now, .ssmIndex = master.section, .sslIndex = index});
            return false;
        });
    }

    // An SSL moves its offset by running one cycle that is longer or shorter by its step.
    void StorePlan() {
        context.plan.valid = context.planCalculated = 1;
        context.planSlot = (context.planSlot + 1) % kPlanSlots;
        for (int index = 0; index < kSslsOfSection; ++index) {
            if (!start[index]) continue;
            SslRecord& record = context.ssl[index];
            context.plan.startTime = start[index];
            context.plan.configEcho = record.configEcho;
            context.plan.coordPhase = record.reportedCoordPhase;
            PlanRecord& slot = record.planSlots[context.planSlot] = context.plan;
            slot.cycleLength =
                uint8_t(std::clamp(slot.cycleLength + context.offsetStep[index], 0, 255));
        }
    }

    // They are sent for as long as no new plan can be calculated.
    void StoreFallbacks(const PlanRecord& fallback) {
        for (int index = 0; index < kSslsOfSection; ++index) {
            if (!start[index]) continue;
            auto& slots = context.ssl[index].planSlots;
            for (int later = 1; later <= kFallbackPlans; ++later) {
                PlanRecord& slot = slots[(context.planSlot + later) % kPlanSlots] =
                    slots[context.planSlot];
                slot.cycleLength = fallback.cycleLength;
                slot.greenBand = fallback.greenBand;
                slot.startTime += later * fallback.cycleLength;
            }
        }
    }

    SectionMaster& master;
    SsmContext& context;
    int depth[kSslsOfSection] = {};      // steps from the head
    uint32_t start[kSslsOfSection] = {}; // 0: not listed
};

} // namespace

SsmState SG_SM_OkayToCalcNextPlan(SectionMaster& master) {
    SsmContext& context = master.context;
    if (!context.inStep && !context.planCalculated) return SG_STATE_POLLSTATUS;
    const SslRecord* head = PathHead(master);
    if (!head) return master.Fail(kNoPathHead);
    const SectionMaster::Figures figures{
        .time = master.now, .ssmIndex = master.section, .sslIndex = head->sslIndex};
    master.Log("SG_SM_OkayToCalcNextPlan: checking for next plan window", figures);
    const uint32_t boundary = NextCycleBoundary(master, *head, master.now);
    if (boundary < kEarliestStart) {
        master.Log("SG_SM_OkayToCalcNextPlan: unable to find plan window", figures);
        return master.Fail(kNoPlanWindow);
    }
    const uint32_t lead = boundary - master.now;
    if (lead > kWindowOpens || lead < kWindowCloses || boundary == context.lastWindow)
        return SG_STATE_POLLSTATUS;
    context.lastWindow = boundary;
    master.Log("SG_SM_OkayToCalcNextPlan: okay to calc new plan", figures);
    return SG_STATE_PLANCALC;
}

SsmState SG_SM_CalcNextPlan(SectionMaster& master) {
    return PlanCalculation(master).Run();
}

} // namespace feyland
