#include "io/IoFunctions.h"
#include "io/UserMapImages.h"
#include "panel/InputFunctionTable.h"
#include "panel/screens/Screens.h"
#include <sstream>

// Which function each pin of the cabinet has, and what the functions do now.
namespace caldrin {
namespace {

constexpr int kHighestInput = 287, kNameWidth = 11, kFioPins = 64;
constexpr const char* kC1Modes =
    "AUTO|MODE 0|MODE 1|MODE 2|MODE 3|MODE 4|MODE 5|MODE 6|MODE 7|USER";
constexpr const char* kDModes = "NONE|TX2-V14|DIAMOND||TEES|USER|820A-VMS|40-DETECT|MODE 7|CID";
enum class Side { Input, Output };

bool NoteMapChange(PanelEngine& panel) {
    panel.PanelCommitPending();
    panel.NoteChange(kIoMapChanged, 10);
    return true;
}

void ClearWords(PanelEngine& panel, std::initializer_list<Le16*> words) {
    for (Le16* word : words)
        if (std::exchange(*word, 0)) panel.unit.database.DatabaseNoteChange(kIoMapChanged, 10);
}

// On drawing and after storing. The words between the maps are no pins, and output 88 belongs to
// the D connector.
bool IoPinItemCallback(PanelEngine& panel) {
    UserIoMaps& maps = Of(panel).db.userMaps;
    if (panel.state.pending.pendingLength) NoteMapChange(panel);
    ClearWords(panel, {&maps.spare1, &maps.spare2, &maps.spare3, &maps.spare4, &maps.spare5,
                       &maps.spare6, &maps.userOutputMapType2[88 - 1]});
    return true;
}

template <Side kSide> PanelText RowTextItem(PanelEngine&, int function) {
    return PanelText::Of(
        "%s", (kSide == Side::Input ? InputFunctionName(function) : OutputFunctionName(function))
                  .c_str());
}

template <Side kSide> PanelText NameOfEntry(PanelEngine& panel, int place) {
    const Bytes entry = panel.unit.State().subspan(place, 2);
    return RowTextItem<kSide>(panel, entry[0] | entry[1] << 8);
}

// `entries` are the pins' places in the map, from 1; without them the pins follow the map.
Screen Pins(Side side, Datum map, const std::string& labels, std::vector<int> entries = {}) {
    std::vector<PanelLine> lines;
    std::istringstream pins(labels);
    size_t position = 0;
    for (std::string pin; pins >> pin; ++position) {
        const int left = position % 2 * 21;
        PanelLine& line = left ? lines.back() : lines.emplace_back();
        const Place at = map.at + 2 * Place(entries.empty() ? position : entries[position] - 1);
        const Field function = Number({at, 2}, side == Side::Input ? kHighestInput : 255)
                                   .Drawn(IoPinItemCallback)
                                   .After(IoPinItemCallback);
        line.labels.push_back({left + (pin.size() < 3), pin});
        AddToLine(line, left + 6, at < map.at + map.size ? function : function.Shown());
        AddToLine(line, left + 18,
                  Text(side == Side::Input ? NameOfEntry<Side::Input> : NameOfEntry<Side::Output>,
                       kNameWidth, int(at)));
    }
    return Lines("Pin Fcn Description  Pin Fcn Description", std::move(lines)).Markers(19);
}

std::string Numbered(char letter, int count) {
    std::string pins;
    for (int n = 1; n <= count; ++n) pins += PanelText::Of("%c%02d ", letter, n);
    return pins;
}

void AddConnectorPins(Screens& screens) {
    using enum Side;
    const Datum in = DB(userMaps.userInputMapType2), out = DB(userMaps.userOutputMapType2);
    screens[235] = Pins(Input, in, "K L M N P R S T f g h i j k m n q v w x y z AA BB EE FF GG HH",
                        {2,  10, 18, 42, 43, 57, 58, 59, 1,  9,  17, 41, 60, 61,
                         48, 65, 62, 26, 47, 44, 63, 56, 66, 68, 25, 45, 46, 64});
    screens[238] = Pins(
        Input, in, "B L M N P R S T U V W X g h i j k m n v x z",
        {69, 4, 12, 3, 11, 35, 34, 29, 33, 53, 70, 71, 36, 20, 19, 27, 30, 31, 32, 72, 28, 54});
    screens[239] =
        Pins(Input, in, "P R S T U V W X Y Z a b m n p q r s t u v EE",
             {5, 13, 6, 14, 15, 7, 16, 24, 49, 50, 51, 67, 21, 37, 22, 38, 39, 40, 8, 52, 55, 23});
    screens[240] = Pins(Input, DB(userMaps.userInputMapDConnector),
                        "A B C D E F G H J K L M N P R S T U V W X Y Z a b c d e f g h i j k m n p "
                        "q r s t u v w x y");
    screens[242] =
        Pins(Output, out, "D E F G H J X Y Z a b c d e r s t u CC DD",
             {1, 25, 2, 26, 34, 42, 87, 91, 9, 33, 10, 18, 50, 66, 90, 17, 41, 49, 89, 65});
    screens[243] =
        Pins(Output, out, "A C D E F G H J K Y Z a b c d e f p q r s t u w AA BB CC DD EE FF GG HH",
             {57, 58, 19, 11, 3,  4,  36, 28, 52, 43, 35, 27, 20, 12, 44, 68,
              60, 74, 75, 51, 67, 59, 86, 84, 73, 77, 78, 83, 85, 81, 76, 82});
    screens[244] =
        Pins(Output, out,
             "A B C D E F G H J K L M N c d e f g h i j k w x y z AA BB CC DD FF GG HH JJ KK LL MM "
             "NN PP **",
             {92, 93, 32, 8,  15, 7,  6,  5,  13, 37, 29, 61, 69, 94, 48, 16, 23, 22, 14, 21,
              45, 53, 40, 24, 31, 30, 38, 54, 70, 62, 56, 72, 64, 47, 39, 46, 55, 71, 63, 94});
    screens[245] =
        Pins(Output, DB(userMaps.userOutputMapDConnector), "LL z AA BB CC DD EE FF GG HH JJ **");
}

void AddModulePins(Screens& screens) {
    std::string banks;
    for (int p = 0; p < kFioPins; ++p) banks += PanelText::Of("%d-%d ", p / 8 + 1, p % 8 + 1);
    screens[241] = Pins(Side::Input, DB(userMaps.userInputMapType1), banks);
    screens[246] = Pins(Side::Output, DB(userMaps.userOutputMapType1), banks);
    for (Place n = 0; n < 4; ++n) {
        const Place biu = DB(biuMap).at + n * sizeof(BiuMap);
        screens[278 + n] = Pins(Side::Output, MEMBER(BiuMap, biu, output),
                                Numbered('O', 15) + Numbered('B', 24) + "***");
        screens[282 + n] =
            Pins(Side::Input, MEMBER(BiuMap, biu, input),
                 Numbered('B', 24) + Numbered('I', 8) + "Op1 Op2 Op3 Op4 *** *** *** ***");
    }
}

Le16& FunctionOfRow(PanelEngine& panel) {
    return Of(panel).db.userMaps.userInputMapType1[panel.state.rowNumber - 1];
}

bool Load33xInputCode(PanelEngine& panel) {
    const InputCode code = CodeOfInput(FunctionOfRow(panel));
    EditArea(panel).inputCategory = code.category;
    EditArea(panel).inputNumber = code.number;
    return true;
}

bool Store33xInputCode(PanelEngine& panel) {
    Load33xInputCode(panel);
    NoteMapChange(panel);
    FunctionOfRow(panel) =
        InputOfCode({EditArea(panel).inputCategory, EditArea(panel).inputNumber});
    ClearWords(panel, {&Of(panel).db.userMaps.spare3});
    return true;
}

Screen InputsByCategory() {
    const Composer pin = [](PanelEngine&, int p) {
        return PanelText::Of("(%d-%d) %3d", p / 8 + 1, p % 8 + 1, p + 1);
    };
    const Composer name = [](PanelEngine& panel, int) {
        return LongInputName(FunctionOfRow(panel));
    };
    const auto ofRow = [](Field field) {
        return field.Drawn(Load33xInputCode).After(Store33xInputCode);
    };
    return Down("IO Bank 33xInp Category Idx  Description", //
                "           @          @   @            @", {kFioPins, 0},
                {Text(pin, 9), ofRow(Choice(EDIT(inputCategory), kInputCategories)),
                 ofRow(Number(EDIT(inputNumber))), Text(name, kNameWidth)})
        .Markers(1);
}

bool ResetIoInitSelections(PanelEngine& panel) {
    constexpr uint8_t kNoChoice = 10; // "AUTO" copies a map, so it must be chosen
    Clear(EditArea(panel).ioInitSelection);
    EditArea(panel).ioInitSelection[0] = kNoChoice;
    return true;
}

bool InitUserIoMaps(PanelEngine& panel) {
    constexpr bool (*kOfRow[])(ControllerDatabase&, int) = {InitAbcMaps, InitDConnectorMaps,
                                                            InitFio2aMaps, InitBiuMaps};
    const int row = panel.state.rowNumber - 1;
    panel.PanelCommitPending();
    if (kOfRow[row](Of(panel).db, EditArea(panel).ioInitSelection[row])) NoteMapChange(panel);
    return true;
}

Screen InitializeMaps() {
    const auto selection = [](int row, const char* choices) {
        return Choice(EDIT(ioInitSelection[0]), choices).Moved(row).After(InitUserIoMaps);
    };
    return Form(
               "Initialize User I/O Maps", 31,
               {{"Init ABC with:", selection(0, kC1Modes)},
                {"Init D with:", selection(1, kDModes)},
                {"Init 2A with:", selection(2, "NONE|MODE 0|MODE 1|MODE 2|MODE 3|||MODE 6|MODE 7")},
                {"Init TF BIUs with:", selection(3, "NONE|DEFAULT|SOLO TF BIU1|24 OUT CHAN")}})
        .OnEntry(ResetIoInitSelections);
}

template <Side kSide> PanelText IoStatusFlag(PanelEngine& panel, int function) {
    Working& work = Of(panel).work;
    bool active;
    if constexpr (kSide == Side::Input)
        active = InputByte(work.io, function) != 0;
    else
        active = OutputOn(work, function);
    return PanelText::Of("%s", active ? "Actv" : "----");
}

PanelText RowsInputs256(PanelEngine& panel, int) {
    return PanelText::Of("%3d", panel.state.rowNumber + 255);
}

void AddViewer(Screens& screens) {
    using enum Side;
    screens[261] = Menu("IO Viewer", {"1.Functions up to 254", "2.Inputs from 256"}, {288, 289});
    screens[288] =
        Down("    Inputs              Outputs", //
             "  @           @    @              @    @", {254, 0},
             {RowNumber(), Text(RowTextItem<Input>, kNameWidth, 1), Text(IoStatusFlag<Input>, 4, 1),
              Text(RowTextItem<Output>, kNameWidth, 1), Text(IoStatusFlag<Output>, 4, 1)})
            .Markers(22)
            .Live();
    screens[289] = Down("    Inputs", "  @           @    @", {61, 0},
                        {Text(RowsInputs256, 3), Text(RowTextItem<Input>, kNameWidth, 256),
                         Text(IoStatusFlag<Input>, 4, 256)})
                       .Markers(22)
                       .Live();
}

} // namespace

void AddIoMapScreens(Screens& screens) {
    screens[263] = Form(
        "I/O Parameters", 29,
        {{"C1-C11-ABC IO Mode", Choice(DB(ioModes.c1IoMode), kC1Modes).After(NoteMapChange)},
         {"D Conn Mapping", Choice(DB(ioModes.dConnectorMapMode), kDModes).After(NoteMapChange)},
         {"T&F Biu Map", Choice(DB(ioModes.biuMapMode), "DEFAULT|USER").After(NoteMapChange)}});
    screens[237] =
        Menu("User I/O Maps", {"1.Inputs", "2.Outputs", "3.Initialize"}, {234, 236, 247});
    screens[234] =
        Menu("User Input Maps",
             {"1.NEMA A   4.NEMA D", "2.NEMA B   5.FIO 2A", "3.NEMA C   6.33x Inputs  9.TS2"},
             {235, 238, 239, 240, 241, 112, 0, 0, 286});
    screens[236] =
        Menu("User Output Maps",
             {"1.NEMA A   4.NEMA D", "2.NEMA B   5.FIO 2A", "3.NEMA C                 9.TS2"},
             {242, 243, 244, 245, 246, 0, 0, 0, 287});
    screens[286] = Menu("TS2 Input Maps", {"1.TF BIU1   4.TF BIU4", "2.TF BIU2", "3.TF BIU3"},
                        {282, 283, 284, 285});
    screens[287] = Menu("TS2 Output Maps", {"1.TF BIU1   4.TF BIU4", "2.TF BIU2", "3.TF BIU3"},
                        {278, 279, 280, 281});
    AddConnectorPins(screens);
    AddModulePins(screens);
    screens[112] = InputsByCategory();
    screens[247] = InitializeMaps();
    AddViewer(screens);
}

} // namespace caldrin
