#include "SignalizedEngine.h"

void SignalizedEngine::Compute() {
    const int periods = std::max(1, MultiPeriod);
    for (int period = 1; period <= periods; ++period) {
        SetTimerGreensAndCycle();
        StartPeriod(period);
        const T_HCM_SIGNAL_IN start = record;
        FormLaneGroups();
        SetInitialQueues(period);
        Iterate();
        AddCostOfQueues(LetQueuesLast(period, start));
        DelayBehindQueues();
        FinishPeriodResults();
    }
    // Several periods compute the factors of different movements; none of them speaks for all.
    if (periods > 1)
        std::copy(std::begin(GivenParkBusFactorN), std::end(GivenParkBusFactorN),
                  IntParkBusSatFlowAdjN);
}

// There is no test for convergence: the running averages of the steps settle over the iterations.
void SignalizedEngine::Iterate() {
    int& iteration = record.IterationNbr;
    for (iteration = 1; iteration <= maxIterations; ++iteration) {
        SetProportionOnGreen();
        SetPedBikeFactors();
        IterationStep(iteration == maxIterations);
    }
}

void SignalizedEngine::IterationStep(bool lastIteration) {
    SetPermittedLeftPeriods();
    SetTimeToFirstBlockage();
    SetPermittedSaturationFlows();
    AccumulateQueues(lastIteration);
    const ArrivalHeadways arrivals = SetArrivalHeadways();
    MaxAllowableHeadways(arrivals.lambda);
    SetPhaseDurations(arrivals);
}
