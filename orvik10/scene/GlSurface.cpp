#include "GlSurface.h"
#include <QOpenGLContext>
#include <QWindow>
#define EGL_NO_X11
#include <EGL/egl.h>
#include <EGL/eglext.h>

// The library has these; Qt's headers, which come first, keep their declarations back.
extern "C" {
void glGenRenderbuffers(GLsizei, GLuint*);
void glDeleteRenderbuffers(GLsizei, const GLuint*);
void glBindRenderbuffer(GLenum, GLuint);
void glRenderbufferStorageMultisample(GLenum, GLsizei, GLenum, GLsizei, GLsizei);
void glGenFramebuffers(GLsizei, GLuint*);
void glDeleteFramebuffers(GLsizei, const GLuint*);
void glBindFramebuffer(GLenum, GLuint);
void glFramebufferRenderbuffer(GLenum, GLenum, GLenum, GLuint);
void glBlitFramebuffer(GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLint, GLbitfield, GLenum);
}

namespace orvik {

namespace {

class WindowSurface : public GlSurface {
public:
    explicit WindowSurface(QWindow& target) : window(target) {
        context.setFormat(window.requestedFormat());
        context.create();
    }
    bool IsValid() const { return context.isValid() && !context.isOpenGLES(); }
    bool MakeCurrent(QSize) override { return context.makeCurrent(&window); }
    void Present() override {
        // Wayland lets what lies behind shine through where the picture is less than opaque.
        glPushAttrib(GL_COLOR_BUFFER_BIT);
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_TRUE);
        glClearColor(0, 0, 0, 1);
        glClear(GL_COLOR_BUFFER_BIT);
        glPopAttrib();
        context.swapBuffers(&window);
    }

private:
    QWindow& window;
    QOpenGLContext context;
};

class MemorySurface : public GlSurface {
public:
    MemorySurface() {
        constexpr EGLint kWanted[] = {EGL_SURFACE_TYPE,
                                      EGL_PBUFFER_BIT,
                                      EGL_RENDERABLE_TYPE,
                                      EGL_OPENGL_BIT,
                                      EGL_RED_SIZE,
                                      8,
                                      EGL_DEPTH_SIZE,
                                      24,
                                      EGL_NONE};
        EGLint found = 0;
        if (eglInitialize(display, nullptr, nullptr) && eglBindAPI(EGL_OPENGL_API) &&
            eglChooseConfig(display, kWanted, &config, 1, &found) && found)
            context = eglCreateContext(display, config, EGL_NO_CONTEXT, nullptr);
    }
    ~MemorySurface() override {
        eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, EGL_NO_CONTEXT);
        if (buffer) eglDestroySurface(display, buffer);
        if (context) eglDestroyContext(display, context);
        eglReleaseThread();
    }
    bool IsValid() const { return context != EGL_NO_CONTEXT; }

    bool MakeCurrent(QSize wanted) override {
        if (std::exchange(size, wanted) == wanted) return buffer;
        const EGLint attributes[] = {EGL_WIDTH, size.width(), EGL_HEIGHT, size.height(), EGL_NONE};
        const EGLSurface former =
            std::exchange(buffer, eglCreatePbufferSurface(display, config, attributes));
        const bool current = buffer && eglMakeCurrent(display, buffer, buffer, context);
        if (former) eglDestroySurface(display, former);
        return current;
    }
    void Present() override { glFinish(); }

private:
    EGLDisplay display =
        eglGetPlatformDisplay(EGL_PLATFORM_SURFACELESS_MESA, EGL_DEFAULT_DISPLAY, nullptr);
    EGLConfig config = nullptr;
    EGLContext context = EGL_NO_CONTEXT;
    EGLSurface buffer = EGL_NO_SURFACE;
    QSize size;
};

template <typename Surface> std::unique_ptr<GlSurface> IfValid(std::unique_ptr<Surface> surface) {
    return surface->IsValid() ? std::move(surface) : nullptr;
}

void Attach(GlName& buffer, GLenum attachment, GLenum format, QSize size, int samples) {
    GLuint made = 0;
    glGenRenderbuffers(1, &made);
    buffer.Adopt(made, [](GLuint name) { glDeleteRenderbuffers(1, &name); });
    glBindRenderbuffer(GL_RENDERBUFFER, made);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, size.width(), size.height());
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, made);
}

void Copy(GLuint from, QSize fromSize, GLuint to, QSize toSize) {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, from);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, to);
    glBlitFramebuffer(0, 0, fromSize.width(), fromSize.height(), 0, 0, toSize.width(),
                      toSize.height(), GL_COLOR_BUFFER_BIT,
                      fromSize == toSize ? GL_NEAREST : GL_LINEAR);
    glBindFramebuffer(GL_FRAMEBUFFER, to);
}

} // namespace

std::unique_ptr<GlSurface> MakeWindowSurface(QWindow& window) {
    return IfValid(std::make_unique<WindowSurface>(window));
}

std::unique_ptr<GlSurface> MakeSurfaceWithoutScreen() {
    return IfValid(std::make_unique<MemorySurface>());
}

bool IsSoftwareRenderer() {
    const QByteArray name = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    return name.contains("llvmpipe") || name.contains("softpipe");
}

void FrameBuffer::Bind(QSize wanted, int samples) {
    if (name && wanted == size && samples == sampleCount)
        return glBindFramebuffer(GL_FRAMEBUFFER, name);
    size = wanted;
    sampleCount = samples;
    GLuint made = 0;
    glGenFramebuffers(1, &made);
    name.Adopt(made, [](GLuint buffer) { glDeleteFramebuffers(1, &buffer); });
    glBindFramebuffer(GL_FRAMEBUFFER, made);
    GLint mostSamples = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &mostSamples);
    Attach(colour, GL_COLOR_ATTACHMENT0, GL_RGBA8, size, std::min(samples, mostSamples));
    Attach(depth, GL_DEPTH_ATTACHMENT, GL_DEPTH_COMPONENT24, size, std::min(samples, mostSamples));
}

void FrameBuffer::BindSurface() {
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
}

void FrameBuffer::CopyTo(FrameBuffer& other) const {
    other.Bind(size);
    Copy(name, size, other.name, size);
}

void FrameBuffer::CopyToSurface(QSize surface) const {
    Copy(name, size, 0, surface);
}

} // namespace orvik
