#pragma once
#include "HistoryRecords.h"
#include <filesystem>
#include <fstream>

class TCNetwork;

namespace quillon {

// Writes the trajectories of vehicles (.trj) in format 1.04 of the Surrogate Safety Assessment
// Model.
class SSAM_File {
public:
    // In feet or metres
    struct Motion {
        float length, width, speed, acceleration;
    };

    bool OpenWriteSSAM(const std::filesystem::path& fileName); // false when it can't be made
    void WriteOpeningRecords(const TCNetwork& network);
    void WriteTimeStep(float seconds);
    void WriteVehicle(const TVehicle3D& vehicle, int approach, int lane, const Motion& motion);
    bool CloseSSAM(); // false when some of it could not be written

private:
    template <typename Record> void WriteRecord(const Record& record);

    std::ofstream mSSAMFileHandle;
};

} // namespace quillon
