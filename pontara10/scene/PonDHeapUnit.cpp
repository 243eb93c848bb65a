#include "PonDHeapUnit.h"
#include <algorithm>
#include <cstring>
#include <limits>
#include <new>

TDisposalHeap::~TDisposalHeap() {
    while (pFirstBlock) {
        Block* next = pFirstBlock->next;
        ::operator delete(pFirstBlock);
        pFirstBlock = next;
    }
}

void* TDisposalHeap::AllocInNewBlock(std::size_t nSize) {
    auto* block = static_cast<Block*>(::operator new(std::max(blockSize, sizeof(Block) + nSize)));
    block->next = nullptr;
    (pLastBlock ? pLastBlock->next : pFirstBlock) = block;
    pLastBlock = block;
    nLastBlockUsed = std::min(sizeof(Block) + nSize, blockSize);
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
