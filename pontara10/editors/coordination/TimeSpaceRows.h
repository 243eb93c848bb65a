#pragma once
#include "IndexedArray.h"
#include <optional>
#include <string>
#include <vector>

class TCApproach;
class TCNetwork;
class TCNode;
class TSApproach;
class TSSignal;

// What a time-space diagram is about: a street by its name, the street through an approach, or all
// streets through a node.
struct TimeSpaceSubject {
    std::string LocalArt, LocalZne = "%any%";
    int LocalI = 0, LocalD = 0;
};

// An intersection or bend in the diagram. Traffic that arrives on its up approach comes from the
// row above: it goes south or east. Lengths are pixels.
//
//         |  mUpLinkPixels
//     ====+====  mRowY: the top of its band
//         |  mDownLinkPixels
struct TTSRowInfo {
    int mRowNodeId = 0;
    int mUpApproachId = 0, mDownApproachId = 0; // 0 for none
    int mRowY = 0;
    int mUpLinkPixels = 0, mDownLinkPixels = 0;         // 0: not drawn
    IndexedArray<int, 1, 6> mUpDelays{}, mDownDelays{}; // seconds, by movement
    double mIntDelay = 0;                               // 9999 for none
};

// The rows of a diagram, from top to bottom. They name nodes by id, so they may outlast them.
class TimeSpaceRows {
public:
    static constexpr int kBandHeight = 8, kMostRows = 200;

    TimeSpaceRows(TCNetwork& network, int pixelsPerInch) : net(network), ppi(pixelsPerInch) {}

    void BuildRows(int unitsPerInch); // of the subject
    void RecalcDelays();

    std::string Caption() const;
    int DiagramHeight() const;
    std::optional<size_t> RowAt(int y) const; // whose band lies there
    TCNode* NodeOf(const TTSRowInfo& row) const;
    TSSignal* SignalOf(const TTSRowInfo& row) const; // null unless it has a plan

    // Between pixels from the left edge and tenths of a second
    int TimeAt(int x) const;
    int XOf(int time) const;
    double PixelsPerSecond() const;

    TCNetwork& net;
    const int ppi;
    TimeSpaceSubject subject;
    std::vector<TTSRowInfo> mTSRowInfoArray;

private:
    struct Side {
        int approach;
        bool withLink;
    };
    enum class Group { Same, New };
    void AddDiagramRow(const TCNode& node, Side up, Side down, Group group);
    void AddNamedArterial();
    void AddChain(int node, int approach);
    void AddThroughPairs(const TCNode& node);
    void CalcRowDelays(TTSRowInfo& row) const;
    int TextPixels() const;

    int vertScale = 1;
};

// The movement that goes on along the street; through where none does.
int ThroughMovement(const TCApproach& approach);
// The nearest one to it that phases serve: a leg that ends here has turns only.
int SignalledMovement(const TSApproach& approach);

// Which phase of a signal's row lies at a time, for the mouse; 0 for none.
int FindSplitPhase(const TSSignal& signal, const TTSRowInfo& row, int time); // ends there
// runs then, and has a lead/lag partner
int FindSwapPhase(const TSSignal& signal, const TTSRowInfo& row, int time);
