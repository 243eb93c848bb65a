#pragma once
#include "Folders.h"
#include "SimulationRig.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

namespace quillon {

// With the program's data files in place, and a small network that most tests can do with.
class SimulationTest : public testing::Test, public SimulationRig {
protected:
    SimulationTest() {
        for (const auto& file :
             std::filesystem::directory_iterator(SourceFolder() / "resources/simulation"))
            std::filesystem::copy(file, ProgramFolder(),
                                  std::filesystem::copy_options::skip_existing);
    }

    // Node 300 in the middle of four streets of 1000 ft, a lane of 12 ft on each leg; 2 is south, 3
    // east, 4 north, 5 west.
    static void Crossing(NetworkBuilder& builder, TCNetwork&, eObjType kind = OT_SIGNAL,
                         SIM_ControlTypeEnum control = PRETIMED_CONTROLLER_TYPE) {
        builder.Node(kind, 300, 5000, 5000);
        builder.Crossroads(300, 1000, {.south = 2, .north = 4, .west = 5, .east = 3});
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            builder.Leg(300, leg, {0, 0}, {1, 400}, {0, 70, true});
        if (kind == OT_SIGNAL)
            builder.Timing(300, control, 0, {{2, 32}, {4, 28}, {6, 32}, {8, 28}});
        for (const char* leg : {"EB", "WB"})
            if (kind == OT_UNSIG) builder.Control(300, leg, UNSIGNAL_FREE);
    }
    void BuildCrossing(eObjType kind = OT_SIGNAL,
                       SIM_ControlTypeEnum control = PRETIMED_CONTROLLER_TYPE) {
        Build([=](NetworkBuilder& builder, TCNetwork& made) {
            Crossing(builder, made, kind, control);
        });
    }

    // The records that `write` adds to a slice of a history
    std::vector<uint8_t> Written(const std::function<void(TTrafHistoryManager&)>& write) {
        TTrafHistoryManager& history = scheduler.m3DHistoryManager;
        if (!history.IsWritable()) history.OpenHistoryFile(SIM_WRITE_FILE);
        history.SetStartTime(kSeven);
        history.StartSlice();
        write(history);
        history.EndSlice();
        history.SetReadPointer(kSeven);
        const std::string bytes = FileContent(history.HistoryFileName());
        return {bytes.begin() + kHistoryRecordsOffset, bytes.end() - 1};
    }

    static std::vector<Colour> Colours(const SIM_Scene& scene) {
        std::vector<Colour> colours;
        for (const SIM_ListItem* item = scene.FirstSceneItem(); item; item = item->GetNext())
            colours.push_back(static_cast<const SIM_SceneListItem*>(item)->GetEntColor());
        return colours;
    }
};

} // namespace quillon
