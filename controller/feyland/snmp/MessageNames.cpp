#include "snmp/MessageNames.h"
#include <cstdio>

namespace feyland {
namespace {

constexpr std::pair<unsigned, const char*> kResults[] = {
    {0, "snmp_err_success"},
    {1, "snmp_err_toobig"},
    {2, "snmp_err_nosuchname"},
    {3, "snmp_err_badvalue"},
    {5, "snmp_err_generr"},
    {6, "snmp_err_silent"},
    {0x8000, "snmp_err_no_reply"},
    {0x8001, "snmp_err_parse"},
    {0x8002, "snmp_err_name"},
    {0x8003, "snmp_err_badver"},
    {0x8004, "snmp_err_block_get_req"},
    {0x8005, "snmp_err_block_set_req"},
};
constexpr const char* kCommands[] = {"?Cmd?  ", "time   ", "sync   ",   "pattern",     "specfun",
                                     "status ", "det-v&o", "adaptStat", "adaptConfig", "adaptCmnd"};
constexpr const char* kOperations[] = {"?Op?",    "snmpGET", "snmpSET",
                                       "stmpGET", "stmpSET", "stmpSETNRep"};

} // namespace

LogText<32> SnmpResultName(unsigned code) {
    LogText<32> name;
    std::snprintf(name.text, sizeof name.text, "%s (%04x)", "unknown error code", code & 0xFFFF);
    for (const auto& [result, text] : kResults)
        if (result == code) std::snprintf(name.text, sizeof name.text, "%s", text);
    return name;
}

const char* CommandTypeName(unsigned messageDefinition) {
    return kCommands[messageDefinition < std::size(kCommands) ? messageDefinition : 0];
}

const char* OperationName(unsigned operation) {
    return kOperations[operation < std::size(kOperations) ? operation : 0];
}

int OidToText(firmware::ConstBytes berContent, std::span<char> text) {
    if (text.size() < 4) return -1;
    text[0] = 0;
    for (size_t at = 0, used = 0; at < berContent.size(); ++at) {
        int number = berContent[at];
        if (at > 0 && number & 0x80 && at + 1 < berContent.size())
            number = (number & 0x7F) << 7 | (berContent[++at] & 0x7F);
        char piece[16];
        const size_t length =
            at == 0 ? std::snprintf(piece, sizeof piece, "%d.%d", number / 40, number % 40)
                    : std::snprintf(piece, sizeof piece, ".%d", number);
        if (used + length >= text.size()) break;
        std::memcpy(&text[used], piece, length + 1);
        used += length;
    }
    return 1;
}

} // namespace feyland
