#include "io/IoFunctions.h"
#include "io/PinMaps.h"
#include "panel/screens/Screens.h"
#include <sstream>

namespace caldrin {
namespace {

constexpr int kHighestInput = 287, kUnusedInput = 189, kNotUsedOutput = 115;

bool NoteMapChange(PanelEngine& panel) {
    panel.PanelCommitPending();
    Of(panel).database.DatabaseNoteChange(kIoMapChanged, 10);
    return true;
}

template <bool kInput> PanelText FunctionName(PanelEngine& panel, int place) {
    const unsigned code = panel.unit.State()[place] | panel.unit.State()[place + 1] << 8;
    return PanelText::Of("%-11s", (kInput ? InputFunctionName(code) : OutputFunctionName(code)).c_str());
}

// `entries` are the pins' places in the map, from 1; without them the pins follow the map. A pin of stars is a filler.
template <bool kInput> PanelScreen Pins(Datum map, const std::string& labels, std::vector<int> entries = {}) {
    std::vector<PanelLine> lines;
    std::istringstream pins(labels);
    int position = 0;
    for (std::string pin; pins >> pin; ++position) {
        const int left = position % 2 * 21;
        if (!left) lines.emplace_back();
        lines.back().labels.push_back({left + (pin.size() < 3), pin});
        if (pin[0] == '*') continue;
        const Place at = map.at + 2 * (entries.empty() ? position : entries[position] - 1);
        const PanelLine half = Line("", {{left + 6, Number({at, 2}, kInput ? kHighestInput : 255).After(NoteMapChange)},
                                         {left + 18, Text(FunctionName<kInput>, 11, int(at))}});
        lines.back().items.insert(lines.back().items.end(), half.items.begin(), half.items.end());
    }
    PanelScreen screen = Lines("Pin Fcn Description  Pin Fcn Description", std::move(lines));
    screen.markerColumn = 19;
    return screen;
}

std::string Numbered(char letter, int count) {
    std::string pins;
    for (int n = 1; n <= count; ++n) pins += PanelText::Of("%c%02d ", letter, n).chars;
    return pins;
}

// Each run is a first function code, a count and a step.
struct Run {
    int first, count = 1, step = 1;
};
void Fill(std::span<Le16> map, int spare, std::initializer_list<Run> runs, size_t at = 0) {
    for (const Run& run : runs)
        for (int k = 0; k < run.count; ++k) map[at++] = uint16_t(run.first + k * run.step);
    if (spare) std::fill(map.begin() + at, map.end(), spare);
}

void InitBiuMaps(BiuMap (&biu)[4], int selection) {
    constexpr int u = kUnusedInput;
    const auto channel = [](int number) { return Run{number, 3, 24}; };
    for (int n = 0; n < 16; ++n) Fill(biu[n / 8].output, 0, {channel(n + 1)}, n % 8 * 3);
    Fill(biu[0].output, kNotUsedOutput, {{122, 2}, {116, 2}}, 24);
    Fill(biu[1].output, kNotUsedOutput, {{127, 2}, {118, 4}}, 24);
    Fill(biu[2].output, kNotUsedOutput, {{129, 8}, {103, 4}, {115, 4, 0}, {97, 6}});
    Fill(biu[3].output, kNotUsedOutput, {{89, 8}, {81, 7}, {115}, {88}, {73, 8}});
    Fill(biu[0].input, u,
         {{u, 13, 0},
          {198, 2},
          {185, 2},
          {211},
          {210},
          {181},
          {178},
          {180},
          {177},
          {209},
          {162, 2, 8},
          {166, 2, 8},
          {161, 2, 8},
          {168},
          {188},
          {129, 4}});
    Fill(biu[1].input, u, {{u, 15, 0}, {200, 4}, {176}, {u, 4, 0}, {163, 2, 8}, {208}, {206}, {192, 2}, {190}, {187}, {133, 4}});
    Fill(biu[2].input, u, {{u, 6, 0}, {164, 2, 8}, {167, 2, 8}, {165, 2, 8}, {212, 4}, {153, 8}, {137, 8}, {216, 4}});
    Fill(biu[3].input, u, {{u, 9, 0}, {220, 5}, {u, 10, 0}, {145, 8}, {225, 3}});
    if (selection == 2)
        Fill(biu[0].input, 0, {{206}, {191}}, 15), Fill(biu[0].input, 0, {{190}}, 21), Fill(biu[0].input, 0, {{192, 6}}, 26);
    if (selection == 3)
        Fill(biu[3].output, kNotUsedOutput,
             {channel(17), channel(18), channel(19), channel(20), channel(21), {115}, channel(22), channel(23), channel(24)});
}

void Take(std::span<Le16> map, PinList list) {
    std::copy_n(list.begin(), std::min(list.size(), map.size()), map.begin());
}

bool InitUserIoMaps(PanelEngine& panel) {
    UserIoMaps& maps = Of(panel).db.userMaps;
    const int row = panel.state.lineIndex, mode = panel.state.pending.pendingValue[0];
    if (row == 0 && (mode == 0 || mode == 8))
        Take(maps.userInputMapType2, InputListType2(0)), Take(maps.userOutputMapType2, OutputListType2(0));
    if (const int list = mode == 8 ? 4 : mode; row == 1 && (list == 4 || list == 6 || list == 7))
        Take(maps.userInputMapDConnector, InputListDConnector(list)),
            Take(maps.userOutputMapDConnector, OutputListDConnector(list));
    if (row == 2 && mode)
        Take(maps.userInputMapType1, InputListType1(mode)), Take(maps.userOutputMapType1, OutputListType1(mode));
    if (row == 3 && mode) InitBiuMaps(Of(panel).db.biuMap, mode);
    return NoteMapChange(panel);
}

bool ResetIoInitSelections(PanelEngine& panel) {
    Clear(EditArea(panel).ioInitSelection);
    EditArea(panel).ioInitSelection[0] = 10;
    return true;
}

// Runs of input functions that can be chosen by category (the code's high byte) and number.
constexpr struct {
    int function, count, code;
} kInputCodes[] = {{1, 64, 0x101},  {129, 8, 0x401}, {137, 8, 0x501}, {145, 8, 0x701}, {153, 8, 0x601},  {161, 7, 0x801},
                   {168, 1, 0x901}, {169, 7, 0x808}, {176, 6, 0x902}, {188, 1, 0x908}, {189, 1, 0x001},  {190, 2, 0x909},
                   {192, 6, 0x915}, {198, 6, 0xA01}, {206, 6, 0x90B}, {228, 2, 0x911}, {230, 20, 0x928}, {254, 2, 0x93C},
                   {264, 8, 0x509}, {272, 8, 0x709}, {280, 8, 0x609}};

bool Load33xInputCodes(PanelEngine& panel) {
    for (int row = 0; const int function : Of(panel).db.userMaps.userInputMapType1) {
        int code = 0xFFFF;
        for (const auto& run : kInputCodes)
            if (function >= run.function && function < run.function + run.count) code = run.code + function - run.function;
        EditArea(panel).inputCode[row++] = {uint8_t(code >> 8), uint8_t(code)};
    }
    return true;
}

bool Store33xInputCode(PanelEngine& panel) {
    NoteMapChange(panel);
    const auto [category, number] = EditArea(panel).inputCode[panel.state.lineIndex];
    Le16& function = Of(panel).db.userMaps.userInputMapType1[panel.state.lineIndex] = kUnusedInput;
    for (const auto& run : kInputCodes)
        if (const int k = category * 256 + number - run.code; k >= 0 && k < run.count) function = uint16_t(run.function + k);
    return Load33xInputCodes(panel);
}

void AddUserMaps(Screens& screens) {
    screens[237] = Menu("User I/O Maps", {"1.Inputs", "2.Outputs", "3.Initialize"}, {234, 236, 247});
    screens[234] = Menu("User Input Maps", {"1.NEMA A   4.NEMA D", "2.NEMA B   5.FIO 2A", "3.NEMA C   6.33x Inputs  9.TS2"},
                        {235, 238, 239, 240, 241, 112, 0, 0, 286});
    screens[236] = Menu("User Output Maps", {"1.NEMA A   4.NEMA D", "2.NEMA B   5.FIO 2A", "3.NEMA C                 9.TS2"},
                        {242, 243, 244, 245, 246, 0, 0, 0, 287});
    screens[286] = Menu("TS2 Input Maps", {"1.TF BIU1   4.TF BIU4", "2.TF BIU2", "3.TF BIU3"}, {282, 283, 284, 285});
    screens[287] = Menu("TS2 Output Maps", {"1.TF BIU1   4.TF BIU4", "2.TF BIU2", "3.TF BIU3"}, {278, 279, 280, 281});
    const Datum in = DB(userMaps.userInputMapType2), out = DB(userMaps.userOutputMapType2);
    screens[235] =
        Pins<true>(in, "K L M N P R S T f g h i j k m n q v w x y z AA BB EE FF GG HH",
                   {2, 10, 18, 42, 43, 57, 58, 59, 1, 9, 17, 41, 60, 61, 48, 65, 62, 26, 47, 44, 63, 56, 66, 68, 25, 45, 46, 64});
    screens[238] = Pins<true>(in, "B L M N P R S T U V W X g h i j k m n v x z",
                              {69, 4, 12, 3, 11, 35, 34, 29, 33, 53, 70, 71, 36, 20, 19, 27, 30, 31, 32, 72, 28, 54});
    screens[239] = Pins<true>(in, "P R S T U V W X Y Z a b m n p q r s t u v EE",
                              {5, 13, 6, 14, 15, 7, 16, 24, 49, 50, 51, 67, 21, 37, 22, 38, 39, 40, 8, 52, 55, 23});
    screens[240] = Pins<true>(DB(userMaps.userInputMapDConnector),
                              "A B C D E F G H J K L M N P R S T U V W X Y Z a b c d e f g h i j k m n p q r s t u v w x y");
    screens[242] = Pins<false>(out, "D E F G H J X Y Z a b c d e r s t u CC DD",
                               {1, 25, 2, 26, 34, 42, 87, 91, 9, 33, 10, 18, 50, 66, 90, 17, 41, 49, 89, 65});
    screens[243] = Pins<false>(out, "A C D E F G H J K Y Z a b c d e f p q r s t u w AA BB CC DD EE FF GG HH",
                               {57, 58, 19, 11, 3,  4,  36, 28, 52, 43, 35, 27, 20, 12, 44, 68,
                                60, 74, 75, 51, 67, 59, 86, 84, 73, 77, 78, 83, 85, 81, 76, 82});
    screens[244] =
        Pins<false>(out, "A B C D E F G H J K L M N c d e f g h i j k w x y z AA BB CC DD FF GG HH JJ KK LL MM NN PP **",
                    {92, 93, 32, 8,  15, 7,  6,  5,  13, 37, 29, 61, 69, 94, 48, 16, 23, 22, 14, 21,
                     45, 53, 40, 24, 31, 30, 38, 54, 70, 62, 56, 72, 64, 47, 39, 46, 55, 71, 63});
    screens[245] = Pins<false>(DB(userMaps.userOutputMapDConnector), "LL z AA BB CC DD EE FF GG HH JJ **");
    std::string banks;
    for (int p = 0; p < 64; ++p) banks += PanelText::Of("%d-%d ", p / 8 + 1, p % 8 + 1).chars;
    screens[241] = Pins<true>(DB(userMaps.userInputMapType1), banks);
    screens[246] = Pins<false>(DB(userMaps.userOutputMapType1), banks);
    for (Place n = 0; n < 4; ++n) {
        const Place offset = n * sizeof(BiuMap);
        screens[278 + n] = Pins<false>({DB(biuMap[0].output).at + offset}, Numbered('O', 15) + Numbered('B', 24) + "***");
        screens[282 + n] = Pins<true>({DB(biuMap[0].input).at + offset},
                                      Numbered('B', 24) + Numbered('I', 8) + "Op1 Op2 Op3 Op4 *** *** *** ***");
    }

    screens[112] =
        Down("IO Bank 33xInp Category Idx  Description", {64, 2},
             {{22, Choice(EDIT(inputCode[0].category), "UNUSED|DETECTOR|||PEDCALL|HOLD|OMIT|PEDOMIT|RING|CABINET|PREEMPT")
                       .After(Store33xInputCode)},
              {26, Number(EDIT(inputCode[0].number)).After(Store33xInputCode)},
              {39, Text(FunctionName<true>, 11)}});
    for (int p = 0; PanelLine & line : screens[112].pages[0].lines) {
        line.labels[0] = {3, PanelText::Of("(%d-%d) %3d", p / 8 + 1, p % 8 + 1, p + 1).chars};
        line.items[2].index = int(DB(userMaps.userInputMapType1).at) + 2 * p++;
    }
    screens[112].markerColumn = 1;
    screens[112].onEntry = Load33xInputCodes;
}

template <bool kInput> PanelText IoStatus(PanelEngine& panel, int code) {
    Working& work = Of(panel).work;
    const bool active = kInput ? InputByte(work.io, code) != 0 : OutputOn(work, code);
    return PanelText::Of("%-11s %s", (kInput ? InputFunctionName(code) : OutputFunctionName(code)).c_str(),
                         active ? "Actv" : "----");
}

PanelScreen Channels(std::initializer_list<const char*> titles, int first) {
    const auto of = [&](Field field) { return field.Moved(first * int(sizeof(ChannelRecord))); };
    const Datum flash = DB(channel[0].channelFlash), dim = DB(channel[0].channelDim);
    return Across(titles, 11, 4, sizeof(ChannelRecord),
                  {{"P/Olp#", of(Phase(DB(channel[0].channelControlSource)))},
                   {"Type", of(Choice(DB(channel[0].channelControlType), "||VEH|PED|OLP"))},
                   {"Flsh Red", of(Bit(flash, 2))},
                   {"Flsh Yel", of(Bit(flash, 1))},
                   {"Alt Half", of(Bit(flash, 3))},
                   {"Dim Grn", of(Bit(dim, 0))},
                   {"Dim Yel", of(Bit(dim, 1))},
                   {"Dim Red", of(Bit(dim, 2))},
                   {"Dim Alt", of(Bit(dim, 3))}});
}

PanelScreen ChannelsPlus(std::initializer_list<const char*> titles, int first) {
    constexpr int kSize = sizeof(EnhancedChannelRecord);
    const auto colour = [&](int bit) { return Bit(DB(channelEnhancedParams[0].channelFlashColours), bit).Moved(first * kSize); };
    return Across(titles, 11, 4, kSize,
                  {{"Blnk Red", colour(0)},
                   {"Blnk Yel", colour(1)},
                   {"Blnk Grn", colour(2)},
                   {"Stdy Red", colour(3)},
                   {"FYA Out", Number(DB(channelEnhancedParams[0].channelFyaOutput), kChannels).Moved(first * kSize)}});
}

PanelScreen Logic() {
#define LOGIC(member) DB(ioLogicTable[0].member)
    const Records records{20, sizeof(IoLogicRecord), 1, -1};
    const auto side = [](Datum flags, int bit) { return Bit(flags, bit, "I|O"); };
    const auto inverted = [](Datum flags) { return Bit(flags, 7, " |!"); };
    const auto joining = [](Datum flags) { return Choice(flags, "--|&|+|X|!&|!+|=").Stored(FieldType::Nibble, 0); };
    const auto code = [](Datum function) { return Number(function, kInputFunctions - 1); };
    return Down("Result Fcn Oper  Fcn Oper  Fcn   Timer", records,
                {{0, side(LOGIC(logicFlags), 5)},
                 {3, code(LOGIC(logicTarget))},
                 {5, inverted(LOGIC(logicFlags))},
                 {6, side(LOGIC(logicFlags), 6)},
                 {9, code(LOGIC(logicSource1))},
                 {13, joining(LOGIC(logicOp2))},
                 {15, inverted(LOGIC(logicOp2))},
                 {16, side(LOGIC(logicOp2), 6)},
                 {19, code(LOGIC(logicSource2))},
                 {23, joining(LOGIC(logicOp3))},
                 {25, inverted(LOGIC(logicOp3))},
                 {26, side(LOGIC(logicOp3), 6)},
                 {29, code(LOGIC(logicSource3))},
                 {34, Choice(LOGIC(logicTimerMode), "DLY|EXT|D+E").Stored(FieldType::Nibble, 0)},
                 {39, Number(LOGIC(logicTime))}});
}

} // namespace

void AddIoScreens(Screens& screens) {
    screens[262] = Menu("Channel & I/O",
                        {"1.Chan 1-16  4.Chan+ 1-16  7.IO Logic", "2.Chan 17-24 5.Chan+ 17-24 8.IO Viewer",
                         "3.Chan Parms 6.IO Parms    9.User Maps"},
                        {199, 200, 197, 193, 189, 263, 253, 261, 237});
    const auto first = {"Chan.1...2...3...4...5...6...7...8 >", "Chan.9..10..11..12..13..14..15..16 <"},
               last = {"Chan.17..18..19..20..21..22..23..24"};
    screens[199] = Channels(first, 0), screens[200] = Channels(last, 16);
    screens[193] = ChannelsPlus(first, 0), screens[189] = ChannelsPlus(last, 16);
    for (int number : {199, 200, 193, 189})
        for (PanelPage& page : screens[number].pages) page.heading[0].labels[0].column = number == 199 || number == 193 ? 6 : 5;
    screens[197] = Form("Channel Parameters", 26,
                        {{"Invert Preempt Inputs", OnOff(DB(monitorSettings.preemptInvertInputs))},
                         {"Ped Yellow Shows Preempt", OnOff(DB(monitorSettings.pedYellowShowsPreempt))},
                         {"Special Fcn Outputs", OnOff(DB(specialOutputsFromFunctions))}});
    const char* c1Modes = "AUTO|MODE 0|MODE 1|MODE 2|MODE 3|MODE 4|MODE 5|MODE 6|MODE 7|USER";
    const char* dModes = "NONE|TX2-V14|DIAMOND||TEES|USER|820A-VMS|40-DETECT|MODE 7|CID";
    screens[263] = Form("I/O Parameters", 21,
                        {{"C1-C11-ABC IO Mode", Choice(DB(ioModes.c1IoMode), c1Modes).After(NoteMapChange)},
                         {"D Conn Mapping", Choice(DB(ioModes.dConnectorMapMode), dModes).After(NoteMapChange)}});
    const auto selection = [](int row, const char* choices) {
        return Choice(EDIT(ioInitSelection[0]), choices).Moved(row).After(InitUserIoMaps);
    };
    screens[247] = Form("Initialize User I/O Maps", 20,
                        {{"Init ABC with:", selection(0, c1Modes)},
                         {"Init D with:", selection(1, dModes)},
                         {"Init 2A with:", selection(2, "NONE|MODE 0|MODE 1|MODE 2|MODE 3|||MODE 6|MODE 7")},
                         {"Init TF BIUs with:", selection(3, "NONE|DEFAULT|SOLO TF BIU1|24 OUT CHAN")}});
    screens[247].onEntry = ResetIoInitSelections;
    screens[253] = Logic();
    screens[261] = Menu("IO Viewer", {"1.Functions up to 254", "2.Inputs from 256"}, {288, 289});
    screens[288] = Live(Down("    Inputs              Outputs", {254, 0},
                             {{19, Text(IoStatus<true>, 16, 1)}, {39, Text(IoStatus<false>, 16, 1)}}));
    screens[289] = Live(Down("    Inputs", {61, 0, 256}, {{19, Text(IoStatus<true>, 16, 256)}}));
    AddUserMaps(screens);
}

} // namespace caldrin
