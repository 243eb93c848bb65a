#pragma once
#include "FileLock.h"
#include "OstrelDoc.h"
#include "SingleDocument.h"
#include <future>

namespace ostrel {

// The document's files: new, open, save, and the autosave. Whatever replaces the study first offers
// to save it, and reads the other apart, so that a failure leaves the open one alone. Each command
// tells its user of a failure and answers false.
//
// The autosave of STUDY.swn is STUDY.swn.sav, kept by the window that has opened the study first.
// That of a study without a file, or of another window, lies in the user's data folder; so does
// one whose place is taken by somebody else's, which waits for him.
class StudyFiles : private IDocument {
public:
    static constexpr int kRecentFiles = 4;
    explicit StudyFiles(COstrelDoc& document);

    bool OnFileNew();
    bool OnFileOpen();
    // a study, or the main program's combined CSV file
    bool Open(const std::filesystem::path& file);
    bool TakeOver(const std::filesystem::path& file); // true too when its user keeps the open study
    bool OnFileSave();
    bool OnFileSaveAs();
    bool SaveModified(); // true when nothing would be lost that the user wants
    void OnCloseDocument();

    void AutosaveStudy(); // takes the study's text now; the disk is written to in the background
    void AwaitAutosave();
    bool OfferRecovery(); // of a study without a file, left by a run that broke off

    // after an import: the study that it would become
    const std::filesystem::path& GetPathName() const { return pathName; }
    std::vector<std::string> RecentFiles() { return files.Recent().Files(); }
    static std::string DescribeFileAttributes(const std::filesystem::path& file);

private:
    bool NewDocument() override;
    bool OpenDocument(const std::filesystem::path& file) override;
    bool SaveDocument(const std::filesystem::path& file) override;
    bool IsChanged() const override { return document.IsModified(); }

    bool OpenStudy(const std::filesystem::path& file);
    bool ImportNetwork(const std::filesystem::path& file, const std::filesystem::path& studyFile);
    void SetPathName(const std::filesystem::path& name, const std::filesystem::path& savedAs);
    bool Reported(bool saved, const char* caption);
    std::filesystem::path AutosaveFile() const;
    void DeleteAutosave();
    void LetGo(); // of the study's file

    COstrelDoc& document;
    SingleDocument files; // its path is empty until the user has named a file to save to
    std::filesystem::path pathName;
    std::string saveError;
    bool initialFolderShown = false;
    std::future<void> autosaving;
    FileLock hold; // on the study's file, while no other window has it
    // Another window has the study, or what lies there can neither be read nor renamed.
    bool autosavesAside = false;
    std::filesystem::path ownAutosave; // of the study's file
};

} // namespace ostrel
