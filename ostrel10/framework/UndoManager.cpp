#include "UndoManager.h"

namespace ostrel {

void UndoManager::BeginGroup() {
    if (grouping++ == 0) ++groupCounter;
}

void UndoManager::Record(PropertyBase& target, std::shared_ptr<PropertyBase> saved,
                         ChangeKind kind) {
    const PropertyBase* root = &target;
    while (root->owner) root = root->owner;
    if (!root->keepsHistory) return;
    if (!disabled)
        log.push_back({&target, std::move(saved), kind, grouping ? groupCounter : 0, root});
    else if (kind == CollectionRemoveChange)
        withdrawn.push_back(std::move(saved)); // older changes in the log may be its
}

void UndoManager::Undo() {
    if (disabled || log.empty()) return;
    const int32_t group = log.back().group;
    PropertyBase* restored = nullptr;
    do {
        UndoChange change = std::move(log.back());
        log.pop_back();
        restored = change.target;
        restored->Restore(*change.saved, change.kind, false);
        if (change.kind == CollectionAddChange) withdrawn.push_back(std::move(change.saved));
    } while (group > 0 && !log.empty() && log.back().group == group);
    restored->Announce();
}

void UndoManager::Clear() {
    log.clear();
    withdrawn.clear();
}

void UndoManager::Forget(const PropertyBase& root) {
    std::erase_if(log, [&](const UndoChange& change) { return change.root == &root; });
}

} // namespace ostrel
