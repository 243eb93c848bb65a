#pragma once
#include "GlSurface.h"
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <deque>
#include <optional>
#include <QThread>
#include <QWindow>

namespace orvik {

// What a render loop draws. All three are called on its thread, the first two with the context
// current.
class IFrameSource {
public:
    // How long until the next frame; none: not before something wakes the loop.
    using Rest = std::optional<std::chrono::milliseconds>;

    virtual ~IFrameSource() = default;
    virtual void PrepareContext() = 0;
    virtual Rest RenderFrame(QSize size) = 0;
    virtual void DrawingFailed() = 0; // once; nothing is drawn afterwards
};

// A window with a thread of its own that draws on it. The thread never waits for the main thread.
class RenderLoop : public QWindow {
public:
    explicit RenderLoop(IFrameSource& source);
    ~RenderLoop() override { Stop(); }

    void Start();
    void Stop(); // for good; the source's owner calls it before it ends
    void Wake();
    // runs between two frames, on either thread: it can't use OpenGL
    void Post(std::function<void()> command);

    // Waits for the end of the current frame and runs what was posted. No frame starts while a hold
    // lives, so its thread may change whatever the frames read. Holds may nest.
    class Hold {
    public:
        explicit Hold(RenderLoop& held);
        Hold(const Hold&) = delete;
        ~Hold();

    private:
        RenderLoop& loop;
    };

protected:
    bool event(QEvent* event) override;

private:
    using Clock = std::chrono::steady_clock;

    void Run();
    bool AwaitTurn(QSize& size); // false: the thread is to end
    void EndTurn(IFrameSource::Rest rest);
    void RunCommands();
    void ShowInParent();

    IFrameSource& frames;
    std::unique_ptr<QThread> thread;
    const bool hasScreen;
    std::atomic<bool> isNew = true; // has not been drawn on since it was shown

    std::mutex lock; // of all that follows
    std::condition_variable changed;
    std::deque<std::function<void()>> commands;
    QSize pixels; // empty while hidden
    std::optional<Clock::time_point> due;
    int holds = 0;
    bool inFrame = false, woken = false, stopping = false;
};

} // namespace orvik
