#pragma once
#include "Arithmetic.h"
#include <array>
#include <concepts>
#include <cstddef>

// An array counted as its subject is counted (nodes from 1, approaches 1 to 9); an index outside
// throws RangeError.
template <typename T, int First, int Last> class IndexedArray {
    static_assert(Last >= First);

public:
    static constexpr int first = First, last = Last, size = Last - First + 1;

    template <typename Index> constexpr T& operator[](Index index) {
        return items[Checked(static_cast<int>(index))];
    }
    template <typename Index> constexpr const T& operator[](Index index) const {
        return items[Checked(static_cast<int>(index))];
    }

    static constexpr bool Holds(int index) { return index >= First && index <= Last; }
    constexpr void fill(const T& value) { items.fill(value); }
    constexpr auto begin() { return items.begin(); }
    constexpr auto end() { return items.end(); }
    constexpr auto begin() const { return items.begin(); }
    constexpr auto end() const { return items.end(); }
    constexpr T* data() { return items.data(); }
    constexpr const T* data() const { return items.data(); }
    friend constexpr bool operator==(const IndexedArray& a,
                                     const IndexedArray& b) requires std::equality_comparable<T> {
        return a.items == b.items;
    }

    std::array<T, size> items; // public, so that packed records can hold one

private:
    static constexpr std::size_t Checked(int index) {
        if (!Holds(index)) ThrowRangeError("array index");
        return static_cast<std::size_t>(index - First);
    }
};
