#pragma once
#include "CodePageText.h"
#include "PonModelTypes.h"
#include "PonPoints.h"
#include <cstddef>

// The stored settings of a network.
// The fields lie in memory as they lie in the file, so a block is copied whole, never field by
// field, and grows only at its end. Flags are bytes, since a file may hold any value. Doubles may
// lie unaligned: take no references to them.

#pragma pack(push, 1)

// A region of map tiles behind the network.
struct BingRegion {
    ShortText<20> name;
    uint8_t pad1;
    SIM_LatLon corner1, corner2;
    int16_t zoom;
    uint8_t hidden;
    uint8_t used;
};
static_assert(sizeof(BingRegion) == 58);

// The phases that a new signal gives its movements: [main street 0 north-south, 1
// east-west][approach][left 0, through 1]
using TemplateMovementPhaseIds =
    IndexedArray<IndexedArray<IndexedArray<int32_t, 0, 1>, 1, 9>, 0, 1>;

struct alignas(4) NetworkBlock {
    int32_t dataStart;
    int32_t mMaxNodeId;   // highest node id in use (node table bound)
    int16_t netCycle;     // default cycle length, tenths of a second
    int16_t minCycle;     // minimum cycle length, tenths of a second
    int16_t maxCycle;     // maximum cycle length, tenths of a second
    int16_t incrCycle;    // cycle length increment, tenths of a second
    int16_t yellowTime;   // default yellow time, tenths of a second
    int16_t allRedTime;   // default all-red time, tenths of a second
    int16_t mingreen;     // default minimum green, tenths of a second
    int16_t mTravelSpeed; // default link speed, mph or km/h
    eRefPos DefRefTo;     // default offset reference point
    uint8_t pad1;
    int16_t mVehLength; // vehicle length, network units
    uint8_t mIsMetric;  // metric units (decimetres, km/h)
    uint8_t pad2;
    int16_t DefLostTime10;               // default lost time, tenths of a second
    SIM_ControlTypeEnum mDefaultControl; // default controller type of new signals
    uint8_t pad3;
    int16_t DefaultDetectMax;    // default detector setting (maximum), network units
    int16_t DefaultDetectLast;   // default detector setting (last), network units
    int16_t DefaultMaxExt10;     // default maximum extension, tenths of a second
    int16_t DefaultMinExt10;     // default minimum extension, tenths of a second
    int16_t DefaultTimeBefore;   // default time before reduce, tenths of a second
    int16_t DefaultTimeToReduce; // default time to reduce, tenths of a second
    int16_t DefaultWalk;         // default walk time, tenths of a second
    int16_t DefaultDontWalk;     // default flashing don't walk time, tenths of a second
    uint8_t OldUsePercentile;    // obsolete percentile switch
    uint8_t pad4;
    int16_t DefHV;                   // default heavy vehicles, percent
    int16_t mDefaultPeakHourFactor;  // default peak hour factor, hundredths
    int16_t DefPeds;                 // default pedestrian volume
    int16_t DefWidth;                // default lane width, network units
    int16_t mBaseSaturationFlowRate; // ideal saturation flow rate
    uint8_t mAttachedDXFOld;         // an embedded DXF drawing follows the records (old files)
    uint8_t mAttachedDXF;            // the same (old files)
    int16_t aclLinkOld;              // link colour as a DXF colour index (files below version 62)
    uint8_t pad5[2];
    int32_t crNode;       // colour of signal nodes
    int32_t crNodeU;      // colour of unsignalised nodes
    int32_t crMapBackOld; // old map background colour
    int16_t htNames;      // height of street names, network units
    int16_t aclNamesOld;  // street-name colour as a DXF colour index (below version 62)
    uint8_t bShowNames;   // street names are shown
    uint8_t pad6;
    int16_t widLink;              // drawn link width, network units
    int16_t mInrtersectionRadius; // drawn signal node radius
    int16_t radIntU;              // drawn unsignalised node radius
    int16_t mTimeSpaceHorzScale;  // time-space diagram horizontal scale
    int16_t mTimeSpaceVertScale;  // time-space diagram vertical scale
    eTSPercent TSPercent;         // time-space diagram percentile; tsMax is read as ts50
    uint8_t pad7[3];
    IndexedArray<int32_t, 0, 5> crTSFlow; // time-space diagram flow colours
    int16_t mFeetPer4Points;              // network units per 4 screen points
    uint8_t pad8[2];
    int32_t mNetMinX;                // network extent, left
    int32_t mNetMaxX;                // network extent, right
    int32_t mNetMinY;                // network extent, bottom
    int32_t mNetMaxY;                // network extent, top
    PointInfo2D mNetworkScreenPoint; // saved map view point
    int32_t mSampleFileFlag;         // always 0
    int16_t dataCurPage;             // data page last shown
    uint8_t pad9[2];
    uint8_t oldDates[24];   // obsolete
    int16_t dataTime;       // data time
    int16_t dataTimeFrom;   // data time range start
    int16_t dataTimeTo;     // data time range end; 1440 is midnight
    uint8_t dataDOW[12];    // data days of week
    int16_t dataListBy;     // data listing order
    int16_t dataPercentile; // data percentile
    ShortText<16> unusedSourceR;
    ShortText<16> unusedSourceW;
    ShortText<17> dataTiming; // data timing name
    int16_t minSplitThru;     // minimum split of through phases, tenths of a second
    int16_t minSplit;         // minimum split, tenths of a second
    int16_t unused;
    ShortText<9> mNetworkCurZone; // current zone filter
    int16_t defgrowth;            // default growth factor, percent
    uint16_t TSShowOptions;       // time-space diagram options; ShowBand is cleared on reading
    int16_t mNetworkFileVersion;  // file version
    int16_t DefNumPeds;           // default number of pedestrians
    int16_t ver32;                // marker value
    uint8_t bMOEsCalced40;        // written false
    uint8_t pad10[3];
    int32_t coBefore10;                   // timing value, tenths of a second
    int32_t coDuration10;                 // timing value, tenths of a second
    int32_t dataDateDisp;                 // data date display
    int32_t dataTimeDisp;                 // data time display
    IndexedArray<int16_t, 0, 2> defSpeed; // turning speeds of left, through and right, mph or km/h
    uint8_t defNoRTOR;                    // no right turn on red by default
    uint8_t defPedPhases;                 // pedestrian phases by default
    int32_t defRefPhase;                  // default reference phases
    uint8_t defSwappable;                 // phases swappable by default
    uint8_t bLoadRecalcNeeded40;          // written true
    uint8_t pad11[2];
    int32_t mDefaultMainStreetOrientation; // main street orientation: 0 north-south, 1 east-west
    // [orientation][approach][left 0, through 1]
    TemplateMovementPhaseIds mTemplateMovementPhaseIds;
    int32_t aclDiagOld;       // diagram colour as a DXF colour index (below version 62)
    int16_t htDiagNames;      // diagram text height
    int16_t lenArrows;        // arrow length
    uint8_t mMapNodeInfoType; // node information shown on the map
    uint8_t notused;
    uint8_t mMapDiagramType; // diagram shown on the map
    uint8_t pad12[5];
    double mPedSpeed;                // pedestrian walking speed, ft/s or m/s
    uint8_t bMOEsCalcedUnused;       // written false
    uint8_t bLoadRecalcNeededUnused; // written true
    uint8_t pad13[6];
    double dataDate;                // data date
    double dataDateFrom;            // data date range start
    double dataDateTo;              // data date range end
    int32_t bmpPixelScale;          // old attached bitmap: pixels of the scale
    int32_t bmpWorldScale;          // old attached bitmap: world units of the scale
    PointInfo2D bmpPtPixels;        // old attached bitmap: reference pixel
    PointInfo2D bmpPtWorld;         // old attached bitmap: reference world point
    int16_t printerMem;             // printer memory setting
    uint8_t mAttachedBitmapOld;     // old attached bitmap present
    ShortText<255> mNetBmpFilename; // a leading "." is an extension of the network's file name
    uint8_t pad14;
    int32_t crNames;             // street-name colour
    int32_t crLink;              // link colour
    int32_t crDiag;              // diagram colour
    int32_t mAnalysisPeriodMins; // analysis period, minutes
    int32_t refCycle;            // reference cycle length
    uint8_t defInhibit;          // default inhibit setting
    eYieldPoint defYield;        // default yield point
    uint8_t pad15[2];
    int32_t defLostTimeAdjust;              // default lost time adjustment
    int32_t defCross;                       // default crosswalk width, network units
    int32_t defTaper;                       // default taper length, network units
    int32_t mDefEnterBlockedIntersection;   // vehicles may enter a blocked intersection
    float mHeavyVehLenCoeffAdd;             // heavy-vehicle length factor minus 1.8
    float mCriticalGapDiff;                 // critical gap minus 4.5 s
    float mFollowUpTimeDiff;                // follow-up time minus 2.5 s
    float mFollowUpTimeDiff_shared;         // shared-lane follow-up time minus 4.5 s
    float mStopThresholdSpeedDiff;          // stop threshold speed minus 5 mph
    float mCriticalMergeGapDiff;            // critical merge gap minus 3.7 s
    int16_t FTimeTrackerDisabled;           // time tracker switched off for this network (0 or 1)
    int16_t mHCM2010IterationNumberDiff;    // HCM 2010 iteration count minus 35
    float mHCM2010DecelerationRateDiff;     // HCM 2010 deceleration rate minus 4.0 ft/s2
    float mHCM2010AccelerationRateDiff;     // HCM 2010 acceleration rate minus 3.5 ft/s2
    float mHCM2010DistBetweenStoredVehDiff; // HCM 2010 distance between stored vehicles minus 8 ft
    float mLeftTurnEquivalencyFactorDiff;   // left-turn equivalency factor minus 1.05
    float mRightTurnEquivalencyFactorDiff;  // right-turn equivalency factor minus 1/0.85
    float mHeavyVehEquivalencyFactorDiff;   // heavy-vehicle equivalency factor minus 2.0
    int16_t mQueueLengthPercentileDiff;     // queue-length percentile minus 50
    double mEmissionsImperialCO;            // CO emission factor, imperial
    double mEmissionsImperialNOX;           // NOx emission factor, imperial
    double mEmissionsImperialVOC;           // VOC emission factor, imperial
    double mEmissionsMetricCO;              // CO emission factor, metric
    double mEmissionsMetricNOX;             // NOx emission factor, metric
    double mEmissionsMetricVOC;             // VOC emission factor, metric
    int16_t DefaultPhaseWeightDelay;        // default phase weight of delay
    uint8_t mUseBaseSatFlowRate;            // use the ideal saturation flow rate as entered
    uint8_t bDefaultCBD;                    // area type CBD by default
    uint8_t bDefaultAdjParking;             // default parking setting
    uint8_t pad16[3];
    IndexedArray<BingRegion, 0, 9> BingRegions; // map-tile regions
    SIM_LatLon saveBingAnchorLatLon;            // saved Bing anchor latitude, longitude
    PointInfo2D saveBingAnchorPoint;            // saved Bing anchor point in world units
    uint8_t bDistReport;                        // report selection flag of traffic impact reports
    uint8_t bImpacted;                          // report selection flag of traffic impact reports
    uint8_t bScenarioInclude;                   // report selection flag of traffic impact reports
    uint8_t pad17;
    int16_t mHCM6thIterationNumberDiff;    // HCM 6th iteration count minus 35
    float mHCM6thDecelerationRateDiff;     // HCM 6th deceleration rate minus 4.0 ft/s2
    float mHCM6thAccelerationRateDiff;     // HCM 6th acceleration rate minus 3.5 ft/s2
    float mHCM6thDistBetweenStoredVehDiff; // HCM 6th distance between stored vehicles minus 8 ft
    float mHCM6thLeftTurnEquivalencyFactorDiff;  // HCM 6th left-turn equivalency factor difference
    float mHCM6thRightTurnEquivalencyFactorDiff; // HCM 6th right-turn equivalency factor difference
    // HCM 6th heavy-vehicle equivalency factor difference
    float mHCM6thHeavyVehEquivalencyFactorDiff;
    int16_t mHCM6thQueueLengthPercentileDiff; // HCM 6th queue-length percentile difference
    float FTIAFutureYears;                    // traffic impact: future years
    float FTIAGrowthRate;                     // traffic impact: growth rate
    uint8_t FutureUse[902];                   // reserved, written as zero
};
static_assert(sizeof(NetworkBlock) == 2504);
static_assert(offsetof(NetworkBlock, maxCycle) == 12);
static_assert(offsetof(NetworkBlock, DefLostTime10) == 30);
static_assert(offsetof(NetworkBlock, DefaultDontWalk) == 48);
static_assert(offsetof(NetworkBlock, aclLinkOld) == 64);
static_assert(offsetof(NetworkBlock, widLink) == 86);
static_assert(offsetof(NetworkBlock, mFeetPer4Points) == 124);
static_assert(offsetof(NetworkBlock, dataCurPage) == 156);
static_assert(offsetof(NetworkBlock, dataPercentile) == 204);
static_assert(offsetof(NetworkBlock, TSShowOptions) == 276);
static_assert(offsetof(NetworkBlock, dataDateDisp) == 296);
static_assert(offsetof(NetworkBlock, bmpWorldScale) == 528);
static_assert(offsetof(NetworkBlock, mAnalysisPeriodMins) == 820);
static_assert(offsetof(NetworkBlock, mDefEnterBlockedIntersection) == 844);
static_assert(offsetof(NetworkBlock, mHCM2010DecelerationRateDiff) == 876);
static_assert(offsetof(NetworkBlock, mEmissionsImperialVOC) == 918);
static_assert(offsetof(NetworkBlock, BingRegions) == 958);
static_assert(offsetof(NetworkBlock, mHCM6thDistBetweenStoredVehDiff) == 1576);

#pragma pack(pop)
