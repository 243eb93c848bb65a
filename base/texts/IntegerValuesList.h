#pragma once
#include "Arithmetic.h"
#include <algorithm>
#include <cstdint>
#include <initializer_list>
#include <vector>

// A list of integers, mostly of node ids, in the order in which they were added.
class TIntegerValuesList {
public:
    TIntegerValuesList() = default;
    TIntegerValuesList(std::initializer_list<int32_t> start) : values(start) {}

    void Clear() { values.clear(); }
    int AddIntegerValueToList(int32_t v) {
        values.push_back(v);
        return Len() - 1;
    }
    void AddIfNew(int32_t v) {
        if (IntegerValueListIndex(v) < 0) values.push_back(v);
    }
    void SetListIntegerValue(int i, int32_t v) { values[Checked(i)] = v; }
    int Len() const { return static_cast<int>(values.size()); }
    int IntegerValueListIndex(int32_t v) const { // of the first equal value, -1 when there is none
        const auto found = std::find(values.begin(), values.end(), v);
        return found == values.end() ? -1 : static_cast<int>(found - values.begin());
    }
    void Assign(const TIntegerValuesList& list) { values = list.values; }
    void Delete(int i) { values.erase(values.begin() + Checked(i)); }
    void Sort() { std::sort(values.begin(), values.end()); }

    int32_t operator[](int i) const { return values[Checked(i)]; }
    auto begin() const { return values.begin(); }
    auto end() const { return values.end(); }
    bool operator==(const TIntegerValuesList&) const = default;

protected:
    int Checked(int i) const {
        if (i < 0 || i >= Len()) ThrowRangeError("list index");
        return i;
    }
    std::vector<int32_t> values;
};

// Ascending, as long as it is filled through its own operation.
class TIntegerValuesSortedList : public TIntegerValuesList {
public:
    // The index of v, or the one at which it would be inserted.
    int FindClosestInSortedList(int32_t v, bool& exact) const {
        const auto found = std::lower_bound(values.begin(), values.end(), v);
        exact = found != values.end() && *found == v;
        return static_cast<int>(found - values.begin());
    }
    void AddIntegerValueToSortedList(int32_t v, bool& changed) { // never resets `changed`
        bool exact = false;
        const int at = FindClosestInSortedList(v, exact);
        if (exact) return;
        values.insert(values.begin() + at, v);
        changed = true;
    }
};
