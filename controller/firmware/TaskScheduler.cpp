#include "TaskScheduler.h"
#include <iterator>

namespace firmware {
namespace {

template <class Tables> auto TableOf(Tables& tables, int level) {
    using Table = decltype(std::span(&tables.level1Tasks[0], 0));
    switch (level) {
    case 1: return Table(tables.level1Tasks);
    case 2: return Table(tables.level2Tasks);
    case 3: return Table(tables.level3Tasks);
    default: return Table();
    }
}

size_t CurrentSlot(const SchedulerState& state) {
    switch (state.currentLevel) {
    case 1: return state.level1Index;
    case 2: return state.level2Index;
    default: return state.level3Index;
    }
}

} // namespace

void TaskScheduler::LoadTaskTables() {
    state.tables = defaults;
    state.level1Passes = state.level2Passes = 0;
}

TaskRecord& TaskScheduler::Slot(int level, int slot) {
    return TableOf(state.tables, level)[slot];
}

void TaskScheduler::ResetTaskRecord(int level, int slot) {
    Slot(level, slot) = TableOf(defaults, level)[slot];
}

void TaskScheduler::TaskComplete() {
    const auto table = TableOf(state.tables, state.currentLevel);
    const size_t slot = CurrentSlot(state);
    if (slot < table.size()) table[slot] = state.currentTask;
}

bool TaskScheduler::ArmTickTask() {
    if (state.pendingSubTicks < kStepsPerTick) return false;
    state.pendingSubTicks -= kStepsPerTick;
    ResetTaskRecord(2, 0);
    Arm(2, 0);
    return true;
}

// The loops count for themselves: a task may replace the whole state, this walk's indexes included.
void TaskScheduler::SchedulerPass() {
    ++state.level2Passes;
    int repeatCount = repeat.times;
    bool repeatRan = false;
    for (uint8_t slot = 0; slot < std::size(state.tables.level2Tasks); ++slot) {
        state.level2Index = slot;
        const bool taskRan = Visit(2, state.tables.level2Tasks[slot]);
        if (slot < repeat.first || slot > repeat.last) continue;
        repeatRan |= taskRan;
        if (slot == repeat.last && repeatRan && --repeatCount > 0) {
            repeatRan = false;
            slot = repeat.first - 1;
        }
    }
}

bool TaskScheduler::Run(uint8_t level, const TaskRecord& slot) {
    state.currentLevel = level;
    state.currentTask = slot;
    if (slot.body >= kFirstUnitTask)
        runner.RunTask(slot.body);
    else if (slot.body == kRunLevel1Tasks && level == 2)
        RunLevel1Tasks();
    else if (slot.body == kRunLevel3Task && level == 2)
        RunLevel3Task();
    else
        EmptyTask();
    return true;
}

void TaskScheduler::RunLevel1Tasks() {
    ++state.level1Passes;
    for (uint8_t slot = 0; slot < std::size(state.tables.level1Tasks); ++slot) {
        state.level1Index = slot;
        Visit(1, state.tables.level1Tasks[slot]);
    }
}

void TaskScheduler::RunLevel3Task() {
    if (state.level3Index >= std::size(state.tables.level3Tasks)) state.level3Index = 0;
    Visit(3, state.tables.level3Tasks[state.level3Index]);
    ++state.level3Index;
}

} // namespace firmware
