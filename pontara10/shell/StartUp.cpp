#include "StartUp.h"
#include "CodePageText.h"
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
    std::error_code error;
    int files = 0;
    for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->is_regular_file(error) && ++files > kMostUsageRecords) return true;
    return false;
}

void StartHelperProgram() {
    if (!FindProcessesByName("PontaraHelper").empty()) return;
    const std::filesystem::path helper = FindSuiteProgram("PontaraHelper");
    if (!helper.empty()) StartProgram(helper);
}
