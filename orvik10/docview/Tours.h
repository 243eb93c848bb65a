#pragma once
#include "SafeFileWriter.h"
#include "Scene.h"

// A tour is a flight of the camera through a recording (docs/viewer-files.md).
namespace orvik {

struct TourPosition {
    int slice = -1, offset = -1; // the offset in milliseconds

    auto operator<=>(const TourPosition&) const = default;
    int operator-(const TourPosition& earlier) const {
        return kSliceMillis * (slice - earlier.slice) + offset - earlier.offset;
    }
};

struct TourRecord {
    TourPosition at;
    GLVector eye, lookAt; // in scene coordinates
    double zoom = 1;
    int vehicleId = -1;
    PlayMode mode = SceneMode;
};

// Writes a record whenever the time has advanced and the view has changed. An older file of the
// name stays until Close.
class DazUzorRecorder {
public:
    bool Open(const std::filesystem::path& path, const std::string& baseName);
    void Record(const TourRecord& view);
    std::string Close(); // empty, or why no file was written

    bool IsOpen() const { return file.has_value(); }
    bool IsRecording() const { return IsOpen() && recording; }
    void SetRecording(bool value) { recording = value; }
    void SetForce(bool value) { force = value; } // the next record is written whatever has changed
    std::optional<TourPosition> LastWritten() const { return written; }

private:
    void Flush();
    void Write(const TourRecord& record);

    std::optional<SafeFileWriter> file;
    std::optional<TourRecord> seen;
    std::optional<TourPosition> begun, written; // the first and the last record
    bool force = false, recording = false;
};

// Plays a list of tour files, passing over those that can't be read.
class TourPlayer {
public:
    void SetFiles(std::vector<std::filesystem::path> paths);
    void Reset() { SetFiles({}); }
    bool OpenFirst() { return OpenFrom(0); }
    bool NextFile(bool repeat); // false: the loaded one stays
    int TotalDuration(); // milliseconds; -1 when a file can't be read. None is loaded afterwards

    bool IsPlaying() const { return !records.empty(); }
    int Version() const { return version; }
    TourPosition First() const { return records.front().at; } // these two while it is playing
    TourPosition Last() const { return records.back().at; }
    bool IsBeforeFirst(TourPosition at) const { return IsPlaying() && at < First(); }
    bool IsAfterLast(TourPosition at) const { return IsPlaying() && at > Last(); }
    std::optional<TourRecord> Interpolate(TourPosition at) const;

private:
    void CloseTourFile() { records.clear(); }
    bool OpenFrom(std::size_t first);
    bool LoadTourFile(const std::filesystem::path& path);

    std::vector<std::filesystem::path> files;
    std::size_t index = 0;
    std::vector<TourRecord> records;
    int version = 0;
};

} // namespace orvik
