#include "CompanionPrograms.h"
#include "Folders.h"
#include "Processes.h"

std::filesystem::path CompanionProgram(const std::string& name) {
    if (const std::filesystem::path beside = FindSuiteProgram(name); !beside.empty()) return beside;
    const std::string told = Settings().ReadString(name, "ProgPath");
    return told.empty() ? ProgramFolder() / name : std::filesystem::path(told);
}
