#include "Arithmetic.h"
#include "IndexedArray.h"
#include <gtest/gtest.h>

TEST(Arithmetic, MulDivTakesHalvesAwayFromZero) {
    const struct {
        int32_t a, b, c, expected;
    } cases[] = {{5, 1, 2, 3},           {-5, 1, 2, -3},
                 {5, -1, 2, -3},         {5, 1, -2, -3},
                 {4, 1, 3, 1},           {7, 3, 0, -1},
                 {0, 9, 4, 0},           {2000000000, 2, 4, 1000000000},
                 {2000000000, 2, 1, -1}, {-2147483647 - 1, 1, 1, -2147483647 - 1}};
    for (const auto& c : cases)
        EXPECT_EQ(MulDiv(c.a, c.b, c.c), c.expected) << c.a << " * " << c.b << " / " << c.c;
}

TEST(Arithmetic, RoundTakesHalvesToEvenAndRefusesWhatDoesNotFit) {
    EXPECT_EQ(Round(0.5), 0);
    EXPECT_EQ(Round(1.5), 2);
    EXPECT_EQ(Round(-2.5), -2);
    EXPECT_EQ(Round(2147483647.4), 2147483647);
    EXPECT_THROW(Round(2147483647.5), RangeError);
    EXPECT_THROW(Round(std::nan("")), RangeError);
}

TEST(Arithmetic, CheckedOperationsThrowInsteadOfWrapping) {
    EXPECT_EQ(Narrow<int16_t>(-32768), -32768);
    EXPECT_THROW(Narrow<int16_t>(32768), RangeError);
    EXPECT_THROW(AddChk(2147483647, 1), OverflowError);
    EXPECT_THROW(SubChk(-2147483647, 2), OverflowError);
    EXPECT_THROW(MulChk(65536, 32768), OverflowError);
    EXPECT_THROW(DivChk(1, 0), ArithmeticError);
}

TEST(IndexedArray, CountsFromItsFirstIndex) {
    IndexedArray<int, 1, 9> legs{};
    legs[1] = 10;
    legs[9] = 90;
    EXPECT_EQ(legs.items.front(), 10);
    EXPECT_EQ(legs.items.back(), 90);
    EXPECT_THROW(legs[0], RangeError);
    EXPECT_THROW(legs[10], RangeError);
}
