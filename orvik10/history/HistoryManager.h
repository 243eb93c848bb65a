#pragma once
#include "Background.h"
#include "FileLock.h"
#include "HistoryFile.h"
#include <filesystem>
#include <fstream>
#include <functional>

namespace orvik {

// Reads a 3D graphics file and keeps the playback clock (milliseconds after midnight). It works on
// a copy of its own, so that the simulation can record anew. Only a window of slices round the
// current one is in memory; it is read ahead in small steps between the drawing passes. One thread
// at a time.
class HistoryManager {
public:
    // called on the opening thread while a long copy runs
    using CopyProgress = std::function<void(double part)>;

    explicit HistoryManager(IRendererSource* source = nullptr) : renderers(source) {}
    ~HistoryManager() { Close(); }

    bool Open(const std::filesystem::path& path, const CopyProgress& progress = {});
    void Close();
    const std::string& Error() const { return error; } // why it was not opened

    Background* GetBackground() const { return background.get(); }
    Extents GetExtents() const;
    PointInfo GetCenterPoint() const; // of the street that is nearest to the middle
    bool IsMetric() const { return header.metric & 1; }

    int GetStartTime() const { return 100 * header.mHistInfoStartTime; }
    int GetEndTime() const { return TimeOfSlice(GetSliceCount(), 0); }
    int GetCurrentTime() const { return currentTime; }
    void SetTime(int time);
    void SetSliceTime(int index, int offset) { SetTime(TimeOfSlice(index, offset)); }
    void Rewind() { SetTime(GetStartTime()); }

    int GetSliceCount() const { return int(slices.size()); }
    int SliceIndexOfTime(int time) const; // the nearest; -1 when there are none
    int OffsetInSlice(int index, int time) const { return time - TimeOfSlice(index, 0); }
    int TimeOfSlice(int index, int offset) const {
        return GetStartTime() + kSliceMillis * index + offset;
    }

    // Slices stay until Close, their objects while they are in the window.
    TimeSlice* GetSlice(int index) {
        return index >= 0 && index < GetSliceCount() ? &slices[index] : nullptr;
    }
    TimeSlice* AcquireCurrentSlice(); // read to its end
    void PrefetchStep();
    bool LoadWindowStep(int index); // false when there was nothing left to read

private:
    static constexpr int kWindowSize = 20, kWindowLead = 4;

    void MakePrivateCopy(const std::filesystem::path& path, const CopyProgress& progress);
    void ReadHeader();
    void ReadBackground();
    void ReadSliceIndex();

    IRendererSource* renderers;
    std::unique_ptr<Background> background;
    std::ifstream file;
    std::filesystem::path copyPath;
    FileLock copyLock;
    THistoryInfo header{.extents = {0, 100000, 100000, 0}};
    std::deque<TimeSlice> slices;
    int currentTime = 0, previousTime = 0, windowCenter = 0;
    // A step reads so much that the next slice is there when this one has been shown.
    int chunkRecords = 100, chunkDivisor = 10, prefetchCount = 1;
    std::string error;
};

} // namespace orvik
