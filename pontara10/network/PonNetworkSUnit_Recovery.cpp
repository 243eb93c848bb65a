// The copy from which the work of a broken run is recovered.
#include "CodePageText.h"
#include "Folders.h"
#include "PonNetworkSUnit.h"

namespace fs = std::filesystem;

namespace {

// Each running program records its recovery copy in a section of its own, which it holds until it
// ends, however it ends.
constexpr int kMostPrograms = 20;

std::string RecoverySection(int slot) {
    return slot == 1 ? "recovery" : "recovery" + std::to_string(slot);
}
bool HasCopy(int slot) {
    return Settings().ReadInteger(RecoverySection(slot), "state") == 1;
}
fs::path CopyOf(int slot) {
    return HasCopy(slot) ? Settings().ReadString(RecoverySection(slot), "savefilename") : "";
}
bool Hold(FileLock& lock, int slot) {
    std::error_code ignored;
    fs::create_directories(SuiteDataFolder(), ignored);
    return lock.WaitFor(SuiteDataFolder() / (RecoverySection(slot) + ".lock"),
                        std::chrono::milliseconds(0));
}

void RemoveCopy(const fs::path& copy) {
    std::error_code ignored;
    fs::remove(copy, ignored);
    fs::remove(TCNetwork::SideSettingsPath(copy), ignored);
}

// A save that went well before its program ended has made the copy obsolete.
bool WasSavedSince(const std::string& section) {
    const std::string file = Settings().ReadString(section, "saving");
    return FileStamp(file, Settings().ReadString(section, "savingstamp")).IsReplaced(file);
}

} // namespace

bool TSNetwork::HoldRecoverySlot() {
    for (int slot = 1; slot <= kMostPrograms && !mRecoveryLock.IsHeld(); ++slot) {
        if (HasCopy(slot) || !Hold(mRecoveryLock, slot)) continue;
        mRecoverySlot = slot;
    }
    return mRecoveryLock.IsHeld();
}

// Beside the network, or among the program's own data: for a new network, for one that somebody
// else may be working on, and where the folder takes no file. No copy ever takes the place of
// another file.
std::vector<fs::path> TSNetwork::RecoveryPaths() const {
    const fs::path former = CopyOf(mRecoverySlot);
    const auto isFree = [&former](const fs::path& name) {
        const auto canTake = [own = name == former](const fs::path& file) {
            std::error_code ignored;
            // a link would lead the copy into another file
            const fs::file_status found = fs::symlink_status(file, ignored);
            return !fs::exists(found) || (own && fs::is_regular_file(found));
        };
        return canTake(name) && canTake(SideSettingsPath(name));
    };
    std::vector<fs::path> paths;
    if (SDWIsLocked()) {
        fs::path beside = fs::absolute(NetworkFileName);
        beside.replace_extension(LowerCase(beside.extension().string()) == ".sav" ? ".sa2"
                                                                                  : ".sav");
        if (isFree(beside)) paths.push_back(beside);
    }
    const std::string name = NetworkFileName.empty() ? "noname" : NetworkFileName.stem().string();
    fs::path own = SuiteDataFolder() / (name + ".sav");
    for (int number = 2; !isFree(own); ++number)
        own = SuiteDataFolder() / (name + std::to_string(number) + ".sav");
    paths.push_back(own);
    return paths;
}

bool TSNetwork::SaveRecoveryCopy(const fs::path& copy) {
    if (!SaveFile(copy, SaveMode::Recovery)) return false;
    // With all that the simulation and the map keep beside the network
    CopySideSettings(NetworkFileName, copy);
    SaveSideSettings(copy);
    return true;
}

bool TSNetwork::Autosave() {
    if (!mNetworkIsChanged) return true;
    if (GetTimesIn() > 0) return false; // half an edit, or a timing that is only being tried
    if (!HoldRecoverySlot()) return false;
    const fs::path former = CopyOf(mRecoverySlot);
    for (const fs::path& copy : RecoveryPaths()) {
        if (!SaveRecoveryCopy(copy)) continue;
        const std::string section = RecoverySection(mRecoverySlot);
        IniFile::Batch batch(Settings());
        Settings().WriteString(section, "filename", NetworkFileName.string());
        Settings().WriteString(section, "filestamp", mFileStamp.State());
        Settings().WriteString(section, "savefilename", copy.string());
        Settings().WriteString(section, "saving", "");
        Settings().WriteInteger(section, "state", 1);
        const bool recorded = batch.Finish();
        if (recorded && !former.empty() && former != copy) RemoveCopy(former);
        return recorded;
    }
    return false;
}

void TSNetwork::AnnounceSave(const fs::path& file) {
    if (!mRecoveryLock.IsHeld() || !HasCopy(mRecoverySlot)) return;
    IniFile::Batch batch(Settings());
    Settings().WriteString(RecoverySection(mRecoverySlot), "saving",
                           file.empty() ? "" : fs::absolute(file).string());
    Settings().WriteString(RecoverySection(mRecoverySlot), "savingstamp", FileStamp(file).State());
}

void TSNetwork::ClearAutoSave() {
    if (!mRecoveryLock.IsHeld() || !HasCopy(mRecoverySlot)) return;
    const fs::path copy = CopyOf(mRecoverySlot);
    Settings().WriteInteger(RecoverySection(mRecoverySlot), "state", 0);
    RemoveCopy(copy);
}

bool TSNetwork::CheckRecovery() {
    for (int slot = 1; slot <= kMostPrograms; ++slot) {
        FileLock lock;
        if (!HasCopy(slot) || !Hold(lock, slot)) continue; // a running program's work is its own
        const std::string section = RecoverySection(slot),
                          name = Settings().ReadString(section, "filename");
        const fs::path copy = CopyOf(slot);
        if (WasSavedSince(section)) {
            Settings().WriteInteger(section, "state", 0);
            RemoveCopy(copy);
            continue;
        }
        if (!Editor().Confirm("Pontara was not closed properly.  Filename " + FromDisplay(name) +
                              " was not saved, would you like to recover this file?")) {
            Settings().WriteInteger(section, "state", 0); // the copy stays on the disk
            continue;
        }
        // The copy is offered again until it has been saved.
        if (OpenFile(copy, true) == OpenResult::Refused) continue;
        mRecoveryLock = std::move(lock);
        mRecoverySlot = slot;
        NetworkFileName = name;
        if (name.empty()) CopySideSettings(copy, name);
        // as it was when the broken run had last read or written it
        mFileStamp =
            FileStamp(name, Settings().ReadString(section, "filestamp", FileStamp(name).State()));
        mNetworkIsChanged = true;
        SDWOpen();
        Editor().FileOpened(NetworkFileName, !SDWIsLocked());
        return true;
    }
    return false;
}
