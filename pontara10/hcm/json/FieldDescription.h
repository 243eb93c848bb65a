#pragma once
#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <type_traits>

// What a class tells about its fields, so that it can be written and read without code of its own.

enum TTypeKind : uint8_t {
    tkUnknown,
    tkInteger,
    tkChar,
    tkEnumeration, // a bool too
    tkFloat,
    tkString,
    tkSet,
    tkClass,
    tkMethod,
    tkWChar,
    tkLString,
    tkWString,
    tkVariant,
    tkArray,
    tkRecord,
    tkInterface,
    tkInt64,
    tkDynArray,
    tkUString, // a std::string
    tkClassRef,
    tkPointer,
    tkProcedure,
};

struct FieldDescription {
    const char* name;
    TTypeKind elementKind; // of a single value, its own
    std::size_t elementSize;
    int dimensions;             // 0 for a single value
    std::array<int, 4> lengths; // outermost first
    void* (*address)(void* object);

    constexpr TTypeKind Kind() const { return dimensions > 0 ? tkArray : elementKind; }
    constexpr int Count() const {
        int count = 1;
        for (int i = 0; i < dimensions; ++i) count *= lengths[static_cast<std::size_t>(i)];
        return count;
    }
};

struct ClassDescription {
    const char* name;
    std::span<const FieldDescription> fields; // in the order of their declaration
};

template <typename T> constexpr TTypeKind TypeKindOf() {
    if (std::is_same_v<T, bool> || std::is_enum_v<T>) return tkEnumeration;
    if (std::is_same_v<T, char>) return tkChar;
    if (std::is_same_v<T, wchar_t> || std::is_same_v<T, char16_t>) return tkWChar;
    if (std::is_integral_v<T> && std::is_signed_v<T>) return sizeof(T) == 8 ? tkInt64 : tkInteger;
    if (std::is_same_v<T, float> || std::is_same_v<T, double>) return tkFloat;
    if (std::is_same_v<T, std::string>) return tkUString;
    if (std::is_pointer_v<T>) return tkPointer;
    return std::is_class_v<T> ? tkRecord : tkUnknown;
}

// DescribeField<Point, &Point::x>("x")
template <typename Class, auto member> constexpr FieldDescription DescribeField(const char* name) {
    using Field = std::remove_reference_t<decltype(std::declval<Class&>().*member)>;
    using Element = std::remove_all_extents_t<Field>;
    static_assert(std::rank_v<Field> <= 4);
    return {name,
            TypeKindOf<Element>(),
            sizeof(Element),
            std::rank_v<Field>,
            {std::extent_v<Field, 0>, std::extent_v<Field, 1>, std::extent_v<Field, 2>,
             std::extent_v<Field, 3>},
            [](void* object) -> void* { return &(static_cast<Class*>(object)->*member); }};
}
