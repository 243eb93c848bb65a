#include "CompanionPrograms.h"
#include "Folders.h"
#include "Processes.h"

std::filesystem::path CompanionProgram(const std::string& name) {
    if (const std::string told = Settings().ReadString(name, "ProgPath"); !told.empty())
        return told;
    const std::filesystem::path installed = FindSuiteProgram(name);
    return installed.empty() ? ProgramFolder() / name : installed;
}
