#pragma once
#include "CodePageText.h"
#include "PonModelTypes.h"
#include "PonPoints.h"
#include <cstddef>

// The stored fields of nodes, approaches and lane groups.
// The fields lie in memory as they lie in the file, so a block is copied whole, never field by
// field, and grows only at its end. Flags are bytes, since a file may hold any value. Doubles may
// lie unaligned: take no references to them.

#pragma pack(push, 1)

struct alignas(4) NodeBlock {
    PointInfo2D OldPnt; // node position (x, y) as stored by files before version 60
    uint8_t bCBD;       // node lies in a central business district
    uint8_t pad1;
    int16_t mNodeId;        // node id, 1..9999
    ShortText<7> mNodeZone; // zone name: length byte then up to 7 single-byte characters
    int32_t reprColor;      // colour in which the node is represented
    SIM_ControlTypeEnum mUnsigNodeType; // control type of an unsignalised node
    uint8_t pad2[3];
    int32_t mCircleInsideRadius;  // roundabout inside radius, network length units
    int32_t mCircleOutsideRadius; // roundabout outside radius, network length units
    int32_t mCircleLanesNumber;   // roundabout circulating lanes
    int32_t circspeed;            // roundabout speed limit (mph or km/h)
    int32_t inColor;              // roundabout inside colour
    PointInfo mCNodePoint; // node centroid (x, y, z), network length units; z is the elevation
    float mSneakersPerCycleDiff;              // sneakers per cycle, stored as the difference from 2
    float mPortionPedsPushingButtonDiff;      // portion of pedestrians pushing the button less 0.51
    uint16_t mCrosswalkElderlyPedPercent;     // elderly pedestrians in crosswalk (%)
    uint16_t mCrosswalkUpgradeSlopePercent;   // upgrade slope in crosswalk (%)
    uint16_t mNodePedCrosswalkSpeed;          // pedestrian speed in crosswalk
    uint16_t mNodeBicyclesSaturationFlowRate; // bicycle saturation flow rate
    uint8_t mHCMUseUpstreamSignal;            // HCM: use upstream signal
    uint8_t mHCM2010_flagUserApprovedReducingPedGreenToBeLessThanMaxGreen;
    uint8_t mHCM2010TurningMovementVolumeAdjustmentsApprovedByUser;
    uint8_t mHCM2010PermittedProtectedFromSharedLaneConvertedToProtected;
    uint8_t mHCM2010UserApproavedIgnoreUTurns;
    uint8_t mHCM2010UserApprovedOverlapModification;
    uint8_t mHCM6th_flagUserApprovedReducingPedGreenToBeLessThanMaxGreen;
    uint8_t mHCM6thTurningMovementVolumeAdjustmentsApprovedByUser;
    uint8_t mHCM6thPermittedProtectedFromSharedLaneConvertedToProtected;
    uint8_t mHCM6thUserApproavedIgnoreUTurns;
    uint8_t mHCM6thUserApprovedOverlapModification;
    uint8_t bHCM2010TWSCPedWalkSpeedUserChanged; // the HCM 2010 two-way-stop walk speed below was
                                                 // entered by the user
    uint8_t bHCM2010TWSCPedClearanceTimeUserChanged; // the HCM 2010 clearance time below was
                                                     // entered by the user
    uint8_t pad3[3];
    float dHCM2010TWSCPedWalkSpeed;
    float dHCM2010TWSCPedClearanceTime; // seconds
    float dHCM6thTWSCPedWalkSpeed;
    float dHCM6thTWSCPedClearanceTime; // seconds
    uint8_t bHCM6thTWSCPedWalkSpeedUserChanged;
    uint8_t bHCM6thTWSCPedClearanceTimeUserChanged;
    uint8_t mControllerPatternNumber;
    uint8_t mControllerSplitNumber;
    uint16_t mATMSControllerID; // controller id in a traffic management system
    uint8_t pad4[2];
    uint8_t futureUse[308];
};
static_assert(sizeof(NodeBlock) == 424);
static_assert(offsetof(NodeBlock, mNodeZone) == 12);
static_assert(offsetof(NodeBlock, mCNodePoint) == 48);
static_assert(offsetof(NodeBlock, mHCM2010TurningMovementVolumeAdjustmentsApprovedByUser) == 78);
static_assert(offsetof(NodeBlock, bHCM2010TWSCPedWalkSpeedUserChanged) == 87);
static_assert(offsetof(NodeBlock, mControllerPatternNumber) == 110);

struct alignas(4) ApproachBlock {
    int32_t dataStart;
    int32_t mAppDestinNodeId; // id of the node that owns the approach (the link's downstream node)
    int32_t mApproachId;      // approach id 1..9
    int32_t mAppSourceNodeId; // id of the upstream node; 0 or less: none
    int32_t mReverseApproachId; // the link's other direction, at the upstream node; 0: none
    SIM_Overridable mInputApproachLinkDistance; // link distance
    int32_t unused70;
    int32_t mApproachSpeed; // link speed
    int32_t PercMidBlock;   // percent of the traffic entering mid-block
    int32_t mGrade;         // grade in percent
    SIM_UnsigAproachType mApproachUnsigType;
    uint8_t pad1;
    int16_t mInputApproachLanesNumberPlus1; // user's number of travel lanes plus 1; 0: not given
    uint8_t bDropLeft;                      // lane drop on the left side
    uint8_t bOldNoRTOR; // files older than version 41; read into the lane groups
    uint8_t pad2[2];
    PointInfo2D pntVolDiag;    // position of the volume diagram
    uint8_t bvolDiagMoved;     // the volume diagram was moved by the user
    uint8_t mForcedApproachId; // forced direction; 0: none
    uint8_t pad3[2];
    int32_t appHeadway;                      // headway factor in percent
    IndexedArray<int16_t, 1, 9> sinkWtFact;  // by approach: link weight factors, percent
    IndexedArray<int16_t, 1, 9> SinkFromVol; // by approach
    uint8_t bLinkWeights;                    // the weight factors are in use
    uint8_t cMedianType;    // files below version 70: 1 storage median, 2 two-way left turn
    int16_t nMedianStorage; // vehicles stored in the median, files older than version 70
    IndexedArray<int16_t, 0, 1> mStorageLength;         // left and right storage bay length
    IndexedArray<SIM_Overridable, 0, 1> mFStorageLanes; // left and right storage lanes
    SIM_Overridable FTravelTime;                        // link travel time in tenths of a second
    uint8_t mRoundaboutMaxExitLaneId;                   // exit lanes of a roundabout leg
    uint8_t mRightChannelType;                          // right-turn channelisation; 0: none
    uint8_t pad4[2];
    int32_t RightRadius;       // right-turn curb radius
    uint8_t mApproachIsCurved; // the link is drawn as a third-degree Bezier curve
    uint8_t pad5[3];
    PointInfo mBezierPoint1;                              // control point next to this node
    PointInfo mBezierPoint2;                              // control point next to the upstream node
    int32_t mRightTurnAddedLanesNumber;                   // lanes added by the right turn
    IndexedArray<SIM_Overridable, 0, 3> mLaneChangeDists; // by SIM_ChangeLaneDistanceType
    SIM_Overridable FMedianWidth;                         // median width
    int32_t mInputLinkOffset;                             // link offset
    int32_t CWWidth;                                      // crosswalk width
    int32_t TWLTL; // two-way left-turn lane ; kept equal in both directions of the link
    IndexedArray<int32_t, 0, 1> mTaper; // left and right taper length
    uint8_t mStreetNameOverLink;        // the street name is drawn over the link
    uint8_t pad6[3];
    double mStreetNameRelStation;      // relative position of the street name along the link
    uint8_t mVolDiagramSwitchPosition; // the volume diagram is drawn on the other side
    uint8_t pad7[7];
    double mVolDiagramRelStation;        // relative position of the volume diagram
    int32_t mApproachFlags;              // bit set of SIM_ApproachFlagEnum (bit n = value n)
    int16_t mConflictingCircleLanesDiff; // item itConflictingCircleLanes
    int16_t mPedVolumeCrossingLeg;       // pedestrian volume crossing the leg
    int16_t mHCM2010RoundaboutCriticalHeadwayLeft;  // roundabout critical headway, left lane
    int16_t mHCM2010RoundaboutCriticalHeadwayRight; // roundabout critical headway, right lane
    int32_t mHCM2010RoundaboutFollowUpHeadway;      // roundabout follow-up headway
    uint8_t pad8[2];
    uint16_t mCrosswalkWidth;
    uint8_t mCrosswalkVehLanesNumber;
    uint8_t mCrosswalkRTIslandsNumber;
    uint8_t mCrosswalkControlType;
    uint8_t mUnusedByte3;
    uint16_t mCrosswalkPhase;
    uint16_t mCrosswalkExitPermLTurnVehFlow;
    uint16_t mCrosswalkExitPermRTurnVehFlow;
    uint16_t mCrosswalkEnterRTORVehFlow;
    uint16_t mCrosswalkLeftCornerLeavingPedFlow;
    uint16_t mCrosswalkRightCornerSizeA;
    uint16_t mCrosswalkRightCornerSizeB;
    uint16_t mCrosswalkRightCornerRadius;
    uint32_t mCrosswalkRightCornerArea; // uint32
    uint16_t mCrosswalkRightCornerLeavingPedFlow;
    uint16_t mCrosswalkRightCornerSidewalkPedFlow;
    uint16_t m85thPercentileSpeed;
    uint16_t mBicycleFlowRate;
    uint16_t mBicycleCrossStreetWidth;
    uint16_t mBicycleLaneWidth;
    uint16_t mBicyclePavedShoulderWidth;
    uint8_t pad9[2];
    IndexedArray<SIM_Overridable, 1, 3> mHCM2010BaySegmentLength; // by SIM_StorageType
    uint8_t mHCM2010FlagUserApprovedThruOnSharedLR;
    uint8_t pad10[3];
    SIM_Overridable mHCM2010NumberOfVehiclesInMedianStorage;
    IndexedArray<SIM_Overridable, 1, 3> mHCM6thBaySegmentLength; // by SIM_StorageType
    uint8_t mHCM6thFlagUserApprovedThruOnSharedLR;
    uint8_t pad11[3];
    SIM_Overridable mHCM6thNumberOfVehiclesInMedianStorage;
    uint16_t mStripedParkingWidth;
    uint8_t pad12;
    uint8_t mHCM6thWorkZonePresentOnIntersectionApproach;
    double mHCM6thWorkZoneTotalApproachWidthInFeet;
    int16_t mHCM6thRoundaboutCriticalHeadwayLeft;
    int16_t mHCM6thRoundaboutCriticalHeadwayRight;
    int16_t mHCM6thROundaboutCriticalHeadwayByPass;
    int16_t mHCM6thRoundaboutFollowUpHeadwayLeft;
    int16_t mHCM6thRoundaboutFollowUpHeadwayRight;
    int16_t mHCM6thRoundaboutFollowUpHeadwayByPass;
    float mHCM2010CrosswalkWidthInFeet; // float32
    float mHCM6thCrosswalkWidthInFeet;  // float32
    uint8_t mHCM2010CrosswalkWidthChangedByUser;
    uint8_t mHCM6thCrosswalkWidthChangedByUser;
    uint8_t mHCM6thWorkZoneTotalApproachWidthChangedByUser;
    uint8_t pad13;
    // Pedestrians crossing the major street of a two-way stop: user values with their marks, and
    // what was last computed.
    uint8_t bHCM2010TWSCMedianPresent;
    uint8_t bHCM6thTWSCMedianPresent;
    int16_t iHCM2010TWSCMainCrossWalkLength;
    int16_t iHCM2010TWSCAdditionalCrossWalkLength;
    int16_t iHCM6thTWSCMainCrossWalkLength;
    int16_t iHCM6thTWSCAdditionalCrossWalkLength;
    uint8_t bHCM2010TWSCMainCrossWalkLengthUserChanged;
    uint8_t bHCM2010TWSCAdditionalCrossWalkLengthUserChanged;
    uint8_t bHCM6thTWSCMainCrossWalkLengthUserChanged;
    uint8_t bHCM6thTWSCAdditionalCrossWalkLengthUserChanged;
    int16_t iHCM2010TWSCMainCrosswalkThroughLanesCrossed;
    int16_t iHCM2010TWSCAdditionalCrosswalkThroughLanesCrossed;
    int16_t iHCM6thTWSCMainCrosswalkThroughLanesCrossed;
    int16_t iHCM6thTWSCAdditionalCrosswalkThroughLanesCrossed;
    int16_t iHCM2010TWSCMainCrosswalkVehicularVolumeCrossed;
    int16_t iHCM2010TWSCAdditionalCrosswalkVehicularVolumeCrossed;
    int16_t iHCM6thTWSCMainCrosswalkVehicularVolumeCrossed;
    int16_t iHCM6thTWSCAdditionalCrosswalkVehicularVolumeCrossed;
    int16_t iHCM2010TWSCMainPedestrianVolume;
    int16_t iHCM2010TWSCAdditionalPedestrianVolume;
    int16_t iHCM6thTWSCMainPedestrianVolume;
    int16_t iHCM6thTWSCAdditionalPedestrianVolume;
    uint8_t bHCM2010TWSCMainPedestrianVolumeUserChanged;
    uint8_t bHCM2010TWSCAdditionalPedestrianVolumeUserChanged;
    uint8_t bHCM6thTWSCMainPedestrianVolumeUserChanged;
    uint8_t bHCM6thTWSCAdditionalPedestrianVolumeUserChanged;
    int16_t iHCM2010TWSCMainYieldRate;
    int16_t iHCM2010TWSCAdditionalYieldRate;
    int16_t iHCM6thTWSCMainYieldRate;
    int16_t iHCM6thTWSCAdditionalYieldRate;
    uint8_t bHCM2010TWSCMainYieldRateUserChanged;
    uint8_t bHCM2010TWSCAdditionalYieldRateUserChanged;
    uint8_t bHCM6thTWSCMainYieldRateUserChanged;
    uint8_t bHCM6thTWSCAdditionalYieldRateUserChanged;
    uint8_t bHCM2010TWSCMainPedestrianPlatooning;
    uint8_t bHCM2010TWSCAdditionalPedestrianPlatooning;
    uint8_t bHCM6thTWSCMainPedestrianPlatooning;
    uint8_t bHCM6thTWSCAdditionalPedestrianPlatooning;
    uint8_t bHCM2010TWSCMainPedestrianPlatooningUserChanged;
    uint8_t bHCM2010TWSCAdditionalPedestrianPlatooningUserChanged;
    uint8_t bHCM6thTWSCMainPedestrianPlatooningUserChanged;
    uint8_t bHCM6thTWSCAdditionalPedestrianPlatooningUserChanged;
    uint8_t pad14[2];
    int8_t mSignBeforeRoundaboutDiff; // from UNSIGNAL_STOP; comes back when it is none any more
    uint8_t futureUse[95];            // reserved, written as stored
};
static_assert(sizeof(ApproachBlock) == 524);
static_assert(offsetof(ApproachBlock, mReverseApproachId) == 16);
static_assert(offsetof(ApproachBlock, bDropLeft) == 44);
static_assert(offsetof(ApproachBlock, SinkFromVol) == 82);
static_assert(offsetof(ApproachBlock, mInputLinkOffset) == 180);
static_assert(offsetof(ApproachBlock, mVolDiagramRelStation) == 220);
static_assert(offsetof(ApproachBlock, mCrosswalkVehLanesNumber) == 248);
static_assert(offsetof(ApproachBlock, mCrosswalkRightCornerSizeA) == 262);
static_assert(offsetof(ApproachBlock, mBicycleLaneWidth) == 282);
static_assert(offsetof(ApproachBlock, mHCM6thRoundaboutFollowUpHeadwayLeft) == 346);
static_assert(offsetof(ApproachBlock, bHCM2010TWSCMedianPresent) == 364);
static_assert(offsetof(ApproachBlock, iHCM2010TWSCMainPedestrianVolume) == 394);
static_assert(offsetof(ApproachBlock, bHCM2010TWSCMainPedestrianPlatooning) == 418);

struct alignas(4) LaneGroupBlock {
    int32_t dataStart;
    int32_t mLaneGroupNodeId;          // id of the node of the owning approach
    int32_t mLaneGroupApproachId;      // approach id 1..9 of the owning approach
    DirectionEnum mLaneGroupDirection; // movement, DirectionEnum 1..6
    uint8_t pad1[3];
    int32_t mDestinationNodeId;     // node the movement leads to
    int32_t mDestinationApproachId; // approach id, at this node, of the leg the movement leaves by
    int16_t mLaneGroupVolume;       // volume of the movement
    int16_t mBusStops;              // bus stops per hour
    int16_t mLaneGroupConflictPeds; // conflicting pedestrians per hour
    uint8_t mIsParking;             // parking lane present
    uint8_t pad2;
    int16_t mParkingNumber; // parking manoeuvres per hour
    uint8_t pad3[2];
    int32_t mHeavyVehicles;         // percent heavy vehicles
    int16_t mPHFAdjustedVol;        // adjusted volume
    int16_t mLGConflictingBicycles; // conflicting bicycles per hour
    int16_t unused0;
    // the volume of each movement that this group carries
    IndexedArray<int16_t, 1, 6> mAssignedSharedVolumes;
    int16_t mLaneGroupLanesNumber; // lanes
    int16_t mLaneWidth;            // lane width
    int16_t unused1;
    // the movement shares the lanes of its neighbour by the user's setting
    uint8_t mIsSharedBySettings;
    uint8_t pad4;
    int16_t mIdealFlow;                            // ideal saturation flow per lane
    int16_t mLeadingDetectorPositionPlusSize;      // far end of the farthest extending detector
    int16_t mTrailingDetectorPosition;             // near end of the nearest extending detector
    IndexedArray<SIM_Overridable, 0, 1> mFfLT1000; // protected and permitted left-turn factor
    int32_t unused2;
    int16_t mTurnSpeed; // turning speed
    int16_t unused3;
    int16_t mPeakHourFactor; // peak hour factor
    int16_t growthFactor;    // growth factor
    int32_t unused4;
    int32_t mLaneGroupDelay;
    int16_t stops;
    int16_t unused;
    int16_t vehsCutoff;
    uint8_t pad5[2];
    int32_t unused4a;
    int16_t unused5;
    int16_t lostTime10; // yellow, all-red and adjustment, tenths of a second
    SIM_ControlPhaseIds mControlPhaseIds;
    int32_t unused6;
    int32_t maxTravelTimeOld;               // travel time from the leading detector
    int32_t crossTravelTimeOld;             // travel time across the detection zone
    IndexedArray<int16_t, 1, 9> wtFact;     // by approach
    IndexedArray<int16_t, 1, 9> fromVol;    // by approach
    SIM_PhaseIdsBlock mExtendPhaseIdsBlock; // the phases that the detectors extend
    int32_t mLGSwitchPhase;                 // switch phase; 0: none
    SIM_Overridable mLaneUtilFactorOv;      // lane utilisation factor in hundredths
    SIM_Overridable mFfRT1000;              // protected right-turn factor
    int32_t FFRT1000Perm;
    SIM_Overridable mSatFlowRateProt; // protected saturation flow
    SIM_Overridable mSatFlowRatePerm; // permitted saturation flow
    SIM_Overridable mSatFlowRateRTOR; // right-turn-on-red saturation flow
    int32_t FNotUsed;
    SIM_Overridable mFheadwayFact; // headway factor in percent
    int32_t mLGTotalVolume;        // total adjusted volume of the lane group
    uint8_t mNoRTOR;               // right turn on red not allowed
    uint8_t cOldRightChannel;      // right channel of old files
    uint8_t pad6[6];
    double FRPB;
    double FLPB;
    SIM_Overridable FTC;
    SIM_Overridable FTF;
    int32_t blockDelay;
    int32_t mLaneGroupAlignment;       // 0 "Left", 1 "Right", 2 "L-NA", 3 "R-NA"
    int32_t mEnterBlockedIntersection; // 0 No, 1 Yes, 2 one vehicle, 3 two vehicles
    SIM_Overridable FPercShared;       // percent of the volume that shares
    int32_t mDetectsNumber;            // detectors in use, 0..5
    ShortText<15> DetectTemplate; // detector template name, a length byte and up to 15 characters
    IndexedArray<DetectorRecord, 0, 4> mLaneGroupDetects; // 5 detector records of 16 bytes
    int32_t mLostTimeAdjust;                              // lost-time adjustment in tenths
    uint8_t mIsFlashingYellowArrow; // the movement runs a flashing yellow arrow
    uint8_t pad8[3];
    int32_t mInitialQueue;        // item itInitialQueue
    int32_t mHCMPlatoonRatioDiff; // item itHCM2010PlatoonRatio
    SIM_Overridable mHCM2010RTORVolume;
    SIM_Overridable mHCM2010BlockageTimeOrPlatoonRatio;
    uint8_t mHCM2010FlagDidUserChangeValue;
    uint8_t pad9[3];
    int32_t mUpstreamFilteringFactor;       // item itUpstreamFilteringFactor
    int32_t mStartUpLostTimeDiff;           // start-up lost time less 2.0 s, in tenths
    uint8_t mHCM2010RightTurnLaneInfluence; // item itHCM2010RightTurnInfluence
    uint8_t mHCM2010RightTurnLaneInfluence_DidUserChange;
    uint8_t pad10[2];
    double mHCM2010TWSC_CriticalHeadway;
    uint8_t mHCM2010TWSC_UserChangedCriticalHeadway;
    uint8_t pad11[7];
    double mHCM2010TWSC_CriticalHeadwayStage1;
    uint8_t mHCM2010TWSC_UserChangedCriticalHeadwayStage1;
    uint8_t pad12[7];
    double mHCM2010TWSC_CriticalHeadwayStage2;
    uint8_t mHCM2010TWSC_UserChangedCriticalHeadwayStage2;
    uint8_t pad13[7];
    double mHCM2010TWSC_FollowUpHeadway;
    uint8_t mHCM2010TWSC_UserChangedFollowUpHeadway;
    uint8_t pad14[7];
    int32_t mHCM6thInitialQueue;
    int32_t mHCM6thPlatoonRatioDiff; // item itHCM6thPlatoonRatio
    SIM_Overridable mHCM6thRTORVolume;
    SIM_Overridable mHCM6thBlockageTimeOrPlatoonRatio;
    uint8_t mHCM6thFlagDidUserChangeValue;
    uint8_t pad15[3];
    int32_t mHCM6thUpstreamFilteringFactor;
    int32_t mHCM6thStartUpLostTimeDiff;
    uint8_t mHCM6thRightTurnLaneInfluence; // item itHCM6thRightTurnInfluence
    uint8_t mHCM6thRightTurnLaneInfluence_DidUserChange;
    uint8_t pad16[2];
    double mHCM6thTWSC_CriticalHeadway;
    uint8_t mHCM6thTWSC_UserChangedCriticalHeadway;
    uint8_t pad17[7];
    double mHCM6thTWSC_CriticalHeadwayStage1;
    uint8_t mHCM6thTWSC_UserChangedCriticalHeadwayStage1;
    uint8_t pad18[7];
    double mHCM6thTWSC_CriticalHeadwayStage2;
    uint8_t mHCM6thTWSC_UserChangedCriticalHeadwayStage2;
    uint8_t pad19[7];
    double mHCM6thTWSC_FollowUpHeadway;
    uint8_t mHCM6thTWSC_UserChangedFollowUpHeadway;
    uint8_t mHCM6thUnsigDelayChooseToInclude;
    uint8_t pad20[6];
    int32_t mHCM6thIntUnsigDelayN; // item itHCM6thUnSigDelay
    SIM_Overridable mHCM6thNumberOfLanesOpenDuringWorkZone;
    int32_t iTIADevelopmentVolume; // development volume of the traffic impact study
    uint8_t futureUse[28];         // reserved, written as stored
};
static_assert(sizeof(LaneGroupBlock) == 640);
static_assert(offsetof(LaneGroupBlock, mIsSharedBySettings) == 64);
static_assert(offsetof(LaneGroupBlock, mPeakHourFactor) == 88);
static_assert(offsetof(LaneGroupBlock, unused5) == 112);
static_assert(offsetof(LaneGroupBlock, mLGSwitchPhase) == 212);
static_assert(offsetof(LaneGroupBlock, mLGTotalVolume) == 248);
static_assert(offsetof(LaneGroupBlock, mInitialQueue) == 408);
static_assert(offsetof(LaneGroupBlock, mHCM2010RightTurnLaneInfluence_DidUserChange) == 437);
static_assert(offsetof(LaneGroupBlock, mHCM2010TWSC_UserChangedCriticalHeadwayStage2) == 480);
static_assert(offsetof(LaneGroupBlock, mHCM6thFlagDidUserChangeValue) == 520);
static_assert(offsetof(LaneGroupBlock, mHCM6thUnsigDelayChooseToInclude) == 593);

#pragma pack(pop)
