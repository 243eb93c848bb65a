#include "panel/FieldCodec.h"
#include "FirmwareClock.h"
#include <algorithm>
#include <bit>
#include <cstdarg>
#include <cstdio>
#include <optional>

namespace firmware {
namespace {

using enum FieldType;

constexpr uint8_t kMaskOfWeekdays[] = {0, 2, 4, 8, 16, 32, 64, 128, 0x7C, 0xFE, 0};
constexpr uint8_t kLastOfFebruary = 0x31;
constexpr std::string_view kHexDigits = "0123456789ABCDEF";

bool IsDate(const PanelItem& item) {
    return item.format.style == Style::Date || item.format.style == Style::DateOrRule;
}

uint32_t ReadNumber(const uint8_t* bytes, int count) {
    uint32_t value = 0;
    while (count--) value = value << 8 | bytes[count];
    return value;
}

uint64_t Decimal(ConstBytes typed) {
    uint64_t value = 0;
    for (uint8_t digit : typed) value = value * 10 + digit;
    return value;
}

ValueDigits DigitsOf(uint64_t value, unsigned base = 10) {
    ValueDigits digits{};
    for (uint8_t& digit : digits) digit = std::exchange(value, value / base) % base;
    return digits;
}

// Typed digits as BCD, the last pair lowest; a date as year, month, day.
uint32_t Packed(const PanelItem& item, ConstBytes typed) {
    uint32_t packed = 0;
    for (uint8_t digit : typed) packed = packed << 4 | digit;
    return IsDate(item) ? packed >> 8 | (packed & 0xFF) << 16 : packed;
}

struct BitField {
    unsigned mask, specialValue, specialBit;
};
BitField BitFieldOf(FieldType type) {
    switch (type) {
    case TwoBits: return {3, 9, 0x40};
    case ThreeBits: return {7, 9, 0x80};
    default: return {15, 99, 0x80};
    }
}

unsigned RangeOfMask(uint32_t mask) { // first x 100 + last
    if (!mask) return 0;
    const int first = std::countr_zero(mask), length = std::countr_one(mask >> first);
    return length == std::popcount(mask) ? first * 100 + first + length - 1 : 9999;
}

bool DateExists(const PanelItem& item, uint32_t packed) {
    constexpr uint8_t kMonthLength[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
    const int day = FromBcd(packed & 0xFF), month = FromBcd(packed >> 8 & 0xFF),
              year = FromBcd(packed >> 16);
    if (item.format.style == Style::DateOrRule && (packed == 0 || (year == 86 && day > 5)))
        return packed == 0;
    return month >= 1 && month <= 12 && day >= 1 &&
           day <= kMonthLength[month - 1] + (month == 2 && year % 4 == 0);
}

bool InRange(const NumberFormat& format, uint64_t value) {
    if (value >= format.minimum && value <= format.maximum) return true;
    switch (format.style) {
    case Style::Or9: return value == 9;
    case Style::Or99: return value == 99;
    case Style::Or0: return value == 0;
    case Style::Or254And255: return value == 254 || value == 255;
    case Style::Or254: return value == 254;
    default: return false;
    }
}

// The stored value as one number, where it is one.
std::optional<uint64_t> LoadNumber(const FieldCodec& codec, const uint8_t* stored) {
    const unsigned n = codec.n, byte = stored[0];
    switch (codec.type) {
    case Binary: return (uint64_t(ReadNumber(stored, n)) + codec.addend) & ((1ull << 8 * n) - 1);
    case Flag: return byte != 0;
    case Bit: return byte >> n & 1;
    case BitPair: return (byte >> n & 1) + 2 * (byte >> (n + 4) & 1);
    case NibbleOrNone: return byte >> n & 15 ? (byte >> n & 15) + codec.addend : 0;
    case Nibble:
    case TwoBits:
    case ThreeBits: {
        const BitField field = BitFieldOf(codec.type);
        return codec.special && byte & field.specialBit ? field.specialValue
                                                        : (byte >> n & field.mask) + codec.addend;
    }
    case HourMinute: return byte % 100 * 100 + stored[1] % 100;
    case MonthMask: return RangeOfMask((ReadNumber(stored, 2) + codec.addend) & 0x1FFE);
    case DayMask: return RangeOfMask((ReadNumber(stored, 4) + codec.addend) & ~1u);
    case Weekdays:
        return std::find(kMaskOfWeekdays, kMaskOfWeekdays + 10, (byte + codec.addend) & 0xFE) -
               kMaskOfWeekdays;
    default: return {};
    }
}

uint8_t LoadElement(const FieldCodec& codec, const uint8_t* stored, int k) {
    switch (codec.type) {
    case BitList: return k < 8 ? stored[0] >> k & 1 : 0;
    case TwoBitmaps: return k < 8 ? (stored[0] >> k & 1) + 2 * (stored[1] >> k & 1) : 0;
    case NibbleBitmaps: return k < 4 ? (stored[0] >> k & 1) + 2 * (stored[0] >> (k + 4) & 1) : 0;
    case LowNibbles: return k < 8 ? stored[k / 4] >> k % 4 & 1 : 0;
    case ByteList: return k < codec.n ? stored[codec.n - 1 - k] : 0;
    case FlagList: return k < codec.n && stored[k];
    case HexBytes: return k < 2 * codec.n ? stored[codec.n - 1 - k / 2] >> 4 * (k % 2) & 15 : 0;
    default: return 0;
    }
}

void SetBit(uint8_t& byte, unsigned bit, bool on) {
    byte = uint8_t((byte & ~(1u << bit)) | unsigned(on) << bit);
}

void StoreElement(FieldType type, uint8_t* bytes, unsigned k, uint8_t choice) {
    const bool pair = type == TwoBitmaps || type == NibbleBitmaps;
    if (type == LowNibbles) return SetBit(bytes[k / 4], k % 4, choice);
    SetBit(bytes[0], k, pair ? choice & 1 : choice);
    if (pair) SetBit(bytes[type == TwoBitmaps], type == TwoBitmaps ? k : k + 4, choice > 1);
}

uint8_t WithBitField(const FieldCodec& codec, unsigned byte, unsigned value) {
    const BitField field = BitFieldOf(codec.type);
    byte &= ~(field.mask << codec.n) & ~(codec.special ? field.specialBit : 0);
    if (codec.special && value == field.specialValue) return byte | field.specialBit;
    if (codec.type == NibbleOrNone && value == 0) return byte;
    return byte | ((value - codec.addend) & field.mask) << codec.n;
}

PanelText DateText(std::string_view yearMonthDay, Style style) {
    std::string_view year = yearMonthDay.substr(0, 2);
    if (style == Style::DateOrRule && year == "86") year = "FL";
    if (style == Style::DateOrRule && year == "87") year = "AN";
    return PanelText::Of("%.2s-%.2s-%.2s", &yearMonthDay[2], &yearMonthDay[4], year.data());
}

PanelText NumberText(const PanelItem& item, const ValueDigits& valueDigits) {
    char all[11] = {}; // the most significant first
    for (int k = 0; k < 10; ++k) all[9 - k] = kHexDigits[valueDigits[k] & 15];
    const auto last = [&](int count) { return &all[10 - std::min(count, 10)]; };
    const int width = item.width,
              significant =
                  10 - int(std::min<size_t>(std::string_view(all).find_first_not_of('0'), 10));
    switch (item.format.style) {
    case Style::Tenths: {
        const int whole = std::clamp(significant - 1, 1, std::max(width - 2, 1));
        return PanelText::Of("%*.*s.%s", width - 2, whole, last(whole + 1), last(1));
    }
    case Style::Date:
    case Style::DateOrRule: return DateText(last(6), item.format.style);
    case Style::TimeOfDay: return PanelText::Of("%.2s:%s", last(4), last(2));
    case Style::MonthRange:
    case Style::DayRange:
        return std::string_view(last(4)) == "9999" ? PanelText{"**-**"}
                                                   : PanelText::Of("%.2s-%s", last(4), last(2));
    case Style::Hex:
    case Style::HexList:
    case Style::DigitList: return PanelText::Of("%s", last(width));
    case Style::Masked:
        return PanelText::Of("%*.*s", width, std::min(significant, width), "**********");
    default: return PanelText::Of("%*s", width, last(std::clamp(significant, 1, width)));
    }
}

bool IsWellFormed(const PanelItem& item, ConstBytes typed) {
    if (!item.IsNumeric()) return true;
    const NumberFormat& format = item.format;
    const uint64_t entryValue = Decimal(typed), entryFirst = entryValue / 100,
                   entrySecond = entryValue % 100;
    const bool complete = typed.size() == format.digits;
    switch (format.style) {
    case Style::Date:
    case Style::DateOrRule: return complete && DateExists(item, Packed(item, typed));
    case Style::TimeOfDay: return complete && entryFirst <= 23 && entrySecond <= 59;
    case Style::HexList:
    case Style::DigitList: return complete;
    // A range that holds nothing would be stored as the empty mask, which a schedule takes for
    // "always".
    case Style::MonthRange: return complete && entryFirst <= std::min<uint64_t>(entrySecond, 12);
    case Style::DayRange: return complete && entryFirst <= std::min<uint64_t>(entrySecond, 31);
    default: return (item.codec.type != Bcd || complete) && InRange(format, entryValue);
    }
}

} // namespace

PanelText PanelText::Of(const char* format, ...) {
    PanelText text;
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text.chars, sizeof text.chars, format, arguments);
    va_end(arguments);
    return text;
}

void PanelText::Put(size_t offset, std::string_view text) {
    if (offset < sizeof chars) text.copy(chars + offset, sizeof chars - 1 - offset);
}

std::string_view ChoiceText(std::string_view choices, unsigned choice) {
    for (; choice > 0; --choice) {
        const size_t bar = choices.find('|');
        if (bar == choices.npos) return {};
        choices.remove_prefix(bar + 1);
    }
    return choices.substr(0, choices.find('|'));
}

static uint32_t LoadPackedTime(const FieldCodec& codec, const uint8_t* stored) {
    if (codec.type == Bcd) return ReadNumber(stored, codec.n);
    const BcdTime time = SecondsToBcdTime(ReadNumber(stored, 4));
    if (codec.type == DateOfSeconds) return time.year << 16 | time.month << 8 | time.day;
    return time.hour << 8 | time.minute;
}

ValueDigits PanelLoadDigits(const PanelItem& item, const uint8_t* stored) {
    const FieldCodec& codec = item.codec;
    if (const auto number = LoadNumber(codec, stored))
        return item.kind == ItemKind::Choice ? ValueDigits{uint8_t(*number)} : DigitsOf(*number);
    if (codec.type == Bcd || codec.type == DateOfSeconds || codec.type == TimeOfSeconds) {
        uint32_t packed = LoadPackedTime(codec, stored);
        if (IsDate(item) && (packed & 0xFFFF) == (0x200 | kLastOfFebruary))
            packed += 0x29 - kLastOfFebruary;
        return DigitsOf(packed, 16);
    }
    ValueDigits digits{};
    for (int k = 0; k < 10; ++k) digits[k] = LoadElement(codec, stored, k);
    return digits;
}

ValueDigits PanelStoreKeyDigits(const PanelItem& item, ConstBytes typed) {
    ValueDigits digits{};
    if (item.kind == ItemKind::MultiChoice)
        std::ranges::copy(typed, digits.begin());
    else
        std::ranges::reverse_copy(typed, digits.begin());
    if (IsDate(item)) std::rotate(digits.begin(), digits.begin() + 2, digits.begin() + 6);
    return digits;
}

PanelText FieldText(const PanelItem& item, const ValueDigits& valueDigits) {
    if (item.IsNumeric()) return NumberText(item, valueDigits);
    PanelText text = PanelText::Of("%*s", item.width, "");
    for (int k = 0; k < std::max<int>(item.elements, 1); ++k) {
        std::string_view choice = ChoiceText(item.choices, valueDigits[k]);
        if (choice.empty()) choice = "*";
        text.Put(item.rightAligned && !item.elements ? item.width - choice.size()
                                                     : k * item.elementStep,
                 choice);
    }
    return text;
}

EntryVerdict PanelCheckEntry(const PanelItem& item, ConstBytes typed, int accessLevel) {
    if (accessLevel < kEntryLevel && item.kind != ItemKind::Prompt && !item.openToAll)
        return EntryVerdict::AccessRefused;
    return IsWellFormed(item, typed) ? EntryVerdict::Accepted : EntryVerdict::Rejected;
}

void FormatDecimalBlank(uint16_t value, std::span<char> text) {
    for (size_t at = text.size(); at-- > 0; value /= 10) text[at] = kHexDigits[value % 10];
    for (size_t at = 0; at + 1 < text.size() && text[at] == '0'; ++at) text[at] = ' ';
}

void FormatHex(uint16_t value, std::span<char> text) {
    for (size_t at = text.size(); at-- > 0; value >>= 4) text[at] = kHexDigits[value & 15];
}

PendingValue PanelStoreEntry(const PanelItem& item, ConstBytes typed, const uint8_t* stored) {
    const FieldCodec& codec = item.codec;
    const uint32_t value = uint32_t(Decimal(typed));
    PendingValue pending{{stored[0], stored[1]}, 1};
    uint8_t* bytes = pending.pendingValue;
    const auto number = [&](uint64_t bits, uint8_t length) {
        for (pending.pendingLength = 0; pending.pendingLength < length; bits >>= 8)
            bytes[pending.pendingLength++] = uint8_t(bits);
    };
    switch (codec.type) {
    case Binary:
    case Flag: number(value - codec.addend, codec.n); break;
    case Bcd:
        number(Packed(item, typed), codec.n);
        if (IsDate(item) && bytes[1] == 2 && bytes[0] == 0x29) bytes[0] = kLastOfFebruary;
        break;
    case TwoBitmaps:
    case LowNibbles: pending.pendingLength = 2; [[fallthrough]];
    case BitList:
    case NibbleBitmaps:
        for (size_t k = 0; k < typed.size(); ++k) StoreElement(codec.type, bytes, k, typed[k]);
        break;
    case Bit: SetBit(bytes[0], codec.n, value); break;
    case BitPair:
        SetBit(bytes[0], codec.n, value == 1), SetBit(bytes[0], codec.n + 4, value >= 2);
        break;
    case Nibble:
    case NibbleOrNone:
    case TwoBits:
    case ThreeBits: bytes[0] = WithBitField(codec, bytes[0], value); break;
    case ByteList: std::ranges::copy(typed, bytes), pending.pendingLength = codec.n; break;
    case HourMinute: number(value / 100 | value % 100 << 8, 2); break;
    case MonthMask:
    case DayMask: {
        uint32_t mask = 0; // "00-00" is none at all: every month, every day
        for (uint32_t bit = std::max(value / 100, 1u); bit <= std::min(value % 100, 31u); ++bit)
            mask |= 1u << bit;
        number(mask, codec.type == DayMask ? 4 : 2);
        break;
    }
    case Weekdays: bytes[0] = kMaskOfWeekdays[std::min(value, 10u)]; break;
    case DateOfSeconds:
    case TimeOfSeconds: {
        BcdTime time = SecondsToBcdTime(ReadNumber(stored, 4));
        number(Packed(item, typed), 3);
        if (codec.type == DateOfSeconds)
            time.day = bytes[0], time.month = bytes[1], time.year = bytes[2];
        else
            time.minute = bytes[0], time.hour = bytes[1];
        number(BcdTimeToSeconds(time), 4);
        break;
    }
    default: pending.pendingLength = 0;
    }
    return pending;
}

} // namespace firmware
