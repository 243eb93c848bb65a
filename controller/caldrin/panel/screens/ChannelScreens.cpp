#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

constexpr int kLastOfFirst = 9;

Screen Channels(std::initializer_list<std::string> titles, int firstChannel) {
    const Datum flash = DB(channel[0].channelFlash), dim = DB(channel[0].channelDim);
    return Across(titles, {kLastOfFirst, 4, sizeof(ChannelRecord), firstChannel - 1},
                  {{"P/Olp#", Phase(DB(channel[0].channelControlSource))},
                   {"Type", Choice(DB(channel[0].channelControlType), "||VEH|PED|OLP")},
                   {"FlshRed", Bit(flash, 2)},
                   {"FlshYel", Bit(flash, 1)},
                   {"AltHalf", Bit(flash, 3)},
                   {"Dim Grn", Bit(dim, 0)},
                   {"Dim Yel", Bit(dim, 1)},
                   {"Dim Red", Bit(dim, 2)},
                   {"Dim Alt", Bit(dim, 3)}})
        .Markers(39);
}

Screen ChannelsPlus(std::initializer_list<std::string> titles, int firstChannel) {
    const Datum colours = DB(channelEnhancedParams[0].channelFlashColours);
    return Across(titles, {kLastOfFirst, 4, sizeof(EnhancedChannelRecord), firstChannel - 1},
                  {{"BlnkRed", Bit(colours, 0)},
                   {"BlnkYel", Bit(colours, 1)},
                   {"BlnkGrn", Bit(colours, 2)},
                   {"StdyRed", Bit(colours, 3)},
                   {"FYA Out", Number(DB(channelEnhancedParams[0].channelFyaOutput), kOverlaps)}});
}

// "O  9=!I 12 AND ..": output 9 is set by input 12, inverted, and ..
Screen Logic() {
#define LOGIC(member) DB(ioLogicTable[0].member)
    const auto function = [](Datum code) { return Number(code, kInputFunctions - 1); };
    const auto operand = [&](Datum flags, Datum code) {
        Fields fields = Bit(flags, 7, " |!");
        fields.insert(fields.end(), {Bit(flags, 6, "I|O"), function(code)});
        return fields;
    };
    const auto joining = [](Datum flags) {
        return Choice(flags, "---|AND|OR|XOR|NND|NOR|EQU").Stored(FieldType::Nibble, 0);
    };
    return Down("Result Fcn Oper  Fcn Oper  Fcn   Timer", //
                "@  @=@@  @   @ @@  @   @ @@  @   @   @", {20, sizeof(IoLogicRecord)},
                {Bit(LOGIC(logicFlags), 5, "I|O"), function(LOGIC(logicTarget)),
                 operand(LOGIC(logicFlags), LOGIC(logicSource1)), joining(LOGIC(logicOp2)),
                 operand(LOGIC(logicOp2), LOGIC(logicSource2)), joining(LOGIC(logicOp3)),
                 operand(LOGIC(logicOp3), LOGIC(logicSource3)),
                 Choice(LOGIC(logicTimerMode), "DLY|EXT|D+E").Stored(FieldType::Nibble, 0),
                 Number(LOGIC(logicTime))})
        .Markers(39);
}

} // namespace

void AddChannelScreens(Screens& screens) {
    screens[262] =
        Menu("Channel & I/O",
             {"1.Chan 1-16  4.Chan+ 1-16  7.IO Logic", "2.Chan 17-24 5.Chan+ 17-24 8.IO Viewer",
              "3.Chan Parms 6.IO Parms    9.User Maps"},
             {199, 200, 197, 193, 189, 263, 253, 261, 237})
            .Help(kChannelHelp);
    const auto lower = {Indented(4, "Chan.1...2...3...4...5...6...7...8 >"),
                        Indented(2, "< Chan.9..10..11..12..13..14..15..16")};
    const auto upper = {Indented(3, "Chan.17..18..19..20..21..22..23..24")};
    screens[199] = Channels(lower, 1);
    screens[200] = Channels(upper, 17);
    screens[193] = ChannelsPlus(lower, 1);
    screens[189] = ChannelsPlus(upper, 17);
    screens[197] =
        Form("Channel Parameters", 28,
             {{"Invert Preempt 1,2 Input", OnOff(DB(monitorSettings.preemptInvertInputs))},
              {"Pulse-Coded Preempts", OnOff(DB(monitorSettings.preemptInputMode), "3-6|1-4")},
              {"Ped Yellow Shows Preempt", Option(DB(monitorSettings.pedYellowShowsPreempt), 0)},
              {"Special Fcn Outputs", OnOff(DB(specialOutputsFromFunctions))}});
    screens[253] = Logic();
}

} // namespace caldrin
