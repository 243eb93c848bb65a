#pragma once
#include <cstddef>
#include <cstdint>
#include <string_view>

// Scene items are many, small and die together with their scene. Their memory is handed out by a
// moving cursor and released as a whole; no item is ever destructed, so no item may own anything
// outside its heap.
class TDisposalHeap {
public:
    TDisposalHeap() = default;
    ~TDisposalHeap();
    TDisposalHeap(const TDisposalHeap&) = delete;
    TDisposalHeap& operator=(const TDisposalHeap&) = delete;

    void* Alloc(std::size_t nSize) {
        nSize = (nSize + alignment - 1) & ~(alignment - 1);
        if (nSize > blockSize - nLastBlockUsed) return AllocInNewBlock(nSize);
        void* bytes = reinterpret_cast<std::byte*>(pLastBlock) + nLastBlockUsed;
        nLastBlockUsed += nSize;
        return bytes;
    }

private:
    struct Block {
        Block* next;
        bool isLarger; // than blockSize, for a single request
    };
    class SpareBlocks;
    static SpareBlocks spareBlocks;
    static constexpr std::size_t alignment = 8, blockSize = 65520;

    void* AllocInNewBlock(std::size_t nSize);

    Block* pFirstBlock = nullptr; // made when it is first asked for
    Block* pLastBlock = nullptr;
    std::size_t nLastBlockUsed = blockSize; // counts the block's link
};

// Where new items come from. Only a DisposalHeapUse sets it.
inline constinit thread_local TDisposalHeap* CurrentDisposalHeap = nullptr;

class DisposalHeapUse {
public:
    explicit DisposalHeapUse(TDisposalHeap& heap) : former(CurrentDisposalHeap) {
        CurrentDisposalHeap = &heap;
    }
    ~DisposalHeapUse() { CurrentDisposalHeap = former; }
    DisposalHeapUse(const DisposalHeapUse&) = delete;
    DisposalHeapUse& operator=(const DisposalHeapUse&) = delete;

private:
    TDisposalHeap* former;
};

class TDisposalObject {
public:
    static void* operator new(std::size_t size) { return CurrentDisposalHeap->Alloc(size); }
    static void operator delete(void*) {}
};

struct SIM_List;

class SIM_ListItem : public TDisposalObject {
public:
    SIM_ListItem* GetNext() const { return pNext; }
    void AddSelfToList(SIM_List& el);

    SIM_ListItem* pNext = nullptr;
};

struct SIM_List {
    SIM_ListItem* mFirstListItem = nullptr;
    SIM_ListItem* mLastListItem = nullptr;
};

inline void SIM_ListItem::AddSelfToList(SIM_List& el) {
    (el.mLastListItem ? el.mLastListItem->pNext : el.mFirstListItem) = this;
    el.mLastListItem = this;
}

// Walks a list as its items' own class: for (DVertex& v : Each<DVertex>(vertList)).
template <typename Item> class Each {
public:
    explicit Each(const SIM_List& list) : first(list.mFirstListItem) {}
    struct Iterator {
        SIM_ListItem* item;
        Item& operator*() const { return static_cast<Item&>(*item); }
        Iterator& operator++() {
            item = item->pNext;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return item != other.item; }
    };
    Iterator begin() const { return {first}; }
    Iterator end() const { return {nullptr}; }

private:
    SIM_ListItem* first;
};

// A short text whose bytes live in a heap (code page 1252, at most 32767 of them).
class DString {
public:
    void SetStr(TDisposalHeap& heap, std::string_view str);
    char* SetLength(TDisposalHeap& heap, int a_nLen); // the caller fills the bytes
    const char* Data() const { return nLen ? pData : ""; }
    int length() const { return nLen; }
    std::string_view view() const { return {Data(), static_cast<std::size_t>(nLen)}; }

private:
    char* pData = nullptr;
    int16_t nLen = 0;
};
