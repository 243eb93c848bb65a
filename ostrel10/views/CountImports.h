#pragma once
#include "OstrelDoc.h"

// Brings the text files of networks and counting devices into the study. An import is one step to
// undo and one analysis. What a reader refuses it tells the user; what it had read before stays.
namespace ostrel {

void ImportLayoutFile(COstrelDoc& document, const std::filesystem::path& file);
void ImportVolumeFile(COstrelDoc& document, const std::filesystem::path& file);
// into the current intersection
void ImportVolFiles(COstrelDoc& document, const std::vector<std::filesystem::path>& files);
void ImportCombinedFile(COstrelDoc& document, const std::filesystem::path& file);
bool ExportCombinedFile(COstrelDoc& document, const std::filesystem::path& file, Time from,
                        Time to);

// The commands of the Transfer menu: they ask for the files.
void OnImportLayout(COstrelDoc& document, QWidget* owner);
void OnImportVolumes(COstrelDoc& document, QWidget* owner);
void OnImportVolFiles(COstrelDoc& document, QWidget* owner);
void OnImportCombined(COstrelDoc& document, QWidget* owner);
void OnExportCombined(COstrelDoc& document, QWidget* owner);

} // namespace ostrel
