#include "WindowPrompts.h"
#include "PonCustMessageUnit.h"
#include "Processes.h"
#include "ProgramInfo.h"
#include "StoredText.h"
#include <QApplication>
#include <QFileDialog>
#include <QInputDialog>

namespace {

QString Path(const std::filesystem::path& path) {
    return QString::fromStdString(path.string());
}

QStringList NameFilters(const FilePrompt& prompt) {
    QStringList filters;
    for (const FileFilter& filter : prompt.filters) {
        QStringList patterns;
        for (const std::string& pattern : filter.patterns) patterns += QString::fromStdString(pattern);
        QString description = ShownText(filter.description);
        // The dialog writes the patterns behind the description by itself.
        if (const auto bracket = description.lastIndexOf('('); bracket > 0) description = description.left(bracket).trimmed();
        filters += description + " (" + patterns.join(' ') + ")";
    }
    return filters;
}

std::vector<std::filesystem::path> AskForFiles(QWidget* owner, FilePrompt& prompt, QFileDialog::AcceptMode mode,
                                               QFileDialog::FileMode files) {
    QFileDialog dialog(owner, ShownText(prompt.caption), Path(prompt.folder));
    const QStringList filters = NameFilters(prompt);
    dialog.setAcceptMode(mode);
    dialog.setFileMode(files);
    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(prompt.filter));
    }
    if (!prompt.name.empty()) dialog.selectFile(Path(prompt.name));
    dialog.setDefaultSuffix(QString::fromStdString(prompt.defaultExtension));
    if (dialog.exec() != QDialog::Accepted) return {};
    prompt.filter = std::max(0, static_cast<int>(filters.indexOf(dialog.selectedNameFilter())));
    std::vector<std::filesystem::path> chosen;
    for (const QString& file : dialog.selectedFiles()) chosen.emplace_back(file.toStdString());
    return chosen;
}

} // namespace

QWidget* WindowPrompts::Owner() const {
    if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
    return main && main->isVisible() ? main.data() : nullptr;
}

int WindowPrompts::Message(const MessagePrompt& prompt) {
    TMessageForm form(prompt, Owner());
    QObject::connect(&form, &TMessageForm::HelpRequested, [] { OpenWithSystem(GetUserGuideUrl()); });
    const int result = form.exec();
    if (prompt.dontAskAgain) *prompt.dontAskAgain = form.DontAskAgain();
    return result;
}

bool WindowPrompts::Input(const std::string& caption, const std::string& question, std::string& value) {
    bool accepted = false;
    const QString text =
        QInputDialog::getText(Owner(), ShownText(caption), ShownText(question), QLineEdit::Normal, ShownText(value), &accepted);
    if (accepted) value = StoredText(text);
    return accepted;
}

std::vector<std::filesystem::path> WindowPrompts::OpenFiles(FilePrompt& prompt) {
    return AskForFiles(Owner(), prompt, QFileDialog::AcceptOpen,
                       prompt.several ? QFileDialog::ExistingFiles : QFileDialog::ExistingFile);
}

std::optional<std::filesystem::path> WindowPrompts::SaveFile(FilePrompt& prompt) {
    const auto files = AskForFiles(Owner(), prompt, QFileDialog::AcceptSave, QFileDialog::AnyFile);
    return files.empty() ? std::nullopt : std::optional(files.front());
}

std::optional<std::filesystem::path> WindowPrompts::ChooseFolder(const std::string& caption, const std::filesystem::path& start) {
    const QString folder = QFileDialog::getExistingDirectory(Owner(), ShownText(caption), Path(start));
    return folder.isEmpty() ? std::nullopt : std::optional<std::filesystem::path>(folder.toStdString());
}
