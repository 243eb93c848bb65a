#pragma once
#include "EditTool.h"

class StartLink : public EditTool {
public:
    using EditTool::EditTool;

protected:
    void Click(const PointInfo& point, Shift shift) override;
};

class AddLink : public EditTool {
public:
    using EditTool::EditTool;
    void Begin(const PointInfo& at) override;
    void Follow(const PointInfo& mouse, Shift shift) override;
    void Finish(const MapClick& click) override;
    bool Draws() const override { return true; }
    void Draw(const WorldInfo& world) const override { DrawStreet(world, line); }

protected:
    void Click(const PointInfo& point, Shift shift) override;

private:
    void ReportLength() const;
    LineInfo Street() const; // as it is added
    bool IsLongEnough(const LineInfo& street) const;
};

// Moves one of the two points that give the selected link its curve.
class BendLink : public EditTool {
public:
    enum class Handle : uint8_t { Near, Far }; // beside the selected node, or its neighbour
    BendLink(TMapWnd& map, Handle handle) : EditTool(map), handle(handle) {}
    void Finish(const MapClick& click) override;
    bool Draws() const override { return true; }
    void Draw(const WorldInfo& world) const override;

protected:
    void Click(const PointInfo& point, Shift shift) override;

private:
    const Handle handle;
};
