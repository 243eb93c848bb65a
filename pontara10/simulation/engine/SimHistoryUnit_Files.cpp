// A history's file: its name, and how it is opened, checked, made anew and closed.
#include "CodePageText.h"
#include "Prompts.h"
#include "SafeFileWriter.h"
#include "SimHistoryUnit.h"
#include "SimSchedulerUnit.h"
#include <charconv>
#include <sys/stat.h>
#include <unistd.h>

namespace quillon {

namespace {

namespace fs = std::filesystem;

constexpr auto kReading = std::ios::in | std::ios::binary, kWriting = kReading | std::ios::out;
constexpr sHistState kDirty{ivSeedDirty, ivSeedDirtyData};

int Warn(const std::string& text, unsigned buttons = mbOK) {
    return Prompts().Message({text, mtWarning, buttons, "Quillon"});
}

std::string Shown(const fs::path& file) {
    return FromDisplay(file.string());
}

bool Exists(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(file, ignored);
}

bool IsWhole(const THistoryInfo& header) {
    return sHistState::FromBits(header.histState).Has(ivReportReady);
}

bool IsBeingWritten(const fs::path& file) {
    FileLock probe;
    return !probe.TryLock(file) && probe.IsOthers();
}

// A protected file stays, although its folder would let it go, and so does one that somebody
// records.
void Delete(const fs::path& file) {
    std::error_code ignored;
    if (MayWrite(file) && !IsBeingWritten(file)) fs::remove(file, ignored);
}

// In a folder of the user's own: others on this computer may simulate the same network.
fs::path InTemporaryFolder(const fs::path& file) {
    std::error_code ignored;
    const fs::path folder =
        fs::temp_directory_path(ignored) / ("Quillon-" + std::to_string(::getuid()));
    return folder / file.filename();
}

// The temporary folder is everybody's, and what has this name there may be another user's.
void MakeOwnFolder(const fs::path& folder) {
    struct stat made {};
    ::mkdir(folder.c_str(), S_IRWXU);
    if (::lstat(folder.c_str(), &made) != 0 || !S_ISDIR(made.st_mode) || made.st_uid != ::getuid())
        throw EFileOpenError(Shown(folder) + " is not this user's");
}

} // namespace

// ---- names ----

fs::path THistoryManager::PlaceOf(const fs::path& name) const {
    return sim.gScheduler.mDivertedHistories.contains(name) ? InTemporaryFolder(name) : name;
}

fs::path THistoryManager::MakeHistoryFileName(const fs::path& name, int run) const {
    if (name.empty()) return {};
    return fs::path(name).replace_extension() +=
           (run != 0 ? "-" + std::to_string(run) : "") + FileExtension();
}

std::string THistoryManager::GetRunNumber(const fs::path& name) const {
    const std::string stem = (name.empty() ? mHistoryFileName : name).stem().string();
    const std::size_t hyphen = stem.rfind('-');
    return hyphen == std::string::npos ? "" : stem.substr(hyphen + 1);
}

// 0 for any other file, the history of a network "net-2" among them
int THistoryManager::RunOf(const fs::path& history) const {
    const fs::path& network = sim.net.NetworkFileName;
    const fs::path file = network.parent_path() / history.filename();
    const std::string number = GetRunNumber(file);
    int run = 0;
    std::from_chars(number.data(), number.data() + number.size(), run);
    if (run == 0 || number.size() > 3 || MakeHistoryFileName(network, run) != file) return 0;
    return IsOfAnotherNetwork(run) ? 0 : run;
}

bool THistoryManager::IsOfAnotherNetwork(int run) const {
    const fs::path& network = sim.net.NetworkFileName;
    return Exists(MakeHistoryFileName(network, run).replace_extension(network.extension()));
}

std::vector<int> THistoryManager::ListRuns() const {
    const fs::path& network = sim.net.NetworkFileName;
    std::vector<int> runs;
    if (network.empty()) return runs;
    std::set<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator entry(fs::absolute(network, error).parent_path(), error), end;
         entry != end; entry.increment(error))
        files.insert(network.parent_path() / entry->path().filename());
    for (const fs::path& file : sim.gScheduler.mDivertedHistories)
        if (Exists(PlaceOf(file))) files.insert(file);

    for (const fs::path& file : files)
        if (const int run = RunOf(file)) runs.push_back(run);
    std::ranges::sort(runs);
    return runs;
}

bool THistoryManager::DeleteMultiRunFiles() {
    const fs::path& network = sim.net.NetworkFileName;
    const std::vector<int> runs = ListRuns();
    std::vector<fs::path> names;
    for (const int run : runs) names.push_back(MakeHistoryFileName(network, run).filename());
    using OldRuns = ISimWindow::OldRuns;
    const OldRuns wanted = names.empty() ? OldRuns::Keep : sim.window.AskToDeleteRuns(names);
    if (wanted == OldRuns::Delete)
        for (const int run : runs) {
            const THistoryManager& graphics = sim.gScheduler.m3DHistoryManager;
            Delete(PlaceOf(MakeHistoryFileName(network, run)));
            Delete(PlaceOf(graphics.MakeHistoryFileName(network, run)));
        }
    return wanted != OldRuns::RecordNothing;
}

void THistoryManager::DeleteOutdatedRun(int run) const {
    if (!HoldsWholeRun(run)) Delete(PlaceOf(MakeHistoryFileName(sim.net.NetworkFileName, run)));
}

int THistoryManager::CIAdjust() const {
    return sim.gScheduler.IsCIActive() ? 1 : 0;
}

// ---- opening ----

bool THistoryManager::OpenHistoryFile(SIM_FileMode mode, const fs::path& name, int run) {
    const TScheduler& scheduler = sim.gScheduler;
    if (sim.net.NetworkFileName.empty()) {
        CloseHistoryFile();
        Reset();
        throw EFileOpenError("No network file is opened");
    }
    const int recordedRun = scheduler.bRecordingMultiple ? scheduler.mCurRunIndex : 0;
    const fs::path file = name.empty() ? MakeHistoryFileName(sim.net.NetworkFileName, recordedRun)
                                       : MakeHistoryFileName(name, 0);
    OpenFile(mode, PlaceOf(file), run);
    return true;
}

void THistoryManager::SwitchHistToReadOnlyMode(bool readOnly) {
    if (mHistoryFileName.empty()) {
        if (!readOnly) OpenHistoryFile(SIM_WRITE_FILE); // nothing is recorded without a file
        return;
    }
    if (readOnly == bReadOnly && HistoryFileIsOpened()) return;
    OpenFile(readOnly ? SIM_READ_FILE : SIM_WRITE_FILE, mHistoryFileName, 0);
}

void THistoryManager::OpenFile(SIM_FileMode mode, fs::path name, int run) {
    // No file knows that it is out of date.
    const auto dirty = sHistState::FromBits(
        name == mHistoryFileName ? mHistoryManagerState.ToBits() & kDirty.ToBits() : 0);
    CloseHistoryFile();
    Reset();
    mHistoryFileName = std::move(name);
    if (Exists(mHistoryFileName)) OpenExisting(mode, run);
    if (!HistoryFileIsOpened()) {
        sim.gScheduler.SeedReason(srNoFile);
        CreateFile();
    }
    mHistoryManagerState += dirty;
    mCurrentPedId = 0;
}

bool THistoryManager::OpenStream(SIM_FileMode mode) {
    bReadOnly = mode == SIM_READ_FILE;
    if (bReadOnly ? IsBeingWritten(mHistoryFileName) : !mLock.TryLock(mHistoryFileName))
        return false;
    // what failed to be written must not be written later
    mHistoryFileStream.rdbuf()->pubsetbuf(nullptr, 0);
    mHistoryFileStream.open(mHistoryFileName, bReadOnly ? kReading : kWriting);
    return HistoryFileIsOpened();
}

// Leaves no file open when the user has it made anew.
void THistoryManager::OpenExisting(SIM_FileMode mode, int run) {
    const std::string name = Shown(mHistoryFileName);
    const std::string unwritable =
        "Failure to open the history file\n\n" + name + "\n\nfor reading and writing.";
    if (!OpenStream(mode)) {
        if (mode == SIM_WRITE_FILE)
            return Refuse(unwritable, "Failure to open the Simulation for writing");
        Warn("Failure to read the history file\n\n" + name + "\n\n");
        GiveUp("Failure to read the simulation");
    }
    std::optional<THistoryInfo> header;
    try {
        header = ReadHistoryHeader(mHistoryFileStream);
        if (!Misfit(*header, mode)) return TakeOver(*header, run);
    } catch (const EInOutError& damage) {
        sim.Log("Error", damage.what());
        header.reset();
    }
    if (!header && mode == SIM_WRITE_FILE)
        return Refuse(unwritable, "Failure to open the Simulation for writing");
    if (!header)
        return Refuse("Failure to read the history file\n\n" + name,
                      "Failure to read the simulation");
    const eSeedReason reason = *Misfit(*header, mode);
    sim.gScheduler.SeedReason(reason);
    if (reason == srVersion)
        return Refuse("Wrong version of the history file \n\n" + name,
                      "Wrong version of the history file");
    Refuse("The history file \n\n" + name +
               "\n\ndoes not correspond with the current Pontara file.",
           "History is not valid, the Pontara file has changed");
}

// A run that has gone on with new timings carries the former checksum. It is never whole: a whole
// one is of the former timings, and only good for being recorded over.
std::optional<eSeedReason> THistoryManager::Misfit(const THistoryInfo& header,
                                                   SIM_FileMode mode) const {
    if (header.QLVersion != kHistoryVersion + CIAdjust()) return srVersion;
    const bool mayHaveGoneOn = mode == SIM_WRITE_FILE || !IsWhole(header);
    const bool fits = header.HasSum(sim.net.GetCheckSum()) ||
                      (mayHaveGoneOn && header.HasSum(sim.net.seedChkSum));
    if (!fits || !sim.gScheduler.HasSettingsOf(header)) return srFileCheckSum;
    return std::nullopt;
}

std::string THistoryManager::WhyNoWholeRun(const THistoryInfo& header) const {
    if (const auto reason = Misfit(header, SIM_READ_FILE))
        return reason == srVersion ? "Wrong version of the history file"
                                   : "History is not valid, the Pontara file has changed";
    return IsWhole(header) ? "" : "The run was not recorded to its end";
}

void THistoryManager::TakeOver(const THistoryInfo& header, int run) {
    std::vector<int64_t> offsets = ReadSliceOffsets(mHistoryFileStream, header);
    std::ifstream extras(mHistoryFileName, kReading);
    ReadExtras(extras, header, run);
    mSliceOffsets = std::move(offsets);
    mHistoryStartTime = header.mHistInfoStartTime;
    mHistoryManagerState = sHistState::FromBits(header.histState & 15).Without(kDirty);
    writeBufOffset = header.mHistoryBytesUsed;
    bFileStable = true;
}

void THistoryManager::Refuse(const std::string& problem, const char* error) {
    CloseStream();
    if (Warn(problem + "\n\nTry to re-create this file?", mbYes | mbNo) != mrYes) GiveUp(error);
    Delete(mHistoryFileName); // where it stays, the new one goes into the temporary folder
}

void THistoryManager::GiveUp(const char* error) {
    CloseStream();
    Reset();
    throw EFileOpenError(error);
}

void THistoryManager::CreateFile() {
    try {
        return CreateAsNamed();
    } catch (const EInOutError& error) { TellOfTemporaryFolder(error); }
    try {
        const fs::path wanted =
            std::exchange(mHistoryFileName, InTemporaryFolder(mHistoryFileName));
        MakeOwnFolder(mHistoryFileName.parent_path());
        Delete(mHistoryFileName);
        CreateAsNamed();
        sim.gScheduler.mDivertedHistories.insert(wanted);
        return;
    } catch (const EInOutError&) {
        Warn("Failure to create the temporary history file \n\n" + Shown(mHistoryFileName) +
             "\n\nto use during the current session.");
    }
    GiveUp("Failure to create the temporary simulation");
}

// Once for a folder, not for each file and run.
void THistoryManager::TellOfTemporaryFolder(const EInOutError& error) const {
    const fs::path folder = mHistoryFileName.parent_path();
    if (std::ranges::count(sim.gScheduler.mDivertedHistories, folder, &fs::path::parent_path) > 0)
        return;
    const std::string advice =
        "The network can be simulated all the same: its recordings go into the temporary folder " +
        Shown(InTemporaryFolder(mHistoryFileName).parent_path()) +
        ". To keep them and the simulation's settings, save the network in a folder of your own.";
    Prompts().Message({"No recording can be made in this network's folder.\n\n" + advice + "\n\n" +
                           error.ClassName() + " error raised, with message : " + error.Message,
                       mtInformation, mbOK, "Quillon"});
}

void THistoryManager::CreateAsNamed() {
    if (!MakeNewFile(mHistoryFileName))
        throw EFileOpenError("Cannot create file " + Shown(mHistoryFileName) + ". " +
                             FromDisplay(std::strerror(errno)));
    try {
        if (!OpenStream(SIM_WRITE_FILE))
            throw EFileOpenError("Cannot open file " + Shown(mHistoryFileName));
        WriteFrame(THistoryInfo{});
    } catch (const EInOutError&) {
        CloseStream();
        Delete(mHistoryFileName);
        throw;
    }
}

bool THistoryManager::HoldsWholeRun(int run) const {
    try {
        std::ifstream file(PlaceOf(MakeHistoryFileName(sim.net.NetworkFileName, run)), kReading);
        return WhyNoWholeRun(ReadHistoryHeader(file)).empty();
    } catch (const EInOutError&) { return false; }
}

bool THistoryManager::ReadRunStatistics(const fs::path& name, int run) {
    std::string problem;
    try {
        std::ifstream file(name, kReading);
        const THistoryInfo header = ReadHistoryHeader(file);
        problem = WhyNoWholeRun(header);
        if (problem.empty()) ReadExtras(file, header, run);
    } catch (const EInOutError& damage) { problem = damage.Message; }
    if (!problem.empty()) sim.Log("Warning", problem + ": " + Shown(name));
    return problem.empty();
}

// ---- closing ----

void THistoryManager::CloseStream() {
    mHistoryFileStream.close();
    mHistoryFileStream.clear();
    mLock.Release();
}

void THistoryManager::CloseHistoryFile() {
    if (!HistoryFileIsOpened()) return;
    const bool complete = IsWorthKeeping();
    if (complete) FlushFile();
    CloseStream();
    if (!complete) Delete(mHistoryFileName);
    mHistoryFileName.clear();
}

void THistoryManager::ClearHistoryManager() {
    // with its invalid header it is of no use to anybody
    const bool useless = IsWritable() && !bFileStable;
    CloseStream();
    if (useless) Delete(mHistoryFileName);
    Reset();
}

void THistoryManager::Reset() {
    mHistoryFileName.clear();
    mHistoryManagerState = {};
    bReadOnly = true;
    bFileStable = mSliceIsOpen = false;
    mHistoryStartTime = kEmptyHistoryStart;
    mSliceOffsets.clear();
    writeBufOffset = kHistoryRecordsOffset;
    writeBufUsed = 0;
    mUnread = {};
}

} // namespace quillon
