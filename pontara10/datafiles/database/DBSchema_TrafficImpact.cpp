// Traffic impact analyses (TIA): developments with their alternatives, phases and land uses;
// origins, driveways and routes; the turning volumes that come of them. Nearly every row names its
// analysis (TIA_ID) and its development (DevID).
#include "DBSchema.h"

std::string schema::TrafficImpactTables() {
    return R"sql(
CREATE TABLE [UpToLU] (
  [LandUseID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [UpToID] integer NOT NULL, [AlternativeID] integer NOT NULL,
  [ITECode] integer NOT NULL, [LandUseName] nvarchar(50) NOT NULL COLLATE NOCASE, [Size] REAL NOT NULL,
  [Units] nvarchar(50) NOT NULL COLLATE NOCASE, [Entering] integer NOT NULL, [Exiting] integer NOT NULL,
  [Total] integer NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [Unadjusted] (
  [UnadjustedID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL, [PhaseID] integer NOT NULL,
  [TimeFrameID] integer NOT NULL, [Entering] integer NOT NULL, [Exiting] integer NOT NULL, [Total] integer NOT NULL,
  [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TotalVolume] (
  [TotalVolumeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL, [PhaseID] integer NOT NULL,
  [TimeFrameID] integer NOT NULL, [Entering] integer NOT NULL, [Exiting] integer NOT NULL, [Total] integer NOT NULL,
  [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TotalGrid] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LineName] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Entering] integer NOT NULL, [Exiting] integer NOT NULL, [Total] integer NOT NULL, [DevID] integer NOT NULL,
  [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TimeFrame] (
  [TimeFrameName] nvarchar(60) NOT NULL COLLATE NOCASE, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAVolume] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DevID] integer NOT NULL,
  [RouteID] integer NOT NULL, [NodeID] integer NOT NULL, [ApprID] integer NOT NULL, [UTurnInitial] integer NOT NULL,
  [L2Initial] integer NOT NULL, [LeftInitial] integer NOT NULL, [ThruInitial] integer NOT NULL,
  [RightInitial] integer NOT NULL, [R2Initial] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([RouteID]) REFERENCES [TIARouting]([RouteID]));

CREATE TABLE [TIAVols] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DevID] integer NOT NULL,
  [NodeID] integer NOT NULL, [ApprID] integer NOT NULL, [UTurnTIA] integer NOT NULL, [L2TIA] integer NOT NULL,
  [LeftTIA] integer NOT NULL, [ThruTIA] integer NOT NULL, [RightTIA] integer NOT NULL, [R2TIA] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIATrips] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TotalTrips] integer NOT NULL, [TripsIn] integer NOT NULL,
  [TripsOut] integer NOT NULL);

CREATE TABLE [TIAHarbek] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  [InputEnterVol] integer NOT NULL, [InputExitVol] integer NOT NULL, [InputTotalVol] integer NOT NULL,
  [PassByEnter] integer NOT NULL, [PassByExit] integer NOT NULL, [PassByVol] integer NOT NULL,
  [TotalEnterVol] integer NOT NULL, [TotalExitVol] integer NOT NULL, [TotalVol] integer NOT NULL,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIATripDist] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [RouteID] integer NOT NULL,
  [OriginID] integer NOT NULL, [DrivewayID] integer NOT NULL, [DevID] integer NOT NULL,
  [Route] nvarchar(100) NOT NULL COLLATE NOCASE, [TripPerc] float NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([RouteID]) REFERENCES [TIARouting]([RouteID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIATripAssn] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [RouteID] integer NOT NULL,
  [OriginID] integer NOT NULL, [DrivewayID] integer NOT NULL, [DevID] integer NOT NULL,
  [Route] nvarchar(100) NOT NULL COLLATE NOCASE, [Volume] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([RouteID]) REFERENCES [TIARouting]([RouteID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIATotalVolume] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [NodeID] integer NOT NULL,
  [ApprID] integer NOT NULL, [UTurnTIA] integer NOT NULL, [L2TIA] integer NOT NULL, [LeftTIA] integer NOT NULL,
  [ThruTIA] integer NOT NULL, [RightTIA] integer NOT NULL, [R2TIA] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIARouting] (
  [RouteID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [OriginID] integer NOT NULL, [DrivewayID] integer NOT NULL,
  [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL, [Route] nvarchar(200) NOT NULL COLLATE NOCASE, [Hide] bit NOT NULL,
  [Define] bit NOT NULL, [Inbound] bit NOT NULL, [VolNodeID] integer NOT NULL, [Vol] integer NOT NULL,
  [PBNodeID] integer NOT NULL, [TypedPerc] float,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIARoutePaths] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  [RouteID] integer NOT NULL, [NodeID] integer NOT NULL, [RtOrder] integer NOT NULL,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([RouteID]) REFERENCES [TIARouting]([RouteID]));

CREATE TABLE [TIAPassByVolumes] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DevID] integer NOT NULL,
  [NodeID] integer NOT NULL, [ApprID] integer NOT NULL, [UTurnTIA] integer NOT NULL, [L2TIA] integer NOT NULL,
  [LeftTIA] integer NOT NULL, [ThruTIA] integer NOT NULL, [RightTIA] integer NOT NULL, [R2TIA] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIAPassByDist] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DrivewayID] integer NOT NULL,
  [DevID] integer NOT NULL, [NodeID] integer NOT NULL, [ApprID] integer NOT NULL,
  [DrivewayDesc] nvarchar(100) COLLATE NOCASE, [Direction] nvarchar(50) NOT NULL COLLATE NOCASE, [PercInOut] float NOT NULL,
  [Omit] bit NOT NULL, [Typed] bit NOT NULL DEFAULT 0, [FromNodeID] integer NOT NULL DEFAULT 0,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIAPassByAssn] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DrivewayID] integer NOT NULL,
  [DevID] integer NOT NULL, [NodeID] integer NOT NULL, [ApprID] integer NOT NULL,
  [DrivewayDesc] nvarchar(100) COLLATE NOCASE, [Direction] nvarchar(50) NOT NULL COLLATE NOCASE, [Volume] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIAOrigin] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [OriginID] integer NOT NULL,
  [DevID] integer NOT NULL, [NodeID] integer NOT NULL, [OriginDesc] nvarchar(100) COLLATE NOCASE,
  [OriginVol] integer NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIALinkOD] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NodeID] integer NOT NULL, [ApprID] integer NOT NULL,
  [Direction] nvarchar(50) NOT NULL COLLATE NOCASE, [FromVol] integer NOT NULL);

CREATE TABLE [TIAFutureScenario] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [Year] integer NOT NULL,
  [GrowthRate] float NOT NULL, [Selected] bit NOT NULL,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIADriveway] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [DrivewayID] integer NOT NULL,
  [DevID] integer NOT NULL, [NodeID] integer NOT NULL, [DrivewayDesc] nvarchar(100) COLLATE NOCASE,
  [Approach] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]));

CREATE TABLE [TIADev] (
  [DevID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [TIA_ID] integer NOT NULL, [Name] nvarchar(50) COLLATE NOCASE,
  [Desc] nvarchar(500) COLLATE NOCASE, [Owner] nvarchar(50) COLLATE NOCASE, [Designer] nvarchar(50) COLLATE NOCASE,
  [Engineer] nvarchar(50) COLLATE NOCASE, [Builder] nvarchar(50) COLLATE NOCASE, [Analyst] nvarchar(50) COLLATE NOCASE,
  [ODate] datetime, [ADate] datetime, [P1_X] integer NOT NULL DEFAULT 0, [P1_Y] integer NOT NULL DEFAULT 0,
  [P2_X] integer NOT NULL DEFAULT 0, [P2_Y] integer NOT NULL DEFAULT 0, [Include] bit NOT NULL DEFAULT 1,
  [RouteTime] bit NOT NULL DEFAULT 0, [TGFileName] nvarchar(255) COLLATE NOCASE, [TIAData_PassBy] bit NOT NULL DEFAULT 0,
  [TGAlternative] nvarchar(50), [TGPhase] nvarchar(70), [TGTimeFrame] nvarchar(60),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIA] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [ProcessID] integer, [FilePath] nvarchar(255) NOT NULL COLLATE NOCASE);

CREATE TABLE [TFUp] (
  [TimeFrameID] integer NOT NULL, [AlternativeID] integer NOT NULL, [UpToID] integer NOT NULL,
  [TimeFrameName] nvarchar(60) NOT NULL COLLATE NOCASE, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TFPhs] (
  [TimeFrameID] integer NOT NULL, [AlternativeID] integer NOT NULL, [PhaseID] integer NOT NULL,
  [TimeFrameName] nvarchar(60) NOT NULL COLLATE NOCASE, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TFAlt] (
  [TimeFrameID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL,
  [TimeFrameName] nvarchar(60) NOT NULL COLLATE NOCASE, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAData_Phase] (
  [PhaseID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL,
  [PhaseName] nvarchar(50) NOT NULL COLLATE NOCASE, [CompDate] datetime NOT NULL COLLATE NOCASE DEFAULT (CURRENT_TIMESTAMP),
  [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAData_PassBy] (
  [PassByID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL, [PhaseID] integer NOT NULL,
  [TimeFrameID] integer NOT NULL, [Entering] integer NOT NULL, [Exiting] integer NOT NULL, [Total] integer NOT NULL,
  [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAData_LandUse] (
  [LandUseID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL, [PhaseID] integer,
  [ITECode] integer NOT NULL, [LandUseName] nvarchar(50) NOT NULL COLLATE NOCASE, [Size] REAL NOT NULL,
  [Units] nvarchar(50) NOT NULL COLLATE NOCASE, [Entering] integer NOT NULL, [Exiting] integer NOT NULL,
  [Total] integer NOT NULL, [HarbekDBID] integer NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [LUVolume] (
  [LUVolumeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL,
  [TimeFrameName] nvarchar(60) COLLATE NOCASE, [Entering] integer NOT NULL, [Exiting] integer NOT NULL,
  [Total] integer NOT NULL, [HarbekDBID] integer NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [LUGrid] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LandUseID] integer NOT NULL, [ITECode] integer NOT NULL,
  [LandUse] nvarchar(50) NOT NULL COLLATE NOCASE, [Size] REAL NOT NULL, [Units] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Entering] integer NOT NULL, [Exiting] integer NOT NULL, [Total] integer NOT NULL, [DevID] integer NOT NULL,
  [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([LandUseID]) REFERENCES [TIAData_LandUse]([LandUseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAData_InternalCapture] (
  [InternalCaptureID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeID] integer NOT NULL,
  [PhaseID] integer NOT NULL, [TimeFrameID] integer NOT NULL, [Entering] integer NOT NULL, [Exiting] integer NOT NULL,
  [Total] integer NOT NULL, [DevID] integer NOT NULL, [TIA_ID] integer NOT NULL,
  FOREIGN KEY ([AlternativeID]) REFERENCES [TIAData_Alternative]([AlternativeID]),
  FOREIGN KEY ([PhaseID]) REFERENCES [TIAData_Phase]([PhaseID]),
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));

CREATE TABLE [TIAData_Alternative] (
  [AlternativeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AlternativeName] nvarchar(50) NOT NULL COLLATE NOCASE,
  [CompDate] datetime NOT NULL COLLATE NOCASE DEFAULT (CURRENT_TIMESTAMP), [DevID] integer NOT NULL,
  [TIA_ID] integer NOT NULL, [TGFileName] nvarchar(255) NOT NULL COLLATE NOCASE,
  FOREIGN KEY ([DevID]) REFERENCES [TIADev]([DevID]),
  FOREIGN KEY ([TIA_ID]) REFERENCES [TIA]([RecID]));
)sql";
}

std::string schema::TrafficImpactViews() {
    return R"sql(
CREATE VIEW vw_CheckVolume AS
  SELECT DevID, NodeID, ApprID, MAX(UTurnInitial) AS UTurnInitial, MAX(L2Initial) AS L2Initial,
    MAX(LeftInitial) AS LeftInitial, MAX(ThruInitial) AS ThruInitial, MAX(RightInitial) AS RightInitial,
    MAX(R2Initial) AS R2Initial
  FROM (SELECT DevID, NodeID, ApprID, SUM(UTurnInitial) AS UTurnInitial, SUM(L2Initial) AS L2Initial, SUM(LeftInitial) AS LeftInitial,
          SUM(ThruInitial) AS ThruInitial, SUM(RightInitial) AS RightInitial, SUM(R2Initial) AS R2Initial
        FROM TIAVolume GROUP BY NodeID, ApprID, RouteID)
  GROUP BY DevID, NodeID, ApprID;

CREATE VIEW vw_Driveways AS
  SELECT d.DevID, d.Name, w.DrivewayID, w.NodeID, w.DrivewayDesc, w.Approach
  FROM TIADev d JOIN TIADriveway w ON w.DevID = d.DevID WHERE d.Include = 1;

CREATE VIEW vw_TIAVolume AS
  SELECT TIA_ID, NodeID, ApprID, SUM(UTurnTIA) AS UTurnVol, SUM(L2TIA) AS L2Vol, SUM(LeftTIA) AS LeftVol,
    SUM(ThruTIA) AS ThruVol, SUM(RightTIA) AS RightVol, SUM(R2TIA) AS R2Vol
  FROM TIATotalVolume GROUP BY TIA_ID, NodeID, ApprID;
)sql";
}
