#pragma once
#include "PonTimingBlocks.h"
#include <array>
#include <vector>

class TCNetwork;
class TCNode;

constexpr double kNotStaged = -1; // of a time that may be 0
constexpr const char* kSignalsOnly = "This feature is supported for signalized intersections only.";

using TIntegerPhaseMaxArray = IndexedArray<int32_t, 1, kMaxPhaseId>;
using TDoublePhaseMaxArray = IndexedArray<double, 1, kMaxPhaseId>;
using TIntegerPhaseMax2DArray = std::array<TIntegerPhaseMaxArray, kMaxPhaseId>;

// The timing of one controller as the central system's database lays it out. Times are seconds,
// flags 1 or 0.
struct TATMSStaging {
    enum ForceOffMode { foNone, foCustom, foFloat, foFixed };
    enum OffsetReference { orFirstGreen, orYellow };

    std::string ToJSON() const;
    bool FromJSON(std::string_view JsonString, std::string& errorMessage);
    // why it can't be; empty when done
    std::string PopulateFromPontara(const TCNetwork& aNet, int IntersectionNumber);

    bool IsCoordinated() const { return Patterns_Cycle != 0 && Patterns_Split != 0; }
    std::vector<int> EnabledPhases() const;
    // Of the pattern that the central system has staged, which stands in the first row.
    int StagedSplit(int phase) const { return Splits_Expanded_Time[0][phase]; }
    bool IsStagedReference(int phase) const { return Splits_Expanded_Coord_Phase[0][phase] == 1; }
    int StagedGreen(int phase) const; // the split where the pattern has one, else the maximum green
    SIM_RecallTypeEnum StagedRecall(int phase) const;

    int32_t Coordination_Modes_Plus_ForceOffMode = 0, Pattern_Tran_CoorPhs_Off_Ref = 0;
    TIntegerPhaseMaxArray Phase_Times_And_Options_Enable_P{}, Phase_Times_And_Options_Min_Recall{},
        Phase_Times_And_Options_Max_Recall{}, Phase_Times_And_Options_Ped_Recall{},
        Phase_Times_And_Options_Dual_Entry{}, Phase_Times_And_Options_Min_Grn{},
        Phase_Times_And_Options_Max_Grn{};
    TDoublePhaseMaxArray Phase_Times_And_Options_Yel_Clr{}, Phase_Times_And_Options_Red_Clr{},
        Phase_Times_And_Options_Gap_Ext{}, Phase_Times_And_Options_Gap_Reduce_Min_Gap{};
    TIntegerPhaseMaxArray Phase_Times_And_Options_Gap_Reduce_Time_B4{},
        Phase_Times_And_Options_Gap_Reduce_Time_To{}, Phase_Times_And_Options_Walk{},
        Phase_Times_And_Options_Ped_Clr{};
    TIntegerPhaseMax2DArray Overlap_Programming_Inc{}; // a row lists the phases of one overlap
    int32_t Patterns_Number = 0, Patterns_Cycle = 0, Patterns_Offset = 0, Patterns_Split = 0,
            Patterns_Seqnc = 0;
    // An upload fills the row of its split number, counted from 0.
    TIntegerPhaseMax2DArray Splits_Expanded_Coord_Phase{}, Splits_Expanded_Mode{},
        Splits_Expanded_Time{};
    BarRingPosPhases PontaraRingAndBarrier{};
};

// The lists of two or more phases that serve one of a node's lane groups, each once.
std::vector<std::vector<int>> OverlapsOf(const TCNode& node);
