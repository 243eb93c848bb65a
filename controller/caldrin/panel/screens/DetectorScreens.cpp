#include "panel/screens/Screens.h"

// The tables of the detectors and of their alternate programs have the same fields; the latter name
// their detector first.
namespace caldrin {
namespace {

constexpr uint16_t kAlternateProgramMenu = 177;

struct DetectorTable {
    Records records;
    Fields naming; // the first fields of each line
    Place at;
};
#define VEHICLE(member) MEMBER(VehicleDetectorRecord, table.at, member)

Screen Parameters(const char* title, const DetectorTable& table) {
    return Down(title, table.records,
                {table.naming, Phase(VEHICLE(vehicleDetectorCallPhase)),
                 Phase(VEHICLE(vehicleDetectorSwitchPhase)),
                 Tenths(VEHICLE(vehicleDetectorDelay), 2550),
                 Tenths(VEHICLE(vehicleDetectorExtend)),
                 Number(VEHICLE(vehicleDetectorQueueLimit))})
        .Beside(Down("<Row  NoAct MaxPres ErrCnt FailTime", table.records,
                     {RowNumber(), Number(VEHICLE(vehicleDetectorNoActivity)),
                      Number(VEHICLE(vehicleDetectorMaxPresence)),
                      Number(VEHICLE(vehicleDetectorErraticCounts)),
                      Number(VEHICLE(vehicleDetectorFailTime))}));
}

Screen Options(const char* title, const DetectorTable& table) {
    const auto option = [&](DetectorOption mask) {
        return Bit(VEHICLE(vehicleDetectorOptions), std::countr_zero(uint8_t(mask)));
    };
    return Down(title, table.records,
                {table.naming, option(kCalls), option(kPassage), option(kQueue),
                 option(kAddsInitial)})
        .Beside(Down("<Row  RedLock YelLock Occup Volume", table.records,
                     {RowNumber(), option(kRedLock), option(kYellowLock), option(kCountsOccupancy),
                      option(kCountsVolume)}));
}

Screen Enhanced(const char* title, const char* picture, const DetectorTable& table) {
    const Datum mode = MEMBER(EnhancedDetectorRecord, table.at, detectorModeAndIntervals);
    return Down(
        title, picture, table.records,
        {table.naming, Bits(mode, 3, 2),
         Phase(MEMBER(EnhancedDetectorRecord, table.at, detectorDelayPhaseA)).Times(2),
         Choice(mode, "NORMAL|STOP_A|STOP_B|NRM_RR|BIKE|Q-ALRM|ADAPT|VU_COM")
             .Stored(FieldType::Nibble, 4),
         Number(MEMBER(EnhancedDetectorRecord, table.at, detectorInputSource), kDetectors)});
}

Screen Pedestrians(const char* title, const DetectorTable& table) {
    return Down(
        title, table.records,
        {table.naming, Phase(MEMBER(PedDetectorRecord, table.at, pedestrianDetectorCallPhase)),
         Number(MEMBER(PedDetectorRecord, table.at, pedestrianDetectorNoActivity)).Times(3)});
}

void AddPrograms(Screens& screens) {
    const DetectorTable vehicles{
        {kDetectors, sizeof(VehicleDetectorRecord)}, RowNumber(), DB(vehicleDetector).at};
    screens[79] = Parameters("Det#  Call Switch Delay Extend Queue >", vehicles);
    screens[80] = Options("Det#   Call  Extend  Queue  Add.Init  >", vehicles);
    screens[81] = Enhanced(
        "Det#  Occ: G Y R  Dly/Q-Alm Mode   Src", //
        "   @           @     @   @       @   @",
        {{kDetectors, sizeof(EnhancedDetectorRecord)}, RowNumber(), DB(enhancedDetector).at});
    screens[82] =
        Pedestrians("Det#  Call  NoAct  MaxPres  ErrCnt",
                    {{kPedDetectors, sizeof(PedDetectorRecord)}, RowNumber(), DB(pedDetector).at});
}

bool OpenAltDetectorPrograms(PanelEngine& panel) {
    return OpenRecordScreen(panel, kAlternateProgramMenu);
}

Fields RowAnd(const Field& detector) {
    Fields naming = RowNumber();
    naming.push_back(detector);
    return naming;
}

void AddAlternatePrograms(Screens& screens) {
    screens[176] = RecordPrompt("ENTER MAP #", 3, OpenAltDetectorPrograms);
    screens[kAlternateProgramMenu] =
        Menu("Alternate Detector Programs",
             {"1.Veh Parms    4.Ped Parms", "2.Veh Options", "3.Veh Parms+"}, {178, 180, 206, 207})
            .Numbered(28)
            .OnEntry(RestoreRecordIndex)
            .Help(kDetectorHelp);
#define ALTERNATE(member) DB(alternateDetectors[0][0].member)
    const int setSize = DB(alternateDetectors[0]).size;
    const DetectorTable vehicles{{16, sizeof(AlternateDetector)},
                                 RowAnd(Number(ALTERNATE(detector), kDetectors)),
                                 ALTERNATE(record).at};
    screens[178] =
        Parameters("Row Det#  Call Switch Delay Extend Queu>", vehicles).OfRecord(setSize);
    screens[180] = Options("Row Det#  Call Extend Queue Add.Init  >", vehicles).OfRecord(setSize);
    screens[206] = Enhanced("Row Det#  Occ:G Y R  Delay.Ps Mode   Src", //
                            "  @    @          @     @   @      @   @",
                            {vehicles.records, vehicles.naming, ALTERNATE(enhanced).at})
                       .OfRecord(setSize);
    const DetectorTable peds{
        {8, sizeof(AlternatePedDetector)},
        RowAnd(Number(DB(alternatePedDetectors[0][0].detector), kPedDetectors)),
        DB(alternatePedDetectors).at};
    screens[207] = Pedestrians("Row Det# Call  NoAct  MaxPres  ErrCnt", peds)
                       .OfRecord(DB(alternatePedDetectors[0]).size);
}

Screen Activity(const char* title, int lastOfFirst, int firstGroup) {
    constexpr int kSize = sizeof(DetectorGroupStatus);
    const auto row = [&](const char* label, Datum bits) {
        PanelLine line = Line(label);
        for (const int half : {0, 1})
            AddToLine(line, lastOfFirst + 11 * half,
                      Bits(bits).Shown().Moved((firstGroup + half) * kSize));
        return line;
    };
    return Lines(title, {row("Input", WORK(detectors.detectorGroupStatus[0].groupInput)),
                         row("Call", WORK(detectors.detectorGroupStatus[0].groupActive)),
                         row("Alarm", WORK(detectors.detectorGroupStatus[0].groupAlarm))})
        .Live();
}

Screen Groups(const char* title, const char* subject, int count, const Field& first,
              int stride = 1) {
    return Down(title, "      @    @   @   @   @   @   @   @   @", {count / 8, 8 * stride},
                {EightNumbers(), first.Shown().Times(8, stride)})
        .Subtitle(Line(subject))
        .Markers(7)
        .Live();
}

PanelText RowsThreeDetectors(PanelEngine& panel, int) {
    return PanelText::Of("%2d", 3 * (panel.state.rowNumber - 1) + 1);
}

Screen DelayAndExtendTimers() {
    constexpr int kSize = sizeof(DetectorStatus);
    const Field delay = Tenths(WORK(detectors.status[0].delayTimer), 2550).Shown();
    const Field extend = Tenths(WORK(detectors.status[0].extendTimer)).Shown();
    const int lastDetector = (kDetectors - 1) * kSize;
    return Down(" #  Del   Ext    Del   Ext    Del   Ext", {kDetectors / 3, 3 * kSize},
                {Text(RowsThreeDetectors, 2), delay, extend, delay.Moved(kSize),
                 extend.Moved(kSize), delay.Moved(2 * kSize), extend.Moved(2 * kSize)})
        .Then(Line(" @    @     @", {Text(RowsThreeDetectors, 2), delay.Moved(lastDetector),
                                     extend.Moved(lastDetector)}))
        .Markers(39)
        .Live();
}

void AddStatus(Screens& screens) {
    screens[212] = Menu("DETECTOR STATUS",
                        {"1.Veh 1-32   4.Delay,Extend  7.Audible", "2.Veh 33-64  5.Vol/Occ",
                         "3.Ped        6.Speed"},
                        {213, 214, 215, 96, 101, 252, 299});
    screens[213] = Activity("(1-16)  Det #  1.......   9.......  >", 22, 0)
                       .Beside(Activity("<(17-32) Det # 17.......  25.......", 23, 2));
    screens[214] = Activity("(33_48)  Det # 33.......  41.......  >", 23, 4)
                       .Beside(Activity("<(49-64) Det # 49.......  57.......", 23, 6));
    screens[215] = Form("Det #  1......8", 14,
                        {{"Call", Bits(WORK(detectors.pedCallBits)).Shown()},
                         {"Alarm", Bits(WORK(detectors.pedAlarmBits)).Shown()}})
                       .Live();
    screens[96] = DelayAndExtendTimers();
    const char *firstPage = "Det Grp    1...2...3...4...5...6...7..8>",
               *secondPage = "<Det Grp   1...2...3...4...5...6...7...8";
    screens[101] =
        Groups(firstPage, "Volume", kDetectors, Number(WORK(detectors.detectorVolume[0])))
            .Beside(Groups(secondPage, "Occupancy, half percent", kDetectors,
                           Number(WORK(detectors.detectorOccupancy[0]))));
#define TRAP(member) Number(WORK(detectors.speedTraps.member))
    screens[251] = Groups(firstPage, "Smoothed Speed", 16, TRAP(smoothedSpeed[0]))
                       .Beside(Groups(secondPage, "Last Speed", 16, TRAP(trap[0].speed),
                                      sizeof(SpeedTrapStatus)));
    const std::string_view columns = "Trap   Speed  Length";
    screens[252] =
        Down("REAL-TIME SPEED SAMPLE", Under(columns), {16, sizeof(SpeedTrapStatus)},
             {RowNumber(), TRAP(trap[0].speed).Shown(), TRAP(trap[0].vehicleLength).Shown()})
            .Subtitle(Line(columns))
            .Live();
    screens[299] =
        EnableScreen("Audible Enable   Column.1.2.3.4.5.6.7.8", WORK(panel.audibleDetectors));
}

} // namespace

void AddDetectorScreens(Screens& screens) {
    screens[78] =
        Menu("DETECTORS",
             {"1.Veh Parms   4.Ped Parms   7.Status", "2.Veh Options 5.Alt Progs   8.V/O,Speed",
              "3.Veh Parms+  6.Phas Recall 9.Copy"},
             {79, 80, 81, 82, 176, 26, 212, 100, {172, OpenDetectorCopy}})
            .Help(kDetectorHelp);
    screens[100] =
        Menu("VOL/OCC & SPEED", {"1.Vol/Occ Period", "2.Speed Detectors", "3.Speed Status"},
             {102, 250, 251})
            .Help(kDetectorHelp);
    screens[102] = Lines(
        " ",
        {Line("Vol/Occ Period:    @ Seconds", {Number(DB(detectorSettings.volumeOccupancyPeriod))}),
         Line("                   @ Minutes", {Number(DB(detectorSettings.volOccPeriodMinutes))})});
    screens[250] =
        Down("    UpDet  DnDet  ZoneLen  Loop/CarLen", //
             " @      @      @        @            @", {16, sizeof(SpeedTrapRecord)},
             {RowNumber(2), Number(DB(speedTrap[0].speedTrapUpDetector), kDetectors).Times(2),
              Number(DB(speedTrap[0].speedTrapZoneLength)).Times(2)});
    AddPrograms(screens);
    AddAlternatePrograms(screens);
    AddStatus(screens);
}

} // namespace caldrin
