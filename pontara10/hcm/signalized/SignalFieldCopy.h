#pragma once
#include "Arithmetic.h"
#include "RecordText.h"
#include <string>
#include <type_traits>

// Between namesakes of the engine's record, the HCM 6th document and the results, which differ in
// how they hold a text, in a few types and in one length.

template <typename To, typename From> void CopyElements(To& to, const From& from) {
    if constexpr (std::is_array_v<To> && std::is_array_v<From>) {
        for (std::size_t i = 0; i < std::min(std::extent_v<To>, std::extent_v<From>); ++i)
            CopyElements(to[i], from[i]);
    } else if constexpr (std::is_same_v<From, RecordText>) {
        to = from.view();
    } else if constexpr (std::is_integral_v<To> && std::is_floating_point_v<From>) {
        to = Round(from);
    } else if constexpr (std::is_arithmetic_v<To>) {
        to = static_cast<To>(from);
    } else {
        to = from;
    }
}

// What belongs to the analysed intersection: row 1 of a table, and all of anything else.
template <typename To, typename From> void CopyAnalysed(To& to, const From& from) {
    if constexpr (std::rank_v < To >> 1)
        CopyElements(to[1], from[1]);
    else if constexpr (std::rank_v<To> > std::rank_v<From>)
        CopyElements(to[1], from);
    else if constexpr (std::rank_v<To> < std::rank_v<From>)
        CopyElements(to, from[1]);
    else
        CopyElements(to, from);
}
