#pragma once
#include "ControllerRig.h"
#include "CurrentFolder.h"
#include "panel/Panel.h"
#include "PanelKeys.h"
#include <gtest/gtest.h>

namespace caldrin {

// An operator at a running controller's main menu. Backups and images go to the rig's own folder.
struct PanelRig : testing::Test, ControllerRig {
    void SetUp() override { Begin(); }
    void Begin(const Edit& edit = {}) {
        Start([&](ControllerDatabase& stored) {
            stored.unit.systemMasterMode = 0;
            stored.coordModes.coordOperationalMode = 0;
            if (edit) edit(stored);
        });
        Ticks(3);
        Press("==");
    }

    // Blanks are for the reader. No time passes: only the panel's task runs.
    void Press(std::string_view keys) {
        for (const char key : keys) {
            if (key == ' ') continue;
            c.SetData(kCodePanelKey, 0, 0, PanelKeyOf(key));
            Settle();
        }
    }
    void Settle() {
        do RunTask(kPanelTask);
        while (c.display.pendingKey || panel.panelKey || panel.paintRequest != Paint::Nothing);
    }
    void Open(uint16_t screen) { // one that no menu opens
        panel.screenNumber = screen;
        panel.screenStack[panel.screenStackDepth++] = screen;
        panel.page = panel.lineIndex = 0;
        Press("~");
    }
    void StopRunning() {
        Press("* 1 7 0= *");
        Ticks(1);
    }

    std::string Row(int row) const { // without the blanks at its end
        const std::string line = Line(row);
        return line.substr(0, line.find_last_not_of(' ') + 1);
    }
    std::string Display() const {
        std::string text;
        for (int row = 0; row < PanelDisplay::kRows; ++row) text += Line(row) + "\n";
        return text;
    }
    testing::AssertionResult Shows(std::string_view text) const {
        return testing::AssertionResult(Display().find(text) != std::string::npos)
               << '"' << text << "\" on\n"
               << Display();
    }
    bool Rang() { return std::exchange(c.display.bellPending, 0); }
    bool ChangeNoted(uint32_t classes) {
        return (std::exchange(c.frame.database.dbChangeMask, 0) & classes) == classes;
    }

    PanelState& panel = work.panel.engine;
    const CurrentFolder inFolder{folder.path};
};

} // namespace caldrin
