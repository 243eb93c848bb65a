#include "Prompts.h"
#include "ActivityLog.h"
#include "CodePageText.h"
#include "Folders.h"
#include <QDir>
#include <QMimeDatabase>
#include <utility>

namespace {

class SilentPrompts : public IPrompts {
public:
    int Message(const MessagePrompt& prompt) override {
        AddToActivityLog(prompt.caption.empty() ? "Message" : prompt.caption, prompt.text);
        return CancelResult(prompt.buttons);
    }
    bool Input(const std::string&, const std::string&, std::string&) override { return false; }
    std::vector<std::filesystem::path> OpenFiles(FilePrompt&) override { return {}; }
    std::optional<std::filesystem::path> SaveFile(FilePrompt&) override { return std::nullopt; }
    std::optional<std::filesystem::path> ChooseFolder(const std::string&,
                                                      const std::filesystem::path&) override {
        return std::nullopt;
    }
};

IPrompts*& Installed() {
    static IPrompts* prompts = nullptr;
    return prompts;
}

thread_local bool isUnattended = false;

constexpr const char* kAnswersSection = "Ask6";

} // namespace

std::filesystem::path WithDefaultExtension(std::filesystem::path file, const std::string& extension,
                                           const std::vector<FileFilter>& kinds) {
    const QString name = QString::fromStdString(file.filename());
    QStringList endings{"*." + QString::fromStdString(extension)};
    bool mayBeAny = kinds.empty();
    for (const FileFilter& kind : kinds)
        for (const std::string& pattern : kind.patterns)
            if (pattern.starts_with("*."))
                endings += QString::fromStdString(pattern);
            else
                mayBeAny = true;
    // Endings of one or two letters do not count, though the system knows some: "Elm.PM" is no Perl
    // module.
    const bool hasEnding = QDir::match(endings, name) ||
                           (mayBeAny && QMimeDatabase().suffixForFileName(name).size() > 2);
    if (name.isEmpty() || hasEnding) return file;
    return file += (name.endsWith('.') ? "" : ".") + extension;
}

IPrompts& Prompts() {
    static SilentPrompts silent;
    return !isUnattended && Installed() ? *Installed() : silent;
}

UnattendedThread::UnattendedThread() {
    isUnattended = true;
}

UnattendedThread::~UnattendedThread() {
    isUnattended = false;
}

IPrompts* SetPrompts(IPrompts* prompts) {
    return std::exchange(Installed(), prompts);
}

int CancelResult(unsigned buttons) {
    if (buttons & mbCancel) return mrCancel;
    if (buttons & mbNo) return mrNo;
    return buttons & mbOK ? mrOk : mrCancel;
}

int DefaultResult(unsigned buttons) {
    if (buttons & mbOK) return mrOk;
    if (buttons & mbYes) return mrYes;
    return buttons & mbRetry ? mrRetry : mrNone;
}

int DontAskMessageDlg(const std::string& text, MessageType type, unsigned buttons,
                      const std::string& askKey) {
    return DontAskMessageDlgPos(text, type, buttons, askKey, -1, -1);
}

int DontAskMessageDlgPos(const std::string& text, MessageType type, unsigned buttons,
                         const std::string& askKey, int top, int left) {
    if (const int remembered = Settings().ReadInteger(kAnswersSection, askKey)) return remembered;
    bool dontAskAgain = false;
    const int result = Prompts().Message({.text = text,
                                          .type = type,
                                          .buttons = buttons,
                                          .dontAskAgain = &dontAskAgain,
                                          .top = top,
                                          .left = left});
    if (dontAskAgain && result != mrCancel)
        Settings().WriteInteger(kAnswersSection, askKey, result);
    return result;
}

bool MayReplace(const std::vector<std::filesystem::path>& files) {
    QStringList names;
    std::error_code ignored;
    for (const std::filesystem::path& file : files)
        if (std::filesystem::exists(file, ignored))
            names += QString::fromStdString(file.filename());
    if (names.isEmpty()) return true;
    const char* question = names.size() == 1 ? " already exists.\nDo you want to replace it?"
                                             : " already exist.\nDo you want to replace them?";
    return Prompts().Message({.text = FromDisplay(names.join(", ").toStdString()) + question,
                              .type = mtWarning,
                              .buttons = mbYes | mbNo,
                              .defaultResult = mrNo}) == mrYes; // as in the file dialogs
}
