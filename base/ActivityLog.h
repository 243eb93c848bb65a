#pragma once
#include <functional>
#include <string>

// What the user should know but need not answer: a short category and a text, both in the files'
// code page. The program that owns a window installs a sink; until then the entries go to the
// standard error stream.
void AddToActivityLog(const std::string& category, const std::string& text);

using ActivityLogSink = std::function<void(const std::string& category, const std::string& text)>;
ActivityLogSink SetActivityLogSink(ActivityLogSink sink); // answers the former one
