#include "StudyFiles.h"
#include "CodePageText.h"
#include "CountImports.h"
#include "Folders.h"
#include "GzFile.h"
#include "PonBufferedFile.h"
#include "Processes.h"
#include "StudyCombinedFile.h"
#include "StudyXml.h"
#include "TextFields.h"
#include "WaitCursor.h"
#include <fcntl.h>
#include <QCryptographicHash>
#include <QFileInfo>
#include <QUuid>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace ostrel {
namespace {

constexpr const char* kAutosaveQuestion = "Do you wish to load autosaved file?";

DocumentTexts Texts() {
    const FileFilter studies{"Ostrel Study Files (*.swn)", {"*.swn"}};
    return {.open = {.caption = "Open", .filters = {studies, {"All Files (*.*)", {"*"}}}},
            .save = {.caption = "Save As",
                     .folder = GetDefaultDocumentsFolder(),
                     .filters = {studies},
                     .defaultExtension = "swn"}};
}

bool Warn(const std::string& text, const std::string& caption = "") {
    Prompts().Message({.text = text, .type = mtWarning, .caption = caption});
    return false;
}

bool Ask(const std::string& question) {
    return Prompts().Message({.text = question, .type = mtConfirmation, .buttons = mbYes | mbNo}) ==
           mrYes;
}

bool FileExists(const fs::path& file) {
    return QFileInfo(file).isFile();
}

void DeleteFileIfExists(const fs::path& file) {
    std::error_code ignored;
    fs::remove(file, ignored);
}

// Begins an autosave, and says whose it is: only he knows whether he wants that work. Where studies
// are shared, every file may seem to belong to the same user, or to none that is known here.
constexpr const char* kKeptBy = "<!-- Kept by ";

std::string OwnMark() {
    IniFile& settings = Settings("ostrel10.ini");
    const auto user = [&] { return settings.ReadString("Autosave", "User"); };
    if (user().empty())
        settings.WriteString("Autosave", "User",
                             QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString());
    return user().empty() ? "" : kKeptBy + user() + " -->\r\n";
}

bool IsSomebodyElses(const fs::path& autosave) {
    try {
        const std::string text = GzFile::Read(autosave);
        return text.starts_with(kKeptBy) && !text.starts_with(OwnMark());
    } catch (const EFileOpenError&) {
        return FileExists(autosave); // he doesn't even share it
    } catch (const TPonError&) {
        return false; // nothing is left of it
    }
}

// Each "*.sav" in it is named after the process that keeps it.
fs::path RecoveryFolder() {
    return SuiteDataFolder() / "Ostrel Recovery";
}

// Beside the study; or in the user's data folder, when somebody else's waits there.
fs::path AutosaveOf(const fs::path& study) {
    const auto name = QCryptographicHash::hash(study.string(), QCryptographicHash::Sha1).toHex();
    const fs::path beside = study.string() + ".sav",
                   aside = RecoveryFolder() / (name.toStdString() + ".swn");
    return FileExists(aside) || IsSomebodyElses(beside) ? aside : beside;
}

// The next autosave must not take its place. Beside the studies it can be opened as one of them.
fs::path UnderOwnName(const fs::path& autosave) {
    const std::string stem = autosave.parent_path() / autosave.stem().stem();
    fs::path own = stem + " (autosaved).swn";
    std::error_code error;
    for (int number = 2; fs::exists(fs::symlink_status(own, error)); ++number)
        own = stem + " (autosaved " + std::to_string(number) + ").swn";
    fs::rename(autosave, own, error);
    return error ? autosave : own;
}

enum class Origin { Study, Autosave };
std::shared_ptr<Study> LoadOrTell(const fs::path& file, Origin origin) {
    try {
        const WaitCursor wait;
        return LoadStudy(file);
    } catch (const TPonError& error) {
        if (const auto* unparsed = dynamic_cast<const XMLParseError*>(&error))
            Warn(unparsed->parserMessage);
        const fs::path place = origin == Origin::Autosave ? UnderOwnName(file) : file;
        Warn("Unable to load file " + FromDisplay(place.string()) + ".\n" + "(" + error.Message +
             ")");
        return nullptr;
    }
}

} // namespace

StudyFiles::StudyFiles(COstrelDoc& document)
    : document(document),
      files(*this, Texts(), {Settings("ostrel10.ini"), "Recent File List", "File", kRecentFiles}) {}

void StudyFiles::SetPathName(const fs::path& name, const fs::path& savedAs) {
    pathName = name;
    files.SetPath(savedAs);
    files.Texts().untitled = name.empty() ? "Untitled" : name.filename().string();
    files.Texts().save.name = name.filename();
    if (!name.empty()) files.Texts().save.folder = files.Texts().open.folder = name.parent_path();
    document.SetTitle(name.empty() ? "Untitled" : name.string());
}

// ---- new and open ----

bool StudyFiles::OnFileNew() {
    return SaveModified() && NewDocument();
}

bool StudyFiles::NewDocument() {
    auto study = std::make_shared<Study>();
    study->MUTCDMode.value = GetWarrantRuleSetMode();
    DeleteAutosave();
    LetGo();
    document.Adopt(std::move(study));
    SetPathName({}, {});
    document.SetModifiedFlag(false);
    return true;
}

bool StudyFiles::OnFileOpen() {
    if (!std::exchange(initialFolderShown, true) && pathName.empty())
        files.Texts().open.folder = ProgramFolder(); // the sample studies
    FilePrompt prompt = files.Texts().open;
    const std::vector<fs::path> chosen = Prompts().OpenFiles(prompt);
    return !chosen.empty() && Open(chosen.front());
}

bool StudyFiles::Open(const fs::path& file) {
    std::error_code ignored;
    return SaveModified() && OpenDocument(fs::absolute(file, ignored));
}

bool StudyFiles::TakeOver(const fs::path& file) {
    std::error_code ignored;
    return !SaveModified() || OpenDocument(fs::absolute(file, ignored));
}

bool StudyFiles::OpenDocument(const fs::path& file) {
    // Studies were once saved without their ending, such as "Harbor.old".
    const std::string extension = file.extension().string();
    if (SameText(extension, ".swn") || GzFile::IsPacked(file) || !FileExists(file))
        return OpenStudy(file);
    if (!SameText(extension, ".csv")) return Warn("This is an unrecognized file type");
    const fs::path study = fs::path(file).replace_extension(".swn");
    if (FileExists(study) &&
        Ask("An ostrel study for these intersections already appears to exist. "
            " Would you like to use the existing study?\n" +
            FromDisplay(study.string()))) {
        if (!OpenStudy(study)) return false;
        ImportCombinedFile(document, file); // its volumes may be newer
        return true;
    }
    return ImportNetwork(file, study);
}

bool StudyFiles::OpenStudy(const fs::path& file) {
    AwaitAutosave();
    const fs::path autosave = AutosaveOf(file);
    FileLock taken;
    const bool isOpenHere = file == files.Path(),
               isElsewhere = isOpenHere ? autosavesAside : !taken.TryLock(file) && taken.IsOthers();
    const bool offers = FileExists(autosave) && !isElsewhere; // else it is that window's
    const bool isWanted = offers && Ask(kAutosaveQuestion);
    std::shared_ptr<Study> study = isWanted ? LoadOrTell(autosave, Origin::Autosave) : nullptr;
    const bool recovered = study != nullptr, isOutdated = LastWritten(autosave) < LastWritten(file);
    if (!recovered && !FileExists(file))
        return Warn("Unable to open file, please verify that the file exists.");
    if (!recovered) study = LoadOrTell(file, Origin::Study);
    if (!study) return false;

    if (AutosaveFile() != autosave) DeleteAutosave();
    // otherwise it is all that holds this work until the next save
    if (offers && !isWanted) DeleteFileIfExists(autosave);
    if (!isOpenHere) hold = std::move(taken);
    autosavesAside = isElsewhere || (isWanted && !recovered && FileExists(autosave));
    ownAutosave = autosave;
    document.Adopt(std::move(study));
    SetPathName(file, file);
    if (recovered && isOutdated) files.CountAsReplaced();
    files.Recent().PutOnTop(file.string());
    document.SetModifiedFlag();
    return true;
}

bool StudyFiles::ImportNetwork(const fs::path& file, const fs::path& studyFile) {
    DBufferedFile archive;
    if (archive.OpenRead(file) != 0)
        return Warn("Unable to open file, please verify that the file exists.");
    auto study = std::make_shared<Study>();
    study->MUTCDMode.value = GetWarrantRuleSetMode();
    {
        const UndoDisabled noUndo;
        if (StudyCombinedFile(archive, study.get()).Read() == 0)
            return Warn("Unable to load file " + FromDisplay(file.string()) +
                        ".\n(No intersection could be read)");
    }
    DeleteAutosave();
    LetGo();
    document.Adopt(std::move(study));
    SetPathName(studyFile, {}); // a study of that name may exist: the first save asks
    document.SetModifiedFlag();
    return true;
}

// ---- save ----

bool StudyFiles::SaveDocument(const fs::path& file) {
    const WaitCursor wait;
    saveError = SaveStudy(*document.GetStudy(), file);
    if (!saveError.empty()) {
        AutosaveStudy(); // it may have better luck
        return false;
    }
    DeleteAutosave();
    if (!autosavesAside || file != files.Path()) {
        LetGo();
        hold.TryLock(file); // a new file since the save
        ownAutosave = AutosaveOf(file);
        DeleteFileIfExists(ownAutosave);
    }
    SetPathName(file, file);
    document.SetModifiedFlag(false);
    return true;
}

bool StudyFiles::Reported(bool saved, const char* caption) {
    const std::string reason = FromDisplay(std::exchange(saveError, ""));
    if (!reason.empty()) Warn(DescribeFileAttributes(pathName) + "\n" + reason, caption);
    return saved; // without a reason its user has cancelled
}

bool StudyFiles::OnFileSave() {
    return Reported(files.Save(), "Failure to save the file");
}

bool StudyFiles::OnFileSaveAs() {
    return Reported(files.SaveAs(), "File was not saved as ..");
}

bool StudyFiles::SaveModified() {
    AutosaveStudy(); // the program may be ended before the question is answered
    if (!Reported(files.SaveModified(), "Modified file was not saved")) return false;
    if (document.IsModified()) DeleteAutosave(); // it is not wanted
    return true;
}

std::string StudyFiles::DescribeFileAttributes(const fs::path& file) {
    const QFileInfo info(file);
    struct statx facts {};
    statx(AT_FDCWD, file.c_str(), 0, STATX_BASIC_STATS, &facts);
    constexpr uint64_t kBlock = 512;
    const bool compressed = facts.stx_attributes & STATX_ATTR_COMPRESSED;
    const std::pair<bool, const char*> attributes[] = {
        {compressed, "The file is compressed.\n"},
        {S_ISCHR(facts.stx_mode) || S_ISBLK(facts.stx_mode), "The file is device.\n"},
        {info.isDir(), "The handle identifies a directory.\n"},
        {facts.stx_attributes & STATX_ATTR_ENCRYPTED, "The file is encrypted.\n"},
        {info.isHidden(), "The file is hidden.\n"},
        {!info.isWritable(), "The file is read-only.\n"},
        {info.isSymbolicLink(), "The file has an associated reparse point.\n"},
        {info.isFile() && !compressed && facts.stx_blocks * kBlock < facts.stx_size,
         "The file is a sparse file.\n"}};
    std::string lines;
    for (const auto& [present, line] : attributes)
        if (present) lines += line;
    if (lines.empty()) lines = "The file has no other attributes set.\n";
    return "    File: \n\n" + FromDisplay(file.string()) + "\n\n    Attributes:\n\n" +
           (info.exists() ? lines : "");
}

// ---- autosave ----

fs::path StudyFiles::AutosaveFile() const {
    return files.Path().empty() || autosavesAside
               ? RecoveryFolder() / (std::to_string(ProcessId()) + ".sav")
               : ownAutosave;
}

void StudyFiles::LetGo() {
    hold.Release();
    autosavesAside = false;
}

void StudyFiles::AutosaveStudy() {
    if (!document.IsModified()) return;
    AwaitAutosave();
    std::error_code ignored;
    const fs::path target = AutosaveFile();
    if (target.parent_path() == RecoveryFolder()) fs::create_directories(RecoveryFolder(), ignored);
    const fs::path replaced = files.IsReplaced() ? files.Path() : "";
    autosaving = std::async(
        std::launch::async,
        [file = target, text = OwnMark() + StudyText(*document.GetStudy()), replaced] {
            GzFile::Write(file, text); // after a failure the next time tries again
            // older than what somebody else has saved, as the work is
            std::error_code ignored;
            if (!replaced.empty())
                fs::last_write_time(file, LastWritten(replaced) - std::chrono::seconds(1), ignored);
        });
}

void StudyFiles::AwaitAutosave() {
    if (autosaving.valid()) autosaving.wait();
}

void StudyFiles::DeleteAutosave() {
    AwaitAutosave();
    DeleteFileIfExists(AutosaveFile());
}

void StudyFiles::OnCloseDocument() {
    DeleteAutosave();
}

bool StudyFiles::OfferRecovery() {
    // the main program was quicker; what was left keeps until the next start
    if (!pathName.empty()) return false;
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(RecoveryFolder(), ignored)) {
        const fs::path& left = entry.path();
        const int keeper = ToInteger(left.stem().string());
        if (left.extension() != ".sav" || (keeper != ProcessId() && IsProcessRunning(keeper)))
            continue;
        if (!Ask(kAutosaveQuestion)) {
            DeleteFileIfExists(left);
            continue;
        }
        const std::shared_ptr<Study> study = LoadOrTell(left, Origin::Autosave);
        if (!study) continue;
        document.Adopt(study);
        document.SetModifiedFlag();
        fs::rename(left, AutosaveFile(), ignored);
        return true;
    }
    return false;
}

} // namespace ostrel
