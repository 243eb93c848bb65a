#pragma once
#include "PonSignalsBoxUnit.h"
#include <filesystem>
#include <optional>

// phases from the first entry on, -1 for "free", then 0
using VirtualPhaseList = std::array<int32_t, 8>;

struct SIM_VirtualControllerChannelRecord {
    int32_t mChannelType = 0, mChannelSource = 0;
    bool operator==(const SIM_VirtualControllerChannelRecord&) const = default;
};

struct SIM_VirtualControllerOverlapRecord {
    VirtualPhaseList mOverlapIncludedPhases{}, mOverlapModifierPhases{};
    int32_t mOverlapType = 0;
    bool operator==(const SIM_VirtualControllerOverlapRecord&) const = default;
};

struct SIM_VirtualControllerHeadRecord {
    int32_t mHeadNodeId = 0;
    SIM_SignalsBoxType mHeadType = EMPTY_BOX_TYPE;
    int32_t mHeadApproachId = 0;
    DirectionEnum mHeadPrimeDirection = LN_NONE, mHeadSecondDirection = LN_NONE,
                  mHeadThirdDirection = LN_NONE;
    bool mHeadToDraw = false;
    int32_t mHeadChannel1 = 0, mHeadChannel2 = 0; // the user's
    bool SameHead(const SIM_VirtualControllerHeadRecord& other) const;
};

// How a controller's outputs belong to the signal heads, its phases to rings and overlaps. The user
// keeps it in a file beside the network's, one for each controller: "Grid_7.txt" for node 7 of
// "Grid.pon".
class SIM_VirtualControllerData {
public:
    // its number; 0 when there is no place left
    int AddSignalsHead(const SIM_VirtualControllerHeadRecord& head);
    // what the user entered, for the heads that are still there
    void TakeOver(const SIM_VirtualControllerData& former);

    static std::filesystem::path HeadFile(const std::filesystem::path& network, int node);
    // empty, or what went wrong
    std::string WriteVirtualControllerData(const std::filesystem::path& network, int node) const;
    // False without a file, or where a value is missing or no number; what stands before it is
    // taken.
    bool ReadVirtualControllerData(const std::filesystem::path& network, int node);

    IndexedArray<SIM_VirtualControllerChannelRecord, 1, 16> mVirtualControllerChannels{};
    IndexedArray<SIM_VirtualControllerOverlapRecord, 1, 16> mVirtualControllerOverlaps{};
    IndexedArray<int32_t, 1, 16> mVirtualControllerRing1{}, mVirtualControllerRing2{};
    IndexedArray<VirtualPhaseList, 1, 16> mCompatiblePhases{};
    IndexedArray<SIM_VirtualControllerHeadRecord, 1, 48> mSignalsHeads{};
    int32_t mSignalsHeadsNumber = 0;
    IndexedArray<int32_t, 1, 9> mVirtualControllerCrosswalksChannels{};
};
