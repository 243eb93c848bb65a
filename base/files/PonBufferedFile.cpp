#include "PonBufferedFile.h"
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {
constexpr int kBufferSize = 64000;
constexpr int kKeptBehind = 1000; // so that a reader can step back a short way without a seek
constexpr int kSmallIntLimit = 32000;
} // namespace

DBufferedFile::DBufferedFile() : pBuffer(kBufferSize) {}

DBufferedFile::~DBufferedFile() {
    Abandon();
}

void DBufferedFile::Reset() {
    Abandon();
    bEOF = failed = false;
    error.clear();
    lBufStart = nBufRead = nCurPt = 0;
}

int DBufferedFile::OpenRead(const std::filesystem::path& name) {
    Reset();
    hF = ::open(name.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    struct stat opened {};
    if (hF >= 0 && ::fstat(hF, &opened) == 0 && S_ISREG(opened.st_mode)) return 0;
    if (hF >= 0) { // a pipe or a device may never end
        ::close(std::exchange(hF, -1));
        errno = EINVAL;
    }
    failed = true;
    error = "Can't open " + name.string() + ": " + std::strerror(errno);
    return -1;
}

int DBufferedFile::OpenWrite(const std::filesystem::path& name) {
    Reset();
    writer = std::make_unique<SafeFileWriter>(name);
    if (!writer->Failed()) return 0;
    failed = true;
    error = writer->Error();
    writer.reset();
    return -1;
}

bool DBufferedFile::Close(const std::filesystem::path& formerVersion) {
    if (writer) {
        WriteChunk();
        if (!writer->Commit(formerVersion)) {
            failed = true;
            error = writer->Error();
        }
    }
    Abandon();
    return !failed;
}

void DBufferedFile::Abandon() {
    writer.reset();
    if (hF >= 0) ::close(hF);
    hF = -1;
}

// Refills the buffer behind what it still holds; the count of new bytes.
int DBufferedFile::ReadChunk() {
    const int dropped = nCurPt >= kKeptBehind ? nCurPt - kKeptBehind : nCurPt;
    std::memmove(pBuffer.data(), pBuffer.data() + dropped, nBufRead - dropped);
    nBufRead -= dropped;
    nCurPt -= dropped;
    lBufStart += dropped;

    int added = 0;
    while (nBufRead < kBufferSize && hF >= 0) {
        const ssize_t count = ::read(hF, pBuffer.data() + nBufRead, kBufferSize - nBufRead);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) {
            failed = true;
            error = std::string("Can't read: ") + std::strerror(errno);
        }
        if (count <= 0) break;
        nBufRead += static_cast<int>(count);
        added += static_cast<int>(count);
    }
    return added;
}

int DBufferedFile::Read(void* destination, int n) {
    auto* to = static_cast<char*>(destination);
    for (int done = 0;;) {
        const int part = std::min(n - done, Available());
        if (part > 0) std::memcpy(to + done, pBuffer.data() + nCurPt, part);
        nCurPt += std::max(part, 0);
        done += std::max(part, 0);
        if (Available() > 0) return done;
        if (ReadChunk() == 0) {
            bEOF = true;
            return done;
        }
        if (done >= n) return done;
    }
}

void DBufferedFile::WriteChunk() {
    if (writer && nCurPt > 0 && !writer->Write(pBuffer.data(), nCurPt)) {
        failed = true;
        error = writer->Error();
    }
    lBufStart += nCurPt;
    nCurPt = 0;
}

int DBufferedFile::Write(const void* source, int n) {
    const auto* from = static_cast<const char*>(source);
    for (int done = 0; done < n;) {
        if (nCurPt == kBufferSize) WriteChunk();
        const int part = std::min(n - done, kBufferSize - nCurPt);
        std::memcpy(pBuffer.data() + nCurPt, from + done, part);
        nCurPt += part;
        done += part;
    }
    return n;
}

void DBufferedFile::Seek(int position) {
    bEOF = false;
    if (position >= lBufStart && position < lBufStart + nBufRead) {
        nCurPt = position - lBufStart;
        return;
    }
    lBufStart = position;
    nCurPt = nBufRead = 0;
    if (hF >= 0 && ::lseek(hF, position, SEEK_SET) < 0) failed = true;
    ReadChunk();
}

int DBufferedFile::ReadSmallInt(int32_t& value) {
    uint8_t bytes[2] = {};
    const int count = Read(bytes, 2);
    value = static_cast<int16_t>(bytes[0] | bytes[1] << 8);
    return count;
}

int DBufferedFile::WriteSmallInt(int32_t value) {
    const int32_t limited = std::clamp(value, -kSmallIntLimit, kSmallIntLimit);
    const uint8_t bytes[2] = {static_cast<uint8_t>(limited), static_cast<uint8_t>(limited >> 8)};
    return Write(bytes, 2);
}

int DBufferedFile::ReadString(std::string& s) {
    int32_t length = 0;
    ReadSmallInt(length);
    s.assign(std::max(length, 0), '\0');
    if (length > 0) {
        s.resize(Read(s.data(), length));
        s.resize(std::min(s.size(), s.find('\0')));
    }
    return length;
}

int DBufferedFile::WriteStr(std::string_view s) {
    const std::string_view written = s.substr(0, kSmallIntLimit);
    WriteSmallInt(static_cast<int32_t>(written.size()));
    return Write(written.data(), static_cast<int>(written.size()));
}

int DBufferedFile::ReadLine(std::string& s) {
    s.clear();
    for (;;) {
        const char* from = pBuffer.data() + nCurPt;
        const char* end = pBuffer.data() + nBufRead;
        const char* stop = std::find_if(from, end, [](char c) { return c == '\r' || c == '\n'; });
        s.append(from, stop);
        nCurPt += static_cast<int>(stop - from);
        if (stop != end) {
            const bool carriageReturn = *stop == '\r';
            ++nCurPt;
            if (carriageReturn && Available() == 0) ReadChunk();
            if (carriageReturn && Available() > 0 && pBuffer[nCurPt] == '\n') ++nCurPt;
            return static_cast<int>(s.size());
        }
        if (ReadChunk() == 0) {
            bEOF = true;
            return static_cast<int>(s.size());
        }
    }
}

int DBufferedFile::WriteLineStr(std::string_view s) {
    Write(s.data(), static_cast<int>(s.size()));
    Write("\r\n", 2);
    return static_cast<int>(s.size()) + 2;
}
