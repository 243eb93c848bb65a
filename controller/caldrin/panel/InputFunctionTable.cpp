#include "panel/InputFunctionTable.h"
#include "io/UserMapImages.h"

namespace caldrin {
namespace {

// Functions that follow each other, as their codes do. A name's number counts on from `from`.
struct FunctionRun {
    uint16_t function, code;
    const char* name;
    uint8_t count = 1, from = 1;
};

// clang-format off
constexpr FunctionRun InputFunctionTable[] = {
    {1, 0x0101, "Detector %d", 64}, {129, 0x0401, "PedDetect %d", 8}, {137, 0x0501, "Ph %d Hold", 8},
    {145, 0x0701, "Ped %d Omit", 8}, {153, 0x0601, "Ph %d Omit", 8},
    {161, 0x0801, "R1 Frc Off"}, {162, 0x0802, "R1 StopTime"}, {163, 0x0803, "R1 Inh Max"}, {164, 0x0804, "R1 Red Rest"},
    {165, 0x0805, "R1 PedRecyc"}, {166, 0x0806, "R1 Max II"}, {167, 0x0807, "R1 OmtRdClr"}, {168, 0x0901, "CNA 2"},
    {169, 0x0808, "R2 Frc Off"}, {170, 0x0809, "R2 StopTime"}, {171, 0x080A, "R2 Inh Max"}, {172, 0x080B, "R2 Red Rest"},
    {173, 0x080C, "R2 PedRecyc"}, {174, 0x080D, "R2 Max II"}, {175, 0x080E, "R2 OmtRdClr"}, {176, 0x0902, "CNA 1"},
    {177, 0x0903, "Ext Start"}, {178, 0x0904, "Int Advance"}, {179, 0x0905, "Door Open"}, {180, 0x0906, "Min Recall"},
    {181, 0x0907, "ManCtrlEnbl"}, {188, 0x0908, "WalkRestMod"}, {189, 0x0001, "Unused"}, {190, 0x0909, "FreeCommand"},
    {191, 0x090A, "Flash Input"}, {192, 0x0915, "Usr Alarm %d", 6}, {198, 0x0A01, "Preempt %d", 6},
    {206, 0x090B, "Cab Flash"}, {207, 0x090C, "33x StopTim"}, {208, 0x090D, "Local Flash"}, {209, 0x090E, "TBC Input"},
    {210, 0x090F, "Dim Enable"}, {211, 0x0910, "Auto Flash"}, {228, 0x0911, "33xFlashSns"}, {229, 0x0912, "33xCMUStop"},
    {230, 0x0928, "Logic %d", 20}, {254, 0x093C, "Logic False"}, {255, 0x093D, "Logic True"},
    {264, 0x0509, "Ph %2d Hold", 8, 9}, {272, 0x0709, "Ped %2d Omit", 8, 9}, {280, 0x0609, "Ph %2d Omit", 8, 9}};
// clang-format on

const FunctionRun* RunOf(unsigned function) {
    for (const FunctionRun& run : InputFunctionTable)
        if (function >= run.function && function - run.function < run.count) return &run;
    return nullptr;
}

} // namespace

InputCode CodeOfInput(unsigned function) {
    const FunctionRun* run = RunOf(function);
    if (!run) return {};
    return {uint8_t(run->code >> 8), uint8_t(run->code + function - run->function)};
}

uint16_t InputOfCode(InputCode code) {
    for (const FunctionRun& run : InputFunctionTable)
        if (const int step = code.category * 256 + code.number - run.code;
            step >= 0 && step < run.count)
            return uint16_t(run.function + step);
    return kUnusedInput;
}

PanelText LongInputName(unsigned function) {
    const FunctionRun* run = RunOf(function);
    return run ? PanelText::Of(run->name, int(run->from + function - run->function))
               : PanelText{"Invalid"};
}

} // namespace caldrin
