#include "InParallel.h"
#include <algorithm>
#include <atomic>
#include <mutex>
#include <QThreadPool>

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
    // a thread that comes late finds nothing left
    const auto job = std::make_shared<Job>(std::move(piece), pieces);
    for (int i = 1; i < pieces; ++i)
        if (!QThreadPool::globalInstance()->tryStart([job] { job->Work(); })) break;
    job->Work();
    for (int done; (done = job->finished) < pieces;) job->finished.wait(done);
    if (job->error) std::rethrow_exception(job->error);
}

void ForNumbersInParallel(int first, int last, const std::function<void(int)>& action) {
    constexpr int kInOnePiece = 128; // fewer are done before another thread is awake
    InParallel((last - first + kInOnePiece) / kInOnePiece, [&](int piece) {
        const int from = first + piece * kInOnePiece;
        for (int number = from; number <= std::min(from + kInOnePiece - 1, last); ++number)
            action(number);
    });
}
