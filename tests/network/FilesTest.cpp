#include "EditorNetwork.h"
#include "NetworkBuilder.h"
#include "TemporaryFolder.h"
#include <csignal>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

// Two signals on a street that begins at x, with a side street each.
void Arterial(TSNetwork& net, int x, const std::string& name) {
    NetTrans trans(net, false);
    NetworkBuilder town(net);
    town.External(1, x - 500, 0);
    town.Signal(2, x, 0);
    town.Signal(3, x + 800, 0);
    town.External(4, x + 1300, 0);
    for (const int id : {2, 3}) {
        town.External(10 + id, id == 2 ? x : x + 800, 500);
        town.External(20 + id, id == 2 ? x : x + 800, -500);
        town.Street("Side Street", 30, {10 + id, id, 20 + id});
    }
    town.Street(name, 35, {1, 2, 3, 4});
    town.Connect();
    trans.end();
}

bool IsPaired(const TSNetwork& net) {
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        for (int d = 1; d <= 9; ++d) {
            const TCApproach* approach = net.NetNode(id) ? net.NetNode(id)->GetApproach(d) : nullptr;
            const TCApproach* reverse = approach ? approach->ReverseApp() : nullptr;
            if (approach && (!reverse || reverse->ReverseApp() != approach)) return false;
        }
    return true;
}

} // namespace

TEST(Files, MergedNetworksGrowTogetherWhereTheyMeet) {
    const TemporaryFolder folder;
    EditorNetwork east;
    Arterial(east.net, 1600, "Main Street");
    ASSERT_TRUE(east.net.SaveFileEx(folder / "east.pon", false));

    EditorNetwork editor;
    Arterial(editor.net, 0, "Main Street");
    const int nodes = editor.Nodes();
    ASSERT_TRUE(editor.net.MergeFile(folder / "east.pon", {moLane, moVolume, moTiming}));
    EXPECT_TRUE(IsPaired(editor.net));
    EXPECT_GT(editor.Nodes(), nodes);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(editor.Nodes(), nodes);
    EXPECT_TRUE(IsPaired(editor.net));
}

TEST(Files, NothingIsMergedIntoAFullNetwork) {
    const TemporaryFolder folder;
    EditorNetwork other;
    other.Line(0, 0, 500, 0);
    ASSERT_TRUE(other.SaveAs(folder / "street.pon"));

    EditorNetwork full;
    for (int id = 1; id <= kMaxNodeId; ++id)
        full.net.Build(OT_NODE, id).mCNodePoint = {1000 * (id % 100), 5000 + 1000 * (id / 100), 0};
    EXPECT_FALSE(full.net.MergeFile(folder / "street.pon", {moLane, moVolume}));
    EXPECT_EQ(full.Nodes(), kMaxNodeId);
    EXPECT_EQ(full.Links(), 0);
    EXPECT_FALSE(full.host.log.empty());
}

TEST(Files, ARefusedFileLeavesTheNetworkAlone) {
    const TemporaryFolder folder;
    EditorNetwork editor;
    editor.Line(0, 0, 500, 0);
    ASSERT_TRUE(editor.SaveAs(folder / "mine.pon"));
    PutFile(folder / "other.pon", "no network");
    EXPECT_EQ(editor.net.OpenFile(folder / "other.pon"), TSNetwork::OpenResult::Refused);
    EXPECT_EQ(editor.net.OpenFile(folder / "missing.pon"), TSNetwork::OpenResult::Refused);
    EXPECT_EQ(editor.net.NetworkFileName, folder / "mine.pon");
    EXPECT_EQ(editor.Nodes(), 2);
    EXPECT_TRUE(editor.net.SDWIsLocked());

    EXPECT_FALSE(editor.net.SaveFileEx(folder / "mine.pon" / "below.pon", false)); // no folder
    EXPECT_EQ(editor.net.NetworkFileName, folder / "mine.pon");
    EXPECT_TRUE(editor.net.SDWIsLocked());
}

// A program that is killed at any moment leaves its work to the next one; that of a running program stays its own.
TEST(Files, WorkOutlivesItsProgram) {
    const TemporaryFolder folder;
    const auto startEditing = [&](int streets) {
        int ready[2];
        EXPECT_EQ(::pipe(ready), 0);
        const pid_t child = ::fork();
        if (child == 0) {
            EditorNetwork editor;
            editor.Line(0, 0, 500, 0);
            editor.SaveAs(folder / "work.pon");
            for (int i = 1; i < streets; ++i) editor.Line(0, 100 * i, 500, 100 * i);
            editor.net.Autosave();
            (void)!::write(ready[1], "!", 1);
            for (;;) editor.net.Autosave(); // killed while it saves
        }
        char mark = 0;
        EXPECT_EQ(::read(ready[0], &mark, 1), 1);
        ::close(ready[0]);
        ::close(ready[1]);
        return child;
    };
    for (int streets = 2; streets < 6; ++streets) {
        const pid_t child = startEditing(streets);
        EXPECT_FALSE(EditorNetwork().net.CheckRecovery()); // it still runs
        ::usleep(static_cast<useconds_t>(3000 * streets));
        ::kill(child, SIGKILL);
        ::waitpid(child, nullptr, 0);

        EditorNetwork next;
        ASSERT_TRUE(next.net.CheckRecovery()) << streets;
        EXPECT_EQ(next.Links(), streets);
        EXPECT_EQ(next.net.NetworkFileName, folder / "work.pon");
        EXPECT_TRUE(next.net.mNetworkIsChanged);
        ASSERT_TRUE(next.net.SaveFileEx(folder / "work.pon", false));
        EXPECT_FALSE(EditorNetwork().net.CheckRecovery());
    }
}
