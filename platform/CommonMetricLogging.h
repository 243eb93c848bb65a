#pragma once
#include "Dates.h"
#include <string>

// Records of what the user does and of every handled exception, a small file each in the log cache
// folder, where the suite's helper program picks them up. Nothing is written unless the program has
// switched it on.
void SetUsageLogging(bool on);

// metricType 0: something was used; 1: an exception. A record that can't be saved is dropped.
void LogUsageMetric(int metricType, const std::string& dialogType, const std::string& metricName,
                    const std::string& metricData);

struct TMetric {
    std::string ProductName = "Pontara", MetricType, MetricName, MetricData, Hostname, Build,
                DialogType;
    TDateTime MetricDate = 0;
    int zoneHours = 0; // of the zone's standard time, east of UTC
};
std::string MetricDocument(const TMetric& metric);
