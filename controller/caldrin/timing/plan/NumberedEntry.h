#pragma once
#include <cstddef>

namespace caldrin {

// The entry of a table that a stored number names, counted from 1; null when the table has no such
// entry.
template <class T, size_t N> T* NumberedEntry(T (&table)[N], size_t number) {
    return number >= 1 && number <= N ? &table[number - 1] : nullptr;
}

} // namespace caldrin
