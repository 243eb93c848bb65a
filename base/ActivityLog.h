#pragma once
#include <functional>
#include <string>
#include <vector>

// What the user should know but need not answer: a short category and a text, both in the files'
// code page. The program that owns a window installs a sink; until then the entries go to the
// standard error stream.
void AddToActivityLog(const std::string& category, const std::string& text);

using ActivityLogSink = std::function<void(const std::string& category, const std::string& text)>;
ActivityLogSink SetActivityLogSink(ActivityLogSink sink); // answers the former one

// While it lives, what this thread logs is kept here and reaches no sink, which may belong to a
// window: for work that is done for another thread. That one logs the entries again.
class HeldActivityLog {
public:
    HeldActivityLog();
    ~HeldActivityLog();
    HeldActivityLog(const HeldActivityLog&) = delete;
    HeldActivityLog& operator=(const HeldActivityLog&) = delete;

    struct Entry {
        std::string category, text;
    };
    std::vector<Entry> entries;

private:
    HeldActivityLog* const outer;
};
