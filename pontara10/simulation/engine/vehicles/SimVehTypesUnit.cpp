#include "SimVehTypesUnit.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "IniFile.h"
#include "NumberTexts.h"
#include "PonNetworkUnit.h"
#include "SimHelpers.h"
#include "SimLog.h"
#include <cstring>
#include <fstream>

namespace quillon {

namespace {

// One key of the settings file, which is followed there by the type's number. The bounds are wider
// than what the user may type.
template <typename Record, typename Value> struct Setting {
    const char* key;
    Value Record::*field;
    Value least, most;
    std::array<Value, 10> builtIn;
    std::array<Value, 10> metric = builtIn;
};

using Driver = TDriverTypeInfo;
constexpr Setting<Driver, double> kDriverDecelerations[] = {
    {"YellowDecel",
     &Driver::YellowDecel,
     0.1,
     1000,
     {12, 12, 12, 12, 12, 11, 10, 9, 8, 7},
     {36, 36, 36, 36, 36, 33, 30, 27, 24, 21}},
    {"yieldDecel",
     &Driver::yieldDecel,
     0.1,
     1000,
     {10, 9, 8, 7, 6, 5, 4, 4, 3, 3},
     {30, 27, 24, 21, 18, 15, 12, 12, 9, 9}},
};
constexpr Setting<Driver, int32_t> kDriverSettings[] = {
    {"speedFactor", &Driver::speedFactor, 1, 300, {85, 88, 92, 95, 98, 102, 105, 108, 112, 115}},
    {"yellowReact", &Driver::yellowReact, 0, 1000, {7, 9, 10, 10, 12, 13, 13, 14, 14, 17}},
    {"greenReact", &Driver::greenReact, 0, 1000, {8, 7, 6, 6, 5, 5, 5, 4, 3, 2}},
    {"headway0", &Driver::headway0, 1, 1000, {65, 63, 60, 58, 55, 45, 42, 40, 37, 35}},
    {"headway20", &Driver::headway20, 1, 1000, {180, 170, 160, 150, 140, 120, 110, 100, 90, 80}},
    {"headway50", &Driver::headway50, 1, 1000, {220, 200, 190, 180, 170, 150, 140, 130, 120, 100}},
    {"headway80", &Driver::headway80, 1, 1000, {220, 200, 190, 180, 170, 150, 140, 130, 120, 100}},
    {"gapFactor", &Driver::gapFactor, 0, 1000, {115, 112, 110, 105, 100, 100, 95, 90, 88, 85}},
    {"PositioningAdvantage",
     &Driver::PositioningAdvantage,
     0,
     10000,
     {150, 150, 150, 150, 150, 20, 20, 20, 12, 12}},
    {"DesiredAdvantage",
     &Driver::DesiredAdvantage,
     0,
     10000,
     {23, 23, 23, 10, 10, 10, 10, 10, 5, 5}},
    {"MandFactor", &Driver::MandFactor, 1, 1000, {200, 170, 150, 135, 110, 90, 80, 70, 60, 50}},
    {"PositFactor", &Driver::PositFactor, 0, 1000, {150, 140, 130, 120, 110, 95, 90, 80, 70, 60}},
    {"AvgLaneChangeTime",
     &Driver::AvgLaneChangeTime,
     0,
     10000,
     {55, 50, 45, 40, 35, 30, 25, 20, 15, 10}},
    {"LaneChangeVariance",
     &Driver::LaneChangeVariance,
     0,
     1000,
     {10, 10, 10, 20, 20, 20, 30, 30, 30, 30}},
};

using Type = TVehTypeInfo;
constexpr Setting<Type, int32_t> kVehicleSettings[] = {
    {"occurance", &Type::occurance, 0, 1000000, {64, 16, 60, 10, 5, 5, 20, 16, 4, 0}},
    {"length10",
     &Type::length10,
     3,
     10000,
     {160, 140, 350, 530, 530, 640, 400, 160, 140, 160},
     {488, 426, 1067, 1616, 1616, 1950, 1220, 488, 426, 488}},
    {"width10",
     &Type::width10,
     1,
     10000,
     {60, 60, 80, 80, 80, 80, 80, 60, 60, 60},
     {180, 180, 240, 240, 240, 240, 240, 180, 180, 180}},
    {"fleet", &Type::fleet, FLEET_CAR, FLEET_CARPOOL, {0, 0, 1, 1, 1, 1, 2, 3, 3, 0}},
    {"occupancy10", &Type::occupancy10, 0, 10000, {13, 13, 12, 12, 12, 12, 200, 28, 28, 13}},
    {"discharge100",
     &Type::discharge100,
     0,
     10000,
     {100, 100, 120, 120, 120, 120, 120, 100, 100, 100}},
    {"tableIndex", &Type::tableIndex, 1, 7, {1, 2, 3, 4, 5, 6, 7, 1, 2, 1}},
    {"exactchange", &Type::percExact, 0, 100, {20, 20, 0, 0, 0, 0, 0, 30, 30, 20}},
    {"fastrak", &Type::percETC, 0, 100, {10, 10, 5, 5, 5, 5, 20, 20, 20, 10}},
    {"violator", &Type::percViolator100, 0, 10000, {30, 30, 30, 30, 30, 30, 30, 30, 30, 30}},
};
struct TextSetting {
    const char* key;
    std::string Type::*field;
    std::array<const char*, 10> builtIn;
};
constexpr TextSetting kVehicleTexts[] = {
    {"name",
     &Type::name,
     {"Car1", "Car2", "Truck SU", "SemiTrk1", "SemiTrk2", "Truck DB", "Bus", "Carpool1", "Carpool2",
      ""}},
    {"shape",
     &Type::shape,
     {"Car", "Car", "Truck", "SemiTrk", "SemiTrk", "DBTruck", "Bus", "Car", "Car", "Car"}},
};

constexpr double kAccelWithoutTable = 6;

const char* DriverSection(bool metric) {
    return metric ? "DriversM60" : "Drivers60";
}
const char* VehicleSection(bool metric) {
    return metric ? "VehiclesM60" : "Vehicles60";
}
std::string Key(const char* name, int type) {
    return name + std::to_string(type);
}

template <typename Record, typename Value, size_t Count>
void Read(const IniFile& file, const char* section, const Setting<Record, Value> (&settings)[Count],
          bool metric, int type, Record& record) {
    for (const auto& setting : settings) {
        Value value = (metric ? setting.metric : setting.builtIn)[size_t(type)];
        if constexpr (std::is_integral_v<Value>)
            value = file.ReadInteger(section, Key(setting.key, type), value);
        else
            value = file.ReadFloat(section, Key(setting.key, type), value);
        record.*setting.field =
            value >= setting.least ? std::min(value, setting.most) : setting.least;
    }
}

// Recorded runs carry the sum of these texts, so they are the same in every region.
std::string Plain(int32_t number) {
    return std::to_string(number);
}
std::string Plain(double number) {
    return FloatToStrFixed(6, number);
}

} // namespace

TVehicleTypes::TVehicleTypes(const TCNetwork& net) : mNet(&net), mMetric(net.mIsMetric) {
    ReadTypes(IniFile());
    for (TVehTypeInfo& type : vehTypes) type.maxAccel.fill(kAccelWithoutTable);
}

void TVehicleTypes::SetupConsts() {
    LoadDriverVehicles(Source::Network);
}

void TVehicleTypes::LoadDriverVehicles(Source source) {
    mMetric = mNet->mIsMetric;
    ReadTypes(source == Source::Defaults ? TCNetwork::NetDefaultsIniFile()
                                         : mNet->CreateNetIniFileObject());
    ReadVehShapes();
    ReadAccelTable();
}

void TVehicleTypes::ReadTypes(const IniFile& file) {
    for (int type = 0; type < kDriverTypes; ++type) {
        Read(file, DriverSection(mMetric), kDriverDecelerations, mMetric, type, mDriverTypes[type]);
        Read(file, DriverSection(mMetric), kDriverSettings, mMetric, type, mDriverTypes[type]);
    }
    for (int type = 0; type < kVehicleTypes; ++type) {
        for (const TextSetting& text : kVehicleTexts)
            vehTypes[type].*text.field = file.ReadString(
                VehicleSection(mMetric), Key(text.key, type), text.builtIn[size_t(type)]);
        Read(file, VehicleSection(mMetric), kVehicleSettings, mMetric, type, vehTypes[type]);
    }
    FindExtremes();
}

bool TVehicleTypes::SaveDriverVehicles() {
    IniFile file = mNet->CreateNetIniFileObject();
    IniFile::Batch batch(file);
    const char *drivers = DriverSection(mMetric), *vehicles = VehicleSection(mMetric);
    for (int type = 0; type < kDriverTypes; ++type) {
        for (const auto& setting : kDriverDecelerations)
            file.WriteFloat(drivers, Key(setting.key, type), mDriverTypes[type].*setting.field);
        for (const auto& setting : kDriverSettings)
            file.WriteInteger(drivers, Key(setting.key, type), mDriverTypes[type].*setting.field);
    }
    for (int type = 0; type < kVehicleTypes; ++type) {
        for (const TextSetting& text : kVehicleTexts)
            file.WriteString(vehicles, Key(text.key, type), vehTypes[type].*text.field);
        for (const auto& setting : kVehicleSettings)
            file.WriteInteger(vehicles, Key(setting.key, type), vehTypes[type].*setting.field);
    }
    const bool written = batch.Finish();
    FindExtremes();
    ReadVehShapes();
    return written;
}

void TVehicleTypes::FindExtremes() {
    const auto green = std::ranges::minmax(mDriverTypes.items, {}, &Driver::greenReact);
    const auto yellow = std::ranges::minmax(mDriverTypes.items, {}, &Driver::yellowReact);
    minGreenReact = green.min.greenReact;
    maxGreenReact = green.max.greenReact;
    minYellowReact = yellow.min.yellowReact;
    maxYellowReact = yellow.max.yellowReact;
    MAX_VEH_LENGTH10 = std::ranges::max_element(vehTypes.items, {}, &Type::length10)->length10 +
                       MotionFor(mMetric).STANDSTILL_GAP + 1;
    MIN_VEH_LENGTH10 = std::ranges::min_element(vehTypes.items, {}, &Type::length10)->length10;
}

void TVehicleTypes::Assign(const TVehicleTypes& source) {
    mDriverTypes = source.mDriverTypes;
    vehTypes = source.vehTypes;
    for (TVehTypeInfo& type : vehTypes) type.vehShape.Clear();
}

// Recorded runs carry this sum, so it covers no more than it ever did.
DataSum TVehicleTypes::checkSum() const {
    constexpr int32_t begMark = 0;
    DataSum sum = 3 + kDriverTypes * CheckSumBytes(&begMark, sizeof begMark).plain;
    for (const TVehTypeInfo& type : vehTypes) {
        const int32_t block[] = {begMark, type.discharge100};
        sum += CheckSumBytes(block, sizeof block);
    }
    return sum;
}

std::string TVehicleTypes::Behaviour() const {
    std::string numbers;
    const auto add = [&numbers](const auto& settings, const auto& records) {
        for (const auto& record : records.items)
            for (const auto& setting : settings) numbers += Plain(record.*setting.field) + ' ';
    };
    add(kDriverDecelerations, mDriverTypes);
    add(kDriverSettings, mDriverTypes);
    add(kVehicleSettings, vehTypes);
    return numbers;
}

// ---- the files beside the program ----

void TVehicleTypes::ReadAccelTable() {
    for (TVehTypeInfo& type : vehTypes) type.maxAccel.fill(kAccelWithoutTable);
    const std::filesystem::path name = ProgramFolder() / "accels.csv";
    std::ifstream file(name, std::ios::binary);
    if (!file) {
        AddToSimActivityLog(*mNet, "Warning",
                            "Cannot open file \"" + FromDisplay(name.string()) + "\". " +
                                FromDisplay(std::strerror(errno)));
        AddToSimActivityLog(*mNet, "", "Acceleration data table is missing.");
        return;
    }
    constexpr int mostFields = 1024;
    while (file.peek() != EOF) {
        const std::vector<std::string> fields = ReadCsvLineFields(file, mostFields);
        const int row = StrToIntLoose(fields[0]);
        for (TVehTypeInfo& type : vehTypes)
            for (size_t point = 0; type.tableIndex == row && point < type.maxAccel.items.size() &&
                                   point + 2 < fields.size();
                 ++point)
                if (!fields[point + 2].empty())
                    type.maxAccel.items[point] =
                        std::clamp(StrToFloatLoose(fields[point + 2]), -100.0, 100.0);
    }
}

void TVehicleTypes::ReadVehShapes() {
    constexpr int mostFields = 19;
    for (TVehTypeInfo& type : vehTypes) type.vehShape.Clear();
    std::ifstream file(ProgramFolder() / "cars.dat", std::ios::binary);
    try {
        while (file.peek() != EOF) {
            const std::vector<std::string> fields = ReadCsvLineFields(file, mostFields);
            if (fields.size() < 2) continue;
            if (const int frame = StrToIntLoose(fields[1]);
                SameText(fields[0], "Pedestrian Frame") && frame >= 1 && frame <= pedShapes.size)
                pedShapes[frame - 1].ReadFromFile(file);
            if (!SameText(fields[0], "Vehicle Shape")) continue;
            const TVehicleShape* read = nullptr;
            for (TVehTypeInfo& type : vehTypes) {
                if (!SameText(type.shape, fields[1])) continue;
                if (read)
                    type.vehShape = *read;
                else
                    type.vehShape.ReadFromFile(file);
                read = &type.vehShape;
            }
        }
    } catch (std::exception& error) {
        RaisePreparedException(error, "TVehicleTypes.ReadVehShapes", elCritical, "Main");
    }
}

// ---- draws ----

TVehicleTypes::Drawn TVehicleTypes::RandomDriverAndVehType(eFleet fleet, SimRandom& random) const {
    const int driver = random.Random(kDriverTypes);
    const auto share = [&](int type) {
        return IsHeavyType(type) == (fleet == FL_HV) ? vehTypes[type].occurance : 0;
    };
    int total = 0;
    for (int type = 0; type < kVehicleTypes; ++type) total += share(type);
    int drawn = random.Random(std::max(total, 1));
    for (int type = 0; type < kVehicleTypes; ++type)
        if ((drawn -= share(type)) < 0) return {driver, type};
    return {driver, 0};
}

ePayment TVehicleTypes::RandomPayment(int type, SimRandom& random) const {
    const TVehTypeInfo& info = vehTypes[type];
    const int drawn = random.Random(10000), electronic = info.percETC * 100,
              paid = electronic + info.percExact * 100;
    if (drawn < electronic) return PAY_ELECTRONIC;
    if (drawn < paid) return PAY_EXACT_CHANGE;
    return drawn < paid + info.percViolator100 ? PAY_VIOLATOR : PAY_CASH;
}

} // namespace quillon
