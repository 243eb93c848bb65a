#pragma once
#include "Errors.h"
#include <algorithm>
#include <array>
#include <memory>
#include <utility>
#include <vector>

enum TSPAQuantum { SPASmall, SPALarge }; // sections of 16 or of 256 items

// Items by index, most of them absent: memory is taken by sections that hold at least one.
template <typename Item> class TSparsePointerArray {
public:
    explicit TSparsePointerArray(TSPAQuantum quantum) : secShift(quantum == SPASmall ? 4 : 8) {}

    Item* GetAt(int index) const {
        const std::size_t section = static_cast<std::size_t>(index) >> secShift;
        return section < secDir.size() && !secDir[section].empty()
                   ? secDir[section][index & Mask()].get()
                   : nullptr;
    }

    std::unique_ptr<Item> PutAt(int index, std::unique_ptr<Item> item) { // answers what was there
        const std::size_t section = static_cast<std::size_t>(index) >> secShift;
        if (!item && !GetAt(index)) return nullptr;
        if (section >= secDir.size()) secDir.resize(section + 1);
        if (secDir[section].empty()) secDir[section].resize(std::size_t{1} << secShift);
        std::swap(secDir[section][index & Mask()], item);
        FHighBound = std::max(FHighBound, index);
        while (FHighBound >= 0 && !GetAt(FHighBound)) --FHighBound;
        return item;
    }

    // In the order of the indexes, until the function answers something else than 0.
    template <typename Function> int ForAll(Function apply) const {
        for (int index = 0; index <= FHighBound; ++index) {
            Item* item = GetAt(index);
            if (item)
                if (const int answer = apply(index, *item)) return answer;
        }
        return 0;
    }

    int HighBound() const { return FHighBound; } // -1 when empty

private:
    int Mask() const { return (1 << secShift) - 1; }

    std::vector<std::vector<std::unique_ptr<Item>>> secDir;
    int secShift;
    int FHighBound = -1;
};

// The same as a list that can be inserted into and shortened.
template <typename Item> class TSparseList {
public:
    explicit TSparseList(TSPAQuantum quantum) : FQuantum(quantum), FList(quantum) {}

    int Count() const { return FCount; }
    Item* Get(int index) const { return Check(index), FList.GetAt(index); }
    void Put(int index, std::unique_ptr<Item> item) {
        Check(index);
        FList.PutAt(index, std::move(item));
        FCount = FList.HighBound() + 1;
    }
    void Insert(int index, std::unique_ptr<Item> item) {
        Check(index);
        for (int i = FCount - 1; i >= index; --i) FList.PutAt(i + 1, FList.PutAt(i, nullptr));
        FList.PutAt(index, std::move(item));
        FCount = std::max(FCount, index) + 1;
    }
    std::unique_ptr<Item> Delete(int index) {
        if (index < 0 || index >= FCount) return nullptr;
        std::unique_ptr<Item> item = FList.PutAt(index, nullptr);
        for (int i = index + 1; i < FCount; ++i) FList.PutAt(i - 1, FList.PutAt(i, nullptr));
        --FCount;
        return item;
    }
    void Exchange(int a, int b) {
        std::unique_ptr<Item> first = FList.PutAt(a, nullptr);
        FList.PutAt(a, FList.PutAt(b, nullptr));
        FList.PutAt(b, std::move(first));
    }
    void Move(int from, int to) {
        if (from == to) return;
        std::unique_ptr<Item> item = Delete(from);
        Insert(to, std::move(item));
    }
    void Clear() {
        FList = TSparsePointerArray<Item>(FQuantum);
        FCount = 0;
    }
    template <typename Function> int ForAll(Function apply) const { return FList.ForAll(apply); }

private:
    static void Check(int index) {
        if (index < 0) throw RangeError("List index out of bounds (" + std::to_string(index) + ")");
    }

    TSPAQuantum FQuantum;
    TSparsePointerArray<Item> FList;
    int FCount = 0;
};
