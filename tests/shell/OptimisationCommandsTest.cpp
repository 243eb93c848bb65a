#include "NetworkGenerator.h"
#include "PonAppendFrm.h"
#include "PonMainFrm.h"
#include "RunControls.h"
#include "SavedTimings.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>
#include <QLineEdit>

namespace {

class OptimisationCommands : public testing::Test {
protected:
    OptimisationCommands() {
        window.Start();
        MakeGridNetwork(net, 1, 2);
        signal = SignalsOf(net).back();
        window.DoOpenPropertyForm(cwMap, signal->mNodeId, 0, true, fvSidePanel);
    }
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
    TSSignal* signal = nullptr;
};

TEST_F(OptimisationCommands, AnIntersectionsOffsetIsOptimisedUnlessItIsLocked) {
    const int before = signal->CalcSignalNodeDelay();
    signal->SetNodeData(1, itFixed);
    window.Item("dxbOptOffset")->trigger();
    EXPECT_EQ(signal->CalcSignalNodeDelay(), before);
    signal->SetNodeData(0, itFixed);
    window.Item("dxbOptOffset")->trigger();
    EXPECT_LT(signal->CalcSignalNodeDelay(), before);
    EXPECT_TRUE(window.isEnabled());
}

TEST_F(OptimisationCommands, RunsAreAppendedForTheCurrentIntersection) {
    const TemporaryFolder folder;
    net.NetworkFileName = folder / "town.pon";
    TfrmAppend dialog(&window, net, window.OptResults(), signal->mNodeId, "");
    ScriptedPrompts prompts{{mrOk}, {mrNo}, {mrOk}, {mrOk}, {mrOk}};
    dialog.WriteMeasures();
    dialog.WriteMeasures();
    dialog.WriteTimings();
    dialog.plan->clear();
    dialog.WriteTimings();
    EXPECT_THAT(prompts.asked, testing::ElementsAre("Write complete.", "Delete existing MOE file?",
                                                    "Write complete.", "Write complete.",
                                                    "Timing plan name required."));
    dialog.plan->setText("AM");
    dialog.scope->ZoneRad->setChecked(true);
    dialog.scope->ZoneList->setCurrentText("Centre");
    prompts.answers = {{mrOk}, {mrOk}};
    dialog.WriteMeasures();
    dialog.WriteTimings();
    EXPECT_EQ(prompts.asked.back(), "There is no zone \"Centre\".");
    EXPECT_TRUE(prompts.answers.empty());
    EXPECT_EQ(std::ranges::count(FileContent(folder / "MOE town.csv"), '\n'), 1 + 2 * 8);
    EXPECT_THAT(FileContent(folder / "Timing town.csv"),
                testing::HasSubstr("WEIGHT\r\nTIMING," + std::to_string(signal->mNodeId) + ","));
}

} // namespace
