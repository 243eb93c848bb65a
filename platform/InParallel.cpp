#include "InParallel.h"
#include "ActivityLog.h"
#include "LookupRecord.h"
#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <QCoreApplication>
#include <QThread>
#include <QThreadPool>

namespace {

// One processor is left to the thread that has the job, or to its windows. These paint with the
// program's common pool and would wait for it. Like that one it ends with the application: what its
// threads keep, such as fonts, lasts no longer.
QThreadPool& Helpers() {
    static struct Pool : QThreadPool {
        Pool() {
            setMaxThreadCount(std::max(QThread::idealThreadCount() - 1, 1));
            qAddPostRoutine([] { Helpers().waitForDone(); });
        }
    } helpers;
    return helpers;
}

class Job : public std::enable_shared_from_this<Job> {
public:
    Job(int count, std::function<void(int)> action)
        : piece(std::move(action)), pieces(count), outcomes(static_cast<size_t>(count)) {}

    // Answers whether there are any. Who comes late finds nothing left.
    bool CallHelpers(int most) {
        try {
            while (called < most && next < pieces &&
                   Helpers().tryStart([job = shared_from_this()] { job->Work(); }))
                ++called;
        } catch (const std::bad_alloc&) {} // fewer do it: those at work need all that it refers to
        return called > 0;
    }

    int Take() { return next++; }
    void Do(int i) {
        Outcome& outcome = outcomes[static_cast<size_t>(i)];
        {
            const LookupRecord::Continued same(lookups);
            HeldActivityLog log;
            try {
                piece(i);
            } catch (...) { outcome.error = std::current_exception(); }
            outcome.log = std::move(log.entries);
        }
        const std::lock_guard lock(guard);
        ++finished;
        progress.notify_all();
    }
    bool DoNext() {
        const int i = Take();
        if (i < pieces) Do(i);
        return i < pieces;
    }
    void Work() {
        while (DoNext()) {}
    }

    void LeaveOutTheRest() { begun = std::min(next.exchange(pieces), pieces); }

    bool IsDoneWithin(std::chrono::milliseconds time) {
        std::unique_lock lock(guard);
        return progress.wait_for(lock, time, [this] { return finished == begun; });
    }

    void Finish() {
        {
            std::unique_lock lock(guard);
            progress.wait(lock, [this] { return finished == begun; });
        }
        for (const Outcome& outcome : outcomes)
            for (const auto& [category, text] : outcome.log) AddToActivityLog(category, text);
        for (const Outcome& outcome : outcomes)
            if (outcome.error) std::rethrow_exception(outcome.error);
    }

private:
    struct Outcome {
        std::vector<HeldActivityLog::Entry> log{};
        std::exception_ptr error{};
    };

    const std::function<void(int)> piece;
    const int pieces;
    LookupRecord* const lookups = LookupRecord::Open(); // of who has the job
    std::vector<Outcome> outcomes;
    std::atomic<int> next = 0;
    std::mutex guard;
    std::condition_variable progress;
    int finished = 0, begun = pieces, called = 0;
};

} // namespace

void InParallel(int pieces, std::function<void(int)> piece) {
    if (pieces < 1) return;
    const auto job = std::make_shared<Job>(pieces, std::move(piece));
    const int first = job->Take();
    job->CallHelpers(pieces - 1);
    job->Do(first);
    job->Work();
    job->Finish();
}

void ForNumbersInParallel(int first, int last, const std::function<void(int)>& action,
                          int inOnePiece) {
    InParallel((last - first + inOnePiece) / inOnePiece, [&](int piece) {
        const int from = first + piece * inOnePiece;
        for (int number = from; number <= std::min(from + inOnePiece - 1, last); ++number)
            action(number);
    });
}

void InParallelWatched(int pieces, std::function<void(int)> piece,
                       const std::function<void()>& watch) {
    using namespace std::chrono_literals;
    if (pieces < 1) return;
    const auto job = std::make_shared<Job>(pieces, std::move(piece));
    job->CallHelpers(pieces);
    try {
        while (!job->IsDoneWithin(50ms)) {
            watch();
            // Those of a job that has just ended are free a moment later.
            if (!job->CallHelpers(pieces)) job->DoNext();
        }
        watch();
    } catch (...) {
        const std::exception_ptr error = std::current_exception();
        job->LeaveOutTheRest();
        try {
            job->Finish();
        } catch (...) {} // the watcher's error came first
        std::rethrow_exception(error);
    }
    job->Finish();
}

int ThreadsForLongWork() {
    const QThreadPool& helpers = Helpers();
    return std::max(helpers.maxThreadCount() - helpers.activeThreadCount(), 1);
}
