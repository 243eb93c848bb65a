#pragma once

namespace quillon {

constexpr const char* kSimulationTitle = "Quillon 10";
constexpr const char* kMessageCaption = "Quillon";

// The window's sections of the program's settings
constexpr const char* kOptionsSection = "Options6";
constexpr const char* kFilesSection = "FilesQL6";
constexpr const char* kPlacementSection = "Quil60";
constexpr const char* kRibbonSection = "Quillon\\Ribbon";

} // namespace quillon
