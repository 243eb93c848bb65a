#pragma once
#include <filesystem>
#include <fstream>
#include <map>

class TCNetwork;

namespace quillon {

class TVehicle;
struct TDrawInfo;

// Writes the trajectories of vehicles (.trj) in format 1.04 of the Surrogate Safety Assessment
// Model.
class SSAM_File {
public:
    bool OpenWriteSSAM(const std::filesystem::path& fileName); // false when it can't be made
    void WriteOpeningRecords(const TCNetwork& network);
    void WriteTimeStep(float seconds);
    void WriteVehicle(const TVehicle& vehicle, const TDrawInfo& body); // of the last time step
    bool CloseSSAM(); // false when some of it could not be written

private:
    template <typename Record> void WriteRecord(const Record& record);
    int32_t JourneyOf(const TVehicle& vehicle);

    // By vehicle: when it came, and how many have had its number before
    std::map<int, std::pair<int32_t, int32_t>> journeys;
    std::ofstream mSSAMFileHandle;
};

} // namespace quillon
