#include "panel/Screens.h"

// The way from detector data to a pattern: sensors, detector groups, threshold channels and
// signatures.
namespace feyland {
namespace {

constexpr ValueNameList kGroupLabels = "cyc1|cyc2|off1|off2|spl1|spl2|que1|occ1|nArt1";
constexpr ValueNameList kChannelLabels = "Cycle|Offset|Split|Queue|Occupancy|Non-Art";

// A field of the chosen section in a table of the database, or in the sensors' run-time state, that
// begins with the section.
#define OF_SECTION(table, ...) Per(sizeof StationDatabase::table[0], __VA_ARGS__)
#define SHOWN_OF_SECTION(table, ...) Per(sizeof SensorState::table[0], (__VA_ARGS__).Shown())

void AddSensors(Screens& screens) {
    const Table& table = SensorDataTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    screens[kSensorMenu] =
        Menu("Sensor Menu", {"1.Sensor Data", "2.Sensor Status"}, {kSensorData, kSensorStatus});
    screens[kSensorData] = Listing(
        "Sensor Data", "Sensor  Int  Det  VolFactor  OccWeight", RecordsOf(table, kFirstIndex),
        {field("sensorSourceIntersection"), field("sensorSourceDetNumber"),
         field("sensorSourceVolumeFactor"), field("sensorSourceOccWeighting")});
#define SAMPLE(member, maximum) Number(WORK(sensors.sample[0].member), maximum).Shown()
    screens[kSensorStatus] = Listing("Sensor Status", "Sensor Seq Period Vol Norm Occ% Wtd Stat",
                                     {kSensors, sizeof(SensorSample)},
                                     {SAMPLE(sensorSequence, 255), SAMPLE(sensorPeriod, 65535),
                                      SAMPLE(sensorVolume, 255), SAMPLE(sensorNormVolume, 255),
                                      SAMPLE(sensorOccPercent, 255), SAMPLE(sensorOccWeighted, 255),
                                      SAMPLE(sensorStatus, 255)})
                                 .Live();
#undef SAMPLE
}

void AddDetectorGroups(Screens& screens) {
    const Table& table = DetectorGroupTable();
    const auto field = [&](const char* name) { return FieldOf(table, name); };
    screens[kDetectorMenu] =
        Menu("SSM-## Det Menu", {"1.GroupCfg   4.Vol/Occ-Per", "2.Config", "3.GrpOut-Stat"},
             {kGroupSetup, kGroupSensorSetup, kGroupOutputs, kVolOccPeriod});
    screens[kGroupSetup] =
        Named(kGroupLabels,
              Listing("SSM-## Detector Groups", "Group MnSens MnSamp Data Out Smooth Pred",
                      RecordsOf(table, kSecondIndex),
                      {field("detectorGroupMinSensors"), field("detectorGroupMinSamples"),
                       field("detectorGroupDataType"), field("detectorGroupOutputSelect"),
                       field("detectorGroupSmoothFactor"), field("detectorGroupUpdatePredictor")}));
    const Field sensor =
        OF_SECTION(groupSensors, Number(DB(groupSensors[0][0][0].sensor), kSensors));
    screens[kGroupSensorSetup] =
        Named(kGroupLabels,
              Listing("SSM-## Sensors of the Groups", "Group   S1  S2  S3  S4  S5  S6  S7  S8",
                      {kDetectorGroups, sizeof StationDatabase::groupSensors[0][0]},
                      sensor.Times(kGroupSensors, sizeof(SensorCell))));
    screens[kGroupOutputs] =
        Named(kGroupLabels,
              Listing("SSM-## Group Outputs", "Group  Output  Smoothed",
                      {kDetectorGroups, sizeof(GroupOutput)},
                      {SHOWN_OF_SECTION(groupOutputs,
                                        Number(WORK(sensors.groupOutputs[0][0].output), 510)),
                       SHOWN_OF_SECTION(groupOutputs,
                                        Number(WORK(sensors.groupOutputs[0][0].smoothed), 510))}))
            .Live();
    screens[kVolOccPeriod] = Form("SSM-## Volume/Occupancy", 20,
                                  {{"Period(s)", FieldOf(VolOccPeriodTable(), "ssmVolOccPeriod")}});
}

Screen ChannelScreen() {
    Screen screen = Named(
        kChannelLabels,
        Listing(
            "SSM-## Channels      Group 10=none", "Channel..  Group1 Group2  Value  Level",
            {kChannels, sizeof(ChannelInputs)},
            {OF_SECTION(channelInputs, Number(DB(channelInputs[0][0].input1), kDetectorGroups, 1)),
             OF_SECTION(channelInputs, Number(DB(channelInputs[0][0].input2), kNoGroup, 1))}));
    for (int channel = 0; PanelLine & line : screen.pages[0].lines) {
        AddToLine(line, {30, SHOWN_OF_SECTION(
                                 channelOutputs,
                                 Number(WORK(sensors.channelOutputs[0].value[0])).Moved(channel))});
        AddToLine(line,
                  {37, SHOWN_OF_SECTION(
                           channelOutputs,
                           Number(WORK(sensors.channelOutputs[0].level[0])).Moved(channel++))});
    }
    return std::move(screen).Live();
}

Screen ThresholdScreen() {
    std::vector<PanelLine> lines;
    for (int channel = 0; channel < kChannels; ++channel) {
        const auto levels = [&](Datum datum) {
            const Field field = OF_SECTION(thresholds, Number(datum))
                                    .Moved(channel * sizeof StationDatabase::thresholds[0][0]);
            return Column{19, field, kLevels, 4, sizeof(Threshold)};
        };
        lines.push_back(
            LineWith(PanelText::Of("%-11sUp", ValueName(kChannelLabels, channel).c_str()).chars,
                     {levels(DB(thresholds[0][0][0].inUpValue))}));
        lines.push_back(LineWith("           Low", {levels(DB(thresholds[0][0][0].lowerValue))}));
    }
    Screen screen = Lines("Section-## Transfer Thresholds", std::move(lines));
    screen.pages[0].heading.push_back(Line("Channel    Level   1   2   3   4   5   6"));
    screen.markerColumn = 15;
    return screen;
}

Screen LevelMatrixScreen() { // a page for each cycle level
    Screen screen;
    for (int cycle = 0; cycle < kLevels; ++cycle) {
        const int moved = cycle * sizeof StationDatabase::levelsToOutput[0][0];
        Screen page = Listing(
            PanelText::Of("SSM-## COS Matrix   Cycle Level %d <more>", cycle + 1).chars,
            "Offset/Split  Pattern  SF.12345678", {kLevels * kLevels, sizeof(LevelOutput)},
            {OF_SECTION(levelsToOutput, Number(DB(levelsToOutput[0][0][0][0].pattern)))
                 .Moved(moved),
             OF_SECTION(levelsToOutput, Bits(DB(levelsToOutput[0][0][0][0].specFunct), 8, 1))
                 .Moved(moved)});
        for (int entry = 0; PanelLine & line : page.pages[0].lines) {
            line.labels[0].text =
                PanelText::Of("%6d/%d", entry / kLevels + 1, entry % kLevels + 1).chars;
            ++entry;
        }
        screen = cycle ? Screen(std::move(screen).Beside(page)) : page;
    }
    return screen;
}

Screen AuxOutputScreen(const char* title, Datum table) {
    const auto level = [&](size_t member) {
        return Per(table.size / kSections, Number({Place(table.at + member), 1}, kLevels));
    };
    return Listing(title, "Level  Cycle  Offset  Split", {kLevels, sizeof(LevelEntry)},
                   {level(offsetof(LevelEntry, cycleLevel)),
                    level(offsetof(LevelEntry, offsetLevel)),
                    level(offsetof(LevelEntry, splitLevel))});
}

void AddChannels(Screens& screens) {
    screens[kComputationalChannels] = ChannelScreen();
    screens[kThresholdSetup] = ThresholdScreen();
    screens[kLevelMatrix] = LevelMatrixScreen();
    screens[kAuxOutputMenu] =
        Menu("SSM-## Aux Output Menu", {"1.Queue Output", "2.Occupancy Output", "3.Non-Art Output"},
             {kQueueOutput, kOccupancyOutput, kNonArterialOutput});
    screens[kQueueOutput] = AuxOutputScreen("SSM-## Queue Output", DB(queueLevels));
    screens[kOccupancyOutput] = AuxOutputScreen("SSM-## Occupancy Output", DB(occupancyLevels));
    screens[kNonArterialOutput] = AuxOutputScreen("SSM-## Non-Art Output", DB(nonArterialLevels));
}

Screen SignatureValuePage(const char* title, const char* headings, int firstSample) {
    std::vector<Field> fields;
    for (int sample = firstSample; sample < firstSample + kSamples / 2; ++sample)
        for (const Field& field : {Number(DB(signatureValues[0][0][0].volume), 9999),
                                   Number(DB(signatureValues[0][0][0].occupancy), 100)})
            fields.push_back(
                OF_SECTION(signatureValues, field).Moved(sample * sizeof(SignatureValue)));
    return Listing(title, headings, {kSignatures, sizeof StationDatabase::signatureValues[0][0]},
                   fields);
}

void AddSignatures(Screens& screens) {
    screens[kSignatureMenu] =
        Menu("SSM-## Signature Menu",
             {"1.Configuration    4.WeightingConfig", "2.HistoricalData", "3.SampleConfig"},
             {kSignatureSetup, kSignatureValues, kSampleSetup, kSignatureWeights});
#define SIGNATURE(member) DB(signatureTable[0][0].member)
    screens[kSignatureSetup] =
        Listing("SSM-## Signatures", "Sig MnDet MnSamp   Algo PatOut     SFOut",
                {kSignatures, sizeof(SignatureRecord)},
                {OF_SECTION(signatureTable, Number(SIGNATURE(minDetectors))),
                 OF_SECTION(signatureTable, Number(SIGNATURE(minSamples), 16)),
                 OF_SECTION(signatureTable, Choice(SIGNATURE(algorithm), "| Other|Square|AbsDif")),
                 OF_SECTION(signatureTable, Number(SIGNATURE(patternOut))),
                 OF_SECTION(signatureTable, Bits(SIGNATURE(specFunctOut), 8, 1))});
#undef SIGNATURE
    screens[kSignatureValues] =
        SignatureValuePage("SSM-## Historical Data             more>",
                           "Sig   V1  O1   V2  O2   V3  O3   V4  O4", 0)
            .Beside(SignatureValuePage("SSM-## Historical Data            <more",
                                       "Sig   V5  O5   V6  O6   V7  O7   V8  O8", 4));
    screens[kSampleSetup] = Listing(
        "SSM-## Samples", "Sample  Sensor", {kSamples, sizeof(SensorCell)},
        {OF_SECTION(sampleSources, Number(DB(sampleSources[0][0].sensor), kSensors, 1).Plus(1))});
    const Field weight =
        OF_SECTION(signatureWeights, Number(DB(signatureWeights[0][0][0].weight), 100, 1));
    screens[kSignatureWeights] =
        Listing("SSM-## Weights", "Sig   W1  W2  W3  W4  W5  W6  W7  W8",
                {kSignatures, sizeof StationDatabase::signatureWeights[0][0]},
                weight.Times(kSamples, sizeof(SignatureWeight)));
}

} // namespace

void AddSensorScreens(Screens& screens) {
    for (auto add : {AddSensors, AddDetectorGroups, AddChannels, AddSignatures}) add(screens);
}

} // namespace feyland
