#include "TypedNumbers.h"
#include <gtest/gtest.h>

namespace {

constexpr char kRefused[] = "refused";

std::string Read(std::string_view typed, const NumberField& field) {
    return PlainNumber(typed, field).value_or(kRefused);
}

TEST(TypedNumbers, MeanTheSameOnEveryKeyboard) {
    const struct {
        const char *typed, *number;
    } cases[] = {
        {"1.5", "1.5"},
        {"1,5", "1.5"},
        {"0,925", "0.925"},
        {"-2,25", "-2.25"},
        {"+50", "50"},
        {" 7 ", "7"},
        {",5", "0.5"},
        {"5.", "5"},
        {"1 250", "1250"},
        {"1'250", "1250"},
        {"1\x92"
         "250",
         "1250"},
        {"1\xA0"
         "250,5",
         "1250.5"},
        {"1.250,5", "1250.5"},
        {"1,250.5", "1250.5"},
        {"1.250.000", "1250000"},
        {"1,250,000", "1250000"},
        {"12500,125", "12500.125"},
        {"1 250 000.75", "1250000.75"},
        {"", kRefused},
        {"-", kRefused},
        {".", kRefused},
        {"2.5.5", kRefused},
        {"600+50", kRefused},
        {"12 50", kRefused},
        {"1 250'000", kRefused},
        {"5 m", kRefused},
        {"1e5", kRefused},
        {"--5", kRefused},
        {"1,250.000.000", kRefused},
        {"12,5,", kRefused},
        {"abc", kRefused},
        {"1 2500", kRefused},
        {"3-", kRefused},
        {"\t250\r\n", "250"},  // a spreadsheet's cell
        {"95\t110", kRefused}, // two
        {"95\n110", kRefused},
    };
    for (const int decimals : {0, 2})
        for (const char region : {'.', ','})
            for (const char shown : {'.', ','})
                for (const auto& [typed, number] : cases)
                    EXPECT_EQ(Read(typed, {decimals, shown, region}), number) << typed;
}

// One mark before three digits: only the field and the region tell what it is.
TEST(TypedNumbers, AMarkDividesGroupsOnlyWhereNothingElseCanBeMeant) {
    const struct {
        const char* typed;
        NumberField field;
        const char* number;
    } cases[] = {
        {"1,250", {0, '.', '.'}, "1250"},   {"1.250", {0, '.', '.'}, "1.250"},
        {"1.051", {0, '.', ','}, "1051"},   {"1,051", {0, '.', ','}, "1.051"},
        {"2.120", {1, '.', '.'}, "2.120"},  {"1,250", {1, '.', '.'}, kRefused},
        {"2.120", {1, '.', ','}, "2.120"},  {"2,120", {1, '.', ','}, "2.120"},
        {"1.250", {1, ',', ','}, kRefused}, {"1,250", {1, ',', ','}, "1.250"},
    };
    for (const auto& [typed, field, number] : cases)
        EXPECT_EQ(Read(typed, field), number)
            << typed << " with " << field.decimals << " decimals, " << field.regionPoint;
}

} // namespace
