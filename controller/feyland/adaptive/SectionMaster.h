#pragma once
#include "adaptive/SplitAllocation.h"
#include "host/FmsInstance.h"
#include <ranges>

// One section's adaptive master goes round, a state a second:
//
//   set-up > poll configuration > poll status > verify > build commands > send them > wait
//                                     ^                                                |
//                                     |<-----------------------------------------------|
//                                     '------------ calculate a plan <-----------------'
namespace feyland {

// A view of a master's context in the station, with what all its states need.
class SectionMaster {
public:
    SectionMaster(Station& station, int section);

    // SSL `number`, 1-20.
    Ssl Member(int number) const {
        return {context.ssl[number - 1], station.db.adaptive.ssl[number - 1]};
    }
    static bool IsSslNumber(int number) { return number >= 1 && number <= kSslsOfSection; }
    // The members in the order of the list.
    auto Listed() const {
        return context.sslList | std::views::filter(IsSslNumber) |
               std::views::transform([this](int number) { return Member(number); });
    }
    int IndexOf(Ssl ssl) const { return int(&ssl.record - context.ssl); }
    SslArea& AreaOf(Ssl ssl) const { return station.work.adaptive.areas[IndexOf(ssl)]; }

    struct Figures {
        uint32_t data = 0, time = 0;
        int ssmIndex = 0, sslIndex = 0;
    };
    void Log(const char* text, const Figures& figures) const;

    SsmState Fail(SsmError error); // records it; answers SG_STATE_FAIL
    void Fail(Ssl ssl, SslError error);

    Station& station;
    const int section; // from 0
    SsmContext& context;
    const SsmConfig& ssmConfig;
    const uint32_t now;

private:
    ErrorMoment Moment() const;
};

// The states' work; each answers the next state.
SsmState SG_SM_MessageExchange(SectionMaster& master, SsmState type, SsmState next);
SsmState SG_SM_VerifyStatus(SectionMaster& master);
SsmState SG_SM_SendPattern(SectionMaster& master);
SsmState SG_SM_OkayToCalcNextPlan(SectionMaster& master);
SsmState SG_SM_CalcNextPlan(SectionMaster& master);

// Sets the plan's cycle length and green band. False: the error has been recorded.
enum class OffsetSteps { Used, Ignored };
bool SG_SM_CalcCycleLengthAndGreenBand(SectionMaster& master, PlanRecord& plan, OffsetSteps steps);

// What an SSL's configuration says of the section's active path.
struct PathOfSsl {
    int coordPhase = 0; // 0: none of 1-8
    int upstreamInt = 0, maxStartReduce = 0, maxStartIncrease = 0;
};
PathOfSsl ActivePath(const SectionMaster& master, Ssl ssl);

} // namespace feyland
