#include "WindowPrompts.h"
#include "Folders.h"
#include "PictureStore.h"
#include "PonCustMessageUnit.h"
#include "Processes.h"
#include "ProgramInfo.h"
#include "StoredText.h"
#include "TypingPlace.h"
#include <QAbstractFileIconProvider>
#include <QApplication>
#include <QComboBox>
#include <QFileDialog>
#include <QHeaderView>
#include <QInputDialog>
#include <QLineEdit>
#include <QListView>
#include <QSplitter>
#include <QTreeView>

namespace {

QString Path(const std::filesystem::path& path) {
    return QString::fromStdString(path.string());
}

QStringList NameFilters(const FilePrompt& prompt) {
    QStringList filters;
    for (const FileFilter& filter : prompt.filters) {
        QStringList patterns;
        for (const std::string& pattern : filter.patterns)
            patterns += QString::fromStdString(pattern);
        QString description = ShownText(filter.description);
        // The dialog writes the patterns behind the description by itself.
        if (const auto bracket = description.lastIndexOf('('); bracket > 0)
            description = description.left(bracket).trimmed();
        filters += description + " (" + patterns.join(' ') + ")";
    }
    return filters;
}

// Qt takes the last part of a folder that isn't there for the name of a file, and none for that in
// which the program was started.
std::filesystem::path Existing(std::filesystem::path folder) {
    if (folder.empty()) return GetDefaultDocumentsFolder();
    std::error_code ignored;
    while (folder.has_relative_path() && !is_directory(folder, ignored))
        folder = folder.parent_path();
    return folder;
}

// Names files by their ending alone. The system's own provider looks into every file, and one that
// never ends its answer, as some under /proc, would hold the program.
class FilePictures : public QAbstractFileIconProvider {
public:
    QIcon icon(const QFileInfo& info) const override {
        const bool network =
            QStringList{"pon", "po7", "po6", "tf"}.contains(info.suffix().toLower());
        if (info.isDir()) return folder;
        return network ? networkFile : otherFile;
    }
    QIcon icon(IconType type) const override { return type == File ? otherFile : folder; }
    QString type(const QFileInfo& info) const override {
        if (info.isDir()) return "Folder";
        return info.suffix().isEmpty() ? "File" : info.suffix().toUpper() + " File";
    }

private:
    QIcon folder = Picture("folder"), networkFile = Picture("network-file"),
          otherFile = Picture("new");
};

// Qt takes " & 5th Ave" of "Main St. & 5th Ave" for an ending. So this dialog completes the name
// before Qt asks whether to replace a file, and keeps one without an ending when another kind of
// file is chosen.
class NamingDialog : public QFileDialog {
public:
    using QFileDialog::QFileDialog;

    void CompleteNamesBy(const std::vector<FileFilter>& theKinds) {
        kinds = theKinds;
        box = findChild<QLineEdit*>("fileNameEdit");
        auto* kind = findChild<QComboBox*>("fileTypeCombo");
        connect(kind, &QComboBox::currentIndexChanged, this, [this] { typed = box->text(); });
        connect(kind, &QComboBox::textActivated, this, [this] {
            if (Completed(typed) != typed) box->setText(typed);
        });
    }

    // The chosen kind only limits the list: a file that it leaves out can be named.
    void OpenWhateverIsNamed() {
        auto* open = findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open);
        auto* name = findChild<QLineEdit*>("fileNameEdit");
        auto* list = findChild<QListView*>("listView");
        connect(name, &QLineEdit::textChanged, this, [=, this] {
            // What is typed is marked in the list. If one of several is not there, the others alone
            // would be opened.
            if (name->hasFocus()) list->clearSelection();
            const QStringList named = selectedFiles();
            const auto isFile = [](const QString& name) { return QFileInfo(name).isFile(); };
            if (!named.isEmpty() && std::ranges::all_of(named, isFile)) open->setEnabled(true);
        });
    }

protected:
    void accept() override {
        if (!box) return QFileDialog::accept();
        // What stands in quotes would be taken for the names of several files. Around all of a path
        // they belong to the place that it was copied from.
        QString name = box->text().trimmed();
        if (name.startsWith('"') && name.indexOf('"', 1) == name.size() - 1)
            name = name.sliced(1, name.size() - 2);
        name.replace('"', '\'');
        box->setText(name);
        if (QFileInfo(selectedFiles().value(0)).isDir()) return QFileDialog::accept(); // enters it
        box->setFocus(); // else the name of a file that is marked in the list comes back
        box->setText(Completed(name));
        QFileDialog::accept();
        if (isVisible()) box->setText(name); // the other file is to stay
    }

private:
    QString Completed(const QString& name) const {
        return Path(WithDefaultExtension(name.toStdString(), defaultSuffix().toStdString(), kinds));
    }

    QLineEdit* box = nullptr; // of a file to be saved
    std::vector<FileFilter> kinds;
    QString typed; // before another kind was chosen
};

// Qt's own dialog with these pictures and with room for whole names and dates. A desktop's would
// ask about the name as typed, not about the file that its extension makes of it, and hide
// "OLD.PON".
struct FileWindow {
    FileWindow(QWidget* owner, const std::string& caption, const std::filesystem::path& folder)
        : dialog(owner, ShownText(caption), Path(Existing(folder))) {
        dialog.setOption(QFileDialog::DontUseNativeDialog);
        dialog.setIconProvider(&pictures);
        dialog.resize(820, 520);
        if (auto* sides = dialog.findChild<QSplitter*>("splitter")) sides->setSizes({120, 700});
        if (auto* files = dialog.findChild<QTreeView*>("treeView")) {
            files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
            files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
        }
    }
    FilePictures pictures; // outlives the dialog
    NamingDialog dialog;
};

std::vector<std::filesystem::path> AskForFiles(QWidget* owner, FilePrompt& prompt,
                                               QFileDialog::AcceptMode mode,
                                               QFileDialog::FileMode files) {
    FileWindow window(owner, prompt.caption, prompt.folder);
    NamingDialog& dialog = window.dialog;
    const QStringList filters = NameFilters(prompt);
    dialog.setAcceptMode(mode);
    dialog.setFileMode(files);
    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(prompt.filter));
    }
    if (!prompt.name.empty()) dialog.selectFile(Path(prompt.name));
    dialog.setDefaultSuffix(QString::fromStdString(prompt.defaultExtension));
    std::vector<FileFilter> kinds = prompt.filters;
    if (prompt.isPlainText) kinds.push_back({"", {"*"}});
    mode == QFileDialog::AcceptSave ? dialog.CompleteNamesBy(kinds) : dialog.OpenWhateverIsNamed();
    dialog.setOption(QFileDialog::DontConfirmOverwrite, prompt.keepsContent);
    const bool calledSaveAs = prompt.caption.empty();
    if (prompt.keepsContent && !calledSaveAs) dialog.setLabelText(QFileDialog::Accept, "&Select");
    QObject::connect(&dialog, &QFileDialog::filterSelected, &dialog, [&](const QString& filter) {
        // A name that stands there follows by itself.
        const auto chosen = static_cast<std::size_t>(filters.indexOf(filter));
        const std::string suffix = prompt.filters.at(chosen).patterns.front().substr(1); // ".pon"
        if (mode == QFileDialog::AcceptSave && !suffix.empty())
            dialog.setDefaultSuffix(QString::fromStdString(suffix));
    });
    if (dialog.exec() != QDialog::Accepted) return {};
    prompt.filter = std::max(0, static_cast<int>(filters.indexOf(dialog.selectedNameFilter())));
    std::vector<std::filesystem::path> chosen;
    for (const QString& file : dialog.selectedFiles()) chosen.emplace_back(file.toStdString());
    return chosen;
}

QWidget* MainWindowOf(QWidget* window) {
    while (window && window->windowType() != Qt::Window)
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    return window;
}

} // namespace

// When a dialog has closed and its next question comes at once, no window is active.
WindowPrompts::WindowPrompts(QWidget* mainWindow) : main(mainWindow) {
    QObject::connect(qApp, &QGuiApplication::focusWindowChanged, &watch, [this] {
        if (QWidget* active = MainWindowOf(QApplication::activeWindow())) latest = active;
    });
}

QWidget* WindowPrompts::Owner() const {
    if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
    // Where the user works, the keys come back to when the question is answered.
    QWidget* active = QApplication::activeWindow();
    if (active && active->isVisible() && active->windowType() == Qt::Dialog) return active;
    for (QWidget* window : {MainWindowOf(QApplication::activeWindow()), latest.data(), main.data()})
        if (window && window->isVisible()) return window;
    return nullptr;
}

int WindowPrompts::Message(const MessagePrompt& prompt) {
    TMessageForm form(prompt, Owner());
    QObject::connect(&form, &TMessageForm::HelpRequested,
                     [] { OpenWithSystem(GetUserGuideUrl()); });
    const int result = form.exec();
    if (prompt.dontAskAgain) *prompt.dontAskAgain = form.DontAskAgain();
    return result;
}

bool WindowPrompts::Input(const std::string& caption, const std::string& question,
                          std::string& value) {
    QInputDialog dialog(Owner());
    dialog.setWindowTitle(ShownText(caption));
    dialog.setLabelText(ShownText(question));
    dialog.setTextValue(ShownText(value));
    KeepOneValueIn(*dialog.findChild<QLineEdit*>());
    const bool accepted = dialog.exec() == QDialog::Accepted;
    if (accepted) value = StoredText(dialog.textValue());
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

std::optional<std::filesystem::path>
WindowPrompts::ChooseFolder(const std::string& caption, const std::filesystem::path& start) {
    FileWindow window(Owner(), caption, start);
    window.dialog.setFileMode(QFileDialog::Directory);
    window.dialog.setOption(QFileDialog::ShowDirsOnly);
    if (window.dialog.exec() != QDialog::Accepted) return std::nullopt;
    return window.dialog.selectedFiles().value(0).toStdString();
}
