#pragma once
#include <string>

// A foreign key from a child's column to a parent's key. Besides the engine's own check each has
// three triggers, which refuse a change with a message that names table and trigger and roll the
// whole transaction back.
struct ForeignKey {
    std::string child, column, parent, parentColumn;
    bool cascade = false;  // deleting a parent deletes its children instead of being refused
    bool nullable = false; // null refers to nothing and passes

    // What the triggers are called after "fki_", "fku_" and "fkd_"; empty: child, column, parent
    // and its column.
    std::string insertName{}, updateName{}, deleteName{};
    std::string messageName{}; // what the messages call them, when that differs
};

struct ForeignKeyTriggers {
    explicit ForeignKeyTriggers(const ForeignKey& key);
    std::string onInsert, onUpdate, onDelete; // statements, each ended by ";"
};
