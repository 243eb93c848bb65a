#include "host/Routines.h"
#include "master/SystemMaster.h"
#include <cstdio>

namespace caldrin {
namespace {

enum ModemRequest : uint8_t { kNoModemRequest = 0, kHangUp = 2, kDial = 5 };
enum ModemResult : uint8_t { kHungUp = 1, kConnected = 2, kModemFailed = 5 };
enum ModemPhase : uint8_t { kModemIdle, kSendCommand, kAwaitReply, kStartAgain };
enum DialOutPhase : uint8_t { kNoReport, kDialling, kSendReport, kReportSent };

struct ModemStep {
    const char* command;
    std::string_view reply; // none: the step ends when its time is over
    uint16_t tenths;
};
constexpr ModemStep kModemSteps[] = {{"+++", "", 30},       {"ATV1\r", "OK", 300},
                                     {"ATH0\r", "OK", 300}, {"ATZ\r", "", 300},
                                     {"ATV1\r", "OK", 300}, {"ATDT%s\r", "CONNECT"}};
constexpr uint8_t kHangUpStep = 3, kDialStep = 6;

// A first digit gets an outside line and is followed by a pause; leading zeros of the rest are
// padding.
std::array<char, 14> DialString(const CommSettings& comm) {
    std::array<char, 14> text{};
    char* out = text.data();
    if (comm.dialDigits[0]) *out++ = char('0' + comm.dialDigits[0] % 10), *out++ = ',';
    const uint8_t* end = std::end(comm.dialDigits);
    std::transform(std::find_if(comm.dialDigits + 1, end, std::identity()), end, out,
                   [](uint8_t digit) { return char('0' + digit % 10); });
    return text;
}

void EndRequest(ModemState& modem, ModemResult result) {
    modem.modemRequest = kNoModemRequest;
    modem.modemResult = result;
    modem.modemState = kModemIdle;
}

void SendCommand(Controller& c, ModemState& modem, const ModemStep& step) {
    TransparentPort& port = c.transparentPort;
    if (port.Held() || c.queues[FreeQueue].count == 0) return;
    if (!c.queues.LineOpen(port.LineOf(kRelayPort))) return EndRequest(modem, kModemFailed);
    char command[24];
    std::snprintf(command, sizeof command, step.command, DialString(c.db.comm).data());
    port.Claim(kRelayPort, step.tenths ? step.tenths
                                       : uint16_t(std::max(10 * c.db.comm.dialTimeoutSeconds, 1)));
    port.Send(port.LineOf(kRelayPort), command);
    modem.modemState = kAwaitReply;
}

void AwaitReply(Controller& c, ModemState& modem, const ModemStep& step) {
    uint16_t& tenthsLeft = c.frame.transparentPort.portRequestDelay;
    bool stepDone = false;
    if (MessageBuffer* reply = c.queues.QueueGet(TRANSQUEUE)) {
        if (modem.modemStep != kDialStep) tenthsLeft = 1;
        stepDone =
            !step.reply.empty() && !std::ranges::search(reply->Content(), step.reply).empty();
        c.queues.Free(reply);
    } else if (tenthsLeft == 0) {
        stepDone = step.reply.empty();
        if (!stepDone && modem.modemRetries-- == 0) return EndRequest(modem, kModemFailed);
        if (!stepDone) modem.modemState = kStartAgain;
    }
    if (!stepDone) return;
    if (modem.modemStep == kDialStep) return EndRequest(modem, kConnected);
    if (modem.modemStep == kHangUpStep && modem.modemRequest == kHangUp)
        return EndRequest(modem, kHungUp);
    ++modem.modemStep;
    modem.modemState = kSendCommand;
}

bool SendReport(Controller& c, int line) {
    VariableBinding binding{};
    OidToBer(NemaOid("3.2.1.2.1.1.0"), binding.name);
    binding.value.SetOctets(kTagOctets, BytesOf(c.work.master.modem.report));
    MessageBuffer* message = c.queues.Take();
    if (!message) return false;
    message->stationAddress = c.work.now.comm.controllerAddress;
    message->messageKind = kOutputMessage;
    return c.queues.SendOnLine(
        BuildManagerRequest(kGetResponse, c.communities.master, binding, *message) ? line : 0,
        message);
}

} // namespace

void ClearModemState(Controller& c) {
    c.work.master.modem = {};
}

void ModemDialer(Controller& c) {
    ModemState& modem = c.work.master.modem;
    if (modem.modemState == kModemIdle || modem.modemState == kStartAgain) {
        if (!modem.modemRequest) return;
        if (!c.transparentPort.LineOf(kRelayPort)) return EndRequest(modem, kModemFailed);
        if (modem.modemState == kModemIdle) modem.modemRetries = 3;
        modem.modemStep = 1;
        modem.modemState = kSendCommand;
    } else if (modem.modemState > kStartAgain || modem.modemStep < 1 ||
               modem.modemStep > kDialStep) {
        EndRequest(modem, kModemFailed);
    } else {
        (modem.modemState == kSendCommand ? SendCommand
                                          : AwaitReply)(c, modem, kModemSteps[modem.modemStep - 1]);
    }
}

void DialOutTask(Controller& c) {
    ModemState& modem = c.work.master.modem;
    uint16_t& hold = c.work.master.relayHoldTenths;
    const int line = c.transparentPort.LineOf(kRelayPort);
    const auto finish = [&](TxState result) {
        modem.dialRequestState = result, modem.dialOutState = kNoReport;
    };
    if (!c.queues.LineOpen(line)) return finish(kTxFailed);
    switch (modem.dialOutState) {
    case kNoReport:
        if (modem.dialRequestState == kTxReady) {
            const bool dial = hold == 0 && c.db.comm.dialEnable;
            if (dial) modem.modemRequest = kDial;
            modem.dialOutState = dial ? kDialling : kSendReport;
        } else if (hold && --hold == 0 && c.db.comm.dialEnable) {
            modem.modemRequest = kHangUp;
        }
        break;
    case kDialling:
        if (modem.modemRequest) break;
        if (modem.modemResult != kConnected) return finish(kTxFailed);
        hold = 50;
        modem.dialOutState = kSendReport;
        break;
    case kSendReport:
        if (!SendReport(c, line)) return finish(kTxFailed);
        modem.dialOutState = kReportSent;
        break;
    default: finish(kTxAnswered);
    }
}

} // namespace caldrin
