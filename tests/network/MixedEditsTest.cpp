#include "EditorNetwork.h"
#include "NetworkBuilder.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>
#include <random>

namespace {

std::string Bytes(TSNetwork& net) {
    const TemporaryFolder folder;
    net.SaveFile(folder / "net.pon", TCNetwork::SaveMode::Copy, TCNetwork::FileFormat::Current);
    return FileContent(folder / "net.pon");
}

// Where two files differ first, for a message that can be read.
testing::AssertionResult Same(const std::string& now, const std::string& wanted) {
    if (now == wanted) return testing::AssertionSuccess();
    const size_t at =
        static_cast<size_t>(std::mismatch(now.begin(), now.end(), wanted.begin(), wanted.end()).first - now.begin());
    return testing::AssertionFailure() << now.size() << " bytes for " << wanted.size() << ", from byte " << at << " on";
}

} // namespace

// Whatever is done, in any order, can be undone to the byte, and done again.
TEST(Editing, HundredMixedEditsGoBackAndForth) {
    EditorNetwork editor;
    TSNetwork& net = editor.net;
    std::mt19937 random(7);
    const auto pick = [&](int from, int to) { return std::uniform_int_distribution(from, to)(random); };
    const auto anyNode = [&] {
        for (int tries = 0; tries < 200; ++tries)
            if (const int id = pick(1, std::max<int>(net.mMaxNodeId, 1)); net.NetNode(id)) return id;
        return 0;
    };
    const auto edit = [&](int kind, int id) {
        TCNode* node = net.NetNode(id);
        switch (kind) {
        case 0: net.DeleteNode(id, false); break;
        case 1: net.MoveNetworkNode(id, {node->mCNodePoint.x + pick(-90, 90), node->mCNodePoint.y + pick(-90, 90), 0}); break;
        case 2: net.ChangeNetNodeId(net.GetFirstUnusedNodeID() + pick(0, 20), id); break;
        case 3: net.convertUnits(!net.mIsMetric); break;
        case 4: net.ChangeNodeControlType(id, pick(0, 1) ? PRETIMED_CONTROLLER_TYPE : UNSIGNALLED_CONTROLLER_TYPE); break;
        case 5:
            if (TSSignal* signal = AsSignal(node)) signal->SetNodeData(10 * pick(60, 120), itCycle);
            break;
        case 6:
            if (TSSignal* signal = AsSignal(node), *other = AsSignal(net.NetNode(anyNode())); signal && other)
                signal->SPlan()->Adopt(other->mNodeId);
            break;
        case 7: ForEachLaneGroup(*node, [&](TSLaneGroup& group) { group.SetData(pick(0, 900), itVolume); }); break;
        default: editor.Line(pick(-3000, 3000), pick(-3000, 3000), pick(-3000, 3000), pick(-3000, 3000)); break;
        }
    };

    std::vector<std::string> states{Bytes(net)};
    for (int i = 0; i < 100; ++i) {
        const int id = anyNode();
        NetTrans trans(net); // several edits of one command are one step
        edit(id == 0 ? 9 : pick(0, 10), id);
        trans.end();
        if (std::string now = Bytes(net); now != states.back()) states.push_back(std::move(now));
    }
    ASSERT_GT(states.size(), 60u);
    const size_t last = states.size() - 1;
    size_t at = last;
    // A step may have changed nothing that is stored: then the next one follows.
    while (at > 0 && net.undoMang.CanUndo()) {
        net.undoMang.PerformUndo();
        const std::string now = Bytes(net);
        if (now == states[at]) continue;
        ASSERT_TRUE(Same(now, states[--at])) << "undone to state " << at;
    }
    EXPECT_EQ(at, 0u);
    while (at < last && net.undoMang.CanRedo()) {
        net.undoMang.PerformRedo();
        const std::string now = Bytes(net);
        if (now == states[at]) continue;
        ASSERT_TRUE(Same(now, states[++at])) << "redone to state " << at;
    }
    EXPECT_EQ(at, last);
}
