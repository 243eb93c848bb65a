#pragma once
#include "PonCanvasUnit.h"
#include "PonDXFUnit.h"
#include "PonLinkLaneUnit.h"
#include "PonNodeUnit.h"

class SIM_NetworkTerrain;
class TNode;

// One approach as it is drawn: the street from the node upstream into the node downstream, with its
// lanes.
//
//   upstream node                                                   downstream node
//         o=== mNodeToLinkEntry ===|==== link line ====|=== mLinkExitToNode ===o
//                             entry point          exit point, stop bar
//
// The whole line is the draft line: the left edge of the widest cross-section.
//
// Lengths are world units, ten times the stored ones. Offsets are measured to the right of the
// direction of travel, stations along it. Geometry is computed in passes over the whole network,
// see SIM_NetworkTerrain: later steps read what earlier ones wrote on this link and on its reverse.
class TLink {
public:
    TLink(TNode& node, int approach, bool curved = false);
    virtual ~TLink();
    void Create(); // reads the stored approach; the constructor only knows where the link belongs
    TLink(const TLink&) = delete;
    TLink& operator=(const TLink&) = delete;

    SIM_NetworkTerrain& Terrain() const;
    TLink* GetReverseLink() const; // the other direction of the same street
    TNode* UpstreamNode() const;

    // Cross-section
    virtual void CalcLanesNumbers();
    void MakeLanes();
    void SetMedian2();
    virtual void SetMedian3();
    virtual void SetWidth();
    virtual int CalcPocketWidth(int side) const; // 0 left, 1 right
    virtual int LeftCurbOffset(bool up) const;
    virtual void CalcInternalDist();
    virtual void MakeLinkPath();
    void MakeLinkLanePaths();
    void MakeLanePath(int lane, int& offset);
    virtual void CalcOutlinePts();
    void ClearCurves();
    void ClearDestLaneIds(int movement);

    // Lines, with their derived values
    virtual LineInfo GetLinkDraftExitLine() const;
    virtual LineInfo GetLinkDraftEntryLine() const { return GetLinkDraftExitLine(); }
    virtual LineInfo GetLinkExitLine() const;
    virtual LineInfo GetLinkEntryLine() const { return GetLinkExitLine(); }
    // untouched for a lane out of range
    virtual void GetLaneEntryLine(int lane, LineInfo& line) const;
    virtual void GetLaneExitLine(int lane, LineInfo& line) const;
    // at the relative position 0..1 of the link line
    virtual LineInfo GetPointLineInfo(double t) const;
    virtual LineInfo GetDiagramVector(bool upstream) const;
    virtual StationInfo maxCurveOffset() const { return {}; }
    int GetStraightLinkStation(const PointInfo& point) const;
    int GetStraightLinkLength() const;
    // else the intersections at its ends overlap
    bool HasRoomForMarkings() const { return mLinkLength > 0; }
    bool IsLevelLink() const { return mLeftCurbAtUpNode.z == mLeftCurbAtDownNode.z; }

    // Stop bar, crosswalk, detectors
    virtual void SetCrosswalk();
    int GetStopBarLength() const;
    void clearDetectorInfo();
    void SetLinkDetectors();
    virtual bool GetDetectorLine(int lane, int position, int length, LineInfo& line) const;
    bool GetRTIDetectorLine(int lane, int position, int length, LineInfo& line) const;
    bool PointOnDetector(const PointInfo& point, int& movement, int& lane, int& detector) const;
    // twice restores the picture
    void HighlightDetector(int lane, int detector, const WorldInfo& world) const;

    // Points on lanes. Distances are in the user's link length from the entry; positions 0 left
    // edge, 0.5 centre, 1 right. Outputs stay untouched for a lane out of range.
    virtual void GetLinkLanePoint(int lane, double position, double distance,
                                  PointInfo& point) const;
    bool GetLanePointFromExit(int lane, int distance, double position, PointInfo& point) const;
    virtual void FindPoint(double distance, int lane, double offset, int upCurve, PointInfoF& point,
                           PointInfoF& direction) const;
    int GetLaneStopStations(int lane, int& upstream) const;
    virtual void GetDestinCurveEntryPoint(int lane, bool inside, bool porkchop, LineInfo& exitLine,
                                          PointInfo& entry, int& exitToCurve,
                                          int& enterToCurve) const;
    void GetLaneStopCrossing(int lane, bool inside, bool porkchop, LineInfo& exitLine,
                             PointInfo& entry, int& exitToCurve, int& enterToCurve) const;
    virtual void GetSourceCurveExitPoint(int lane, bool inside, const TLink* porkLink,
                                         LineInfo& revEntryLine, PointInfo& exit,
                                         int& curveToEntry) const;
    TLink* NextLinkByDirection(int movement) const;
    bool DirectionLanesExist(int movement) const { return mDirectionsLanesNumber[movement] > 0; }
    int LaneMainDirection(int lane) const;
    int LaneIdFromEntryId(int lane) const { return lane + mLeftStorageLanesNum; }
    double GetLinkSpeed() const; // world units a second
    int FreeLeftDestination() const;
    void FindMergeRightAddedLanes();

    // Channelised right turns
    bool LaneIsPorkchop(int lane) const {
        return lane >= mLinkLanesNumberAtExit - mRTIslandLanesNumber;
    }
    LineInfo FindPorkchopCrossLine() const;
    LineInfo GetPorkchopLaneExitLine(int lane) const;
    void AddRTIslandToScene(SIM_Scene& scene, bool back) const;

    // Scene: `back` asks for the surfaces below everything, else for lines and details; a link
    // draws at its own height only.
    virtual void AddLinkToScene(SIM_Scene& scene, bool back, int z) const;
    void AddLinkDetailsToScene(SIM_Scene& scene, bool back, int z);
    void DrawLinkSigns(SIM_Scene& scene) const;
    virtual void MakeLaneShape(SIM_Scene& scene, int lane, Colour colour) const;
    virtual void AddLaneSpanToScene(SIM_Scene& scene, int from, int to, Colour colour, int length,
                                    int position) const;
    struct NamePlace {
        std::string name;
        PointInfo point;
        int angle; // degrees
        bool reversed;
        std::array<PointInfo, 4> box;
    };
    bool FindNameCoords(double relStation, NamePlace& place) const; // -1 takes the stored station
    bool ShowsName(int z) const;
    LineInfo FindVolDiagramLineInfo(double relStation, bool& reversed) const;

    void InreaseLinkPedestrianNumber(int pedestrians) {
        mLinkPedestrianNumber = std::max(mLinkPedestrianNumber, pedestrians);
    }

    const bool isCurved;
    TNode* mOwnerTObject;
    TCApproach* mLinkApproach = nullptr; // the stored approach, looked up again after every rebuild
    int32_t mLinkApproachId;
    int32_t mLinkNodeId;

    // Lanes
    IndexedArray<std::unique_ptr<TLane>, 0, kMaxLanes - 1> mLanes;
    IndexedArray<int32_t, 1, 6> mDirectionsLanesNumber{};
    int32_t mLinkLanesNumberAtExit = 0, mLinkMainLanesNumber = 0;
    int32_t mLeftStorageLanesNum = 0, mRightStorageLanesNum = 0;
    int32_t mLeftLanesWidth = 0, mTotalLanesWidth = 0;
    int32_t mLeftPocketWidth = 0, mRightPocketWidth = 0;
    int32_t mMedianWidth = 0, mMedianWidthUp = 0;
    int32_t mLinkOffset = 0, mLinkOffsetUp = 0;
    int32_t mLinkExitRightCurbeOffset = 0, mLinkEntryRightCurbeOffset = 0;
    IndexedArray<int32_t, 1, 6> mDestinationApproachIds{}, mDestinationNodeIds{};
    // by approach of the upstream node: whether who comes from there has turned left or right
    IndexedArray<DirectionEnum, 1, 9> mOrigDirections{};
    int32_t mRightestSourceApproachId = 0, mRightestSourceLanesNumber = 0,
            mMergeRightAddedLanesNumber = 0;

    // Lengths and points
    int32_t mLinkLength = 0;
    double mInputLinkLength = 0; // by the user's link distance
    int32_t mLinkExitToNode = 0, mNodeToLinkEntry = 0, mDownRTIToNodeDist = 0, mUpNodeToRTIDist = 0;
    PointInfo mLeftCurbAtDownNode{}, mLeftCurbAtUpNode{}, mLinkEntryPoint{}, mLinkExitPoint{},
        mStopL{}, mStopR{};
    // counter-clockwise from the right edge at the entry
    IndexedArray<PointInfo, 0, 11> mOutlinePnts{};
    IndexedArray<StationInfo, 0, 11> mOutlineSIs{};
    // stop bar, start of the storage, start of its taper, entry
    IndexedArray<PointInfo, 0, 3> mLeftSidePnts{};
    IndexedArray<StationInfo, 0, 3> mLeftSideSIs{};
    IndexedArray<PointInfo, 0, 1> mPedestrianPnts{};
    int32_t mPedestrianPathLength = 0;
    int32_t mCurbToCurb = 0; // between the corners at the stop bar, before islands move them
    int32_t mLinkElevation = 0, zCoord = 0;
    RectInfo boundingRect;
    bool bOverpass = false;

    // Corners with the neighbours, built by the node
    PointInfo mLeftJuncturePoint{}, mRightJuncturePoint{}, ptL0{}, ptR0{};
    int32_t mLeftLinkId = 0, mRightLinkId = 0;
    bool mIsLeftConnection = false, mIsRightConnection = false; // rounded corners
    bool leftPt = false, rightPt = false;                       // corners that are one shared point
    bool mExitingCircle = false;

    // The channelised right turn that leaves here, and the one that joins the other direction
    bool mBuiltOutgoingRTIsland = false, mReverseLinkHasIncomingRTI = false;
    int32_t mRTIslandLanesNumber = 0, mNotRTOnlyLanesNumber = 0, RTSplitDist = 0;
    int32_t mRTIDestNodeId = 0, mRTIDestApproachId = 0;
    int32_t mRTOutLeftCurbRadius = 0, mRTOutRightCurbRadius = 0;
    PointInfo mRTRadiusCenterPoint{}, mRTOutStartLeftPoint{}, mRTOutStartRightPoint{},
        mRTOutFinishLeftPoint{};
    PointInfo mRTOutFinishRightPoint{}, mRTOutRoadJuncturePoint{};
    PointInfo mRTInLeftPoint{}, mRTInRightPoint{}, mRTInRoadJuncturePoint{};
    int32_t mRTICurveLength = 0, mRTINodePathExitToLaneEntry = 0, mRTIRTLaneStopFromLaneEntry = 0;
    double mPorkchopStartAngle = 0, mPorkchopEndAngle = 0, mPorkchopMiddleStartAngle = 0,
           mPorkchopAngleStretch = 0;
    int32_t mPorkchopStartZ = 0;
    double mPorkchopZcoef = 0;

    int32_t mLinkPedestrianNumber = 0, mLinkPedestrianPhase = 0;

protected:
    bool HasLane(int lane) const { return lane >= 0 && lane < mLinkLanesNumberAtExit; }
    void StopCrossing(int lane, bool inside, bool porkchop, bool level, LineInfo& exitLine,
                      PointInfo& entry, int& exitToCurve, int& enterToCurve) const;
    int StretchedStation(double distance) const; // from the user's length onto the drawn one
    void JoinSurfaces(SIM_Scene& scene) const;
    int SeamWidth() const; // of a line that closes the hairline gap between two surfaces
    void AddLaneLines(SIM_Scene& scene) const;
    void AddDoubleLineToScene(SIM_Scene& scene, const PointInfo& from, const PointInfo& to) const;
    void AddLaneArrowsToScene(SIM_Scene& scene, int lane) const;
    void AddStopBars(SIM_Scene& scene) const;
    void AddStreetNameToScene(SIM_Scene& scene);
    void AddFreeLeftCurb(SIM_Scene& scene) const;
    void AddDetectorToScene(SIM_Scene& scene, int width, const LineInfo& line) const;
    void AddRTIslandSurfaceToScene(SIM_Scene& scene) const;
};
