#include "panel/screens/Screens.h"

namespace caldrin {
namespace {

#define VEHICLE(member)                                                                                                          \
    Datum {                                                                                                                      \
        Place(at + offsetof(VehicleDetectorRecord, member)), sizeof(VehicleDetectorRecord::member)                               \
    }

// The tables of the detectors and of their alternate programs have the same columns, the latter further right.
PanelScreen Parameters(const char* title, Records records, Place at, int shift) {
    return Down(title, records,
                {{8 + shift, Phase(VEHICLE(vehicleDetectorCallPhase))},
                 {14 + shift, Phase(VEHICLE(vehicleDetectorSwitchPhase))},
                 {22 + shift, Tenths(VEHICLE(vehicleDetectorDelay), 2550)},
                 {29 + shift, Tenths(VEHICLE(vehicleDetectorExtend))},
                 {34 + shift, Number(VEHICLE(vehicleDetectorQueueLimit))}}) +
           Down("<Det  NoAct MaxPres ErrCnt FailTime", records,
                {{9, Number(VEHICLE(vehicleDetectorNoActivity)), 1},
                 {16, Number(VEHICLE(vehicleDetectorMaxPresence))},
                 {23, Number(VEHICLE(vehicleDetectorErraticCounts))},
                 {31, Number(VEHICLE(vehicleDetectorFailTime))}});
}

PanelScreen Options(const char* title, Records records, Place at, int shift) {
    const Datum bits = VEHICLE(vehicleDetectorOptions);
    return Down(title, records,
                {{9 + shift, Bit(bits, 7)}, {15 + shift, Bit(bits, 4)}, {22 + shift, Bit(bits, 6)}, {30 + shift, Bit(bits, 5)}}) +
           Down("<Det  RedLock YelLock Occup Volume", records,
                {{9, Bit(bits, 3)}, {17, Bit(bits, 2)}, {24, Bit(bits, 1)}, {30, Bit(bits, 0)}});
}

PanelScreen Enhanced(const char* title, Records records, Place at, int shift) {
    const Datum mode{at, 1};
    return Down(title, records,
                {{15 + shift, Bits(mode, 3)},
                 {21 + shift, Phase(mode).Moved(offsetof(EnhancedDetectorRecord, detectorDelayPhaseA)), 2},
                 {32 + shift, Choice(mode, "NORM|STOPA|STOPB|REVRT|BIKE|Q-ALM|ADAPT|COMM").Stored(FieldType::Nibble, 4)},
                 {36 + shift, Number(mode, kDetectors).Moved(offsetof(EnhancedDetectorRecord, detectorInputSource))}});
}

PanelScreen Pedestrians(const char* title, Records records, Place at, int shift) {
    return Down(title, records, {{8 + shift, Phase({at, 1})}, {15 + shift, Number({at + 1, 1}), 3, 8}});
}

PanelScreen Alternate(PanelScreen screen, Field detector, int rowStride, int setStride) {
    for (int row = 0; PanelLine & line : screen.pages[0].lines)
        line.items.insert(line.items.begin(), Line("", {{6, detector.Moved(row++ * rowStride)}}).items[0]);
    screen = OfRecord(0, setStride, screen);
    for (PanelPage& page : screen.pages) page.heading[0].items.clear();
    return screen;
}

void AddAlternatePrograms(Screens& screens) {
    screens[176] = Prompt("ENTER MAP #", 3, OpenRecord<177>);
    screens[177] = RecordMenu(29, Menu("Alternate Detector Programs",
                                       {"1.Veh Parms    4.Ped Parms", "2.Veh Options", "3.Veh Parms+"}, {178, 180, 206, 207}));
    const Records rows{16, sizeof(AlternateDetector)}, pedRows{8, sizeof(AlternatePedDetector)};
    const auto vehicles = [&](PanelScreen screen) {
        return Alternate(screen, Number(DB(alternateDetectors[0][0].detector), kDetectors), rows.stride,
                         DB(alternateDetectors[0]).size);
    };
    const Place at = DB(alternateDetectors).at;
    screens[178] = vehicles(Parameters("Row Det#  Call Switch Delay Extend Queu>", rows, at, 4));
    screens[180] = vehicles(Options("Row Det#  Call Extend Queue Add.Init  >", rows, at, 2));
    screens[206] =
        vehicles(Enhanced("Row Det#  Occ:G Y R  Delay.Ps Mode   Src", rows, DB(alternateDetectors[0][0].enhanced).at, 3));
    screens[207] = Alternate(Pedestrians("Row Det# Call  NoAct  MaxPres  ErrCnt", pedRows, DB(alternatePedDetectors).at, 3),
                             Number(DB(alternatePedDetectors[0][0].detector), kPedDetectors), pedRows.stride,
                             DB(alternatePedDetectors[0]).size);
}

PanelScreen Activity(const char* title, int firstGroup) {
    const auto groups = [&](Datum bits) {
        return Column{22, Bits(bits, 8, 1).Shown().Moved(firstGroup * 3), 2, 11, sizeof(DetectorGroupStatus)};
    };
    return Live(Lines(title, {Line("Input", {groups(WORK(detectors.detectorGroupStatus[0].groupInput))}),
                              Line("Call", {groups(WORK(detectors.detectorGroupStatus[0].groupActive))}),
                              Line("Alarm", {groups(WORK(detectors.detectorGroupStatus[0].groupAlarm))})}));
}

PanelScreen Groups(const char* title, Datum first, int stride, int count) {
    PanelScreen screen = Down(title, {count / 8, 8 * stride}, {{11, Number(first).Shown(), 8, 4, stride}});
    for (int row = 0; PanelLine & line : screen.pages[0].lines)
        line.labels[0].text = PanelText::Of("%2d-%d", row * 8 + 1, row * 8 + 8).chars, ++row;
    screen.markerColumn = 7;
    return Live(screen);
}

void AddStatus(Screens& screens) {
    screens[212] =
        Menu("DETECTOR STATUS", {"1.Veh 1-32   4.Delay,Extend  7.Audible", "2.Veh 33-64  5.Vol/Occ", "3.Ped        6.Speed"},
             {213, 214, 215, 96, 101, 252, 299});
    screens[213] = Activity("(1-16)  Det #  1.......   9.......  >", 0) + Activity("<(17-32) Det # 17......   25......", 2);
    screens[214] = Activity("(33_48)  Det # 33.......  41.......  >", 4) + Activity("<(49-64) Det # 49......   57......", 6);
    screens[215] = Live(Form("Det #  1......8", 7,
                             {{"Call", Bits(WORK(detectors.pedCallBits), 8, 1).Shown()},
                              {"Alarm", Bits(WORK(detectors.pedAlarmBits), 8, 1).Shown()}}));
    const Field delay = Tenths(WORK(detectors.status[0].delayTimer), 2550).Shown(),
                extend = Tenths(WORK(detectors.status[0].extendTimer)).Shown();
    constexpr int kSize = sizeof(DetectorStatus);
    screens[96] = Live(
        Down(" #  Del   Ext    Del   Ext    Del   Ext", {22, 3 * kSize}, {{7, delay, 3, 13, kSize}, {12, extend, 3, 13, kSize}}));
    for (int row = 0; PanelLine & line : screens[96].pages[0].lines)
        line.labels[0].text = PanelText::Of("%2d", 3 * row++ + 1).chars;
    std::erase_if(screens[96].pages[0].lines.back().items,
                  [](const PanelItem& item) { return item.column > 12; }); // there are 64
    screens[96].markerColumn = 2;
    screens[101] = Groups("Det Grp    1...2...3...4...5...6...7..8>", WORK(detectors.detectorVolume[0]), 1, kDetectors) +
                   Groups("<Occupancy 1...2...3...4...5...6...7...8", WORK(detectors.detectorOccupancy[0]), 1, kDetectors);
    screens[251] = Groups("Det Grp    1...2...3...4...5...6...7..8>", WORK(detectors.speedTraps.smoothedSpeed[0]), 1, 16);
    screens[252] = Live(Down("REAL-TIME SPEED SAMPLE", {16, sizeof(SpeedTrapStatus)},
                             {{10, Number(WORK(detectors.speedTraps.trap[0].speed)).Shown()},
                              {18, Number(WORK(detectors.speedTraps.trap[0].vehicleLength)).Shown()}}));
    screens[252].pages[0].heading.push_back(Line("  #   Speed  Length"));
    screens[299] = EnableScreen("Audible Enable   Column.1.2.3.4.5.6.7.8", EDIT(audibleDetectors));
}

} // namespace

void AddDetectorScreens(Screens& screens) {
    screens[78] = Menu(
        "DETECTORS",
        {"1.Veh Parms   4.Ped Parms   7.Status", "2.Veh Options 5.Alt Progs   8.V/O,Speed", "3.Veh Parms+  6.Phas Recall 9.Copy"},
        {79, 80, 81, 82, 176, 26, 212, 100, {172, OpenCopy<kCopyDetector>}});
    const Records vehicles{kDetectors, sizeof(VehicleDetectorRecord)};
    screens[79] = Parameters("Det#  Call Switch Delay Extend Queue >", vehicles, DB(vehicleDetector).at, 0);
    screens[80] = Options("Det#   Call  Extend  Queue  Add.Init  >", vehicles, DB(vehicleDetector).at, 0);
    screens[81] = Enhanced("Det#  Occ: G Y R  Dly/Q-Alm Mode   Src", {kDetectors, sizeof(EnhancedDetectorRecord)},
                           DB(enhancedDetector).at, 0);
    screens[82] =
        Pedestrians("Det#  Call  NoAct  MaxPres  ErrCnt", {kPedDetectors, sizeof(PedDetectorRecord)}, DB(pedDetector).at, 0);
    screens[172] = CopyScreen("Copy Vehicle Detector Progam", kDetectors);
    screens[100] = Menu("VOL/OCC & SPEED", {"1.Vol/Occ Period", "2.Speed Detectors", "3.Speed Status"}, {102, 250, 251});
    screens[102] = Form(" ", 12,
                        {{"Vol/Occ Period:"},
                         {" Seconds", Number(DB(detectorSettings.volumeOccupancyPeriod))},
                         {" Minutes", Number(DB(detectorSettings.volOccPeriodMinutes))}});
    screens[250] = Down("    UpDet  DnDet  ZoneLen  Loop/CarLen", {16, sizeof(SpeedTrapRecord)},
                        {{7, Number(DB(speedTrap[0].speedTrapUpDetector), kDetectors), 2, 7},
                         {22, Number(DB(speedTrap[0].speedTrapZoneLength)), 2, 11}});
    AddAlternatePrograms(screens);
    AddStatus(screens);
}

} // namespace caldrin
