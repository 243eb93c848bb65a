#pragma once
#include "TripTypes.h"
#include <filesystem>

namespace harbek {

// The open project and where its user stands in it. It mirrors the row of `Project`.
struct TProject {
    TDateTime AnalDate = Today();
    std::string Analyst{};
    Id CurrentAlt = 0, CurrentPhase = 0, CurrentLand = 0;
    Id DataVersion = 0;
    std::string DataVersionName{}; // the edition's source text
    std::string Description{};
    std::filesystem::path FileName{}; // empty until it is saved
    Id IcID = 0;                      // its source of internal-capture rates
    std::string Name{};
    TDateTime OpenDate = Today();
    Id ProjectID = 0;
    bool ProjectOpen = false;
};

} // namespace harbek
