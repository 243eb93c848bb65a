// Opening, saving, the file's lock, and the copy from which the work of a broken run is recovered.
#include "Folders.h"
#include "IntegerValuesList.h"
#include "PonNetworkSUnit.h"
#include "Processes.h"

namespace fs = std::filesystem;

namespace {

constexpr const char* kRecovery = "recovery";

} // namespace

// ---- lock ----

TSNetwork::LockAnswer TSNetwork::SDWTry(const fs::path& file) {
    std::error_code ignored;
    if (file.empty() || !fs::exists(file, ignored)) return LockAnswer::Open;
    FileLock probe;
    if (probe.TryLock(file)) return LockAnswer::Open;
    return Host().Ask("OpenRead",
                      "File can not be opened for exclusive use.\nIt may be in use by someone else or marked read-only.\n"
                      "Do you want to open the file as read-only?")
               ? LockAnswer::ReadOnly
               : LockAnswer::DontOpen;
}

void TSNetwork::SDWOpen() {
    SDWClose();
    if (!NetworkFileName.empty()) mLock.TryLock(NetworkFileName);
}

bool TSNetwork::SDWAskSave() {
    return SDWIsLocked() || Host().Ask("SaveRead", "This file was not opened with write privileges.\n"
                                                   "It may have been modified by another user.\nDo you want to save anyways?");
}

// ---- opening ----

TSNetwork::OpenResult TSNetwork::OpenFile(const fs::path& file, bool readOnly) {
    // The loaded network stays as it is until the other one has been read.
    const bool ownFile = !NetworkFileName.empty() && NetworkFileName == file;
    const bool wasLocked = SDWIsLocked();
    if (ownFile) SDWClose();
    const auto refused = [&] {
        if (wasLocked && !SDWIsLocked()) SDWOpen();
        return OpenResult::Refused;
    };
    if (!readOnly) {
        const LockAnswer answer = SDWTry(file);
        if (answer == LockAnswer::DontOpen) return refused();
        readOnly = answer == LockAnswer::ReadOnly;
    }
    NetTrans trans(*this, false);
    const LoadResult result = LoadFile(file);
    if (result == LoadResult::Failed) {
        trans.cancel();
        return refused();
    }
    CheckLinks(false);
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (TCNode* node = NetNode(id)) {
            node->AddToNodeCurrentChanges(dirLoad);
            LGCleanUp(id);
        }
    if (!readOnly) SDWOpen();
    AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    AddToNetworkCurChanges(NET_DONT_SET_DIRTY);
    mOpenedDamaged = result == LoadResult::Damaged;
    trans.end(efInUndo);
    mNetworkIsChanged = false;
    if (IsLoaded()) {
        ClearAutoSave();
        undoMang.Clear();
        Editor().FileOpened(file, readOnly);
    }
    return mOpenedDamaged ? OpenResult::OpenedDamaged : OpenResult::Opened;
}

// ---- saving ----

bool TSNetwork::SaveFileEx(const fs::path& file, bool askWhenNotWritable, FileFormat format) {
    const bool wasLocked = SDWIsLocked();
    if (askWhenNotWritable && !SDWAskSave()) return false;
    if (mOpenedDamaged && NetworkFileName == file &&
        !Editor().Confirm(
            "This file was damaged when it was opened. What could not be read is missing.\nDo you want to replace it?"))
        return false;
    SDWClose();
    const bool saved = SaveFile(file, SaveMode::Network, format);
    if (saved) {
        ClearAutoSave();
        mOpenedDamaged = false;
    }
    if (saved || wasLocked) SDWOpen();
    return saved;
}

bool TSNetwork::SavePartFile(const fs::path& file, const TIntegerValuesList& selected, FileFormat format) {
    const auto isSelected = [&](int id) { return selected.IntegerValueListIndex(id) >= 0; };
    TCNetwork part(Classes());
    part.Assign(*this);
    const int highest = part.mMaxNodeId;
    for (int id = 1; id <= highest; ++id) {
        TCNode* node = part.NetNode(id);
        if (!node || isSelected(id)) continue;
        bool keptOne = false;
        for (int d = 1; d <= 9; ++d) {
            TCNode* neighbour = part.NetNode(node->GetAdjacentNodeId(d));
            if (!neighbour) continue;
            const int neighbourId = neighbour->mNodeId;
            if (!isSelected(neighbourId)) {
                node->RemoveApproachFromNode(neighbourId);
                neighbour->RemoveApproachFromNode(id);
            } else if (!std::exchange(keptOne, true)) {
                continue;
            } else {
                // Every street that leaves the selection gets an end of its own.
                const int endId = part.GetFirstUnusedNodeID();
                if (endId > kMaxNodeId) continue;
                TCNode& end = part.Build(OT_NODE, endId);
                end.mCNodePoint = node->mCNodePoint;
                end.OldPnt = node->OldPnt;
                end.AddApproachFromNode(neighbourId, id, false);
                node->RemoveApproachFromNode(neighbourId);
                neighbour->ChangeAdjacentNode(id, endId);
            }
        }
    }
    for (int id = 1; id <= part.mMaxNodeId; ++id) {
        TCNode* node = part.NetNode(id);
        if (!node) continue;
        const int legs = node->NumberOfNotNilApproaches();
        if (legs == 0 && !isSelected(id))
            part.TakeNode(id);
        else if (legs <= 1 && node->objectType() != OT_NODE)
            part.Rebuild(OT_NODE, id);
    }
    for (int id = 1; id <= part.mMaxNodeId; ++id)
        if (TCNode* node = part.NetNode(id)) node->ExchangeApproachesByAzimuth();
    return part.SaveFile(file, SaveMode::Copy, format);
}

// ---- recovery ----

fs::path TSNetwork::RecoveryPath() const {
    if (NetworkFileName.empty()) return SuiteDataFolder() / "noname.sav";
    fs::path copy = NetworkFileName;
    copy.replace_extension(LowerCase(copy.extension().string()) == ".sav" ? ".sa2" : ".sav");
    return copy;
}

bool TSNetwork::Autosave() {
    if (!mNetworkIsChanged) return true;
    const fs::path copy = fs::absolute(RecoveryPath());
    std::error_code ignored;
    fs::create_directories(copy.parent_path(), ignored);
    if (!SaveFile(copy, SaveMode::Copy)) return false;
    IniFile& settings = Settings();
    IniFile::Batch batch(settings);
    settings.WriteString(kRecovery, "filename", NetworkFileName.string());
    settings.WriteString(kRecovery, "savefilename", copy.string());
    settings.WriteInteger(kRecovery, "process", ProcessId());
    settings.WriteInteger(kRecovery, "state", 1);
    return batch.Finish();
}

void TSNetwork::ClearAutoSave() {
    IniFile& settings = Settings();
    // Another running program's work is its own.
    if (settings.ReadInteger(kRecovery, "state") != 1 || settings.ReadInteger(kRecovery, "process") != ProcessId()) return;
    std::error_code ignored;
    fs::remove(fs::path(settings.ReadString(kRecovery, "savefilename")), ignored);
    settings.WriteInteger(kRecovery, "state", 0);
}

bool TSNetwork::CheckRecovery() {
    IniFile& settings = Settings();
    if (settings.ReadInteger(kRecovery, "state") != 1 || IsProcessRunning(settings.ReadInteger(kRecovery, "process")))
        return false;
    const std::string name = settings.ReadString(kRecovery, "filename");
    const fs::path copy = fs::path(settings.ReadString(kRecovery, "savefilename"));
    if (!Editor().Confirm("Pontara was not closed properly.  Filename " + name +
                          " was not saved, would you like to recover this file?")) {
        settings.WriteInteger(kRecovery, "state", 0); // the copy stays on the disk
        return false;
    }
    if (OpenFile(copy, true) == OpenResult::Refused) return false; // and is offered again
    NetworkFileName = name;
    mNetworkIsChanged = true;
    SDWOpen();
    settings.WriteInteger(kRecovery, "process", ProcessId()); // until it has been saved
    return true;
}
