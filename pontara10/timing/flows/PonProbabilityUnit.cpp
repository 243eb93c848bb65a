#include "PonProbabilityUnit.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "IndexedArray.h"
#include <algorithm>
#include <cmath>

namespace {

using FactorialTable = IndexedArray<double, 0, 19>;
constexpr FactorialTable kFactorials = [] {
    FactorialTable table{};
    table[0] = 1;
    for (int i = 1; i < FactorialTable::size; ++i) table[i] = i * table[i - 1];
    return table;
}();

// The distribution function at 0.00 to 3.51, by a series that ends with the first term not above
// 0.001.
using NormalTable = IndexedArray<double, 0, 351>;
const NormalTable kNormalTable = [] {
    NormalTable table{};
    for (int k = 0; k < NormalTable::size; ++k) {
        const double x = k / 100.0;
        double sum = x;
        for (int n = 2; n <= 18; ++n) {
            const double term =
                std::pow(x, 2 * n - 1) / (kFactorials[n - 1] * std::pow(2.0, n - 1) * (2 * n - 1));
            sum += n % 2 == 1 ? term : -term;
            if (term <= 0.001) break;
        }
        table[k] = 0.39894 * sum + 0.5;
    }
    return table;
}();

// Normal quantiles of the percentiles 50 to 99.
constexpr IndexedArray<float, 50, 99> PercentileZTable{
    {0.000F, 0.025F, 0.050F, 0.075F, 0.100F, 0.126F, 0.151F, 0.177F, 0.203F, 0.227F,
     0.253F, 0.279F, 0.305F, 0.332F, 0.358F, 0.385F, 0.413F, 0.440F, 0.467F, 0.495F,
     0.525F, 0.553F, 0.583F, 0.613F, 0.643F, 0.675F, 0.706F, 0.739F, 0.779F, 0.803F,
     0.842F, 0.876F, 0.915F, 0.955F, 0.995F, 1.036F, 1.080F, 1.127F, 1.175F, 1.226F,
     1.282F, 1.341F, 1.405F, 1.475F, 1.555F, 1.645F, 1.751F, 1.881F, 2.054F, 2.330F}};

} // namespace

double Factorial(int n) {
    return kFactorials[n];
}

double NormalCDF(double x) {
    if (x >= 3.5) return 1;
    if (!(x > -3.5)) return 0;
    const double hundredths = std::fabs(x) * 100;
    const int k = static_cast<int>(hundredths);
    const double below = kNormalTable[k];
    const double value = below + (kNormalTable[k + 1] - below) * (hundredths - k);
    return x >= 0 ? value : 1 - value;
}

int32_t PoissonNormalApprox(int n, double expectation) {
    const double z = (n - 0.5 - expectation) / std::sqrt(expectation);
    return static_cast<int32_t>(std::max(1 - NormalCDF(z), 0.0) * 10000);
}

int32_t PoissonAtLeast(int n, double expectation) {
    if (expectation < 0) {
        AddToActivityLog("Err", "Negative Expectations");
        return 0;
    }
    if (expectation < 0.1) return Round(expectation * 10000);
    if (expectation > 6 || n > 10) return PoissonNormalApprox(n, expectation);
    double fewer = 0;
    double term = std::exp(-expectation); // of exactly i arrivals
    for (int i = 0; i < n; ++i) {
        fewer += term;
        term *= expectation / (i + 1);
    }
    return Round((1 - fewer) * 10000);
}

int32_t PercentileVolume(int32_t volume, int percentile, int32_t cycle10) {
    const double cycle = std::max(cycle10, 400);
    const double deviation = std::sqrt(volume * cycle / 36000) * 36000 / cycle;
    const int p = std::clamp(percentile, 1, 99);
    if (p == 50) return std::max(volume, 0);
    const double shift =
        p > 50 ? deviation * PercentileZTable[p] : -deviation * PercentileZTable[100 - p];
    return std::max(Round(volume + shift), 0);
}
