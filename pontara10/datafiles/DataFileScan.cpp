#include "DataFileScan.h"
#include "PonTimingFileUnit.h"
#include <chrono>

namespace {

int DayOfFile(const std::filesystem::path& file) {
    try {
        return DateFromFileName(file);
    } catch (const RangeError&) { return -1; } // reading it will say so
}

} // namespace

bool DataFileScan::BeginTimings(TCNetwork& net, const std::filesystem::path& file) {
    EndScan();
    timings = std::make_unique<TTimingFile>(net);
    timings->scanSink = this;
    return BeginScanLists({{file}});
}

bool DataFileScan::BeginVolumes(const std::filesystem::path& fileOrMask, TVolumeStyle style) {
    EndScan();
    const auto names = kVolumeStyles[style].names;
    std::deque<Waiting> files;
    for (const auto& file : VolumeFiles(fileOrMask, style)) {
        const int day = names == VolumeStyle::Date ? DayOfFile(file) : -1;
        const int node = names == VolumeStyle::Intersection ? NumberFromFileName(file) : 0;
        if (names != VolumeStyle::Date || day >= 0) files.push_back({file, node, day});
    }
    return BeginScanLists(std::move(files));
}

bool DataFileScan::BeginScanLists(std::deque<Waiting> files) {
    for (TIntegerValuesSortedList* list : {&dateList, &timeList, &timeList2}) list->Clear();
    commentList.clear();
    bCombosDirty = true;
    waiting = std::move(files);
    return OpenNextFile();
}

bool DataFileScan::OpenNextFile() {
    while (!waiting.empty()) {
        const Waiting next = std::move(waiting.front());
        waiting.pop_front();
        if (!timings) counts = std::make_unique<CountFile>(next.node, next.day);
        if (counts) counts->onlyNode = kMaxNodeId; // whichever it is
        if (!(timings ? timings->OpenRead(next.file) : counts->OpenRead(next.file))) continue;
        if (timings) timings->clearHeaderVars();
        return true;
    }
    EndScan();
    return false;
}

void DataFileScan::ScanStep() {
    if (InScan() && (timings ? timings->ScanData() : ScanCounts())) OpenNextFile();
}

bool DataFileScan::ScanCounts() {
    using namespace std::chrono;
    for (const auto begin = steady_clock::now();
         !counts->Eof() && steady_clock::now() - begin <= milliseconds(100);) {
        if (counts->ReadLine() != lkRecord || !counts->whyLeftOut.empty()) continue;
        if (counts->day >= 0) dateList.AddIntegerValueToSortedList(counts->day, bCombosDirty);
        if (!counts->Comment().empty()) AddComment(counts->Comment());
        if (counts->time < 0) continue;
        timeList.AddIntegerValueToSortedList(counts->time, bCombosDirty);
        timeList2.AddIntegerValueToSortedList(counts->time + counts->duration, bCombosDirty);
    }
    return counts->Eof();
}

void DataFileScan::EndScan() {
    timings.reset();
    counts.reset();
    waiting.clear();
}

void DataFileScan::AddComment(const std::string& text) {
    if (commentList.insert(text).second) bCombosDirty = true;
}
