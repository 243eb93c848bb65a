#pragma once
#include "PonLaneGroupUnit.h"
#include "PonMainDM.h"
#include "PonTIAIntegrationDM.h"
#include "Progress.h"
#include "StudyTown.h"
#include "TIAStatements.h"
#include "TIATrips.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

struct StudyFixture : testing::Test, IEditorHost {
    StudyFixture() {
        net.ClearUpdate();
        MakeStudyTown(net);
        study.ReadStudy(std::nullopt);
        dm.PossMove = DoBuildMovementTable(net);
    }
    ITrafficImpact* TrafficImpact() override { return &study; }

    int Develop(const std::string& name, const std::vector<int>& origins,
                const std::vector<int>& driveways, TripGeneration trips) {
        TDevelopment development;
        development.Name = name;
        dm.dmTIADevelopment.DoDevelopmentInsert(development);
        const int id = dm.dmTIADevelopment.FCurrentDevelopment.ID;
        for (const int node : origins) Trips(id).AddSitePoint(SiteKind::Origin, node);
        for (const int node : driveways) Trips(id).AddSitePoint(SiteKind::Driveway, node);
        dm.InsManualTG(id, trips);
        Trips(id).DoCalcRoutes(silent);
        Trips(id).DoCalcDistribution();
        return id;
    }
    // 100 trips in and 70 out over the routes, and 30 that pass by.
    int Mall() {
        const int id = Develop("Mall", {11, 13}, {20}, TripGeneration::Of(130, 100, 30));
        dm.Run(qryUpdatePassByTIADev, true, id);
        return id;
    }
    // To the south of a street, where nobody was counted; answers its end.
    int DrawDriveway(PointInfo junction) {
        const PointInfo end{junction.x, junction.y - 300, 0};
        net.AddLine(LineBetween(junction, end), false);
        const int node = net.NodeInPoint(junction);
        {
            const NodeEdit edit(*net.NetNode(node), {dirLane});
            NetworkBuilder(net).Leg(node, "EB", {0, 0}, {1, 0}, {1, 0});
            NetworkBuilder(net).Leg(node, "WB", {1, 0}, {1, 0}, {0, 0});
            NetworkBuilder(net).Leg(node, "NB", {1, 0}, {0, 0}, {1, 0});
        }
        dm.PossMove = DoBuildMovementTable(net);
        return net.NodeInPoint(end);
    }
    DevelopmentTrips Trips(int development) { return {dm, net, development}; }
    void Save() {
        CalcMovementVolumes(dm, net);
        study.SaveTIAFile(net);
        net.WriteTIAVolumeStructure(true);
    }

    // "2 EBR": 94, for each lane group that has a development volume
    std::map<std::string, int> Volumes() const {
        std::map<std::string, int> volumes;
        for (int node = 1; node <= 4; ++node)
            for (const std::string leg : {"NB", "SB", "EB", "WB"})
                for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
                    if (const TCLaneGroup* group =
                            net.NetNode(node)->GetLG(NetworkBuilder::Slot(leg), movement);
                        group && group->iTIADevelopmentVolume)
                        volumes[std::to_string(node) + " " + leg + "LTR"[movement - LN_LEFT_TURN]] =
                            group->iTIADevelopmentVolume;
        return volumes;
    }
    std::vector<double> Column(const char* statement, const char* column, auto... arguments) {
        std::vector<double> values;
        for (const SqlRow& row : dm.Rows(statement, arguments...))
            values.push_back(row.Real(column));
        return values;
    }

    TdmMain database;
    TrafficImpactStudy study{database.conSqlite};
    TdmTIA& dm = study.dmTIA;
    TSNetwork net{*this};
    IProgress silent;
};

// Inbound 600 : 200 of 100 trips, outbound 450 : 50 of 70, pass-by 640 : 360 of 30.
inline const std::map<std::string, int> kMallVolumes = {
    {"1 EBT", 75},  {"1 WBT", 63}, {"2 EBR", 75 + 19}, {"2 EBT", -19}, {"2 WBL", 11},
    {"2 WBT", -11}, {"2 SBT", 25}, {"2 NBL", 63 + 11}, {"2 NBR", 19},  {"2 NBT", 7},
    {"3 EBT", 25},  {"3 WBT", 7},  {"4 EBR", 25},      {"4 NBL", 7}};
