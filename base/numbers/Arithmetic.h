#pragma once
#include "Errors.h"
#include <cmath>
#include <concepts>
#include <cstdint>
#include <limits>
#include <utility>

// Two roundings live side by side in the suite's results and are never mixed:
// MulDiv takes halves away from zero, Round takes them to the even neighbour.

[[noreturn]] void ThrowRangeError(const char* what);
[[noreturn]] void ThrowOverflowError();
[[noreturn]] void ThrowFloatError(const char* what);

// a * b / c through 64 bits, halves away from zero; -1 for c = 0 or a result beyond 32 bits.
constexpr int32_t MulDiv(int32_t a, int32_t b, int32_t c) {
    if (c == 0) return -1;
    int64_t product = int64_t{a} * b;
    int64_t divisor = c;
    if (divisor < 0) {
        divisor = -divisor;
        product = -product;
    }
    const int64_t half = divisor / 2;
    const int64_t result = (product >= 0 ? product + half : product - half) / divisor;
    if (result > std::numeric_limits<int32_t>::max() ||
        result < std::numeric_limits<int32_t>::min())
        return -1;
    return static_cast<int32_t>(result);
}

// The nearest integer, halves to even; RangeError beyond 32 bits or for what is no number.
inline int32_t Round(double value) {
    const double rounded = std::nearbyint(value);
    if (!(rounded >= -2147483648.0 && rounded <= 2147483647.0)) ThrowRangeError("rounded value");
    return static_cast<int32_t>(rounded);
}

// The value in a narrower type; RangeError when it does not fit.
template <std::integral To, std::integral From> constexpr To Narrow(From value) {
    if (!std::in_range<To>(value)) ThrowRangeError("narrowed value");
    return static_cast<To>(value);
}

constexpr int32_t AddChk(int32_t a, int32_t b) {
    int32_t result{};
    if (__builtin_add_overflow(a, b, &result)) ThrowOverflowError();
    return result;
}
constexpr int32_t SubChk(int32_t a, int32_t b) {
    int32_t result{};
    if (__builtin_sub_overflow(a, b, &result)) ThrowOverflowError();
    return result;
}
constexpr int32_t MulChk(int32_t a, int32_t b) {
    int32_t result{};
    if (__builtin_mul_overflow(a, b, &result)) ThrowOverflowError();
    return result;
}

// A quotient that must exist; FloatError for a zero divisor.
inline double DivChk(double a, double b) {
    if (b == 0) ThrowFloatError("division by zero");
    return a / b;
}
