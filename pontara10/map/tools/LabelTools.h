#pragma once
#include "EditTool.h"
#include <array>

class TLink;

// Slides what stands beside the selected link along it, once the mouse has reached it. A click that
// comes before leaves it where it is.
class SlideLabel : public EditTool {
public:
    using EditTool::EditTool;
    void Begin(const PointInfo& at) override;
    void Follow(const PointInfo& mouse, Shift shift) override;
    bool Draws() const override { return true; }
    void Draw(const WorldInfo& world) const override;

protected:
    // In tenths of the network's unit, as all that is drawn of a link. Places are shares of its
    // length.
    using Outline = std::array<PointInfo, 4>;

    void Click(const PointInfo& point, Shift shift) final;

    virtual const TLink* Link() const = 0; // none: nothing stands there
    virtual double PlaceAfter(const TLink& link, double slid) const = 0;
    virtual Outline OutlineAt(const TLink& link, double at) const = 0;
    virtual void Store(double newPlace) = 0;

private:
    double Place(const TLink& link) const;

    bool reached = false;
    int stationReached = 0; // along the link
};

class SlideStreetName : public SlideLabel {
public:
    using SlideLabel::SlideLabel;

private:
    const TLink* Link() const override;
    double PlaceAfter(const TLink& link, double slid) const override;
    Outline OutlineAt(const TLink& link, double at) const override;
    void Store(double newPlace) override;
};

class SlideVolumeDiagram : public SlideLabel {
public:
    using SlideLabel::SlideLabel;

private:
    const TLink* Link() const override;
    double PlaceAfter(const TLink& link, double slid) const override;
    Outline OutlineAt(const TLink& link, double at) const override;
    void Store(double newPlace) override;
};
