#include "PonSSAMUnit.h"
#include "PonNetworkUnit.h"
#include "SafeFileWriter.h"
#include "SimVehicleUnit.h"

namespace quillon {

namespace {

#pragma pack(push, 1)

struct FormatRecord {
    uint8_t type = 0;
    uint8_t byteOrder = 'L';
    float version = 1.04f;
};

struct DimensionsRecord {
    uint8_t type = 1;
    uint8_t metric;
    float scale; // feet or metres in a unit of the coordinates
    int32_t minX, minY, maxX, maxY;
};

struct TimeStepRecord {
    uint8_t type = 2;
    float seconds;
};

struct VehicleRecord {
    uint8_t type = 3;
    int32_t id, link;
    uint8_t lane;
    float frontX, frontY, rearX, rearY; // the middles of its bumpers
    float length, width, speed, acceleration;
};

#pragma pack(pop)

static_assert(sizeof(FormatRecord) == 6 && sizeof(DimensionsRecord) == 22);
static_assert(sizeof(TimeStepRecord) == 5 && sizeof(VehicleRecord) == 42);

} // namespace

template <typename Record> void SSAM_File::WriteRecord(const Record& record) {
    if (mSSAMFileHandle.is_open())
        mSSAMFileHandle.write(reinterpret_cast<const char*>(&record), sizeof record);
}

bool SSAM_File::OpenWriteSSAM(const std::filesystem::path& fileName) {
    journeys.clear();
    std::error_code ignored;
    std::filesystem::remove(fileName, ignored);
    if (!MakeNewFile(fileName)) return false;
    mSSAMFileHandle = std::ofstream(fileName, std::ios::binary);
    return mSSAMFileHandle.is_open();
}

void SSAM_File::WriteOpeningRecords(const TCNetwork& network) {
    WriteRecord(FormatRecord{});
    WriteRecord(DimensionsRecord{.metric = network.mIsMetric != 0,
                                 .scale = network.mIsMetric ? 0.01f : 0.1f,
                                 .minX = MulChk(network.mNetMinX, 10),
                                 .minY = MulChk(network.mNetMinY, 10),
                                 .maxX = MulChk(network.mNetMaxX, 10),
                                 .maxY = MulChk(network.mNetMaxY, 10)});
}

void SSAM_File::WriteTimeStep(float seconds) {
    WriteRecord(TimeStepRecord{.seconds = seconds});
}

// Its number goes to the next when it has left, and whoever reads the file would take both for one.
int32_t SSAM_File::JourneyOf(const TVehicle& vehicle) {
    const auto [journey, isFirst] =
        journeys.try_emplace(vehicle.mVehicleId, vehicle.mVehCreateTime, 0);
    auto& [came, earlier] = journey->second;
    if (std::exchange(came, vehicle.mVehCreateTime) != vehicle.mVehCreateTime) ++earlier;
    return vehicle.mVehicleId + 100000 * earlier;
}

void SSAM_File::WriteVehicle(const TVehicle& vehicle, const TDrawInfo& body) {
    const auto [frontLeft, rearLeft, frontRight, rearRight] = body.pts;
    const auto middle = [](double one, double other) {
        return static_cast<float>((one + other) / 2);
    };
    WriteRecord(VehicleRecord{.id = JourneyOf(vehicle),
                              .link = vehicle.mNodeId * 10 + vehicle.mLinkId,
                              .lane = static_cast<uint8_t>(vehicle.mLaneId),
                              .frontX = middle(frontLeft.x, frontRight.x),
                              .frontY = middle(frontLeft.y, frontRight.y),
                              .rearX = middle(rearLeft.x, rearRight.x),
                              .rearY = middle(rearLeft.y, rearRight.y),
                              .length = vehicle.GetUnitVehLength(),
                              .width = vehicle.GetUnitVehWidth(),
                              .speed = vehicle.GetUnitVehSpeed(),
                              .acceleration = vehicle.GetUnitVehAccel()});
}

bool SSAM_File::CloseSSAM() {
    if (!mSSAMFileHandle.is_open()) return true;
    mSSAMFileHandle.close();
    return !mSSAMFileHandle.fail();
}

} // namespace quillon
