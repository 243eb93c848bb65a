#include "OpenGL.h"
#include <mutex>
#include <vector>

namespace orvik {

struct GlNamePool::Abandoned {
    std::mutex lock;
    std::vector<std::pair<GLuint, GlName::Free>> names;
};
thread_local std::shared_ptr<GlNamePool::Abandoned> GlNamePool::current;

GlNamePool::GlNamePool() {
    current = std::make_shared<Abandoned>();
}

GlNamePool::~GlNamePool() {
    current.reset();
}

void GlNamePool::FreeAbandoned() {
    if (!current) return;
    const std::lock_guard guard(current->lock);
    for (const auto& [name, free] : current->names) free(name);
    current->names.clear();
}

void GlName::Adopt(GLuint made, Free freeing) {
    Reset();
    name = made;
    free = freeing;
    pool = GlNamePool::current;
}

void GlName::Reset() {
    if (const auto abandoned = std::exchange(pool, {}).lock()) {
        const std::lock_guard guard(abandoned->lock);
        abandoned->names.emplace_back(name, free);
    }
}

void DisplayList::Call(const std::function<void()>& draw) {
    if (name) return glCallList(name);
    draw();
    name.Adopt(glGenLists(1), [](GLuint list) { glDeleteLists(list, 1); });
    glNewList(name, GL_COMPILE);
    draw();
    glEndList();
}

RepeatedTexture::RepeatedTexture(const GLVector& upwards) {
    constexpr double kPerUnit = 0.02;
    for (const auto& [axis, along] : {std::pair{GL_S, GLVector{1, 0, 0}}, {GL_T, upwards}}) {
        const GLdouble plane[] = {kPerUnit * along.x, kPerUnit * along.y, kPerUnit * along.z, 0};
        glTexGeni(axis, GL_TEXTURE_GEN_MODE, GL_OBJECT_LINEAR);
        glTexGendv(axis, GL_OBJECT_PLANE, plane);
    }
    glEnable(GL_TEXTURE_GEN_S);
    glEnable(GL_TEXTURE_GEN_T);
}

RepeatedTexture::~RepeatedTexture() {
    glDisable(GL_TEXTURE_GEN_S);
    glDisable(GL_TEXTURE_GEN_T);
}

// In the caller's coordinates, so that a display list can draw many of them in one go.
void DrawCylinder(const GLVector& from, const GLVector& to, double radius, int sides) {
    const GLVector axis = (to - from).Normalized();
    const GLVector across =
        axis.Cross(std::abs(axis.y) < 0.9 ? GLVector{0, 1, 0} : GLVector{1, 0, 0}).Normalized();
    glBegin(GL_QUAD_STRIP);
    for (int side = 0; side <= sides; ++side) {
        const double angle = 2 * std::numbers::pi * side / sides;
        const GLVector outward = across * std::cos(angle) + axis.Cross(across) * std::sin(angle);
        Normal(outward);
        Vertex(to + outward * radius);
        Vertex(from + outward * radius);
    }
    glEnd();
}

} // namespace orvik
