#pragma once
#include <cstdint>

// Chances of arrivals, in whole ten-thousandths, and the flows of busier or calmer cycles.

double Factorial(int n); // 0 to 19

// The standard normal distribution function, read from a table with steps of 0.01.
double NormalCDF(double x);

// The chance of at least n arrivals where `expectation` are expected, times 10000.
int32_t PoissonAtLeast(int n, double expectation);
int32_t PoissonNormalApprox(int n, double expectation);

// The hourly flow that the given percentile of the cycles (tenths of a second long) stays below.
int32_t PercentileVolume(int32_t volume, int percentile, int32_t cycle10);
