#pragma once
#include <filesystem>
#include <string>

// Another program of the suite, such as "Orvik10": the one beside this one, which is of the same
// version; else where it has said that it is ("ProgPath" in the section of its name in the
// settings). It need not be there.
std::filesystem::path CompanionProgram(const std::string& name);
