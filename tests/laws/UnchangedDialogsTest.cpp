// A dialog that is opened and left, by OK or Cancel, with nothing changed has changed nothing.
#include "PonMainFrm.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QTimer>

namespace {

constexpr const char* kSettings[] = {
    "dxbNetworkSettings", "dxbScenario", "miEditPhaseTemplates", "dxbDetectorTemplate",
    "dxbRingBarrier",     "dxbCluster",  "dxbSelectBackground"};
// OK does what they are for
constexpr const char* kTasks[] = {"dxbPartition", "dxbNetCycle", "dxbNetOffsets", "dxbTIA"};

class UnchangedDialogs : public testing::TestWithParam<const char*> {
protected:
    UnchangedDialogs() {
        TfrmTimeTracker().SetIsGlobalDisabled(true); // it would ask for a name
        window.Start();
        std::filesystem::copy_file(SampleFile(GetParam()), folder / "town.pon");
        window.OpenNetworkFile(folder / "town.pon");
        for (TCNode* node : net.Nodes())
            if (node->IsSignal()) window.DoSetCurrentI(node->mNodeId);
    }

    std::string Bytes() {
        EXPECT_TRUE(net.SaveFile(folder / "copy.pon", TCNetwork::SaveMode::Copy));
        return FileContent(folder / "copy.pon");
    }
    void ExpectNothingFrom(const char* command, void (QDialog::*leave)()) {
        SCOPED_TRACE(std::string(command) + (leave == &QDialog::accept ? ", OK" : ", Cancel"));
        const std::string before = Bytes();
        bool shown = false;
        QTimer watch;
        watch.callOnTimeout([&] {
            if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
                shown = true;
                (dialog->*leave)();
            }
        });
        watch.start(0);
        window.Item(command)->trigger();
        watch.stop();
        EXPECT_TRUE(shown);
        EXPECT_TRUE(Bytes() == before) << "the network's file would be another";
        EXPECT_FALSE(std::exchange(net.mNetworkIsChanged, false));
        EXPECT_FALSE(net.undoMang.CanUndo());
        net.undoMang.Clear();
    }

    TemporaryFolder folder;
    TfrmPontaraMain window;
    TSNetwork& net = *window.FLoadedNetwork;
};

TEST_P(UnchangedDialogs, LeaveTheNetworkAlone) {
    for (const char* command : kSettings)
        for (const auto leave : {&QDialog::accept, &QDialog::reject})
            ExpectNothingFrom(command, leave);
    const ScriptedPrompts prompts{{mrNo}}; // to save the traffic impact study
    for (const char* command : kTasks) ExpectNothingFrom(command, &QDialog::reject);
}

INSTANTIATE_TEST_SUITE_P(Samples, UnchangedDialogs,
                         testing::Values("Harbor Boulevard.pon", "Downtown.pon"));

} // namespace
