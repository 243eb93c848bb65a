#include "StartUp.h"
#include "CodePageText.h"
#include "CommonMetricLogging.h"
#include "FileNames.h"
#include "Folders.h"
#include "Processes.h"
#include <algorithm>

StartValues ReadCommandLine(const std::vector<std::string>& words) {
    StartValues values;
    for (const std::string& word : words) {
        if (SameText(word, "QUILLON"))
            values.simulation = true;
        else if (SameText(word, "/NOLOG"))
            values.usageLogging = false;
        else
            values.fileName = word;
    }
    return values;
}

bool LogCacheIsFull(const std::filesystem::path& folder) {
    return CountFilesInFolder(folder) > kMostUsageRecords;
}

void StartHelperProgram() {
    if (!FindProcessesByName("PontaraHelper").empty()) return;
    const std::filesystem::path helper = FindSuiteProgram("PontaraHelper");
    if (!helper.empty()) StartProgram(helper);
}

void ApplyToolbarFix() {
    IniFile& settings = Settings();
    if (settings.ReadString("ToolbarFix", "Fixed") == "True") return;
    settings.WriteString("ToolbarFix", "Fixed", "True");
    settings.EraseSection("Toolbar");
}

void LogTimeOpen(const std::string& metric, std::chrono::steady_clock::time_point since) {
    const auto open =
        std::chrono::duration_cast<std::chrono::seconds>(std::chrono::steady_clock::now() - since);
    const auto seconds = static_cast<int>(open.count());
    char duration[32];
    std::snprintf(duration, sizeof duration, "%2.2d:%2.2d:%2.2d", seconds / 3600, seconds / 60 % 60,
                  seconds % 60);
    LogUsageMetric(0, metric, duration, "None");
}

std::filesystem::path ProcessTIAFolder() {
    return SuiteDataFolder() / "Zerazuz10" / "TIAData" / std::to_string(ProcessId());
}

void CreateProcessTIAFolder() {
    RemoveProcessTIAFolder(); // one that an earlier process of this number left behind
    std::error_code ignored;
    std::filesystem::create_directories(ProcessTIAFolder(), ignored);
}

void RemoveProcessTIAFolder() {
    std::error_code ignored;
    std::filesystem::remove_all(ProcessTIAFolder(), ignored);
}
