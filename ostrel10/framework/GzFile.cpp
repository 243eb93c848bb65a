#include "GzFile.h"
#include "Errors.h"
#include "SafeFileWriter.h"
#include <cerrno>
#include <cstring>
#include <memory>
#include <zlib.h>

namespace ostrel {

static std::unique_ptr<gzFile_s, int (*)(gzFile)> Open(const std::filesystem::path& file) {
    return {gzopen(file.c_str(), "rbe"), gzclose};
}

bool GzFile::IsPacked(const std::filesystem::path& file) {
    const auto in = Open(file);
    return in && !gzdirect(in.get());
}

std::string GzFile::Read(const std::filesystem::path& file) {
    const auto in = Open(file);
    if (!in) throw EFileOpenError(std::strerror(errno));
    std::string text;
    char piece[1 << 16];
    for (int count = 1; count > 0;) {
        count = gzread(in.get(), piece, sizeof piece);
        int error = Z_OK;
        gzerror(in.get(), &error); // the next read may forget it
        if (error != Z_OK)
            throw EInOutError(error == Z_ERRNO ? std::strerror(errno) : "The file is damaged");
        text.append(piece, count);
        if (text.size() > kLargestText) throw EInOutError("The file is too large");
    }
    return text;
}

std::string GzFile::Write(const std::filesystem::path& file, std::string_view text) {
    constexpr int kGzipWindow = 15 + 16, kMemoryLevel = 8;
    if (text.size() > kLargestText) return "The study is too large";
    z_stream stream{};
    if (deflateInit2(&stream, Z_DEFAULT_COMPRESSION, Z_DEFLATED, kGzipWindow, kMemoryLevel,
                     Z_DEFAULT_STRATEGY) != Z_OK)
        return "Out of memory";
    std::string packed(deflateBound(&stream, text.size()), '\0');
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
    stream.avail_in = static_cast<uInt>(text.size());
    stream.next_out = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_out = static_cast<uInt>(packed.size());
    const bool whole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    packed.resize(stream.total_out);
    deflateEnd(&stream);
    return whole ? ReplaceFile(file, packed) : "The study could not be compressed";
}

} // namespace ostrel
