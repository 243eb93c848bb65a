#include "NodesRead.h"
#include <algorithm>

bool NodesRead::IsOutdated(const NodeChanges& changes) const {
    return ids.empty() || std::ranges::any_of(ids, [&](int16_t id) {
               return changes.latest[static_cast<std::size_t>(id)] > known;
           });
}
