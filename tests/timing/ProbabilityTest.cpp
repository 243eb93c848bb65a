#include "Errors.h"
#include "LogLines.h"
#include "PonProbabilityUnit.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(Probability, NormalDistribution) {
    const std::pair<double, double> cases[] = {{0, 0.5},      {1, 0.8413},      {-0.5, 0.3085},
                                               {1.645, 0.95}, {3.4999, 0.9991}, {3.5, 1},
                                               {-3.5, 0}};
    for (auto [x, expected] : cases) EXPECT_NEAR(NormalCDF(x), expected, 3e-4) << x;
    EXPECT_LT(NormalCDF(3.4999), 1);
    EXPECT_EQ(NormalCDF(-0.5), 1 - NormalCDF(0.5));
}

TEST(Probability, PoissonArrivals) {
    const struct {
        int n;
        double expectation;
        int32_t chance;
    } cases[] = {{0, 2.0, 10000}, {1, 0.5, 3935}, {3, 2.0, 3233}, {5, 0.05, 500}, {12, 8.0, 1079}};
    for (const auto& c : cases)
        EXPECT_EQ(PoissonAtLeast(c.n, c.expectation), c.chance) << c.n << " of " << c.expectation;
    EXPECT_EQ(Factorial(5), 120);
    EXPECT_THROW(Factorial(20), RangeError);

    const LogLines log;
    EXPECT_EQ(PoissonAtLeast(2, -1), 0);
    EXPECT_THAT(log.lines, testing::ElementsAre("Err: Negative Expectations"));
}

TEST(Probability, VolumesOfBusyAndCalmCycles) {
    const struct {
        int32_t volume;
        int percentile;
        int32_t cycle, expected;
    } cases[] = {{400, 90, 600, 599},
                 {400, 10, 600, 201},
                 {400, 50, 600, 400},
                 {30, 10, 900, 0},
                 {0, 90, 900, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(PercentileVolume(c.volume, c.percentile, c.cycle), c.expected)
            << c.volume << " " << c.percentile;
    EXPECT_EQ(PercentileVolume(400, 0, 600), PercentileVolume(400, 1, 600));
    EXPECT_EQ(PercentileVolume(400, 150, 600), PercentileVolume(400, 99, 600));
    EXPECT_EQ(PercentileVolume(400, 70, 300), PercentileVolume(400, 70, 400));
}
