#include "PonDetectTemplUnit.h"
#include "PonTIAVolumes.h"
#include "RecordingHost.h"
#include "RegionalFormats.h"
#include "SmallTown.h"
#include <filesystem>
#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

// A second table of classes, as the simulation has one of its own.
template <typename Class> class Marked : public Class {
public:
    static inline int alive = 0;
    Marked() { ++alive; }
    ~Marked() override { --alive; }
};
template <typename Class> std::unique_ptr<TBaseClass> MakeMarked() {
    return std::make_unique<Marked<Class>>();
}

const ObjClasses& MarkedClasses() {
    static const ObjClasses classes = [] {
        ObjClasses marked = StoredClasses();
        marked.make[OT_NODE] = MakeMarked<TCNode>;
        marked.make[OT_BEND] = MakeMarked<TCBend>;
        marked.make[OT_SIGNAL] = MakeMarked<TCSignal>;
        marked.make[OT_UNSIG] = MakeMarked<TCUnsig>;
        marked.make[OT_APP] = MakeMarked<TCApproach>;
        marked.make[OT_LG] = MakeMarked<TCLaneGroup>;
        marked.make[OT_TIME_PLAN] = MakeMarked<TCTimePlan>;
        marked.make[OT_PHASE] = MakeMarked<TCPhase>;
        marked.make[OT_DETECT_TEMPLATE] = MakeMarked<TCDetectTemplate>;
        return marked;
    }();
    return classes;
}

// Objects of the network that are marked and that are not.
struct Census {
    int marked = 0, plain = 0;
    template <typename Class> void Count(const Class* object) {
        if (object) ++(dynamic_cast<const Marked<Class>*>(object) ? marked : plain);
    }
    explicit Census(const TCNetwork& net) {
        for (const auto& one : net.detectTemplates) Count(one.get());
        for (TCNode* node : net.Nodes()) {
            if (node->IsSignal())
                Count(static_cast<const TCSignal*>(node));
            else if (node->IsUnsig())
                Count(static_cast<const TCUnsig*>(node));
            else if (node->IsBend())
                Count(static_cast<const TCBend*>(node));
            else
                Count(node);
            Count(node->Plan());
            for (int phase = 1; node->Plan() && phase <= kMaxPhaseId; ++phase)
                Count(node->Plan()->GetCPhaseObject(phase));
            for (const auto& approach : node->mApproachs) {
                Count(approach.get());
                for (int movement = 1; approach && movement <= 6; ++movement)
                    Count(approach->GetLaneGroup(movement));
            }
        }
    }
};

void UseMetricUnits(bool metric) {
    RegionalFormats region = Regional();
    region.metric = metric;
    SetRegional(region);
}

TEST(NetworkTest, NetworksOfDifferentClassesAndUnitsLiveSideBySide) {
    const auto file =
        std::filesystem::temp_directory_path() / ("classes." + std::to_string(::getpid()) + ".pon");
    TCNetwork feet;
    MakeSmallTown(feet);
    ASSERT_TRUE(feet.SaveFile(file));
    UseMetricUnits(true);
    TCNetwork metric(MarkedClasses());
    MakeSmallTown(metric);
    UseMetricUnits(false);
    TCNetwork loaded(MarkedClasses()), copy(MarkedClasses()), back;
    ASSERT_EQ(loaded.LoadFile(file), TCNetwork::LoadResult::Loaded);
    std::filesystem::remove(file);
    std::filesystem::remove(TCNetwork::SideSettingsPath(file));
    copy.Assign(feet);
    back.Assign(metric);
    copy.Rebuild(OT_UNSIG, 1);
    copy.Rebuild(OT_SIGNAL, 5);
    copy.NetNode(2)->Plan()->CreateNewPhase(1);
    metric.NetNode(1)->Plan()->MakeUnique(1);

    for (const TCNetwork* net : {&metric, &loaded, &copy}) {
        EXPECT_GT(Census(*net).marked, 100);
        EXPECT_EQ(Census(*net).plain, 0);
    }
    for (const TCNetwork* net : {&feet, &back}) EXPECT_EQ(Census(*net).marked, 0);

    EXPECT_EQ(feet.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneWidth, 12);
    EXPECT_EQ(metric.GetApprch(1, 4)->GetLaneGroup(LN_THRU)->mLaneWidth, 36);
    EXPECT_TRUE(back.mIsMetric);
    EXPECT_FALSE(loaded.mIsMetric);
    EXPECT_EQ(metric.detectTemplates[0]->Detects[1].mDetectorSize, 60);
    EXPECT_EQ(copy.NetNode(2)->Plan()->mTimePlanNodeNumber, 1);
    EXPECT_EQ(&copy.GetApprch(1, 4)->Node(), copy.NetNode(1));
    EXPECT_EQ(back.NetNode(1)->Plan(), back.NetNode(2)->Plan());
}

TEST(NetworkTest, NothingIsLeftWhenNetworksEnd) {
    {
        TCNetwork net(MarkedClasses());
        MakeSmallTown(net);
        EXPECT_EQ(Marked<TCTimePlan>::alive, 1);
        net.setNode(1, nullptr);
        EXPECT_EQ(net.NetNode(2)->Plan()->mTimePlanNodeNumber, 1);
        net.setNode(2, nullptr);
        EXPECT_EQ(Marked<TCTimePlan>::alive, 0);
    }
    EXPECT_EQ(Marked<TCLaneGroup>::alive + Marked<TCPhase>::alive + Marked<TCNode>::alive, 0);
}

TEST(NetworkTest, NodesChangeTheirNumbers) {
    TCNetwork net;
    MakeSmallTown(net);
    EXPECT_EQ(net.GetFirstUnusedNodeID(), 6);
    net.ChangeNetNodeId(6, 2); // a free one
    EXPECT_EQ(net.NetNode(2), nullptr);
    EXPECT_EQ(net.NetNode(6)->mNodeId, 6);
    EXPECT_THAT(net.NetNode(1)->Plan()->NodeIds(), ElementsAre(1, 6));
    EXPECT_EQ(net.NetNode(1)->GetAdjacentNodeId(6), 6);
    EXPECT_EQ(net.GetApprch(6, 4)->mAppDestinNodeId, 6);

    net.ChangeNetNodeId(5, 1); // an exchange
    EXPECT_TRUE(net.NetNode(5)->IsSignal());
    EXPECT_TRUE(net.NetNode(1)->IsUnsig());
    EXPECT_THAT(net.NetNode(5)->Plan()->NodeIds(), ElementsAre(5, 6));
    EXPECT_EQ(net.NetNode(6)->GetAdjacentNodeId(4), 5);
    EXPECT_EQ(net.NetNode(32)->GetAdjacentNodeId(4), 1);
    EXPECT_THROW(net.ChangeNetNodeId(10000, 1), RangeError);

    RecordingHost host;
    TCNetwork copy(StoredClasses(), host);
    copy.Assign(net);
    for (TCNode* node : copy.Nodes()) node->CheckLinks();
    EXPECT_THAT(host.log, testing::IsEmpty());
}

TEST(NetworkTest, Zones) {
    TCNetwork net;
    MakeSmallTown(net);
    net.NetNode(1)->mNodeZone = "A";
    net.NetNode(2)->mNodeZone = "b";
    net.NetNode(4)->mNodeZone = "B";
    EXPECT_THAT(net.ListZones(), ElementsAre("A", "b", "East"));
    EXPECT_TRUE(net.NodeInZone(2, "A,B"));
    EXPECT_FALSE(net.NodeInZone(2, "A, B"));
    EXPECT_TRUE(net.NodeInZone(2, "%any%"));
    EXPECT_TRUE(net.IsIntInScope(4, "A", 4));
}

TEST(NetworkTest, NamesForLists) {
    TCNetwork net;
    MakeSmallTown(net);
    net.Build(OT_SIGNAL, 7);
    std::vector<std::string> texts;
    for (const auto& item : net.NodeNamesList(
             false, {SIG_STAT_TYPE, UNSIG_STAT_TYPE, NODE_NUM_STAT_TYPE, MULTI_STAT_TYPE}, "%any%"))
        texts.push_back(item.text);
    EXPECT_THAT(texts,
                ElementsAre("1: Rue du Ch\xE2teau & Main Street", "Rue du Ch\xE2teau & Main Street",
                            "2: Oak Avenue & Main Street", "Oak Avenue & Main Street",
                            "4: Mill Road & Main Street", "Mill Road & Main Street",
                            "5: Elm Lane & Main Street", "Elm Lane & Main Street", "7: No Name"));
    const auto unnumbered = net.NodeNamesList(false, {SIG_STAT_TYPE, MULTI_STAT_TYPE}, "%any%");
    EXPECT_EQ(unnumbered[0].text, "Rue du Ch\xE2teau & Main Street");
    EXPECT_EQ(unnumbered[1].text, "Main Street & Rue du Ch\xE2teau");
    const auto controlled = net.NodeNamesList(true, UNSIG_STAT_TYPE, "%any%");
    EXPECT_EQ(controlled[0].text, "Mill Road & Main Street Roundabout");

    net.GetApprch(1, 6)->mApproachName = "Main Road #12A North";
    EXPECT_THAT(net.ListArterials(), ElementsAre("Main Road #12A North", "#12A", "Main Street"));
}

TEST(NetworkTest, TheMasterIsTheBusiestOrTheLockedSignal) {
    TCNetwork net;
    MakeSmallTown(net);
    net.NetNode(2)->Plan()->MakeUnique(2);
    EXPECT_EQ(net.FindMaster(800), 0);
    for (const int id : {1, 2}) net.NetNode(id)->Plan()->mFirstNodeIsMaster = true;
    EXPECT_EQ(net.FindMaster(800), 1);
    net.GetApprch(2, 2)->GetLaneGroup(LN_THRU)->mLaneGroupVolume += 1;
    net.GetApprch(2, 2)->GetLaneGroup(LN_THRU)->mPHFAdjustedVol += 1;
    EXPECT_EQ(net.FindMaster(400), 2);
    net.NetNode(1)->Plan()->mTimePlanIsLocked = true;
    EXPECT_EQ(net.FindMaster(1600), 1);
    EXPECT_EQ(net.FindMaster(900), 0);
}

TEST(NetworkTest, DetectorTemplates) {
    TCNetwork net;
    EXPECT_EQ(net.AddTemplate("Twenty characters ok")->GetName(), "Twenty characte");
    EXPECT_EQ(net.detectTemplates.size(), 4U);
    EXPECT_EQ(net.AddTemplate("Left"), net.detectTemplates[0].get());
    while (net.detectTemplates.size() < 100)
        net.AddTemplate("T" + std::to_string(net.detectTemplates.size()));
    EXPECT_EQ(net.AddTemplate("one more"), nullptr);
    auto more = net.detectTemplates[0]->Duplicate(net);
    more->name = "one more";
    EXPECT_FALSE(net.SetTemplate(std::move(more)));
}

TEST(NetworkTest, CalibrationIsKeptAsDifferences) {
    TCNetwork net;
    EXPECT_EQ(net.GetHCM2010IterationNumber(), 70);
    net.TBaseClass::clear();
    EXPECT_FLOAT_EQ(net.GetCriticalGap(), 4.5F);
    EXPECT_FLOAT_EQ(net.GetFollowUpTime_Shared(), 4.5F);
    EXPECT_FLOAT_EQ(net.GetRightTurnEquivalencyFactor(), 1 / 0.85F);
    EXPECT_EQ(net.GetHCM6thIterationNumber(), 35);
    EXPECT_EQ(net.GetQueueLengthPercentile(), 50);
    net.UpdateQueueLengthPercentile(150);
    EXPECT_EQ(net.GetQueueLengthPercentile(), 100);
    net.UpdateFollowUpTime_Shared(5);
    EXPECT_FLOAT_EQ(net.GetFollowUpTime(), 2.5F);
    EXPECT_DOUBLE_EQ(net.HeavyVehAdjustmentFactor(10), 1 / 1.1);
    EXPECT_EQ(net.FormatDist(125), "125");
    net.mIsMetric = true;
    EXPECT_NEAR(net.GetStopThresholdSpeed(), 8.047, 0.001);
    EXPECT_NEAR(net.GetHCM2010DistBetweenStoredVeh(), 2.438, 0.001);
    EXPECT_EQ(net.FormatDist(125), "12.5");
    EXPECT_EQ(net.GetDist("12.5"), 125);
}

TEST(NetworkTest, Extents) {
    TCNetwork net;
    net.FindExts();
    EXPECT_EQ(net.mNetMinX, -10100);
    EXPECT_EQ(net.mNetMaxY, 10100);
    MakeSmallTown(net);
    TBackObj& picture = net.mNetBackObjList.AddBackObj();
    picture.SetBackObjPosition(100, 200, -2000, 300, 10, -5);
    net.FindExts();
    EXPECT_EQ(net.mNetMinX, -2100);
    EXPECT_EQ(net.mNetMaxX, 3600);
    EXPECT_EQ(net.mNetMinY, -900);
    EXPECT_EQ(net.mNetMaxY, 900);
    for (const bool isCurved : {false, true}) { // a straight street keeps the handles that it had
        TCApproach& street = *net.GetApprch(1, 4);
        street.mBezierPoint1 = {700, 1250, 0};
        street.mApproachIsCurved = isCurved;
        net.FindExts();
        EXPECT_EQ(net.mNetMaxY, isCurved ? 1350 : 900);
    }
}

TEST(NetworkTest, VolumesGrowWithATrafficImpactStudy) {
    TCNetwork net;
    MakeSmallTown(net);
    TCLaneGroup& group = *net.GetApprch(1, 4)->GetLaneGroup(LN_THRU);
    group.mLaneGroupVolume = 500;
    group.iTIADevelopmentVolume = 40;
    net.FTIAGrowthRate = 2;
    net.FTIAFutureYears = 5;
    EXPECT_EQ(GetTIAFutureVolume(&group), 596);
    EXPECT_EQ(GetTIAAdjustedFlow(group), 648);
    net.FTIAFutureYears = -3;
    EXPECT_EQ(GetTIAFutureVolume(&group), 540);
    group.iTIADevelopmentVolume = -600;
    EXPECT_EQ(GetTIAFutureVolume(&group), 0);
}

} // namespace
