#pragma once
#include "GLVector.h"
#include <functional>
#include <GL/gl.h>
#include <GL/glext.h>
#include <GL/glu.h>
#include <memory>

// Owners and guards for OpenGL. A name belongs to the context that made it, but its owner may end
// on any thread: the name is then given back with that context's next frame, or goes with the
// context.
namespace orvik {

// One for each context, living on its thread from when the context is current until it ends.
class GlNamePool {
public:
    GlNamePool();
    ~GlNamePool();
    static void FreeAbandoned(); // of the calling thread's context

private:
    friend class GlName;
    struct Abandoned;
    static thread_local std::shared_ptr<Abandoned> current;
};

class GlName {
public:
    using Free = void (*)(GLuint);
    GlName() = default;
    GlName(const GlName&) = delete;
    ~GlName() { Reset(); }

    void Adopt(GLuint made, Free freeing);
    void Reset();
    operator GLuint() const { return pool.expired() ? 0 : name; }

private:
    GLuint name = 0;
    Free free = nullptr;
    std::weak_ptr<GlNamePool::Abandoned> pool;
};

class DisplayList {
public:
    // The first call draws directly, so that the textures and lists that it needs are made outside
    // this list.
    void Call(const std::function<void()>& draw);
    void Delete() { name.Reset(); }

private:
    GlName name;
};

struct PushedMatrix {
    PushedMatrix() { glPushMatrix(); }
    PushedMatrix(const PushedMatrix&) = delete;
    ~PushedMatrix() { glPopMatrix(); }
};

// Puts back the groups of state that the mask names, and the white in which textures show their own
// colours.
struct PushedAttributes {
    explicit PushedAttributes(GLbitfield mask) { glPushAttrib(mask); }
    PushedAttributes(const PushedAttributes&) = delete;
    ~PushedAttributes() {
        glPopAttrib();
        glColor3f(1, 1, 1);
    }
};

// While it lives the bound texture repeats every 50 units: across along x, and upwards along the
// given direction.
struct RepeatedTexture {
    explicit RepeatedTexture(const GLVector& upwards);
    RepeatedTexture(const RepeatedTexture&) = delete;
    ~RepeatedTexture();
};

using Quadric = std::unique_ptr<GLUquadric, decltype(&gluDeleteQuadric)>;
inline Quadric NewQuadric() {
    return {gluNewQuadric(), gluDeleteQuadric};
}

inline void Vertex(const GLVector& v) {
    glVertex3d(v.x, v.y, v.z);
}
inline void Normal(const GLVector& v) {
    glNormal3d(v.x, v.y, v.z);
}
inline void Translate(const GLVector& v) {
    glTranslated(v.x, v.y, v.z);
}
inline void Scale(const GLVector& v) {
    glScaled(v.x, v.y, v.z);
}
// open at both ends
void DrawCylinder(const GLVector& from, const GLVector& to, double radius, int sides);

} // namespace orvik
