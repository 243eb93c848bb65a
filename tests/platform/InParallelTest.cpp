#include "InParallel.h"
#include "LogLines.h"
#include <atomic>
#include <gmock/gmock.h>
#include <mutex>
#include <numeric>
#include <QThreadPool>
#include <thread>

namespace {

TEST(InParallel, DoesEveryPieceOnceAndPassesOnWhatTheySayInTheirOrder) {
    constexpr int kPieces = 50;
    LogLines log;
    std::vector<int> done(kPieces);
    const auto work = [&](int piece) {
        std::vector<int> parts(3);
        InParallel(3, [&](int part) { parts[static_cast<size_t>(part)] = part + 1; });
        done[static_cast<size_t>(piece)] += std::accumulate(parts.begin(), parts.end(), 0);
        if (piece % 20 == 7) {
            AddToActivityLog("Piece", std::to_string(piece));
            throw std::runtime_error(std::to_string(piece));
        }
    };
    for (const bool watched : {false, true}) {
        std::string error;
        try {
            watched ? InParallelWatched(kPieces, work, [] {}) : InParallel(kPieces, work);
        } catch (const std::runtime_error& thrown) { error = thrown.what(); }
        EXPECT_EQ(error, "7");
        EXPECT_THAT(log.lines, testing::ElementsAre("Piece: 7", "Piece: 27", "Piece: 47"));
        EXPECT_EQ(done, std::vector<int>(kPieces, watched ? 12 : 6));
        log.lines.clear();
    }
}

TEST(InParallel, LeavesOutWhatHasNotBegunWhenItsWatcherGivesUp) {
    using namespace std::chrono_literals;
    constexpr int kMany = 10000;
    std::atomic<int> begun = 0, ended = 0;
    std::atomic<bool> givenUp = false;
    const auto work = [&](int) {
        ++begun;
        int waits = 0;
        do std::this_thread::sleep_for(5ms);
        while (!givenUp && ++waits < 1000);
        ++ended;
    };
    const auto watch = [&] {
        if (begun == 0) return;
        givenUp = true;
        throw std::runtime_error("enough");
    };
    EXPECT_THROW(InParallelWatched(kMany, work, watch), std::runtime_error);
    EXPECT_EQ(begun, ended);
    EXPECT_LT(begun, kMany);
}

// Windows paint with these.
TEST(InParallel, LeavesTheProgramsCommonThreadsFree) {
    using namespace std::chrono_literals;
    std::atomic<bool> asked = false, painted = false, late = false;
    const auto work = [&](int) {
        for (int waits = 0; !painted && waits < 200; ++waits) std::this_thread::sleep_for(5ms);
        late = late || !painted;
    };
    InParallelWatched(ThreadsForLongWork(), work, [&] {
        if (!asked.exchange(true)) QThreadPool::globalInstance()->start([&] { painted = true; });
    });
    QThreadPool::globalInstance()->waitForDone();
    EXPECT_FALSE(late);
}

} // namespace
