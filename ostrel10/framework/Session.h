#pragma once
#include "ObjectFactory.h"
#include "UndoManager.h"

namespace ostrel {

class WarrantRuleSet;

// All that the program has only once. GetUndoManager, GetObjectFactory, NextUniqueId and
// GetWarrantRuleSet lead here.
struct Session {
    int32_t nextUniqueId = 0;
    UndoManager undoManager;
    ObjectFactory objectFactory;
    int32_t mode = 1;
    std::shared_ptr<WarrantRuleSet> ruleSet;
};

Session& CurrentSession();

inline int32_t NextUniqueId() {
    return CurrentSession().nextUniqueId++;
}

} // namespace ostrel
