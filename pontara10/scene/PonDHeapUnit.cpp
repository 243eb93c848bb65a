#include "PonDHeapUnit.h"
#include <algorithm>
#include <cstring>
#include <limits>
#include <mutex>
#include <new>
#include <utility>

// Scenes come and go with every edit, and fresh memory costs more than all that is done with it:
// what one scene gives back the next one takes.
class TDisposalHeap::SpareBlocks {
public:
    Block* Take() {
        const std::lock_guard lock(mutex);
        if (!first) return static_cast<Block*>(::operator new(blockSize));
        --count;
        return std::exchange(first, first->next);
    }
    void Give(Block* block) {
        const std::lock_guard lock(mutex);
        if (count == most) return ::operator delete(block);
        ++count;
        block->next = std::exchange(first, block);
    }

private:
#if __has_feature(address_sanitizer)
    static constexpr int most = 0; // so that the use of an item after its scene is found
#else
    static constexpr int most = 1000;
#endif
    std::mutex mutex;
    Block* first = nullptr;
    int count = 0;
};
constinit TDisposalHeap::SpareBlocks TDisposalHeap::spareBlocks;

TDisposalHeap::~TDisposalHeap() {
    while (pFirstBlock) {
        Block* const block = std::exchange(pFirstBlock, pFirstBlock->next);
        block->isLarger ? ::operator delete(block) : spareBlocks.Give(block);
    }
}

void* TDisposalHeap::AllocInNewBlock(std::size_t nSize) {
    const std::size_t needed = sizeof(Block) + nSize;
    const bool isLarger = needed > blockSize;
    Block* const block =
        isLarger ? static_cast<Block*>(::operator new(needed)) : spareBlocks.Take();
    *block = {nullptr, isLarger};
    (pLastBlock ? pLastBlock->next : pFirstBlock) = block;
    pLastBlock = block;
    nLastBlockUsed = std::min(needed, blockSize);
    return block + 1;
}

char* DString::SetLength(TDisposalHeap& heap, int a_nLen) {
    nLen = static_cast<int16_t>(std::clamp<int>(a_nLen, 0, std::numeric_limits<int16_t>::max()));
    pData = nLen ? static_cast<char*>(heap.Alloc(nLen + 1)) : nullptr;
    if (pData) pData[nLen] = 0;
    return pData;
}

void DString::SetStr(TDisposalHeap& heap, std::string_view str) {
    str = str.substr(0, std::numeric_limits<int16_t>::max());
    if (SetLength(heap, static_cast<int>(str.size()))) std::memcpy(pData, str.data(), str.size());
}
