#include "RenderLoop.h"
#include <QGuiApplication>
#include <QPlatformSurfaceEvent>

namespace orvik {

RenderLoop::RenderLoop(IFrameSource& source)
    : frames(source), hasScreen(QGuiApplication::platformName() != "offscreen") {
    if (!hasScreen) return;
    QSurfaceFormat format;
    format.setRenderableType(QSurfaceFormat::OpenGL);
    format.setVersion(2, 1);
    format.setProfile(QSurfaceFormat::CompatibilityProfile);
    format.setDepthBufferSize(24);
    setSurfaceType(OpenGLSurface);
    setFormat(format);
}

void RenderLoop::Start() {
    if (thread) return;
    thread.reset(QThread::create([this] { Run(); }));
    thread->start();
}

void RenderLoop::Stop() {
    {
        const std::lock_guard guard(lock);
        stopping = true;
    }
    changed.notify_all();
    if (thread) thread->wait();
}

void RenderLoop::Wake() {
    const std::lock_guard guard(lock);
    woken = true;
    changed.notify_all();
}

void RenderLoop::Post(std::function<void()> command) {
    const std::lock_guard guard(lock);
    commands.push_back(std::move(command));
    woken = true;
    changed.notify_all();
}

RenderLoop::Hold::Hold(RenderLoop& held) : loop(held) {
    {
        std::unique_lock guard(loop.lock);
        ++loop.holds;
        loop.changed.wait(guard, [this] { return !loop.inFrame; });
    }
    loop.RunCommands();
}

RenderLoop::Hold::~Hold() {
    const std::lock_guard guard(loop.lock);
    --loop.holds;
    loop.woken = true;
    loop.changed.notify_all();
}

bool RenderLoop::event(QEvent* event) {
    if (event->type() == QEvent::PlatformSurface &&
        static_cast<QPlatformSurfaceEvent*>(event)->surfaceEventType() ==
            QPlatformSurfaceEvent::SurfaceAboutToBeDestroyed)
        Stop();
    if (event->type() == QEvent::Show) isNew = true;
    if (event->type() == QEvent::Expose || event->type() == QEvent::Resize ||
        event->type() == QEvent::Hide) {
        const std::lock_guard guard(lock);
        pixels = isExposed() && isVisible() ? size() * devicePixelRatio() : QSize();
        woken = true;
        changed.notify_all();
    }
    return QWindow::event(event);
}

// Wayland may show a window within another only as the outer one is drawn anew.
void RenderLoop::ShowInParent() {
    if (parent()) parent()->requestUpdate();
}

void RenderLoop::RunCommands() {
    std::unique_lock guard(lock);
    const auto waiting = std::exchange(commands, {});
    guard.unlock();
    for (const auto& command : waiting) command();
}

bool RenderLoop::AwaitTurn(QSize& size) {
    std::unique_lock guard(lock);
    while (!stopping && (holds > 0 || !(woken || (due && *due <= Clock::now())))) {
        if (due && holds == 0)
            changed.wait_until(guard, *due);
        else
            changed.wait(guard);
    }
    woken = false;
    size = pixels;
    return inFrame = !stopping;
}

void RenderLoop::EndTurn(IFrameSource::Rest rest) {
    const std::lock_guard guard(lock);
    due = rest ? std::optional(Clock::now() + *rest) : std::nullopt;
    inFrame = false;
    changed.notify_all();
}

void RenderLoop::Run() {
    std::unique_ptr<GlSurface> surface;
    const GlNamePool names;
    bool failed = false;
    const auto draw = [&](QSize size) {
        const bool first = !surface;
        if (first) surface = hasScreen ? MakeWindowSurface(*this) : MakeSurfaceWithoutScreen();
        if (!surface || !surface->MakeCurrent(size))
            throw std::runtime_error("There is no OpenGL context");
        if (first) frames.PrepareContext();
        const IFrameSource::Rest rest = frames.RenderFrame(size);
        if (glGetError() != GL_NO_ERROR) throw std::runtime_error("OpenGL refused a call");
        return rest;
    };
    for (QSize size; AwaitTurn(size);) {
        IFrameSource::Rest rest;
        try {
            RunCommands();
            if (!failed && !size.isEmpty()) rest = draw(size);
        } catch (const std::exception& failure) {
            qWarning("%s", failure.what());
            if (!std::exchange(failed, true)) frames.DrawingFailed();
        }
        EndTurn(rest);
        if (failed || size.isEmpty()) continue;
        surface->Present();
        if (isNew.exchange(false)) QMetaObject::invokeMethod(this, [this] { ShowInParent(); });
    }
}

} // namespace orvik
