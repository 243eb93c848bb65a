#pragma once
#include "OpenGL.h"
#include <QSize>

class QWindow;

namespace orvik {

// An OpenGL context and what it draws on. It is made, used and ended on one thread.
class GlSurface {
public:
    virtual ~GlSurface() = default;
    virtual bool MakeCurrent(QSize size) = 0;
    virtual void Present() = 0;
};

// Both are null where there is no OpenGL.
std::unique_ptr<GlSurface> MakeWindowSurface(QWindow& window);
std::unique_ptr<GlSurface> MakeSurfaceWithoutScreen();

bool IsSoftwareRenderer(); // of the current context

// A picture beside the surface, of any size and with exact colours.
class FrameBuffer {
public:
    void Bind(QSize wanted, int samples = 0);
    static void BindSurface();
    // of the same size; evens the samples out, and leaves the other one bound
    void CopyTo(FrameBuffer& other) const;
    void CopyToSurface(QSize surface) const;

private:
    QSize size;
    int sampleCount = 0;
    GlName name, colour, depth;
};

} // namespace orvik
