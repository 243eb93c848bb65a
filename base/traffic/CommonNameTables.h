#pragma once
#include <array>

// Names that reports and sheets share, by the number under which the network stores them.
constexpr std::array kSideNames = {"Left", "Right", "L NA", "R NA"};
constexpr std::array kStorageNames = {"No", "Yes", "1 veh", "2 veh"};
constexpr std::array kDetectorOperationNames = {"", "Call", "Extend", "Cl+Ex"};
constexpr std::array kTerminationNames = {"Skip",  "Min",        "Gap Out", "Simul. Gap",
                                          "Hold",  "Max Out",    "Ped",     "Max Recall",
                                          "Dwell", "Coordinated"};
constexpr std::array kShortTerminationNames = {"Skip", "Min", "Gap",  "SGap",  "Hold",
                                               "Max",  "Ped", "MaxR", "Dwell", "Coord"};
constexpr std::array kSignControlNames = {"Free", "Stop", "Yield"};
