#include "TimeSlice.h"
#include "MovingObjects.h"
#include <algorithm>

namespace orvik {

static std::unique_ptr<SimObjectBase> CreateObjectForTag(char tag, RecordPlace place) {
    switch (tag) {
    case 'A': return std::make_unique<Arc_>();
    case 'B': return std::make_unique<Bezier>();
    case 'C': return std::make_unique<Circle>();
    case 'D': return std::make_unique<Pedestrian>();
    case 'H': return std::make_unique<Signal>();
    case 'L': return std::make_unique<Layer>();
    case 'P':
        if (place == RecordPlace::Slice) return std::make_unique<LeftSignal>();
        return std::make_unique<Polygon_>();
    case 'Q': return std::make_unique<Quad>();
    case 'S': return std::make_unique<Style>();
    case 'T': return std::make_unique<Text>();
    case 'V': return std::make_unique<Vehicle>();
    case 'l': return std::make_unique<Line>();
    case 'p': return std::make_unique<PolyLine>();
    case 's': return std::make_unique<Sign>();
    default: return nullptr;
    }
}

std::unique_ptr<SimObjectBase> ReadNextObject(RecordStream& stream, RecordPlace place) {
    for (TImageData head; stream.Read(head);) {
        const char tag = char(head.objectType);
        if (tag == 'X') break;
        auto object = CreateObjectForTag(tag, place);
        if (!object) {
            stream.Skip(uint16_t(head.size));
            continue;
        }
        object->Read(stream);
        if (stream.Failed()) break;
        object->MakeName();
        return object;
    }
    return nullptr;
}

void TimeSlice::Locate(int number, int start, int64_t from, int64_t to) {
    index = number;
    startTime = start;
    resumeOffset = fileOffset = from;
    endOffset = to;
}

void TimeSlice::Read(std::istream& file, int mostObjects) {
    if (isLoaded) return;
    RecordStream stream(file, resumeOffset, endOffset);
    for (int count = 0; count < mostObjects && !isLoaded; ++count) {
        if (auto object = ReadNextObject(stream, RecordPlace::Slice))
            Add(std::move(object));
        else
            isLoaded = true;
    }
    isDamaged = stream.Failed();
    resumeOffset = stream.Position();
}

void TimeSlice::Clear() {
    Objects().swap(objects); // the room too: a recording has up to 172,800 slices
    isLoaded = false;
    resumeOffset = fileOffset;
}

SimObjectBase& TimeSlice::Add(std::unique_ptr<SimObjectBase> object) {
    object->slice = this;
    if (renderers) object->renderer = renderers->CreateRenderer(*object);
    return *objects.emplace_back(std::move(object));
}

std::unique_ptr<SimObjectBase> TimeSlice::Remove(const SimObjectBase* object) {
    const auto found = std::ranges::find(objects, object, &Objects::value_type::get);
    if (found == objects.end()) return nullptr;
    auto removed = std::move(*found);
    objects.erase(found);
    return removed;
}

} // namespace orvik
