#pragma once
#include <array>
#include <atomic>
#include <cstdint>
#include <vector>

// The numbers of all that is looked up while a record is open, so that whoever calculates knows
// what his result rests on. A record is open on the thread that made it; InParallel opens it on
// the threads that help there, too.
class LookupRecord {
public:
    static constexpr int kHighest = 9999;

    LookupRecord() noexcept : outer(open) { open = this; }
    ~LookupRecord(); // what a part of a calculation has looked up, the whole has as well
    LookupRecord(const LookupRecord&) = delete;
    LookupRecord& operator=(const LookupRecord&) = delete;

    static void Note(int number) noexcept { // 1 to the highest
        if (open) open->Add(number);
    }
    std::vector<int16_t> Numbers() const;

    // Another thread's record, as long as this lives.
    class Continued {
    public:
        explicit Continued(LookupRecord* record) noexcept : former(open) { open = record; }
        ~Continued() { open = former; }
        Continued(const Continued&) = delete;
        Continued& operator=(const Continued&) = delete;

    private:
        LookupRecord* const former;
    };
    static LookupRecord* Open() noexcept { return open; }

private:
    static constexpr int kBits = 64;

    void Add(int number) noexcept {
        const auto place = static_cast<std::size_t>(number);
        std::atomic<uint64_t>& word = words[place / kBits];
        const uint64_t bit = uint64_t{1} << (place % kBits);
        if (!(word.load(std::memory_order_relaxed) & bit))
            word.fetch_or(bit, std::memory_order_relaxed);
    }

    static inline constinit thread_local LookupRecord* open = nullptr;
    LookupRecord* const outer;
    std::array<std::atomic<uint64_t>, kHighest / kBits + 1> words{};
};
