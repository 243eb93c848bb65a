#pragma once
#include "WarrantRuleSet.h"

namespace ostrel {

// How each warrant is named in the tab frame, on the status page and among the reports.
struct WarrantTab {
    Warrant warrant;
    const char *label, *tooltip;
    const char* stem;                   // of its report, and the name of its page
    const char *check, *link, *heading; // on the status page
};

constexpr WarrantTab kWarrantTabs[] = {
    {Warrant::One, "Warrant 1", "Eight-Hour Vehicular Volume", "Warrant1", "warrant1Check",
     "warrant1", "Warrant 1 - Eight-hour Vehicular Volume"},
    {Warrant::Two, "Warrant 2", "Four-Hour Vehicular Volume", "Warrant2", "warrant2Check",
     "warrant2", "Warrant 2 - Four-hour Vehicular Volume"},
    {Warrant::Three, "Warrant 3", "Peak Hour", "Warrant3", "warrant3Check", "warrant3",
     "Warrant 3 - Peak Hour Delay/Volumes"},
    {Warrant::Four, "Warrant 4", "Pedestrian Volume", "Warrant4", "warrant4Check", "warrant4",
     "Warrant 4 - Pedestrian Volume"},
    {Warrant::Five, "Warrant 5", "School Crossing", "Warrant5", "warrant5Check", "warrant5",
     "Warrant 5 - School Crossing"},
    {Warrant::Six, "Warrant 6", "Coordinated Signal System", "Warrant6", "warrant6Check",
     "warrant6", "Warrant 6 - Coordinated Signal System"},
    {Warrant::Seven, "Warrant 7", "Crash Experience", "Warrant7", "warrant7Check", "warrant7",
     "Warrant 7 - Crash Experience"},
    {Warrant::Eight, "Warrant 8", "Roadway Network", "Warrant8", "warrant8Check", "warrant8",
     "Warrant 8 - Roadway Network"},
    {Warrant::Nine, "Warrant 9", "Grade Crossing", "Warrant9", "warrant9Check", "warrant9",
     "Warrant 9 - Grade Crossing"},
    {Warrant::Bicycle, "Bicycle Warrant", "Bicycle Volume", "BicycleWarrant", "warrantBicycleCheck",
     "bicycleWarrant", "Bicycle Warrant Volume"},
    {Warrant::AllWayStop, "AWSC Warrant", "Multiway Stop Application", "AWSCWarrant",
     "awscWarrantCheck", "awscWarrant", "AWSC Warrant - Multiway Stop Applications"}};

// Under the current standard.
inline const char* StemOf(const WarrantTab& tab) {
    return tab.warrant == Warrant::Four && GetWarrantRuleSet().pedestrianWarrant ? "Warrant4_2009"
                                                                                 : tab.stem;
}

} // namespace ostrel
