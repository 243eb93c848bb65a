#pragma once
#include "Renderer.h"

// Roads, markings, poles, lamps and the ground.
namespace orvik {

// A marking that is thinner than a pixel would come and go as the camera moves; a faint line along
// its middle keeps it there.
void DrawHairlines(const TimeSlice& markings);

class QuadRenderer : public RendererOf<Quad> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(Quad& quad) override;
};

// Roads, islands and slabs wear the texture of the pass that draws them; all others their colour.
class PolyRenderer : public RendererOf<PolyBase> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(PolyBase& polygon) override;
};

class SignalRenderer : public RendererOf<PolyBase> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(PolyBase& arrow) override;
};

class LineRenderer : public RendererOf<Line> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(Line& line) override;
};

class PolyLineRenderer : public RendererOf<PolyBase> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(PolyBase& line) override;
};

class CircleRenderer : public RendererOf<Circle> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(Circle& circle) override;
    void DrawLens(const Circle& circle);

    DisplayList nearLens, farLens;
};

class TerrainRenderer : public RendererOf<Terrain> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(Terrain& terrain) override;

    std::optional<GLTexture> picture;
};

class BingCopyrightRenderer : public RendererOf<SIM_BingCopyright> {
public:
    using RendererOf::RendererOf;

private:
    void DrawObject(SIM_BingCopyright& notice) override;
};

} // namespace orvik
