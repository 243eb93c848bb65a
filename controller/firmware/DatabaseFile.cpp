#include "DatabaseFile.h"
#include "LittleEndian.h"
#include "PlatformHooks.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <fstream>
#include <optional>

namespace firmware {
namespace {

namespace fs = std::filesystem;

constexpr const char* kBackupFile = "dbback.dat";
constexpr size_t kChecksumAt = 2, kHeaderSize = 4;
// Earlier formats differ in their signature alone.
constexpr uint16_t kFormerSignature = 0x3F2A, kSignaturesSavedAnew[] = {0x7665, 0xADB2, 0x6F82};

std::optional<std::vector<uint8_t>> ReadUpTo(const fs::path& file, size_t size) {
    std::error_code ignored;
    if (!fs::is_regular_file(file, ignored)) return {};
    std::ifstream in(file, std::ios::binary);
    if (!in) return {};
    std::vector<uint8_t> content(size);
    in.read(reinterpret_cast<char*>(content.data()), std::streamsize(size));
    content.resize(size_t(in.gcount()));
    return content;
}

uint16_t SignatureOf(ConstBytes image) {
    return image.size() < 2 ? 0 : LoadLittleEndian<uint16_t>(image.data());
}

bool Write(const fs::path& file, ConstBytes image, const fs::path& formerVersion = {}) {
    SafeFileWriter writer(file);
    return writer.Write(image.data(), image.size()) && writer.Commit(formerVersion);
}

fs::path UnusedNameBeside(const fs::path& file) {
    std::error_code ignored;
    fs::path name = file.string() + ".unknown";
    for (int number = 2; fs::exists(name, ignored); ++number)
        name = file.string() + ".unknown" + std::to_string(number);
    return name;
}

} // namespace

DatabaseFile::DatabaseFile(fs::path file, DatabaseState& state, Bytes working, Bytes transaction,
                           std::span<const ByteRange> moved)
    : state(state), file(std::move(file)), working(working), transaction(transaction),
      moved(moved) {}

void DatabaseFile::DatabaseClear() {
    std::ranges::fill(working, 0);
    StoreLittleEndian<uint16_t>(working.data(), kDatabaseSignature);
}

uint16_t DatabaseFile::DatabaseChecksum(DatabaseCopy copy) const {
    const Bytes image = copy == DatabaseCopy::Transaction ? transaction : working;
    uint16_t sum = 0;
    for (size_t at = kHeaderSize; at + 1 < image.size(); at += 2)
        sum += LoadLittleEndian<uint16_t>(&image[at]);
    return sum;
}

bool DatabaseFile::TakeOwnFile() {
    const auto content = ReadUpTo(file, working.size());
    const uint16_t signature = content ? SignatureOf(*content) : 0;
    const bool savedAnew = std::ranges::count(kSignaturesSavedAnew, signature);
    const bool known =
        signature == kDatabaseSignature || signature == kFormerSignature || savedAnew;
    std::error_code ignored;
    fileIsUnknown = !known && fs::exists(file, ignored) && !(content && content->empty());
    if (!known) return false;
    DatabaseClear();
    std::copy(content->begin() + 2, content->end(), working.begin() + 2);
    if (savedAnew) DatabaseNoteChange(kWholeDatabaseChanged);
    return true;
}

void DatabaseFile::DatabaseLoad() {
    if (!TakeOwnFile()) DatabaseClear();
}

bool DatabaseFile::Save() {
    StoreLittleEndian<uint16_t>(working.data(), kDatabaseSignature);
    if (!Write(file, working, fileIsUnknown ? UnusedNameBeside(file) : fs::path())) return false;
    fileIsUnknown = false;
    return true;
}

bool DatabaseFile::SaveIsDue() {
    if (state.dbSaveDelay == 0) return state.dbChangeMask || state.dbSaveRequest;
    --state.dbSaveDelay;
    return false;
}

int DatabaseFile::DatabaseBackupWrite() {
    return Write(kBackupFile, working) ? FlushFiles() : 2;
}

int DatabaseFile::DatabaseBackupRead() {
    // a longer one is another kind of unit's
    const auto content = ReadUpTo(kBackupFile, working.size() + 1);
    if (!content) return 2;
    if (content->size() != working.size() || SignatureOf(*content) != kDatabaseSignature) {
        TakeOwnFile();
        return 1;
    }
    std::ranges::copy(*content, working.begin());
    DatabaseNoteChange(kWholeDatabaseChanged);
    return 0;
}

bool DatabaseFile::DatabaseTransfer(TransferDirection direction) {
    if (direction == TransferDirection::ToMedium) {
        StoreLittleEndian<uint16_t>(&working[kChecksumAt], DatabaseChecksum(DatabaseCopy::Working));
        return MediumWrite(working) == 0;
    }
    const bool whole = MediumRead(transaction) == 0 &&
                       SignatureOf(transaction) == kDatabaseSignature &&
                       LoadLittleEndian<uint16_t>(&transaction[kChecksumAt]) ==
                           DatabaseChecksum(DatabaseCopy::Transaction);
    if (!whole) {
        BeginTransaction();
        return false;
    }
    std::ranges::copy(transaction, working.begin());
    DatabaseNoteChange(kWholeDatabaseChanged);
    return true;
}

void DatabaseFile::BeginTransaction() {
    std::ranges::copy(working, transaction.begin());
}

void DatabaseFile::CommitTransaction() {
    for (const ByteRange& range : moved)
        std::copy(&transaction[range.first], &transaction[range.last] + 1, &working[range.first]);
    DatabaseNoteChange(kWholeDatabaseChanged);
}

uint8_t* DatabaseFile::Redirected(uint8_t* address, DatabaseCopy copy) const {
    if (copy == DatabaseCopy::Working ||
        (copy == DatabaseCopy::ByTransaction && state.dbCreateTransaction != kTransactionOpen))
        return address;
    const uintptr_t offset = uintptr_t(address) - uintptr_t(working.data());
    const bool covered =
        offset < working.size() &&
        std::ranges::any_of(moved, [&](ByteRange range) { return range.Holds(uint32_t(offset)); });
    return covered ? &transaction[offset] : address;
}

} // namespace firmware
