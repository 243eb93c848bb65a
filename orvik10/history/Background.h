#pragma once
#include "TimeSlice.h"
#include <deque>
#include <optional>

namespace orvik {

// What never moves: the streets of a recording, sorted into lists that are each drawn in one way.
class Background {
public:
    enum List {
        Ground, // the document adds it
        FlatRoads,
        RaisedRoads,
        FlatMarkings,
        GroundCircles,
        SlabFaces, // the undersides and walls of the raised roads
        Other,
        SignalBoxes,
        Poles,
        RaisedCircles,
        FlatIslands,
        RaisedIslands,
        GroundAreas,
        ListCount
    };

    explicit Background(IRendererSource* renderers);

    void Read(RecordStream& stream);
    TimeSlice& operator[](List list) { return lists[list]; }
    const TimeSlice& operator[](List list) const { return lists[list]; }

    // The top is the southern edge; none when there is nothing to measure.
    std::optional<Extents> GetBounds() const { return Measure(true); }
    std::optional<Extents> GetExtents() const { return Measure(false); } // without single lines
    Extents GetTerrainBounds() const; // the top is the northern edge

private:
    std::optional<Extents> Measure(bool withLines) const;
    void BuildSlabs();

    std::deque<TimeSlice> lists;
};

} // namespace orvik
