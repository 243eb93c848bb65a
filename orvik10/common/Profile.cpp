#include "Profile.h"
#include "Folders.h"
#include "StringTable.h"

namespace orvik {

constexpr char kProfileName[] = "Orvik10";
constexpr std::size_t kLongestText = 127;

std::string ReadProfileText(const std::string& name) {
    const std::string text = Settings(kSettingsFile).ReadString(kProfileName, name);
    return text.size() > kLongestText ? "" : text;
}

bool WriteProfileText(const std::string& name, const std::string& text) {
    return text.size() <= kLongestText &&
           Settings(kSettingsFile).WriteString(kProfileName, name, text);
}

int ReadProfileNumber(const std::string& name) {
    return LeadingInteger(ReadProfileText(name));
}

void WriteProfileNumber(const std::string& name, int number) {
    WriteProfileText(name, std::to_string(number));
}

bool ReadProfileYesNo(const std::string& name) {
    return ReadProfileText(name) == "Yes";
}

void WriteProfileYesNo(const std::string& name, bool yes) {
    WriteProfileText(name, yes ? "Yes" : "No");
}

void RememberLastFile(const std::string& path) {
    Settings(kSettingsFile).WriteString("Settings", "LastFile", path);
}

} // namespace orvik
