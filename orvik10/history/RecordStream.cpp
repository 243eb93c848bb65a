#include "RecordStream.h"
#include <algorithm>
#include <cstring>

namespace orvik {

RecordStream::RecordStream(std::istream& source, int64_t from, int64_t to)
    : file(source), position(from), end(to) {
    file.clear();
    if (file.tellg() != from) file.seekg(from); // a seek would drop what has been read ahead
}

bool RecordStream::Read(void* bytes, int64_t count) {
    if (count == 0) return !failed;
    failed = failed || count > Remaining() || !file.read(static_cast<char*>(bytes), count);
    if (failed)
        std::memset(bytes, 0, std::size_t(count));
    else
        position += count;
    return !failed;
}

std::string RecordStream::ReadString() {
    int16_t length = 0;
    Read(length);
    std::string text(std::size_t(std::max<int>(length, 0)), '\0');
    Read(text.data(), int64_t(text.size()));
    return text;
}

void RecordStream::Skip(int64_t count) {
    failed = failed || count > Remaining() || !file.ignore(count);
    position += count;
}

} // namespace orvik
