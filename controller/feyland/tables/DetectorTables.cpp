#include "tables/Tables.h"

namespace feyland {

using namespace elements;

// clang-format off
const Table& DetectorGroupTable() {
#define FIELD(member) DB(detectorGroup[0][0].member)
    static const Table table{
        .root = "detectorGroupCfg",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof StationDatabase::detectorGroup[0]}, {kDetectorGroups, sizeof(DetectorGroupRecord), 0}}},
        .groups = {{.repeated = kSecondIndex, .names = kDetectorGroupNames, .elements = {
            RecordLabel("groupName", "Group Name", kSecondIndex, kDetectorGroupNames).Carrying(kSection),
            Number("detectorGroupMinSensors", "Min Sensors", FIELD(detectorGroupMinSensors)),
            Number("detectorGroupMinSamples", "Min Samples", FIELD(detectorGroupMinSamples), 0, kGroupSensors),
            Name("detectorGroupDataType", "Data Type", FIELD(detectorGroupDataType), "|Vol|Occ|V+O"),
            Name("detectorGroupOutputSelect", "Output Select", FIELD(detectorGroupOutputSelect), "|Avg| Hi")
                .ByPrefix("detectorGroupOu"),
            Number("detectorGroupSmoothFactor", "Smoothing Factor", FIELD(detectorGroupSmoothFactor), 1, 100),
            Number("detectorGroupUpdatePredictor", "Update Predictor", FIELD(detectorGroupUpdatePredictor)),
        }}},
    };
#undef FIELD
    return table;
}

const Table& VolOccPeriodTable() {
    static const Table table{
        .root = "ssmVolOcc",
        .requested = kFirstIndex,
        .records = {{{kSections, sizeof(Le16)}}},
        .groups = {{.name = "section", .elements = {
            RecordNumber("sectionNum", "Section", kFirstIndex).Carrying(kSection).Unread(),
            Number("ssmVolOccPeriod", "Period", DB(ssmVolOccPeriod[0]), 1, 9999),
        }}},
    };
    return table;
}

const Table& SensorDataTable() {
#define FIELD(member) DB(sensor[0].member)
    static const Table table{
        .root = "sensorData",
        .records = {{{kSensors, sizeof(SensorRecord)}}},
        .groups = {{.name = "sensor", .repeated = kFirstIndex, .count = 48, .elements = {
            RecordNumber("sensorNumber", "Sensor Num", kFirstIndex),
            Number("sensorSourceIntersection", "Intersection", FIELD(sensorSourceIntersection), 0, kIntersections),
            Number("sensorSourceDetNumber", "Local Detector", FIELD(sensorSourceDetNumber)),
            Number("sensorSourceVolumeFactor", "Volume Factor", FIELD(sensorSourceVolumeFactor), 1, 80),
            Number("sensorSourceOccWeighting", "Occupancy Weighting", FIELD(sensorSourceOccWeighting), 1, 255),
        }}},
    };
#undef FIELD
    return table;
}
// clang-format on

} // namespace feyland
