// What becomes of several runs when the copies of the network find no memory.
#include "SimulationTest.h"
#include <atomic>
#include <new>

#if __has_feature(address_sanitizer) // the operator below goes by one of its own

namespace {

constexpr std::size_t kLarge = 10'000;
std::atomic<bool> othersFindNone = false; // threads beside the test's own
thread_local bool isTests = false, isOut = false;

bool FindsNone(std::size_t size) {
    if (!othersFindNone || isTests) return isOut = false;
    // Whoever has met the shortage gets nothing any more, not for a message either.
    return isOut = isOut || size >= kLarge;
}

} // namespace

void* operator new(std::size_t size) {
    void* memory = FindsNone(size) ? nullptr : ::operator new(size, std::nothrow);
    if (!memory) throw std::bad_alloc();
    return memory;
}

namespace quillon {

class ShortMemory : public SimulationTest {
protected:
    ShortMemory() { isTests = true; }
    ~ShortMemory() override { othersFindNone = isTests = false; }

    std::vector<std::string> RecordRuns() {
        constexpr int kRuns = 5;
        scheduler.mSchedState += SHED_STATE_REPORT_WHEN_DONE;
        scheduler.RecordMultiple(kRuns, 1);
        Finish();
        std::vector<std::string> runs;
        for (int run = 1; run <= kRuns; ++run)
            runs.push_back(FileContent(File("-" + std::to_string(run) + ".hst")));
        return runs;
    }
};

TEST_F(ShortMemory, OneRunAfterTheOtherIsRecordedWhereTheirCopiesFindNone) {
    BuildCrossing();
    Schedule(20, 40);
    const std::vector<std::string> usual = RecordRuns();
    othersFindNone = true;
    EXPECT_TRUE(RecordRuns() == usual);
    EXPECT_THAT(log, testing::IsEmpty());
}

} // namespace quillon

#endif
