#pragma once
#include "SafeFileWriter.h"
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// One binary file, either read or written, through a buffer. Besides plain bytes it knows the
// encodings of the network file, all little-endian: signed 16-bit integers, texts with a 16-bit
// length, lines ended by CR LF.
//
// What is written replaces the file only in Close, and only when every byte has reached the disk. A
// file object that ends without Close (an exception on the way, say) leaves the old file as it was.
class DBufferedFile {
public:
    DBufferedFile();
    ~DBufferedFile();
    DBufferedFile(const DBufferedFile&) = delete;
    DBufferedFile& operator=(const DBufferedFile&) = delete;

    int OpenRead(const std::filesystem::path& name);  // 0, or -1 when it can't be opened
    int OpenWrite(const std::filesystem::path& name); // 0, or -1 when it can't be created
    // false when something failed; the old file stands then
    bool Close(const std::filesystem::path& formerVersion = {});
    void Abandon(); // closes; nothing is replaced

    bool Failed() const { return failed; } // a read, a write or the close went wrong
    const std::string& Error() const { return error; }

    // The count of bytes that were there. Taking the last one sets IsEOF.
    int Read(void* destination, int n);
    int Write(const void* source, int n);
    int Tell() const { return lBufStart + nCurPt; }
    void Seek(int position); // reading only
    bool IsEOF() const { return bEOF; }

    int ReadSmallInt(int32_t& value);
    int WriteSmallInt(int32_t value); // limited to -32000..32000
    int ReadString(std::string& s);   // cut at its first zero byte; answers the stored length
    int WriteStr(std::string_view s); // at most 32000 bytes
    int ReadLine(std::string& s); // of any length, ended by CR, LF, CR LF or the end of the file
    int WriteLineStr(std::string_view s);

private:
    int Available() const { return nBufRead - nCurPt; }
    int ReadChunk();
    void WriteChunk();
    void Reset();

    int hF = -1;
    bool bEOF = false, failed = false;
    int lBufStart = 0; // position in the file of the buffer's first byte
    int nBufRead = 0;  // bytes held while reading
    int nCurPt = 0;    // next byte to read, or count of bytes waiting to be written
    std::vector<char> pBuffer;
    std::unique_ptr<SafeFileWriter> writer;
    std::string error;
};
