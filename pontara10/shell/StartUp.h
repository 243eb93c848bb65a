#pragma once
#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

// What the command line asks for.
struct StartValues {
    bool simulation = false; // the simulation window alone
    bool usageLogging = true;
    std::string fileName; // the network to open; the last one named wins
    bool operator==(const StartValues&) const = default;
};
StartValues ReadCommandLine(const std::vector<std::string>& words);

// Nobody collects the usage records when they pile up: then no more are written.
constexpr int kMostUsageRecords = 1000;
bool LogCacheIsFull(const std::filesystem::path& folder);

// The program that collects them runs beside the suite's programs.
void StartHelperProgram();

// Toolbar layouts that earlier versions stored are discarded, once.
void ApplyToolbarFix();

// A usage record of how long a main window has been open.
void LogTimeOpen(const std::string& metric, std::chrono::steady_clock::time_point since);

// Where the traffic-impact data of this run are worked on; nobody else's, and empty at the start.
std::filesystem::path ProcessTIAFolder();
void CreateProcessTIAFolder();
void RemoveProcessTIAFolder();
