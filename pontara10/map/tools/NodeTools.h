#pragma once
#include "EditTool.h"

class AddNode : public EditTool {
public:
    using EditTool::EditTool;

protected:
    void Click(const PointInfo& point, Shift shift) override;
};

class PickNodeToMove : public EditTool {
public:
    using EditTool::EditTool;

protected:
    void Click(const PointInfo& point, Shift shift) override;
};

class MoveNode : public EditTool {
public:
    using EditTool::EditTool;
    void Start(int moved); // enters the mode
    bool Draws() const override { return true; }
    void Draw(const WorldInfo& world) const override;

protected:
    void Click(const PointInfo& point, Shift shift) override;

private:
    int node = 0;
};

// Shifts, turns or scales the whole map around the point that is clicked.
class TransformMap : public EditTool {
public:
    using EditTool::EditTool;

protected:
    void Click(const PointInfo& point, Shift shift) override;
};
