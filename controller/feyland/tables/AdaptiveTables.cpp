#include "tables/Tables.h"

// The adaptive operation: a master (SSM) for each section, and the intersections that take part
// (SSL).
namespace feyland {

using namespace elements;

// clang-format off
namespace {

constexpr Dimension kSsms{kSections, sizeof(SsmConfig)}, kSsls{kIntersections, sizeof(SslConfig)};
#define SSL(member) DB(adaptive.ssl[0].member)

Group Captioned(const char* name, const char* tag, const char* caption, Element value) {
    return {.name = name, .elements = {Label(tag, nullptr, caption).Carrying(kSection), std::move(value)}};
}

Group Limit(const char* name, const char* tag, const char* caption, Datum datum) {
    return Captioned(name, tag, caption, Number(name, nullptr, datum));
}

Element OfEachPhase(const Element& element) {
    return element.Entries(kPhases).Carrying(kEntryAsIndex2);
}

Element OfPath(const char* name, const char* title, Datum datum, uint32_t maximum = 255) {
    return Number(name, title, datum, 0, maximum).OfSecondIndex().Carrying(kIndex2);
}

Group DetectorLists(const char* name, const char* elementName, Datum datum) {
    return {.name = name, .repeated = kSecondIndex, .elements = {
        Label("detectorName", "Det Type", name).Carrying(kSection),
        Number(elementName, "Phs %d", datum).Entries(kPhases, kDetectorLists),
    }};
}

} // namespace

const Table& SsmSetupTable() {
    static const Table table{
        .root = "ssmSetup",
        .requested = kFirstIndex,
        .records = {{kSsms, {kSslPositions, 1}}},
        .groups = {{.name = "intersection", .repeated = kSecondIndex, .elements = {
            RecordNumber("position", "Position", kSecondIndex).Carrying(kSection),
            Number("sslNum", "SSL Num", DB(adaptive.ssm[0].sslNum[0]), 0, 20),
        }}},
    };
    return table;
}

const Table& AdaptiveEnableTable() {
    static const Table table{
        .root = "adaptiveEnable",
        .requested = kFirstIndex,
        .records = {{kSsms}},
        .groups = {{.name = "section", .elements = {
            RecordNumber("sectionNum", "Section", kFirstIndex).Carrying(kSection).Unread(),
            Name("systemEnable", "System Enable", DB(systemEnable), kSwitchNames).Stepping(0, 0), // one for the whole station
            Name("ssmMode", "SSM Mode", DB(adaptive.ssm[0].ssmMode), kAdaptiveModeNames),
        }}},
    };
    return table;
}

const Table& AllocAdjustTable() {
    static const Table table{
        .root = "allocAdjust",
        .requested = kFirstIndex,
        .records = {{kSsls}},
        .groups = {
            Captioned("maxAlloc", "SSL", "MaxAlloc", OfEachPhase(Number("maxSplit%d", "Phs %d", SSL(maxSplit[0])))),
            Captioned("detCali", "detCaliTag", "Det Cali",
                      OfEachPhase(Number("targetSaturation%d", "Phs %d", SSL(targetSaturation[0]), 0, 100))),
            Captioned("rateLimit", "rateLimitTag", "Ratelimit",
                      OfEachPhase(Number("rateLimit%d", "Phs %d", SSL(rateLimit[0]), 0, 100))),
            Captioned("options", "optionsTag", "Storage", OfEachPhase(Name("options%d", "Phs %d", SSL(options[0]), kFlagNames))),
            Spacer(),
            Limit("maxUtilization", "maxUtilizationTag", "Max Utilization", SSL(maxUtilization)),
            Limit("minCycleTime", "minCycleTimeTag", "Min Period Time", SSL(minCycleTime)),
            Limit("minGreenBand", "minGreenBandTag", "Min Green Band", SSL(minGreenBand)),
            Limit("maxCycleTime", "maxCycleTimeTag", "Max Period Time", SSL(maxCycleTime)),
            Limit("maxGreenBand", "maxGreenBandTag", "Max Green Band", SSL(maxGreenBand)),
        },
    };
    return table;
}

const Table& TravelTable() {
    static const Table table{
        .root = "travel",
        .requested = kFirstIndex,
        .records = {{kSsls, {kPaths, 1}}},
        .groups = {{.name = "paths", .repeated = kSecondIndex, .elements = {
            RecordNumber("path%d", "Path", kSecondIndex).OfSecondIndex().Carrying(kSection).Unread(),
            OfPath("coordPhase%d", "Coord Phase", SSL(coordPhase[0]), 16),
            OfPath("upstreamInt%d", "Up Stream Int", SSL(upstreamInt[0]), 24),
            OfPath("lagTime%d", "Lag Time", SSL(lagTime[0])),
            OfPath("maxStartReduce%d", "Max Start Red", SSL(maxStartReduce[0])),
            OfPath("maxStartIncrease%d", "Max Start Inc", SSL(maxStartIncrease[0])),
            Name("pphases%d", "Phs %d", SSL(pphases[0]), kFlagNames).Bits(kPhases).Carrying(kIndex2),
        }}},
    };
    return table;
}

const Table& DetectorsTable() {
    static const Table table{
        .root = "detectors",
        .requested = kFirstIndex,
        .records = {{kSsls, {kDetectorLists, 1}}},
        .groups = {
            DetectorLists("GreenUtil%d", "greenUtilDets%d", SSL(greenUtilDets[0][0])),
            DetectorLists("Arrival%d", "arrivalDets%d", SSL(arrivalDets[0][0])),
        },
    };
    return table;
}

const Table& IntSmoothingTable() {
    static const Table table{
        .root = "intSmoothing",
        .requested = kFirstIndex,
        .records = {{kSsls}},
        .groups = {{.name = "smoothingEntry", .elements = {
            RecordNumber("localNum", "Int", kFirstIndex).Carrying(kSection).Unread(),
            Number("detSmooth", "Det Smooth", SSL(detSmooth), 0, 100),
            Number("detUpPred", "Det Up Pred", SSL(detUpPred), 0, 100),
        }}},
    };
    return table;
}
// clang-format on

} // namespace feyland
