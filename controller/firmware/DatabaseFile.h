#pragma once
#include "FirmwareBasics.h"
#include <filesystem>
#include <vector>

namespace firmware {

constexpr uint16_t kDatabaseSignature = 0xFDE1;

enum ChangeClass : uint32_t {
    kConfigurationChanged = 1,
    kSetIdChanged = 2,
    kPanelFunctionChanged = 4,
    kLogChanged = 8,
    kIoMapChanged = 32,
    kWholeDatabaseChanged = 0xFFFFFFFD,
};

enum TransactionMode : uint8_t {
    kNoTransaction = 1,
    kTransactionOpen = 2,
    kTransactionVerifying = 3,
    kTransactionDone = 6
};

struct DatabaseState {
    uint32_t dbChangeMask; // ChangeClass bits not yet saved
    uint8_t dbSaveDelay;   // seconds
    uint8_t dbSaveRequest;
    uint8_t dbCreateTransaction; // TransactionMode
};

enum class DatabaseCopy { ByTransaction, Working, Transaction };

enum class TransferDirection { ToMedium, FromMedium };

// A unit's database and its file, which is the same bytes: a signature, a checksum, the data.
class DatabaseFile {
public:
    // `moved` are the parts that a transaction covers. Everything but the name must outlive this
    // object.
    DatabaseFile(std::filesystem::path file, DatabaseState& state, Bytes working, Bytes transaction,
                 std::span<const ByteRange> moved);

    void DatabaseClear();
    uint16_t DatabaseChecksum(DatabaseCopy copy) const;

    // A missing or unknown file gives a cleared database; an unknown one is kept as NAME.unknown
    // when the first save replaces it.
    void DatabaseLoad();
    bool Save(); // the file is the old or the new one, whole

    // Whoever has changed the database says so, or the change is lost at the next start.
    void DatabaseNoteChange(uint32_t classes, uint8_t seconds = 5) {
        state.dbChangeMask |= classes;
        state.dbSaveDelay = seconds;
    }
    bool SaveIsDue(); // once a second: counts the delay down

    int DatabaseBackupWrite(); // "dbback.dat": 0 written, 2 not
    int DatabaseBackupRead();  // 0 restored; 1 unusable, the unit's own file was loaded if there is
                               // one; 2 no backup

    // False: no medium, or what it holds is no whole database; the unit keeps its own. Taking in
    // uses the transaction copy.
    bool DatabaseTransfer(TransferDirection direction);

    void BeginTransaction();  // the copy becomes what the database is
    void CommitTransaction(); // its covered parts replace the database's
    // Where a byte of the database is read and written in that copy; any other address is returned
    // as it is.
    uint8_t* Redirected(uint8_t* address, DatabaseCopy copy) const;

    const std::filesystem::path& FileName() const { return file; }

    DatabaseState& state;

private:
    bool TakeOwnFile();

    std::filesystem::path file;
    Bytes working, transaction;
    std::span<const ByteRange> moved;
    bool fileIsUnknown = false;
};

} // namespace firmware
