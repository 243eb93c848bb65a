#include "SingleDocument.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "StoredText.h"

namespace fs = std::filesystem;

static std::string Filled(const std::string& text, const std::string& value) {
    return StoredText(QString::fromStdString(text).replace("%1", QString::fromStdString(value)));
}

template <typename Command> static bool Succeeds(Command command) {
    bool done = false;
    Guarded([&] { done = command(); });
    return done;
}

SingleDocument::SingleDocument(IDocument& document, DocumentTexts texts, RecentFileList recent)
    : document(document), texts(std::move(texts)), recent(std::move(recent)) {}

std::string SingleDocument::Title() const {
    return path.empty() ? texts.untitled : path.filename().string();
}

void SingleDocument::SetPath(fs::path file) {
    path = std::move(file);
    stamp = FileStamp(path.empty() ? path : document.FileToWrite(path));
    Renamed.Fire();
}

FilePrompt SingleDocument::InDocumentsFolder(FilePrompt prompt) const {
    if (!path.empty()) prompt.folder = path.parent_path();
    return prompt;
}

bool SingleDocument::SaveModified() {
    if (!document.IsChanged()) return true;
    const int answer = Prompts().Message(
        {Filled(texts.saveQuestion, Title()), mtConfirmation, mbYes | mbNo | mbCancel});
    return answer == mrYes ? Save() : answer == mrNo;
}

bool SingleDocument::New() {
    if (!SaveModified() || !Succeeds([&] { return document.NewDocument(); })) return false;
    SetPath({});
    return true;
}

bool SingleDocument::Open() {
    if (!SaveModified()) return false;
    FilePrompt prompt = InDocumentsFolder(texts.open);
    const auto files = Prompts().OpenFiles(prompt);
    return !files.empty() && Read(files.front());
}

bool SingleDocument::Open(const fs::path& file) {
    std::error_code ignored;
    if (fs::exists(file, ignored)) return SaveModified() && Read(fs::absolute(file, ignored));
    Prompts().Message({Filled(texts.missingFile, file.string()), mtError});
    return false;
}

bool SingleDocument::Read(const fs::path& file) {
    if (!Succeeds([&] { return document.OpenDocument(file); })) return false;
    recent.PutOnTop(file.string());
    SetPath(file);
    return true;
}

bool SingleDocument::Save() {
    return path.empty() || IsSample(path) ? SaveAs() : Write(path);
}

bool SingleDocument::SaveAs() {
    FilePrompt prompt = InDocumentsFolder(texts.save);
    if (!path.empty()) prompt.name = document.FileToWrite(path).filename();
    if (IsSample(prompt.folder / prompt.name)) prompt.folder = GetDefaultDocumentsFolder();
    const auto chosen = Prompts().SaveFile(prompt);
    if (!chosen) return false;
    const fs::path file = document.FileToWrite(*chosen);
    return (file == *chosen ? document.MayOverwrite(file) : MayReplace({file})) && Write(file);
}

bool SingleDocument::Write(const fs::path& file) {
    const fs::path written = document.FileToWrite(file);
    if (stamp.IsReplaced(written) &&
        Prompts().Message({FileStamp::Question(written), mtConfirmation, mbYes | mbNo}) != mrYes)
        return false;
    if (!Succeeds([&] { return document.SaveDocument(file); })) return false;
    recent.PutOnTop(file.string());
    SetPath(file);
    return true;
}

fs::path FirstFileArgument(const QStringList& arguments) {
    for (const QString& argument : arguments.mid(1))
        if (!argument.isEmpty() && !argument.startsWith('-')) return argument.toStdString();
    return {};
}
