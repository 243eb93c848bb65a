#include "CompoundFile.h"
#include "Arithmetic.h"

namespace {

constexpr int kSector = 512, kMiniSector = 64, kMiniStreamCutoff = 4096, kEntry = 128;
constexpr int kFatSector = 0, kDirectorySector = 2, kMiniFatSector = 3, kFirstDataSector = 4,
              kFirstMiniStreamSector = 5;
constexpr int32_t kFree = -1, kEndOfChain = -2, kHoldsFat = -3;

constexpr int OffsetOf(int sector) {
    return (sector + 1) * kSector; // behind the header
}
constexpr int kContentsEntry = OffsetOf(kDirectorySector) + kEntry;
constexpr int kStartOfEntry = 116, kLengthOfEntry = 120;

int SectorsFor(int length, int sectorSize) {
    return (length + sectorSize - 1) / sectorSize;
}

class Structure {
public:
    explicit Structure(std::string& file) : bytes(file) {}

    template <typename Number> void Put(int offset, int value) const {
        StoreLittleEndian<Number>(bytes.data() + offset, static_cast<Number>(value));
    }

    void Header(bool hasMiniStream) const {
        bytes.replace(0, 8, "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1");
        Put<uint16_t>(24, 0x3E);   // minor version
        Put<uint16_t>(26, 3);      // major version
        Put<uint16_t>(28, 0xFFFE); // byte order
        Put<uint16_t>(30, 9);      // sector size, as a power of two
        Put<uint16_t>(32, 6);      // the same of mini sectors
        Put<int32_t>(44, 1);       // sectors of the allocation table
        Put<int32_t>(48, kDirectorySector);
        Put<int32_t>(56, kMiniStreamCutoff);
        Put<int32_t>(60, hasMiniStream ? kMiniFatSector : kEndOfChain);
        Put<int32_t>(64, hasMiniStream ? 1 : 0);
        Put<int32_t>(68, kEndOfChain); // the list of the table's sectors ends in the header
        for (int offset = 76; offset < kSector; offset += 4) Put<int32_t>(offset, kFree);
        Put<int32_t>(76, kFatSector);
    }

    void EmptyTable(int sector) const {
        bytes.replace(static_cast<std::size_t>(OffsetOf(sector)), kSector, kSector, '\xFF');
    }

    void Chain(int table, int first, int count) const {
        for (int sector = first; sector < first + count; ++sector)
            Put<int32_t>(OffsetOf(table) + 4 * sector,
                         sector + 1 < first + count ? sector + 1 : kEndOfChain);
    }

    struct Entry {
        std::string_view name;
        int type = 0; // 2 stream, 5 root
        int child = kFree, start = 0, length = 0;
    };
    void Directory(const std::array<Entry, kSector / kEntry>& entries) const {
        int at = OffsetOf(kDirectorySector);
        for (const Entry& entry : entries) {
            int letter = at;
            for (const char c : entry.name) Put<uint16_t>(std::exchange(letter, letter + 2), c);
            Put<uint16_t>(at + 64, entry.name.empty() ? 0 : letter - at + 2);
            Put<uint8_t>(at + 66, entry.type);
            Put<uint8_t>(at + 67, entry.type != 0); // black
            Put<int32_t>(at + 68, kFree);           // no siblings
            Put<int32_t>(at + 72, kFree);
            Put<int32_t>(at + 76, entry.child);
            Put<int32_t>(at + kStartOfEntry, entry.start);
            Put<int32_t>(at + kLengthOfEntry, entry.length);
            at += kEntry;
        }
    }

private:
    std::string& bytes;
};

} // namespace

CompoundFile::CompoundFile(int contentsLength) {
    const bool mini = contentsLength < kMiniStreamCutoff;
    const int first = mini ? kFirstMiniStreamSector : kFirstDataSector,
              sectors = SectorsFor(contentsLength, kSector);
    if (contentsLength <= 0 || first + sectors > kSector / 4) ThrowRangeError("length of a stream");
    contents = OffsetOf(first);
    room = mini ? SectorsFor(contentsLength, kMiniSector) * kMiniSector : sectors * kSector;
    bytes.resize(static_cast<std::size_t>(OffsetOf(first + sectors)));

    const Structure file(bytes);
    file.Header(mini);
    file.EmptyTable(kFatSector);
    file.Put<int32_t>(OffsetOf(kFatSector), kHoldsFat);
    file.Chain(kFatSector, kDirectorySector, 1);
    file.Chain(kFatSector, first, sectors);
    if (mini) {
        file.Chain(kFatSector, kMiniFatSector, 1);
        file.EmptyTable(kMiniFatSector);
        file.Chain(kMiniFatSector, 0, room / kMiniSector);
    }
    file.Directory(
        {{{.name = "Root Entry",
           .type = 5,
           .child = 1,
           .start = mini ? first : kEndOfChain,
           .length = mini ? room : 0},
          {.name = "Contents", .type = 2, .start = mini ? 0 : first, .length = contentsLength}}});
}

void CompoundFile::SetContentsLength(int length) {
    if (length > room) ThrowRangeError("length of a stream");
    Structure(bytes).Put<int32_t>(kContentsEntry + kLengthOfEntry, length);
}

void CompoundFile::PutBytes(int offset, std::string_view data) {
    if (offset < 0 || offset + std::ssize(data) > room) ThrowRangeError("place in a stream");
    data.copy(bytes.data() + contents + offset, data.size());
}

void CompoundFile::PutHCSField(int offset, std::string_view text, int width) {
    std::string field(text);
    field.resize(static_cast<std::size_t>(width));
    PutBytes(offset, field);
}

void CompoundFile::PutCountedText(int& offset, std::string_view text) {
    text = text.substr(0, 255);
    Put<uint8_t>(offset, static_cast<uint8_t>(text.size()));
    PutBytes(offset + 1, text);
    offset += 1 + static_cast<int>(text.size());
}
