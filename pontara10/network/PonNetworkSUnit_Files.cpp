// Opening, saving, and the file's lock.
#include "CodePageText.h"
#include "IntegerValuesList.h"
#include "PonNetworkSUnit.h"
#include "PonNodeSUnit.h"

namespace fs = std::filesystem;

// ---- lock ----

TSNetwork::LockAnswer TSNetwork::SDWTry(const fs::path& file) {
    std::error_code ignored;
    FileLock probe;
    if (file.empty() || probe.TryLock(file) || !fs::exists(file, ignored)) return LockAnswer::Open;
    return Host().Ask("OpenRead", "File can not be opened for exclusive use.\nIt may be in use by "
                                  "someone else or marked read-only.\n"
                                  "Do you want to open the file as read-only?")
               ? LockAnswer::ReadOnly
               : LockAnswer::DontOpen;
}

void TSNetwork::SDWOpen() {
    SDWClose();
    if (!NetworkFileName.empty()) mLock.TryLock(NetworkFileName);
}

bool TSNetwork::SDWAskSave() {
    return SDWIsLocked() ||
           Host().Ask("SaveRead",
                      "This file was not opened with write privileges.\n"
                      "It may have been modified by another user.\nDo you want to save anyways?");
}

// ---- opening ----

namespace {

bool IsDataFile(const fs::path& file) {
    return SameText(file.extension().string(), ".csv");
}

// Passes on what a network has to say that nobody sees: one that is being read, or a part that is
// being saved.
class RelayHost : public IEditorHost {
public:
    explicit RelayHost(IEditorHost& shown) : editor(shown) {}
    void Log(const std::string& category, const std::string& text) override {
        editor.Log(category, text);
    }
    void Warn(const std::string& text) override { editor.Warn(text); }
    bool Ask(const std::string& key, const std::string& text) override {
        return editor.Ask(key, text);
    }
    Compatibility AskCompatibility(const std::string& title, const std::string& text) override {
        return editor.AskCompatibility(title, text);
    }
    void PrintPedestrianReports() override { editor.PrintPedestrianReports(); }

private:
    IEditorHost& editor;
};

} // namespace

// The data file is read into a network of its own, so that one that can't be read changes nothing.
TCNetwork::LoadResult TSNetwork::LoadDataFile(const fs::path& file) {
    constexpr int kVersionWithoutNumber = 7;
    RelayHost host(Editor());
    TSNetwork read(host);
    read.ClearUpdate();
    read.mKTDFVersion = kVersionWithoutNumber;
    try {
        NetTrans trans(read, false);
        if (Editor().ReadDataFile(read, file, false)) {
            trans.end({efNoRecalc, efNoUpdate}); // once is enough, in the end
            Host().FreeViews();
            Assign(read);
            for (int id = 1; id <= mMaxNodeId; ++id)
                if (TSSignal* signal = AsSignal(NetNode(id)))
                    signal->SPlan()->TakeFileInput(*AsSignal(read.NetNode(id))->SPlan());
            FindExts();
            mKTDFVersion = read.mKTDFVersion;
            NetworkFileName = file;
            return LoadResult::Loaded;
        }
    } catch (const std::exception& problem) { Host().Log("Load", problem.what()); }
    Host().Warn("File '" + FromDisplay(file.string()) + "' can't be opened or read.");
    return LoadResult::Failed;
}

bool TSNetwork::MergeDataFile(const fs::path& file) {
    if (Editor().ReadDataFile(*this, file, true)) return true;
    Host().Warn("File '" + FromDisplay(file.string()) + "' can't be merged."); // the log says why
    return false;
}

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
    const FileStamp stamp(file); // whoever changes it while it is read is noticed as well
    const LoadResult result = IsDataFile(file) ? LoadDataFile(file) : LoadFile(file);
    if (result == LoadResult::Failed) {
        // it broke off in the middle: views must know
        const bool emptied = mNetworkCurChanges.Has(NET_CHANGED_NEW_OR_OLD);
        if (emptied) trans.end(efInUndo);
        trans.cancel();
        return refused();
    }
    CheckLinks(false);
    for (int id = 1; id <= mMaxNodeId; ++id)
        if (TCNode* node = NetNode(id)) {
            node->AddToNodeCurrentChanges(dirLoad);
            LGCleanUp(id);
        }
    mFileStamp = stamp;
    if (!readOnly) SDWOpen();
    ReadTrafficImpact();
    AddToNetworkCurChanges(NET_CHANGED_NEW_OR_OLD);
    AddToNetworkCurChanges(NET_DONT_SET_DIRTY);
    mOpenedDamaged = result == LoadResult::Damaged;
    std::exception_ptr notShown; // nothing of the former network may stay for that
    try {
        trans.end(efInUndo);
    } catch (...) { notShown = std::current_exception(); }
    mNetworkIsChanged = false;
    if (IsLoaded()) {
        ClearAutoSave();
        undoMang.Clear();
        Editor().FileOpened(file, readOnly);
    }
    if (notShown) std::rethrow_exception(notShown);
    return mOpenedDamaged ? OpenResult::OpenedDamaged : OpenResult::Opened;
}

// The study comes with the file. An error in it costs its volumes, never the network.
void TSNetwork::ReadTrafficImpact() {
    if (!IsLoaded()) return;
    try {
        if (ITrafficImpact* study = Editor().TrafficImpact())
            WriteTIAVolumeStructure(study->ReadStudy(mTIALines));
    } catch (const std::exception& problem) { Host().Log("Load", problem.what()); }
}

void TSNetwork::WriteTIAVolumeStructure(bool studied) {
    ITrafficImpact* study = Editor().TrafficImpact();
    if (!study) return;
    FTIAFutureYears = static_cast<float>(study->GetFutureYears());
    FTIAGrowthRate = static_cast<float>(study->GetGrowthRate());
    for (int id = 1; id <= mMaxNodeId; ++id) {
        TCNode* node = NetNode(id);
        if (!node) continue;
        const bool hasVolumes = studied && study->HasVolumes(id);
        for (const auto& approach : node->mApproachs)
            for (int movement = LN_U_TURN; approach && movement <= LN_RIGHT_TURN_2; ++movement)
                if (TCLaneGroup* group = approach->GetLaneGroup(movement))
                    group->iTIADevelopmentVolume =
                        hasVolumes ? study->GetDevelopmentVolumeFromDatabase(*group) : 0;
        node->AddToNodeCurrentChanges(dirVol);
    }
}

// ---- saving ----

// Replacing a file that somebody works on would cost one of the two his work.
static bool RefuseWhenInUse(INetworkHost& host, const fs::path& file) {
    FileLock probe;
    if (probe.TryLock(file) || !probe.IsOthers()) return false;
    host.Warn("File '" + FromDisplay(file.string()) +
              "' could not be opened or created.\nAnother program is using it.");
    return true;
}

void TSNetwork::SaveDataFile(const fs::path& file) {
    if (!Host().Ask("SaveCSV", "Saving file in CSV format will lose some data items.\n"
                               "CSV format is intended for sharing data with other software.\n"
                               "Do you still wish to save in CSV format?"))
        return;
    if (!Editor().WriteDataFile(*this, file))
        return Host().Warn("File Write Error " + FromDisplay(file.string()));
    FollowIfOwn(file);
}

bool TSNetwork::FollowIfOwn(const fs::path& written) {
    if (written != NetworkFileName) return false;
    mFileStamp = FileStamp(written);
    if (SDWIsLocked()) SDWOpen(); // the file that was held has been replaced
    return true;
}

bool TSNetwork::SaveFileEx(const fs::path& file, bool askWhenNotWritable, FileFormat format) {
    const bool changedByOthers = mFileStamp.IsReplaced(file);
    if (changedByOthers && !Editor().Confirm(FileStamp::Question(file))) return false;
    if (IsDataFile(file)) {
        SaveDataFile(file);
        return false;
    }
    const bool wasLocked = SDWIsLocked();
    if (askWhenNotWritable && !changedByOthers && !SDWAskSave()) return false;
    if (mOpenedDamaged && NetworkFileName == file &&
        !Editor().Confirm("This file was damaged when it was opened. What could not be read is "
                          "missing.\nDo you want to replace it?"))
        return false;
    SDWClose();
    if (RefuseWhenInUse(Host(), file)) {
        if (wasLocked) SDWOpen();
        return false;
    }
    AnnounceSave(file);
    const bool saved = SaveFile(file, SaveMode::Network, format);
    if (!saved) AnnounceSave({});
    if (saved) {
        ClearAutoSave();
        mOpenedDamaged = false;
        mFileStamp = FileStamp(file);
    }
    if (saved || wasLocked) SDWOpen();
    return saved;
}

static void KeepCourse(TCApproach& street, const ApproachBlock& former) {
    street.mApproachIsCurved = former.mApproachIsCurved;
    street.mBezierPoint1 = former.mBezierPoint1;
    street.mBezierPoint2 = former.mBezierPoint2;
    street.mInputApproachLinkDistance = former.mInputApproachLinkDistance;
}

bool TSNetwork::SavePartFile(const fs::path& file, const TIntegerValuesList& selected,
                             FileFormat format) {
    const auto isSelected = [&](int id) { return selected.IntegerValueListIndex(id) >= 0; };
    if (RefuseWhenInUse(Host(), file)) return false;
    RelayHost host(Editor());
    TCNetwork part(Classes(), host);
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
                TCApproach& arriving = *end.GetApproach(end.FindApproachIdFromNode(neighbourId));
                TCApproach& leaving =
                    *neighbour->GetApproach(neighbour->FindApproachIdFromNode(id));
                const ApproachBlock course = leaving;
                KeepCourse(arriving, *node->GetApproach(d));
                node->RemoveApproachFromNode(neighbourId);
                neighbour->ChangeAdjacentNode(id, endId);
                KeepCourse(leaving, course);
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
