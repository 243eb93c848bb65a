#pragma once
#include "Properties.h"
#include <deque>
#include <vector>

namespace ostrel {

struct UndoChange {
    PropertyBase* target;
    std::shared_ptr<PropertyBase> saved; // the old value, or the object that was added or removed
    ChangeKind kind;
    int32_t group; // 0: a change by itself
    const PropertyBase* root;
};

// The log of a study's changes. Groups nest, and so does switching off: use the guards below. There
// is no redo.
class UndoManager {
public:
    void Enable() { disabled = std::max(0, disabled - 1); }
    void Disable() { ++disabled; }
    void BeginGroup();
    void EndGroup() { grouping = std::max(0, grouping - 1); }

    void Record(PropertyBase& target, std::shared_ptr<PropertyBase> saved, ChangeKind kind);
    bool CanUndo() const { return !log.empty(); }
    void Undo(); // the last change or the whole of its group, with one event
    void Clear();
    void Forget(const PropertyBase& root); // a study that ends takes its history along

private:
    std::deque<UndoChange> log;
    // by undoing their addition; a view may still point at them
    std::vector<std::shared_ptr<PropertyBase>> withdrawn;
    int disabled = 0, grouping = 0;
    int32_t groupCounter = 0;
};

UndoManager& GetUndoManager();

// All changes while it lives are one step to undo.
class UndoGroup {
public:
    UndoGroup() { GetUndoManager().BeginGroup(); }
    ~UndoGroup() { GetUndoManager().EndGroup(); }
    UndoGroup(const UndoGroup&) = delete;
    UndoGroup& operator=(const UndoGroup&) = delete;
};

class UndoDisabled {
public:
    UndoDisabled() { GetUndoManager().Disable(); }
    ~UndoDisabled() { GetUndoManager().Enable(); }
    UndoDisabled(const UndoDisabled&) = delete;
    UndoDisabled& operator=(const UndoDisabled&) = delete;
};

} // namespace ostrel
