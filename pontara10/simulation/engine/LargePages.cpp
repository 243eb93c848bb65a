#include "LargePages.h"
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <linux/mman.h>
#include <new>
#include <sys/mman.h>
#include <vector>

namespace quillon {

constexpr uintptr_t kLargePage = 2 << 20;

void* AllocateLargePages(std::size_t bytes) {
    const std::size_t size = (bytes + kLargePage - 1) / kLargePage * kLargePage;
    void* memory = std::aligned_alloc(kLargePage, size);
    if (!memory) throw std::bad_alloc();
    ::madvise(memory, size, MADV_HUGEPAGE);
    return memory;
}

void AdviseLargePages(std::span<const void* const> objects) {
    std::vector<uintptr_t> pages;
    for (const void* object : objects)
        pages.push_back(reinterpret_cast<uintptr_t>(object) / kLargePage * kLargePage);
    std::ranges::sort(pages);
    pages.erase(std::ranges::unique(pages).begin(), pages.end());
#ifdef MADV_COLLAPSE
    for (const uintptr_t page : pages)
        ::madvise(reinterpret_cast<void*>(page), kLargePage, MADV_COLLAPSE);
#endif
}

} // namespace quillon
