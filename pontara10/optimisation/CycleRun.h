#pragma once
#include "CycleChoice.h"
#include <filesystem>

class IProgress;
class TdmOpt;
class TErrorCheckBase;

struct CycleOptions {
    std::string zone = "%any%";
    int minCycle = 50, maxCycle = 150, increment = 10; // seconds
    int allowUnCoordFactor = 50;
    bool halfCycles = true;
    int offsetDetail = 1; // see PassesOfDetail
    bool phaseSequence = true;
    bool preserveFiles = false;       // a copy of the network for each cycle, beside its file
    bool writeTiming = false;         // into the timing file that dmOpt names
    int phaseChoice = 1, weight = 10; // as in OptRunState
};

// With half cycles an odd cycle is tried one second longer; its preserved file keeps the odd name.
struct CycleToTry {
    int nominal, evaluated; // seconds
    bool operator==(const CycleToTry&) const = default;
};
std::vector<CycleToTry> CyclesToTry(const CycleOptions& options);
// "grid-060.pon"
std::filesystem::path PreservedFileName(const std::filesystem::path& network, int cycle);
// Those of preserved files that are there already. A run replaces them and keeps each as its
// backup.
std::vector<std::filesystem::path> FilesToReplace(const TSNetwork& net,
                                                  const CycleOptions& options);

// Tries one cycle after the other, each with its own splits and offsets, and records them in dmOpt.
// It answers those that were complete when it ended, was cancelled or failed (the activity log says
// why). The network is as it was afterwards.
CycleCandidates TryCycles(TSNetwork& net, TdmOpt& dmOpt, const CycleOptions& options,
                          IProgress& progress);

// Applies the best candidate of every zone, as one step to undo. True when it has left tips on
// phase orders in the log.
bool ChooseCyclesAutomatically(TSNetwork& net, const CycleCandidates& candidates,
                               const std::string& zone, IProgress& progress, TErrorCheckBase& log);
