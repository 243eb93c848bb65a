#include "MapPainting.h"
#include "PonDXFUnit.h"
#include "PonModelTypes.h"
#include <atomic>
#include <cmath>
#include <mutex>
#include <QThreadPool>

int Tenfold(double value) {
    return static_cast<int>(std::clamp(std::floor(value * 10 + 0.5), -1.05e9, 1.05e9));
}

void InParallel(int pieces, std::function<void(int)> piece) {
    struct Job {
        const std::function<void(int)> piece;
        const int pieces;
        std::atomic<int> next{0}, finished{0};
        std::mutex guard;
        std::exception_ptr error{};

        void Work() {
            for (int i; (i = next++) < pieces;) {
                try {
                    piece(i);
                } catch (...) {
                    const std::lock_guard lock(guard);
                    error = std::current_exception();
                }
                ++finished;
                finished.notify_all();
            }
        }
    };
    const auto job = std::make_shared<Job>(std::move(piece), pieces); // a thread that comes late finds nothing left
    for (int i = 1; i < pieces; ++i)
        if (!QThreadPool::globalInstance()->tryStart([job] { job->Work(); })) break;
    job->Work();
    for (int done; (done = job->finished) < pieces;) job->finished.wait(done);
    if (job->error) std::rethrow_exception(job->error);
}

void PaintWhatFits(const SIM_Scene& scene, const WorldInfo& world) {
    try {
        scene.PaintScene(world, *world.mWorldOutputHandle, RasterOp::Copy, NoColour);
    } catch (const ArithmeticError&) {} // an item reaches beyond all pixels; the others were painted
}

void MeasureScene(const SIM_Scene& scene, PaintDevice& device) {
    const int far = Tenfold(kWorldLimit);
    PaintWhatFits(scene, {far, far, far, far, 1, 1, &device, 0});
}
