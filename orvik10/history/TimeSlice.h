#pragma once
#include "SimObjects.h"
#include <memory>

namespace orvik {

constexpr int kSliceMillis = 500;
inline int gPlaybackTime = 0; // milliseconds after midnight; the view sets it for every frame

enum class RecordPlace { Slice, Streets };

// The object of the next record, read and named; records of other kinds are passed over. None at
// the end of the list, and where the data end too early: the stream has failed then.
std::unique_ptr<SimObjectBase> ReadNextObject(RecordStream& stream, RecordPlace place);

// Half a second of a recording, and the shape of every other list of objects that the scene draws.
// It owns its objects.
class TimeSlice {
public:
    using Objects = std::vector<std::unique_ptr<SimObjectBase>>;

    // Without a source the objects have no renderers. It must outlive the list.
    explicit TimeSlice(IRendererSource* source = nullptr) : renderers(source) {}
    TimeSlice(const TimeSlice&) = delete;

    // in the recording and in its file
    void Locate(int number, int start, int64_t from, int64_t to);
    void Read(std::istream& file, int mostObjects); // goes on where the last step ended
    void Clear();

    SimObjectBase& Add(std::unique_ptr<SimObjectBase> object);
    std::unique_ptr<SimObjectBase> Remove(const SimObjectBase* object);

    Objects::const_iterator begin() const { return objects.begin(); }
    Objects::const_iterator end() const { return objects.end(); }
    int ObjectCount() const { return int(objects.size()); }
    int Index() const { return index; }
    bool IsLoaded() const { return isLoaded; }
    bool IsDamaged() const { return isDamaged; } // it ended before its end record
    int GetOffset() const { return gPlaybackTime - startTime; }

private:
    IRendererSource* renderers;
    Objects objects;
    int index = 0, startTime = 0;
    int64_t fileOffset = 0, endOffset = 0, resumeOffset = 0;
    bool isLoaded = false, isDamaged = false;
};

} // namespace orvik
