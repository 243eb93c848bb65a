#pragma once
#include <span>

namespace quillon {

// Asks the system to keep the memory around these objects in large pages. In a large network a tick
// jumps all over it, and with small pages spends a third of its time on translating addresses. It
// is advice only: contents never change, and a system that can't follow it ignores it.
void AdviseLargePages(std::span<const void* const> objects);

void* AllocateLargePages(std::size_t bytes); // for std::free

} // namespace quillon
