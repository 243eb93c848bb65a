#include "DataFileScan.h"
#include "PonTimingFileUnit.h"
#include "PonVolumeFileUnit.h"

namespace {

int DayOfFile(const std::filesystem::path& file) {
    try {
        return DateFromFileName(file);
    } catch (const RangeError&) { return -1; } // reading it will say so
}

} // namespace

bool DataFileScan::BeginTimings(TCNetwork& net, const std::filesystem::path& file) {
    return BeginScanLists(std::make_unique<TTimingFile>(net), {{file}});
}

bool DataFileScan::BeginVolumes(TCNetwork& net, const std::filesystem::path& fileOrMask,
                                TVolumeStyle style) {
    std::deque<Waiting> files;
    for (const auto& file : style == vsCSV ? std::vector{fileOrMask} : FilesMatching(fileOrMask)) {
        const int day = style == vsByDateCSV ? DayOfFile(file) : -1;
        if (style != vsByDateCSV || day >= 0) files.push_back({file, day});
    }
    return BeginScanLists(std::make_unique<TVolumeFile>(net), std::move(files));
}

bool DataFileScan::BeginScanLists(std::unique_ptr<TSmartTextFile> reader,
                                  std::deque<Waiting> files) {
    for (TIntegerValuesSortedList* list : {&dateList, &timeList, &timeList2}) list->Clear();
    commentList.clear();
    bCombosDirty = true;
    dataFile = std::move(reader);
    dataFile->scanSink = this;
    waiting = std::move(files);
    return OpenNextFile();
}

bool DataFileScan::OpenNextFile() {
    while (!waiting.empty()) {
        const Waiting next = std::move(waiting.front());
        waiting.pop_front();
        if (!dataFile->OpenRead(next.file)) continue;
        dataFile->clearHeaderVars();
        if (next.day >= 0) AddDate(next.day);
        return true;
    }
    EndScan();
    return false;
}

void DataFileScan::ScanStep() {
    if (dataFile && dataFile->ScanData()) OpenNextFile();
}

void DataFileScan::EndScan() {
    dataFile.reset();
    waiting.clear();
}

void DataFileScan::AddDate(int day) {
    dateList.AddIntegerValueToSortedList(day, bCombosDirty);
}

void DataFileScan::AddTime(int minutes, int duration) {
    timeList.AddIntegerValueToSortedList(minutes, bCombosDirty);
    timeList2.AddIntegerValueToSortedList(AddChk(minutes, duration != 0 ? duration : kQuarterHour),
                                          bCombosDirty);
}

void DataFileScan::AddComment(const std::string& text) {
    if (commentList.insert(text).second) bCombosDirty = true;
}
