#pragma once
#include "host/FmsInstance.h"
#include "tables/Table.h"
#include <filesystem>

// The station's tables as XML files; docs/station-files.md describes them.
namespace feyland {

// Writes the table that the request's name selects. 0: written, or the name carries no record
// number of that table; 1: the file can't be written (one that was there is still whole), or no
// table has such a name.
int XMP_WriteTable(Station& station, std::string_view name, const std::filesystem::path& file);
int TableNumberFromName(std::string_view name); // "controlMode02.xml": 2; -1: none

// `requested` is a record of the table, where it has a file for each.
bool WriteTableFile(Station& station, const Table& table, int requested,
                    const std::filesystem::path& file);

// Stores what a file carries, element by element: what stands before an error stays stored.
enum class Posted { Stored, NotOpened, Malformed, NoTable };
Posted XMP_Parse(Station& station, const std::filesystem::path& file);

// The front panel's sets of files, in the working folder. False: a file could not be written, or
// not be read whole.
bool ExportControlFiles(Station& station);
bool ExportSectionFiles(Station& station);
bool ExportLevelFiles(Station& station); // stops at the first that fails
bool ImportControlFiles(Station& station);
bool ImportSectionFiles(Station& station);

} // namespace feyland
