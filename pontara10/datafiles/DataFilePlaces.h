#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

class IniFile;
class TCNetwork;

// Where a network's data files are. Settings hold their paths as texts in the files' code page.

// The file or pattern that a stored path means: relative to the network's folder, with either
// slash, and without regard to case where such a file exists.
std::filesystem::path DataFilePath(const TCNetwork& net, const std::string& stored);

// The files of a folder that a name with one "*" matches, in any case; by name, without hidden
// ones.
std::vector<std::filesystem::path> FilesMatching(const std::filesystem::path& mask);

enum TVolumeStyle : uint8_t {
    vsCSV,       // one file
    vsByDateCSV, // a file for each day, "V160315.CSV"
    vsTMC,       // a file for each intersection, "TMC12.VOL"
};
constexpr TVolumeStyle VolumeStyleOf(int stored) {
    return stored == vsByDateCSV || stored == vsTMC ? static_cast<TVolumeStyle>(stored) : vsCSV;
}

// The one file of counts, or the pattern of a set in its folder.
std::string ReadVolumeDataPath(const IniFile& settings, const std::string& section,
                               TVolumeStyle style);
void WriteVolumeDataPath(IniFile& settings, const std::string& section, TVolumeStyle style,
                         const std::string& path);
// false when the user cancels
bool BrowseVolumeDataPath(const TCNetwork& net, std::string& path, TVolumeStyle style);
