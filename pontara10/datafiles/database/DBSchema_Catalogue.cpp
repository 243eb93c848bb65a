// The properties that the tables of the network model may hold.
#include "DBSchema.h"
#include "SqlConnection.h"
#include <algorithm>
#include <sstream>

namespace {

// Properties under keys that follow each other, and where the program keeps their values.
struct PropertyGroup {
    int firstKey;
    const char *source, *names;
};
constexpr PropertyGroup kGroups[] = {
    {1, "TCNetwork",
     "MaxNodeID NetCycle MaxCycle MinCycle IncrCycle YellowTime AllRedTime MinGreen TravelSpeed "
     "RefTo VehLength Metric "
     "LostTime DefCntrl DetectMax DetectLast MaxExt MinExt TimeBefore TimeToReduce Walk DontWalk "
     "OldPerc HV PHF Peds Width "
     "FlowRate AttDXFOld AttDXF LinkOld crNode crNodeU MapBkOld Names OldNames ShowNm WidLink "
     "IntRadius IntURadius TSHorz "
     "TSVert TSPercent TSFlow FtPer4Pts NetMinX NetMaxX NetMinY NetMaxY NetScreenPt SampleFileFlag "
     "CurrPage OldDts Time "
     "TimeFrom TimeTo DOW ListBy Percentile SrcR SrcW Timing MinSplitThru MinSplit NetCurZone "
     "Growth ShowOpt NetFileVer "
     "NumPeds Ver32 MOECalc Before10 Duration10 DateDisp TimeDisp SimSpeed RTOR PedPhase RefPhase "
     "LeadLagOpt LoadRecalc "
     "MainStOrient TemplMovePhaseID DiagOld DiagNames Arrows MapNodeInfo MapDiagType PedSpeed "
     "MOECalcUnused LoadRecalcUnused "
     "Date DateFrom DateTo PixelScale WorldScale PtPixels PtWorld pMem AttBmpOld NetBmpFilename "
     "crNames crLink crDiag "
     "AnalysisPer RefCycle FixForceOff YieldPt LTAdj CWWidth Taper Blocked HVLenCoeffAdd "
     "CritGapDiff FUTimeDiff "
     "StopThreshSpdDiff CritMergeGapDiff TimeTrackDis HCMIterNumDiff HCMDecRateDiff HCMAccRateDiff "
     "HCMDistDiff LTEqFactDiff "
     "RTEqFactDiff HVEqFactDiff QueueLenPercDiff EmImpCO EmImpNOX EmImpVOC EmMetCO EmMetNOX "
     "EmMetVOC PhsWgtDelay UseFlow "
     "DetTempNum DetTemp_Num DetTemp_Name DetTemp_D_Pos DetTemp_D_Size DetTemp_D_Ch DetTemp_D_DT "
     "DetTemp_D_ET DetTemp_D_Del "
     "DetTemp_D_Q NetIsChg ToBack FileDesc Altern Analyst NetFileName SceneCenter TimeTrackAvail "
     "TimePlansList DetTempLd "
     "BmpLdOld "},
    {156, "TSNetwork", "NetCurChg NetChgFlag KTDFVer Locked FileLock NetOptSt "},
    {164, "Constant: Network",
     "MOVEID HV_CAR_LEN_RATIO HV_EQ_FACTOR CRIT_GAP FOLLOW_UP_TIME STOP_THRESH_SPD CRIT_MERGE_GAP "
     "QUEUE_LEN_PERC LT_CAR_EQ "
     "RT_CAR_EQ HCM_DEF_DECEL HCM_DEF_ACCEL DIST_BTW_VEH IT_NUM DET_DIST_FT DET_DIST_DM "
     "DET_SIZE_FT DET_SIZE_DM "},
    {182, "TCNode",
     "NodeCurChng NodeChgFlag OldPnt CBD NodeID NodeZone UnsigNdType RoundInsRadius RoundOutRadius "
     "RoundLanesNum RoundSpeed "
     "NodePt SneakPerCyc PedButton CWOldPedPerc CWUpSlopePerc CWPedSpeed BikeFlowRate UseUpSignal "
     "PedGrLessMxGr TurnVolAdj "
     "PermProtShare IgnoreUT Overlap NodeDesc BkClean "},
    {208, "TNode",
     "Nd_NodeID Nd_NdPt Nd_NdEl Nd_RtLinkAng Nd_NumPeds Nd_PedWait Nd_BR Nd_Overpass Nd_Dirty "},
    {217, "Constant: Node",
     "MIN_APPR_ID MAX_APPR_ID APPR_AZI SNEAK_PER_CYCLE PED_BUTTON MIN_RND_LN_WIDTH "},
    {223, "TLink",
     "LinkNodeID LinkApprID LinkLnNumAtExit LeftStorLnNum MainLnNum RightStorLnNum DirLnNum "
     "MergeRightLn RightSourceLn "
     "RightSourceAppr LeftPocketWidth RightPocketWidth TotalWidth LinkEntryRightOffset "
     "LinkExitRightOffset LeftLanesWidth "
     "MedianWidth MedianWidthUp LinkOffset LinkOffsetUp LfCurbAtUpNode LfCurbAtDownNode LinkExitPt "
     "LinkEntryPt LfJuncPt "
     "RtJuncPt ptL0 ptR0 RightStop LeftStop OutlinePts LfSidePts OutlineSI LfSideSI LinkExitToNode "
     "NodeToLinkEntry "
     "DownRTIToNodeDist UpNodeToRTIDist InputLinkLength LinkLength RTIDestNode RTIDestAppr "
     "RTICurveLen RTINodeExLaneEn "
     "RTIRTLaneStLaneEn PedEntLnTm PedExLnTm PedEntRLnTm PedExRLnTm IsRtConn IsLfConn RightLinkID "
     "LeftLinkID RtPt LfPt "
     "IsFree ExitCirc LinkPedNum LinkPedPhase PedWalkDur PedIsReady PedIsWaiting PedRemLife "
     "LinkPedIndex ZCoord LinkElev "
     "BRect Overpass BuiltOutRTI RTRadCenterPt RTOutStartRtPt RTOutEndRtPt RTOutStartLfPt "
     "RTOutEndLfPt RTOutRdJuncPt "
     "RTRightCurbRad RTLeftCurbRad PCStartAngle PCEndAngle PCMidStartAngle PCAngleStretch PCStartZ "
     "PCZCoeff RevLinkRTI "
     "RTInsideRtPt RTInsideRdJuncPt RTInsideLfPt RTILanesNum NotRTOnlyLanesNum RTSplitDist PedPts "
     "PedPathLen DestNodeID "
     "DestApprID UseOD VolUp VolDown VolTot VolAdd VolAddTop VolDest VolTotOD VolDestOD OrigDir "},
    {327, "Constant: Link", "SIM_DOWN_STREAM SIM_UP_STREAM "},
    {329, "TCApproach",
     "ApprDestNodeID ApproachID ApprSrcNodeID RevApprID ApprLinkDist ApprSpeed PercMidBlock Grade "
     "SignCtrl ApprLanesNum "
     "DropLeft OldNoRTOR VolDiag VolDiagMov ForcedAppID ApprHeadway SinkWtFact SinkVol LinkWgts "
     "MedType MedStor StorLen "
     "StorLanes TravelTime RndExLnID RtChanType RightRadius AppCurved BezPt1 BezPt2 RTAddLnNum "
     "LnChgDist MedWidth LinkOffset "
     "Appr_CWWid TWLTL Appr_Taper SN_Overlink SN_RelStat VD_SwPos VD_RelStat ApprFlags ConfCircLn "
     "PedVolCrossLeg "
     "RoundCritLeftHW RoundCritRightHW RoundFollowUpHW CW_LenDiff CW_Width CWLanesNum CWRTINum "
     "CWControlType CWPhase "
     "CWExitPermLTFlow CWExitPermRTFlow CWEnterRTORFlow CWLeftExitPedFlow CWRightCornerSizeA "
     "CWRightCornerSizeB "
     "CWRightCornerRadius CWRightCornerArea CWRightExitPedFlow CWRightSWPedFlow 85PercSpeed "
     "BikeFlow BikeCrossStWidth "
     "BikeLaneWidth BikePavedShouldWid BaySegLen ApprThruShare VehMedStor LinkUsed ApprName "
     "NewApprLanesNum "},
    {403, "Constant: Approach",
     "CONF_CIRC_LN HCM_PLAT_RATIO UP_FILT_FACT START_LOST_TM RT_CHAN_NONE RT_CHAN_YIELD "
     "RT_CHAN_MERGE RT_CHAN_STOP "
     "RT_CHAN_SIGNAL LG_LF_ALIGN LG_RT_ALIGN LG_LF_NOFORK_ALIGN LG_RT_NOFORK_ALIGN APPR_LN_NOT_SET "
     "DEF_PHS_BLK ApprDir "},
    {419, "TCLaneGroup",
     "LG_NodeID LG_ApprID LG_Dir LG_DestNodeID LG_DestApprID LG_Volume LG_Bus LG_ConflictPeds "
     "LG_Parking LG_ParkNum LG_HV "
     "LG_PHFAdjVol LG_ConflictBike LG_AssnSharedVol LG_LaneNum LG_LnWidth LG_IdealFlow "
     "LG_LeadDetPos LG_TrailDetPos "
     "LG_LTFactProt LG_LTFactPerm LG_TurnSpeed LG_PHF LG_Growth LG_Delay LG_Stops LG_Cutoff "
     "LG_LostTime LG_ControlPhase "
     "LG_SwitchPhase LG_Util LG_RTFactor LG_SatFlowPerm LG_SatFlowProt LG_SatFlowRTOR LG_Headway "
     "LG_TotVol LG_RTOR "
     "LG_RightBikeFact LG_LeftPedFact LG_BlockDelay LG_Align LG_EnterBlock LG_PercShared LG_NumDet "
     "LG_LostTimeAdj LG_Shared "
     "LG_MxTravTm LG_CrTravTm LG_WtFact LG_FromVol LG_ExtPhsBlk LG_FFRT1000Perm LG_RtChan LG_FTC "
     "LG_FTF LG_DetTemp LG_DetPos "
     "LG_DetSize LG_DetChan LG_DetType LG_DetExTick LG_DetDel LG_DetQ LG_Flash LG_InitQ "
     "LG_HCMPlatRatDif LG_HCMRTORVol "
     "LG_HCMBlck LG_HCMFlag LG_UpFilt LG_StUp LG_HCMRTInf LG_HCMRTInfUser LG_HCMCritHdwy "
     "LG_HCMUserCritHdwy LG_ABCritH "
     "LG_HCMTWSC_Stg1 LG_HCMTWSC_UserStg1 LG_ABCritStg1 LG_HCMTWSC_Stg2 LG_HCMTWSC_UserStg2 "
     "LG_ABCritStg2 LG_HCMTWSC_FUH "
     "LG_HCMTWSC_UserFUH LG_ABFUH LG_VolBack LG_PHFBack LG_RecLn LG_LnWidFact LG_HVFact "
     "LG_ApprGrdFact LG_PrkFact LG_BusFact "
     "LG_AreaFact LG_HCMActGr LG_HCMActGrCyc LG_HCMActVolCap "},
    {517, "TLane",
     "LaneID LnWidth LnOffset LnDir LnStorage LnTaper LnLength LnNumEntryCurve LnExitToCurveEntry "
     "LnExitToRTICurveEntry "
     "LnEntPt LnExPt MinDestLnID MaxDestLnID DetExtPh DetSwPh DetNum DetPos DetSize DetChan "
     "DetType DetExTick DetDelay "
     "DetQueue LnIsUp LnIsDown DwnLnVehNum posDown spdDown statDown VehID LnDestNodeID "
     "LnDestApprID DestCurve NP_DestLnID "
     "NP_SrcAppID NP_PathNdID NP_SrcLnID NP_CrvDir NP_LnExNdPathEnt NP_NdPathExLnEnt NP_Elev "
     "NP_LCBez NP_SrcLnEntDestLnEnt "
     "NP_CrvLen NP_SrcLnEntCrvEnt NP_RTLnStopLnEnt NP_SrcLnExDestLnEnt "},
    {565, "Constant: LinkLane",
     "WAIT_TOP_LINK_LN_ID WAIT_MID_LINK_LN_ID MX_LN_CURVE_ID NO_DEST_LN_ID NO_DEST_CURVE_ID "},
    {570, "",
     "IntAsscTo PointAssc CWLength PedClearTime PedAvgDelayGap PedYieldRate PedLOS PedAvgDelay "
     "PedProbDelayedCross "
     "PedCritHdwy PedCritHdwy2 PedGrpCritHdwy Volume Zone Description CWSignCrossed "
     "MedianIslandPresent CWLanesCrossed "
     "CWVolumeCrossed CWApproachRecID CWApproachIndexAssc. ApproachIDAssc. "},
    {596, "", "PedProbOfBlockedLane IntNo X Y Z "},
    {611, "", "PedCwTotalDelay PedWalkSpeed PedClearanceTime AvgVehHeadway CWPedVol "},
    {617, "", "ProcessID PedPlatooning PointAssoWith "},
};

struct PropertyDetails {
    int key;
    const char *description, *defaultValue, *source;
};
constexpr PropertyDetails kDetails[] = {
    {1, "Node count", "", "TCNetwork.mMaxNodeId"},
    {2, "Network cycle length (s)", "", "TCNetwork.netCycle"},
    {12, "Is metric (Y/N)", "", "TCNetwork.mIsMetric"},
    {158, "KTDF version", "", "TSNetwork.mKTDFVersion"},
    {164, "Movement IDs", "", "Constant: Network NEMA_MOVEMENT_IDS"},
    {208, "Node ID", "", "TNode.mNodeId"},
    {419, "Lane group node ID", "", "TCLaneGroup.mLaneGroupNodeId"},
    {570, "Intersection number associated to the crosswalk", "", ""},
    {596, "Pedestrian prob of blocked lane", "0", ""},
};

std::string TextOrNull(std::string_view text) {
    return text.empty() ? "NULL" : SqlText(text);
}

std::string Row(int key, const std::string& name, const PropertyGroup& group) {
    const auto known = std::ranges::find(kDetails, key, &PropertyDetails::key);
    const PropertyDetails details =
        known != std::end(kDetails) ? *known : PropertyDetails{key, "", "", group.source};
    return "(" + std::to_string(key) + ", " + SqlText(name) + ", " +
           TextOrNull(details.description) + ", " + TextOrNull(details.defaultValue) + ", " +
           TextOrNull(details.source) + ")";
}

} // namespace

std::string schema::PropertyCatalogueRows() {
    std::string rows;
    for (const PropertyGroup& group : kGroups) {
        std::istringstream names(group.names);
        int key = group.firstKey;
        for (std::string name; names >> name;)
            rows += (rows.empty() ? "" : ",\n") + Row(key++, name, group);
    }
    return "INSERT INTO `luPropertyType` ([PropTypeID], [PropName], [PropDesc], [DefaultValue], "
           "[PropSrc]) VALUES\n" +
           rows + ";\n";
}
