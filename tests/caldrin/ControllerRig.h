#pragma once
#include "database/StartupDefaults.h"
#include "host/Routines.h"
#include "host/Tasks.h"
#include "TemporaryFolder.h"
#include <memory>

namespace caldrin {

// A controller with a database file of its own, stepped as a host would.
class ControllerRig {
public:
    using Edit = std::function<void(ControllerDatabase&)>;

    // Starts up, without a step yet, on the eight-phase defaults as `edit` leaves them.
    void Start(const Edit& edit = {}) {
        c.Reset();
        c.database.DatabaseClear();
        ApplyStartupDefaults(db, c.communities);
        if (edit) edit(db);
        PutFile(File(), {reinterpret_cast<const char*>(&db), sizeof db});
        c.StartUp();
    }

    void Steps(int steps) {
        while (steps-- > 0) c.Run();
    }
    void Ticks(int tenths) { Steps(3 * tenths); }
    void Seconds(int seconds) { Ticks(10 * seconds); }
    // The ticks that it took; -1 when `done` never held.
    int TicksUntil(const std::function<bool()>& done, int atMost = 3000) {
        for (int ticks = 0; ticks <= atMost; ++ticks, Ticks(1))
            if (done()) return ticks;
        return -1;
    }

    // One task alone, outside the scheduler; answers its record as it left it.
    TaskRecord RunTask(TaskId task, uint8_t parameter = 0) {
        work.frame.scheduler.currentLevel = 0;
        c.tasks.Current() = {1, 1, task, parameter};
        c.RunTask(task);
        return c.tasks.Current();
    }

    void Detector(int number, bool on) { c.SetData(kCodeDetectorInput, number, 0, on); }
    void PedButton(int number, bool on) { c.SetData(kCodePedInput, number, 0, on); }
    // 1 red, 2 yellow, 4 green
    int Channel(int number) { return c.GetData(kCodeChannelState, number); }
    std::string Line(int row) const {
        return {c.display.text[row], strnlen(c.display.text[row], PanelDisplay::kColumns)};
    }

    std::filesystem::path File() const { return folder / "unit.dat"; }

    TemporaryFolder folder;
    std::unique_ptr<Controller> owned = std::make_unique<Controller>(File().string());
    Controller& c = *owned;
    Working& work = c.work;
    ControllerDatabase& db = c.db;
};

} // namespace caldrin
