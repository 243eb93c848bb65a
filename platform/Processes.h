#pragma once
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

int ProcessId();
bool IsProcessRunning(int processId);

// Programs are named without regard to case, with or without ".exe", by their file's name or its
// whole path.
std::vector<int> FindProcessesByName(std::string_view program);
int CountProcessesByName(std::string_view program);

// Starts a program that goes on by itself; its process id, or 0 when it can't be started. The
// arguments reach it as they are, no shell reads them. A program of the suite is found by its name
// alone ("Orvik10"), in whatever case.
int StartProgram(const std::filesystem::path& program,
                 const std::vector<std::string>& arguments = {},
                 const std::filesystem::path& workingFolder = {});
std::filesystem::path FindSuiteProgram(std::string_view name); // empty when it isn't installed

// Shows a document, a folder or a web page with the program that the user has chosen for it.
bool OpenWithSystem(const std::string& pathOrAddress);
