#pragma once
#include "FirmwareBasics.h"

// Cooperative tasks in three tables. A pass walks level 2 once; slots of it run all of level 1 or
// the next of level 3.
namespace firmware {

// Bodies that the scheduler has itself; a unit numbers its own from kFirstUnitTask.
enum SchedulerTask : uint8_t {
    kNoTask,
    kEmptyTask,
    kRunLevel1Tasks,
    kRunLevel3Task,
    kFirstUnitTask
};

struct TaskRecord {
    uint8_t enabled, ready; // a task runs while both are set
    uint8_t body;
    uint8_t parameter; // the task's own: a ring number, a state
};

struct TaskTables {
    TaskRecord level1Tasks[4], level2Tasks[36], level3Tasks[6];
};

struct SchedulerState {
    TaskTables tables;
    TaskRecord currentTask;
    uint8_t currentLevel, level1Index, level2Index, level3Index;
    uint16_t level1Passes, level2Passes;
    uint16_t pendingSubTicks; // run steps that have not yet become a tick
    uint8_t overrunLogged;
};

// Slots of level 2 that are walked again while one of them ran.
struct RepeatGroup {
    uint8_t first, last, times;
};

class TaskRunner {
public:
    virtual void RunTask(uint8_t body) = 0;

protected:
    ~TaskRunner() = default;
};

class TaskScheduler {
public:
    static constexpr int kStepsPerTick = 3;

    TaskScheduler(SchedulerState& state, const TaskTables& defaults, RepeatGroup repeat,
                  TaskRunner& runner)
        : state(state), defaults(defaults), repeat(repeat), runner(runner) {}

    void LoadTaskTables();
    bool ArmTickTask(); // level-2 slot 0, when three run steps have gathered
    void SchedulerPass();

    // A task works on a copy of its record. Without TaskComplete the slot stays as it was: ready
    // again in the next pass.
    TaskRecord& Current() { return state.currentTask; }
    void TaskComplete();
    void Finish() { // not ready until it is armed again
        state.currentTask.ready = 0;
        TaskComplete();
    }

    TaskRecord& Slot(int level, int slot);
    void SetTaskRecord(int level, int slot, TaskRecord record) { Slot(level, slot) = record; }
    void ResetTaskRecord(int level, int slot);
    void Arm(int level, int slot) { Slot(level, slot).enabled = Slot(level, slot).ready = 1; }

private:
    bool Visit(uint8_t level, const TaskRecord& slot) {
        return slot.enabled && slot.ready && Run(level, slot);
    }
    bool Run(uint8_t level, const TaskRecord& slot);
    void EmptyTask() { Finish(); }
    void RunLevel1Tasks();
    void RunLevel3Task();

    SchedulerState& state;
    const TaskTables& defaults;
    RepeatGroup repeat;
    TaskRunner& runner;
};

} // namespace firmware
