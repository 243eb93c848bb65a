#pragma once
#include <cstdint>
#include <filesystem>
#include <iterator>
#include <string>
#include <vector>

class IniFile;
class TCNetwork;

// Where a network's data files are, as its settings tell it (see StoredPaths.h).
std::filesystem::path DataFilePath(const TCNetwork& net, const std::string& stored);
std::string StoredDataFile(const TCNetwork& net, const std::filesystem::path& file);
// The one that is really used, in UTF-8. A name without a folder lies beside the network.
std::string ShownDataFile(const TCNetwork& net, const std::string& stored);

// How counts are divided among files. Settings hold the numbers, which are places in the table.
enum TVolumeStyle : uint8_t { vsCSV, vsByDateCSV, vsTMC };
struct VolumeStyle {
    const char* caption;
    const char* pattern;                        // of the names of the files; none for a single one
    enum { Nothing, Date, Intersection } names; // what a file's name tells of all its counts
};
inline constexpr VolumeStyle kVolumeStyles[] = {
    {"Single File comma delim (Volume.CSV)  ", nullptr, VolumeStyle::Nothing},
    {"By Date, comma delim (Vyymmdd.CSV)", "V*.CSV", VolumeStyle::Date},
    {"By Int, TMC style (TMC###.VOL)", "TMC*.VOL", VolumeStyle::Intersection},
};
constexpr TVolumeStyle VolumeStyleOf(int stored) {
    return stored >= 0 && stored < std::ssize(kVolumeStyles) ? static_cast<TVolumeStyle>(stored)
                                                             : vsCSV;
}

// The files that a path or pattern stands for.
std::vector<std::filesystem::path> VolumeFiles(const std::filesystem::path& fileOrMask,
                                               TVolumeStyle style);

// The one file of counts, or the pattern of a set in its folder.
std::string ReadVolumeDataPath(const IniFile& settings, const std::string& section,
                               TVolumeStyle style);
void WriteVolumeDataPath(IniFile& settings, const std::string& section, TVolumeStyle style,
                         const std::string& path);
// false when the user cancels
bool BrowseVolumeDataPath(const TCNetwork& net, std::string& path, TVolumeStyle style);
