#pragma once
#include <cstdint>
#include <initializer_list>

// A set of the members of an enumeration: member n is bit n.
template <typename Enum, typename Bits = uint32_t> class EnumSet {
public:
    constexpr EnumSet() = default;
    constexpr EnumSet(Enum member) : bits(Bit(member)) {}
    constexpr EnumSet(std::initializer_list<Enum> members) {
        for (const Enum member : members) bits |= Bit(member);
    }
    static constexpr EnumSet FromBits(Bits value) {
        EnumSet set;
        set.bits = value;
        return set;
    }

    constexpr bool Has(Enum member) const { return (bits & Bit(member)) != 0; }
    constexpr bool HasAny(EnumSet others) const { return (bits & others.bits) != 0; }
    constexpr bool Empty() const { return bits == 0; }
    constexpr Bits ToBits() const { return bits; }
    constexpr EnumSet Without(EnumSet others) const {
        return FromBits(static_cast<Bits>(bits & ~others.bits));
    }

    constexpr EnumSet& operator+=(EnumSet others) {
        bits |= others.bits;
        return *this;
    }
    constexpr EnumSet& operator-=(EnumSet others) {
        bits &= static_cast<Bits>(~others.bits);
        return *this;
    }
    constexpr EnumSet operator+(EnumSet others) const {
        return FromBits(static_cast<Bits>(bits | others.bits));
    }
    constexpr bool operator==(const EnumSet&) const = default;

private:
    static constexpr Bits Bit(Enum member) {
        return static_cast<Bits>(Bits{1} << static_cast<int>(member));
    }
    Bits bits = 0;
};
