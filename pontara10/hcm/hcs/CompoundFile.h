#pragma once
#include "LittleEndian.h"
#include <string>
#include <string_view>

// A small OLE compound file with the one stream "Contents", as the data files of HCS are. It is
// made with zeros in the stream, and values are written over fixed places of it. See
// docs/hcs-files.md.
class CompoundFile {
public:
    // A stream of 4096 bytes or more lies in sectors of 512 bytes from file offset 2560 on; a
    // shorter one in the mini stream's sectors of 64 bytes from 3072 on. Up to 63,488 bytes.
    explicit CompoundFile(int contentsLength);

    int Room() const { return room; }   // that the stream's sectors have
    void SetContentsLength(int length); // within its last sector

    // At an offset of the stream; RangeError beyond its room.
    void PutBytes(int offset, std::string_view data);
    template <typename Number> void Put(int offset, std::type_identity_t<Number> value) {
        char number[sizeof value];
        StoreLittleEndian<Number>(number, value);
        PutBytes(offset, {number, sizeof value});
    }
    void PutHCSField(int offset, std::string_view text, int width); // cut, or filled with zeros
    // a length byte and up to 255 characters; moves on
    void PutCountedText(int& offset, std::string_view text);

    const std::string& Bytes() const { return bytes; }

private:
    std::string bytes;
    int contents = 0, room = 0;
};
