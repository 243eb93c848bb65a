#include "Folders.h"
#include "PonMergeOptionsFrm.h"
#include "ScriptedPrompts.h"
#include <gtest/gtest.h>
#include <QTimer>

namespace {

TEST(MergeOptions, RemembersWhatWasTaken) {
    std::vector<std::pair<std::string, unsigned>> merged;
    const auto run = [&merged](const std::function<void(TMergeWnd&)>& user) {
        TMergeWnd dialog(nullptr, "/town/net.pon");
        dialog.MergeFile = [&merged](const std::string& file, sMergeOptions options) {
            merged.push_back({file, options.ToBits()});
        };
        QTimer::singleShot(0, &dialog, [&] {
            user(dialog);
            dialog.accept();
        });
        const ScriptedPrompts prompts{{mrOk, "", {"/town/east.pon"}}};
        dialog.Show();
    };
    run([](TMergeWnd&) {}); // everything by number, at first
    run([](TMergeWnd& dialog) { dialog.SetOptions({}); });
    run([](TMergeWnd&) {});
    EXPECT_EQ(merged, (std::vector<std::pair<std::string, unsigned>>{
                          {"/town/east.pon", 31}, {"/town/east.pon", 0}, {"/town/east.pon", 0}}));
    Settings().EraseSection("Merge60");
}

TEST(MergeOptions, DataFilesAskNothingButTheirWarning) {
    TMergeWnd dialog(nullptr, "");
    std::string merged;
    dialog.MergeDataFile = [&merged](const std::string& file) { merged = file; };
    const ScriptedPrompts prompts{{mrOk, "", {"/town/EAST.CSV"}}, {mrOk}};
    dialog.Show();
    EXPECT_EQ(merged, "/town/EAST.CSV");
}

} // namespace
