#include "panel/Screens.h"

// A section's own settings, and the intersections.
namespace feyland {
namespace {

bool OpenSsmMenu(PanelEngine& panel) {
    return OpenRecordScreen(panel, kSsmMenu);
}
bool OpenSectionMenu(PanelEngine& panel) {
    return OpenRecordScreen(panel, kSectionMenu);
}

// Names come by file or SNMP: the keypad has no letters.
PanelText Printable(std::string_view name, int width) {
    std::string shown(name.substr(0, width));
    std::ranges::replace_if(
        shown, [](char character) { return character < ' ' || character > '~'; }, '?');
    return PanelText::Of("%-*s", width, shown.c_str());
}

Screen SectionSetupScreen() {
    const Composer name = [](PanelEngine& panel, int) {
        return Printable(
            Of(panel).db.sectionSetup[panel.state.tableIndex].sectionDescription.Text(), 28);
    };
    Screen screen = Lines("SSM-## Section Setup",
                          {Line("IP Address"), LineWith("Name", {{39, Text(name, 28)}})});
    AddAddressNumber(screen.pages[0].lines[0], 12,
                     Per(sizeof(SectionSetup), FieldOf(SectionSetupTable(), "sectionAddress")));
    return screen;
}

Screen IntersectionSetupScreen() {
    const Table& table = IntersectionSetupTable();
    const Records records = RecordsOf(table, kFirstIndex);
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    const Composer name = [](PanelEngine& panel, int intersection) {
        return Printable(
            Of(panel).db.intersectionSetup[intersection].intersectionDescription.Text(), 27);
    };
    Screen screen =
        Listing("Intersection Setup                 more>",
                "Int  Name....................... Section", records,
                {Text(name, 27), field("intersectionSection")})
            .Beside(Listing("Intersection Setup                <more>",
                            "Int  Interface  HwPort  UdpPort", records,
                            {field("ifType"), field("ifPhysAddress"), field("udpPort")}))
            .Beside(Listing("Intersection Setup                <more",
                            "Int  StationID       IP Address", records, {field("stationID")}));
    for (int record = 0; PanelLine & line : screen.pages[2].lines)
        AddAddressNumber(line, 16, field("intersectionAddress").Moved(record++ * records.stride));
    return screen;
}

Screen CommandScreen() {
    const Table& table = CommandSetupTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    return Listing("SSM-## Commands   Dest 254=each 255=sect",
                   "Cmd Dest      Type Freq Operation Transp", RecordsOf(table, kSecondIndex),
                   {field("commandIntersection"), field("commandMsgDefNumber"),
                    field("commandFrequency"), field("commandOpCode"),
                    field("commandTransProtocol")});
}

Screen ControlModeScreen() {
    const auto field = [](const std::string& name) { return FieldOf(ControlModeTable(), name); };
    const auto overriding = [&](const char* label, const std::string& source) {
        return LineWith(label, {{12, field(source + "OperationEnable")},
                                {20, field(source + "Operation")},
                                {27, field(source + "SpecFunctEnable")},
                                {39, field(source + "SpecFunct%d")}});
    };
    Screen screen =
        Lines("SSM-## Control Mode",
              {overriding("Manual", "manual"), overriding("Central", "central"), Line(""),
               LineWith("System Sync", {{20, field("ssmSystemSyncControlEnable")}}),
               LineWith("Min Ints Active", {{20, field("minIntersectionsActive")}}),
               LineWith("Time To Fail(s)", {{20, field("intersectionFailTime")}})});
    screen.pages[0].heading.push_back(Line("         Mode Pattern SFMode SF 12345678"));
    return screen;
}

Screen AlgorithmScreen() {
    constexpr size_t kSize = sizeof(AlgorithmRecord);
    return Form("Section-## Algorithm Control", 29,
                {{"Algorithm", Per(kSize, Choice(DB(algorithm[0].sectionAlgorithm),
                                                 "|OTHER|NONE|THRESHOLD|SIGNATURE|ADAPTIVE"))},
                 {"Period(s)", Per(kSize, Number(DB(algorithm[0].sectionAlgorithmPeriod), 65535))},
                 {" 0: the Vol/Occ period"}});
}

} // namespace

void AddSectionScreens(Screens& screens) {
    screens[kSsmPrompt] = RecordPrompt("Enter SSM #", kSections, OpenSsmMenu);
    screens[kSsmMenu] =
        Menu("SSM-## Menu",
             {"1.SectSetup  4.CycleLen  7.TrCOSMatrix", "2.Commands   5.Detectors 8.AuxChannels",
              "3.CtrlMode   6.CompChan  9.More"},
             {kSectionSetup, kCommandSetup, kControlModeSetup, kCycleLengths, kDetectorMenu,
              kComputationalChannels, kLevelMatrix, kAuxOutputMenu, kSectionMenu});
    screens[kSectionPrompt] = RecordPrompt("NOT USED Enter Section #", kSections, OpenSectionMenu);
    screens[kSectionMenu] =
        Menu("Section-## Menu", {"1.XferThresh 4.AdaptStat", "2.Signature", "3.AlgoContrl"},
             {kThresholdSetup, kSignatureMenu, kAlgorithmControl, kSectionStatus});
    screens[kSectionSetup] = SectionSetupScreen();
    screens[kCommandSetup] = CommandScreen();
    screens[kControlModeSetup] = ControlModeScreen();
    screens[kCycleLengths] = Listing("SSM-## Cycle Lengths", "Pattern  Cycle(s)",
                                     RecordsOf(PatternCycleLengthTable(), kSecondIndex),
                                     {FieldOf(PatternCycleLengthTable(), "patternLength")});
    screens[kAlgorithmControl] = AlgorithmScreen();
    screens[kIntersectionSetup] = IntersectionSetupScreen();
}

} // namespace feyland
