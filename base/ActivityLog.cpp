#include "ActivityLog.h"
#include "CodePageText.h"
#include <cstdio>
#include <utility>

namespace {
ActivityLogSink& Sink() {
    static ActivityLogSink sink;
    return sink;
}
thread_local HeldActivityLog* held = nullptr;
} // namespace

void AddToActivityLog(const std::string& category, const std::string& text) {
    if (held)
        held->entries.push_back({category, text});
    else if (Sink())
        Sink()(category, text);
    else
        std::fprintf(stderr, "%s: %s\n", ToDisplay(category).c_str(), ToDisplay(text).c_str());
}

ActivityLogSink SetActivityLogSink(ActivityLogSink sink) {
    return std::exchange(Sink(), std::move(sink));
}

HeldActivityLog::HeldActivityLog() : outer(std::exchange(held, this)) {}

HeldActivityLog::~HeldActivityLog() {
    held = outer;
}
