#include "io/IoFunctions.h"
#include <algorithm>

namespace caldrin {
namespace {

// Functions of consecutive codes. A '#' in the name counts on from `from`; "##" takes two places.
struct FunctionRow {
    uint16_t code;
    const char* name;
    uint8_t from = 1;
};

// clang-format off
constexpr FunctionRow kInputNames[] = {
    {0, "Unused"}, {1, "Veh Call #"}, {65, "Veh Chng #"}, {129, "Ped Call #"}, {137, "Hold #"}, {145, "Ped Omit #"}, {153, "Ph Omit #"},
    {161, "R1 Frc Off"}, {162, "R1 Stop Tim"}, {163, "R1 Inh Max"}, {164, "R1 Red Rest"}, {165, "R1 PedRecyc"}, {166, "R1 Max II"},
    {167, "R1 OmtRdClr"}, {168, "Non-Act I"},
    {169, "R2 Frc Off"}, {170, "R2 Stop Tim"}, {171, "R2 Inh Max"}, {172, "R2 Red Rest"}, {173, "R2 PedRecyc"}, {174, "R2 Max II"},
    {175, "R2 OmtRdClr"}, {176, "Non-Act II"},
    {177, "Ext Start"}, {178, "Int Advance"}, {179, "Door Open"}, {180, "Min Recall"}, {181, "ManCtrlEnbl"},
    {182, "Mode Bit A"}, {183, "Mode Bit B"}, {184, "Mode Bit C"}, {185, "Test A"}, {186, "Test B"}, {187, "Test C"},
    {188, "WalkRestMod"}, {189, "Unused"}, {190, "Free"}, {191, "Flash In"}, {192, "Alarm #"}, {198, "Pre # In"}, {204, "Unused"},
    {206, "Cab Flash"}, {207, "Comp StopTm"}, {208, "Local Flash"}, {209, "TBC Input"}, {210, "Dim Enable"}, {211, "Auto Flash"},
    {212, "Alt Seq A"}, {213, "Alt Seq B"}, {214, "Alt Seq C"}, {215, "Alt Seq D"},
    {216, "Plan A"}, {217, "Plan B"}, {218, "Plan C"}, {219, "Plan D"}, {220, "Addr Bit #", 0}, {225, "Offset #"},
    {228, "33xFlashSns"}, {229, "33xCMUStop"}, {230, "Logic #"}, {250, "Reserved"}, {253, "ImgDumpTrig"}, {254, "False"}, {255, "True"},
    {256, "Ped Call #", 9}, {264, "Hold #", 9}, {272, "Ped Omit #", 9}, {280, "Ph Omit #", 9}, {288, "Alarm #", 7}, {298, "Ped Ext #"},
    {306, "LCU Auto"}, {307, "LCU Normal"}, {308, "LCU PreGame"}, {309, "LCUPostGame"}, {310, "LowPriPre #"}, {314, "LoPreInh ##"}};

constexpr FunctionRow OutputFunctionTable[] = {
    {0, "Unused"}, {1, "Ch# Red"}, {25, "Ch# Yellow"}, {49, "Ch# Green"}, {73, "Ph # Check"}, {81, "Ph # Next"}, {89, "Phase # On"},
    {97, "R1 Status A"}, {98, "R1 Status B"}, {99, "R1 Status C"}, {100, "R2 Status A"}, {101, "R2 Status B"}, {102, "R2 Status C"},
    {103, "Special #"}, {111, "Fault Mon"}, {112, "Voltage Mon"}, {113, "Flash Logic"}, {114, "Watchdog"}, {115, "Not Used"},
    {116, "Pre Stat ##"}, {122, "TBCAux/Pre#"}, {124, "LdSwtchFlsh"}, {125, "TBC Aux #"}, {128, "Free/Coord"},
    {129, "Time plan A"}, {130, "Time plan B"}, {131, "Time plan C"}, {132, "Time plan D"}, {133, "Offset Out#"},
    {136, "Auto Flash"}, {137, "PreemptActv"}, {138, "LRV Warning"}, {139, "Reserved"},
    {140, "AudiblePed2"}, {141, "AudiblePed4"}, {142, "AudiblePed6"}, {143, "AudiblePed8"}, {144, "Reserved"},
    {150, "Ph ## Check", 9}, {158, "Ph ## Next", 9}, {166, "Phase ## On", 9}, {174, "Reserved"}, {180, "QJmpPend #"}, {184, "QJmpAct ##"},
    {188, "Reserved"}, {200, "UCF Flash"}, {201, "PrIntStat #"}, {208, "Reserved"}, {230, "Logic #"},
    {250, "LCU NormOut"}, {251, "LCU PreOut"}, {252, "LCU PostOut"}, {253, "Reserved"}, {254, "False"}, {255, "True"}};
// clang-format on

std::string NameIn(std::span<const FunctionRow> rows, unsigned code) {
    const FunctionRow& row = *(std::ranges::upper_bound(rows, code, {}, &FunctionRow::code) - 1);
    std::string name = row.name, number = std::to_string(code - row.code + row.from);
    const size_t places = std::ranges::count(name, '#');
    if (number.size() < places) number = ' ' + number;
    return places ? name.replace(name.find('#'), places, number) : name;
}

constexpr bool Within(unsigned code, unsigned first, unsigned count) {
    return code - first < count;
}

uint8_t* ChannelDrives(Working& work, unsigned code) { // the primary byte, then the alternate
    return BytesOf(work.io.channelDrive[(code - kOutRed) % kChannels]).data() +
           (code - kOutRed) / kChannels * 2;
}

} // namespace

std::string InputFunctionName(unsigned code) {
    return NameIn(kInputNames, code < kInputFunctions ? code : 0);
}

std::string OutputFunctionName(unsigned code) {
    return NameIn(OutputFunctionTable, code < kOutputFunctions ? code : 0);
}

uint8_t& InputByte(FieldIoState& io, unsigned code) {
    if (Within(code, kInVehCall, kDetectors)) return io.detectorInputs[code - kInVehCall].state;
    if (Within(code, kInVehChange, kDetectors)) return io.detectorInputs[code - kInVehChange].pulse;
    if (Within(code, kInPedCall, kPedDetectors)) return io.pedDetectorInputs[code - kInPedCall];
    const bool unused =
        code == 189 || Within(code, 204, 2) || Within(code, 250, 3) || code >= kInputFunctions;
    return io.input[unused ? 0 : code];
}

uint8_t* OutputByte(Working& work, unsigned code) {
    if (Within(code, kOutRed, 3 * kChannels)) return ChannelDrives(work, code);
    if (Within(code, kOutCheck, kOutNotUsed - kOutCheck)) return &work.io.output[code];
    if (Within(code, kOutPreempt, kPreempts))
        return &work.preempt.preemptOutput[code - kOutPreempt];
    if (code == kOutPreemptActive) return &work.preempt.preemptOutputAny;
    if (Within(code, kOutPreemptInterval, sizeof(PreemptStatusOutputs)))
        return &BytesOf(work.preempt.statusOutputs)[code - kOutPreemptInterval];
    // both sides see these
    if (Within(code, kOutLogic, 20) || Within(code, kOutFalse, 2)) return &work.io.input[code];
    const bool unused = code == 0 || code == kOutNotUsed || code == 139 || Within(code, 144, 6) ||
                        Within(code, 174, 6) || Within(code, 188, 12) || Within(code, 208, 22) ||
                        code >= 253;
    return unused ? nullptr : &work.io.output[code];
}

bool OutputOn(Working& work, unsigned code) {
    const uint8_t* drive = OutputByte(work, code);
    return drive && *drive;
}

bool AlternateOutputOn(Working& work, unsigned code) {
    return Within(code, kOutRed, 3 * kChannels) && ChannelDrives(work, code)[1];
}

} // namespace caldrin
