#pragma once
#include <cstdint>
#include <istream>
#include <string>

namespace orvik {

// A stretch of a recording. What lies beyond its end reads as zeros, and the stream has failed from
// then on.
class RecordStream {
public:
    RecordStream(std::istream& file, int64_t from, int64_t to);

    bool Read(void* bytes, int64_t count);
    template <typename Record> bool Read(Record& record) { return Read(&record, sizeof record); }
    std::string ReadString(); // a length of 16 bits, and that many characters
    void Skip(int64_t count);
    void Fail() { failed = true; }

    bool Failed() const { return failed; }
    int64_t Position() const { return position; }
    int64_t Remaining() const { return end - position; }

private:
    std::istream& file;
    int64_t position, end;
    bool failed = false;
};

} // namespace orvik
