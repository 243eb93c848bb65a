#pragma once
#include "ActivityLog.h"
#include <string>
#include <vector>

// What the activity log receives while it lives.
class LogLines {
public:
    LogLines()
        : former(SetActivityLogSink([this](const auto& category, const auto& text) {
              lines.push_back(category + ": " + text);
          })) {}
    ~LogLines() { SetActivityLogSink(former); }
    LogLines(const LogLines&) = delete;
    LogLines& operator=(const LogLines&) = delete;
    std::vector<std::string> lines;

private:
    ActivityLogSink former;
};
