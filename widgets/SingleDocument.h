#pragma once
#include "Event.h"
#include "FileStamp.h"
#include "Prompts.h"
#include "RecentFileList.h"
#include <QStringList>

// The one document of a program. New, Open and Save answer false when the user cancelled or when
// they failed and have said why; an exception of theirs is shown for them. In both cases the
// document must be as it was before.
class IDocument {
public:
    virtual ~IDocument() = default;
    virtual bool NewDocument() = 0;
    virtual bool OpenDocument(const std::filesystem::path& file) = 0;
    virtual bool SaveDocument(const std::filesystem::path& file) = 0; // clears the changed mark
    virtual bool IsChanged() const = 0;
    // by a save under this name
    virtual std::filesystem::path FileToWrite(const std::filesystem::path& file) const {
        return file;
    }
    // "Save As" under the name of an existing file, where the dialog doesn't ask
    virtual bool MayOverwrite(const std::filesystem::path& /*file*/) { return true; }
};

// The program's own words. Texts are UTF-8.
struct DocumentTexts {
    std::string untitled = "Untitled";
    std::string saveQuestion =
        "Save changes to %1?";                     // %1: the title. Answered by Yes, No or Cancel
    std::string missingFile = "%1 was not found."; // %1: the path
    FilePrompt open, save; // their folder serves while the document has no file
};

// The file commands of a program with one document. Whatever replaces the document first offers to
// save it, and a cancelled or failed save keeps it. A file that somebody else has replaced since is
// overwritten only when the user says so, and a shipped sample never: saving it asks for a name.
// The name changes only after the command has succeeded. All answer whether they did.
class SingleDocument {
public:
    SingleDocument(IDocument& document, DocumentTexts texts, RecentFileList recent);

    bool New();
    bool Open(); // asks for the file
    bool Open(const std::filesystem::path& file);
    bool Save();
    bool SaveAs();
    bool SaveModified(); // before closing: true when nothing would be lost that the user wants

    const std::filesystem::path& Path() const { return path; } // empty: never saved
    void SetPath(std::filesystem::path file);
    std::string Title() const; // the file's name without its folder
    // Somebody else has replaced the document's file, or it holds what was never read here.
    bool IsReplaced() const { return stamp.IsReplaced(document.FileToWrite(path)); }
    void CountAsReplaced() { stamp = FileStamp(document.FileToWrite(path), ""); }
    RecentFileList& Recent() { return recent; }
    DocumentTexts& Texts() { return texts; }
    Event<> Renamed; // after every command that succeeded

private:
    bool Read(const std::filesystem::path& file);
    bool Write(const std::filesystem::path& file);
    FilePrompt InDocumentsFolder(FilePrompt prompt) const;

    IDocument& document;
    DocumentTexts texts;
    RecentFileList recent;
    std::filesystem::path path;
    FileStamp stamp; // of the file that it was read from or saved to
};

// Of a program's arguments, its own name first: the first that is no switch, or nothing.
std::filesystem::path FirstFileArgument(const QStringList& arguments);
