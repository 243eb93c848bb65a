// A road network as tables, each kind of thing with a table of named properties. The program
// creates and seeds them and keeps its own network in objects.
#include "DBSchema.h"

namespace {

constexpr const char* kUpToCatalogue = R"sql(
CREATE TABLE [rlPointType] (
  [PointTypeID] integer NOT NULL, [PointID] integer NOT NULL, [TypeID] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [rlPointPointType] (
  [PointPointTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [PointID] integer NOT NULL, [PointTypeID] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [rlLaneMovementModeOfTransport] (
  [LaneMovementModeOfTransportID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LaneMovementID] integer NOT NULL,
  [ModeOfTransportID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [rlLaneMovement] (
  [LaneMoveRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LaneRecID] integer NOT NULL, [MoveRecID] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LaneRecID]) REFERENCES [Lane]([LaneRecID]),
  FOREIGN KEY ([MoveRecID]) REFERENCES [Movement]([MoveRecID]));

CREATE TABLE [rlLaneModeOfTransport] (
  [LaneModeOfTransport] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LaneID] integer NOT NULL,
  [ModeOfTransportID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([ModeOfTransportID]) REFERENCES [luModeOfTransport]([MTRecID]));

CREATE TABLE [luUsageType] (
  [UsageTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [UsageType] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);
INSERT INTO `luUsageType` ([UsageTypeID], [UsageType]) VALUES
  (1, 'General purpose vehicular'), (2, 'Transit'), (3, 'Bicycle'), (4, 'Rail');

CREATE TABLE [luPropertyType] (
  [PropTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [PropName] nvarchar(50) NOT NULL COLLATE NOCASE,
  [PropDesc] nvarchar(150) COLLATE NOCASE, [DefaultValue] nvarchar(50) COLLATE NOCASE,
  [PropSrc] nvarchar(150) COLLATE NOCASE, [Comment] nvarchar(150) COLLATE NOCASE);
)sql";

constexpr const char* kAfterCatalogue = R"sql(
CREATE TABLE [luPointType] (
  [PointTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [PointType] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [luNodeType] (
  [NodeTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NodeType] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);
INSERT INTO `luNodeType` ([NodeTypeID], [NodeType]) VALUES
  (1, 'General purpose'), (2, 'Pedestrian corner'), (3, 'Pedestrian median refuge island');

CREATE TABLE [luModeOfTransport] (
  [MTRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [Mode] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);
INSERT INTO `luModeOfTransport` ([MTRecID], [Mode]) VALUES
  (1, 'Vehicular'), (2, 'Pedestrian'), (3, 'Bicycle'), (4, 'Vehicular'), (5, 'Pedestrian'), (6, 'Bicycle');

CREATE TABLE [luIntersectionType] (
  [IntersectionTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [IntersectionType] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);
INSERT INTO `luIntersectionType` ([IntersectionTypeID], [IntersectionType]) VALUES
  (0, 'Signalized'), (1, 'Enter/Exit'), (2, 'Bend'), (3, 'Signed'), (4, 'Roundabout');

CREATE TABLE [luApproachType] (
  [ApprTypeID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [ApprType] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE);
INSERT INTO `luApproachType` ([ApprTypeID], [ApprType]) VALUES
  (1, 'General purpose vehicular'), (2, 'Pedestrian crosswalk'), (3, 'Pedestrian sidewalk');

CREATE TABLE [VolumeLaneMovement] (
  [VolLaneMoveRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LaneMoveRecID] integer NOT NULL, [Volume] integer NOT NULL,
  [MTRecID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LaneMoveRecID]) REFERENCES [rlLaneMovement]([LaneMoveRecID]),
  FOREIGN KEY ([MTRecID]) REFERENCES [luModeOfTransport]([MTRecID]));

CREATE TABLE [VehiclePaths] (
  [RecID] float, [RecordName] nvarchar(255) COLLATE NOCASE, [IntID] float, [SourceNodeID] float, [DestNodeID] float,
  [Approach] float, [Lane] float, [X0] float, [Y0] float, [Z0] float, [X1] float, [Y1] float, [Z1] float, [X2] float,
  [Y2] float, [Z2] float, [X3] float, [Y3] float, [Z3] float, [X4] nvarchar(255) COLLATE NOCASE,
  [Y4] nvarchar(255) COLLATE NOCASE, [Z4] nvarchar(255) COLLATE NOCASE, [X5] nvarchar(255) COLLATE NOCASE,
  [Y5] nvarchar(255) COLLATE NOCASE, [Z5] nvarchar(255) COLLATE NOCASE, [X6] nvarchar(255) COLLATE NOCASE,
  [Y6] nvarchar(255) COLLATE NOCASE, [Z6] nvarchar(255) COLLATE NOCASE, [X7] nvarchar(255) COLLATE NOCASE,
  [Y7] nvarchar(255) COLLATE NOCASE, [Z7] nvarchar(255) COLLATE NOCASE);

CREATE TABLE [Point] (
  [PointID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [X] integer NOT NULL, [Y] integer NOT NULL, [Z] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [NodeProperty] (
  [NodePropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NodeRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([NodeRecID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Node] (
  [NodeRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [IntRecID] integer NOT NULL, [CentroidID] integer NOT NULL,
  [NodeTypeID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([IntRecID]) REFERENCES [Intersection]([IntRecID]),
  FOREIGN KEY ([CentroidID]) REFERENCES [Point]([PointID]),
  FOREIGN KEY ([NodeTypeID]) REFERENCES [luNodeType]([NodeTypeID]));

CREATE TABLE [NetworkProperty] (
  [NetPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NetRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [IsPartOfKTDF] bit NOT NULL DEFAULT 0,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([NetRecID]) REFERENCES [Network]([NetRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Network] (
  [NetRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [FilePath] nvarchar(255) NOT NULL COLLATE NOCASE,
  [ProcessID] integer, [Comment] nvarchar(50) COLLATE NOCASE);

CREATE TABLE [MovementProperty] (
  [MovePropID] integer NOT NULL, [MoveRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  PRIMARY KEY ([MovePropID]),
  FOREIGN KEY ([MoveRecID]) REFERENCES [Movement]([MoveRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Movement] (
  [MoveRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [SrcNodeRecID] integer NOT NULL, [CurNodeRecID] integer NOT NULL,
  [DestNodeRecID] integer NOT NULL, [DirectionTag] nvarchar(50) NOT NULL COLLATE NOCASE,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([SrcNodeRecID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([CurNodeRecID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([DestNodeRecID]) REFERENCES [Node]([NodeRecID]));

CREATE TABLE [LinkProperty] (
  [LinkPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LinkRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LinkRecID]) REFERENCES [Link]([LinkRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Link] (
  [LinkRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [FromIntRecID] integer NOT NULL, [ToIntRecID] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([FromIntRecID]) REFERENCES [Intersection]([IntRecID]),
  FOREIGN KEY ([ToIntRecID]) REFERENCES [Intersection]([IntRecID]));

CREATE TABLE [LaneProperty] (
  [LanePropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LaneRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LaneRecID]) REFERENCES [Lane]([LaneRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [LaneGroupProperty] (
  [LGPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [LGRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LGRecID]) REFERENCES [LaneGroup]([LGRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [LaneGroup] (
  [LGRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [ApprRecID] integer NOT NULL, [MoveRecID] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([ApprRecID]) REFERENCES [Approach]([ApprRecID]),
  FOREIGN KEY ([MoveRecID]) REFERENCES [Movement]([MoveRecID]));

CREATE TABLE [Lane] (
  [LaneRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [EntryPointID] integer NOT NULL, [ExitPointID] integer NOT NULL,
  [LGRecID] integer, [UsageTypeID] integer, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([LGRecID]) REFERENCES [LaneGroup]([LGRecID]),
  FOREIGN KEY ([UsageTypeID]) REFERENCES [luUsageType]([UsageTypeID]));

CREATE TABLE [IntersectionProperty] (
  [IntPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [IntRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([IntRecID]) REFERENCES [Intersection]([IntRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Intersection] (
  [IntRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [IntNumber] integer NOT NULL, [AltRecID] integer NOT NULL,
  [IntType] integer NOT NULL, [CentroidPointID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([AltRecID]) REFERENCES [PontaraData_Alternative]([AltRecID]),
  FOREIGN KEY ([IntType]) REFERENCES [luIntersectionType]([IntersectionTypeID]),
  FOREIGN KEY ([CentroidPointID]) REFERENCES [Point]([PointID]));

CREATE TABLE [GraphicsPtCnt] (
  [RecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [Node] integer, [Appr] integer, [NodeType] integer,
  [Desc] nvarchar(100) COLLATE NOCASE, [Count] integer NOT NULL);

CREATE TABLE [GphxPts] (
  [PointID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [Node] integer, [Approach] integer, [NodeType] integer,
  [Lane] integer, [X] integer NOT NULL, [Y] integer NOT NULL, [Z] integer NOT NULL,
  [Description] nvarchar(100) NOT NULL COLLATE NOCASE);

CREATE TABLE [CrosswalkProperty] (
  [CrosswalkPropertyID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [CrosswalkID] integer NOT NULL,
  [PropTypeID] integer NOT NULL, [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([CrosswalkID]) REFERENCES [Crosswalk]([CrosswalkID]));

CREATE TABLE [Crosswalk] (
  [CrosswalkID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [EndNodeID] integer NOT NULL, [EndNodeID2] integer NOT NULL,
  [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([EndNodeID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([EndNodeID2]) REFERENCES [Node]([NodeRecID]));

CREATE TABLE [ApproachProperty] (
  [ApprPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [ApprRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([ApprRecID]) REFERENCES [Approach]([ApprRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [Approach] (
  [ApprRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [SrcNodeRecID] integer NOT NULL, [DestNodeRecID] integer NOT NULL,
  [ApprTypeID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([SrcNodeRecID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([DestNodeRecID]) REFERENCES [Node]([NodeRecID]),
  FOREIGN KEY ([ApprTypeID]) REFERENCES [luApproachType]([ApprTypeID]));

CREATE TABLE [AlternativeProperty] (
  [AltPropID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [AltRecID] integer NOT NULL, [PropTypeID] integer NOT NULL,
  [Value] nvarchar(500) NOT NULL COLLATE NOCASE, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([AltRecID]) REFERENCES [PontaraData_Alternative]([AltRecID]),
  FOREIGN KEY ([PropTypeID]) REFERENCES [luPropertyType]([PropTypeID]));

CREATE TABLE [PontaraData_Alternative] (
  [AltRecID] integer PRIMARY KEY AUTOINCREMENT NOT NULL, [NetRecID] integer NOT NULL, [Comment] nvarchar(50) COLLATE NOCASE,
  FOREIGN KEY ([NetRecID]) REFERENCES [Network]([NetRecID]));
)sql";

} // namespace

std::string schema::NetworkModelTables() {
    return kUpToCatalogue + PropertyCatalogueRows() + kAfterCatalogue;
}

std::string schema::NetworkModelViews() {
    return R"sql(
CREATE VIEW ApproachPropertyView AS
  SELECT a.ApprRecID, t.PropName, p.Value FROM ApproachProperty p
  JOIN luPropertyType t ON t.PropTypeID = p.PropTypeID JOIN Approach a ON a.ApprRecID = p.ApprRecID;

CREATE VIEW LanePropertyView AS
  SELECT l.LaneRecID, t.PropName, p.Value FROM Lane l
  JOIN LaneProperty p ON p.LaneRecID = l.LaneRecID JOIN luPropertyType t ON t.PropTypeID = p.PropTypeID;

CREATE VIEW LinkIntersectionNumberView AS
  SELECT l.LinkRecID, f.IntNumber, t.IntNumber AS Expr2, l.Comment FROM Link l
  JOIN Intersection f ON f.IntRecID = l.FromIntRecID JOIN Intersection t ON t.IntRecID = l.ToIntRecID;
)sql";
}
