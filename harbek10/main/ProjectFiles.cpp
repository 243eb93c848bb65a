#include "ProjectFiles.h"
#include "FileLock.h"
#include "Folders.h"
#include "OpenProject.h"
#include "SafeFileWriter.h"
#include "xml.h"
#include <QScopedValueRollback>

namespace fs = std::filesystem;

namespace harbek {
namespace {

constexpr const char* kRatesStore = "CustRates.hbx";

bool Exists(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(file, ignored);
}

// The dialogs leave the question about an existing file to the program.
FilePrompt Prompt(std::vector<FileFilter> filters, const char* extension) {
    return {.folder = GetDefaultDocumentsFolder(),
            .filters = std::move(filters),
            .defaultExtension = extension,
            .keepsContent = true};
}

DocumentTexts ProjectTexts() {
    return {.saveQuestion = "Project data has been changed.\n\rDo you want to save your changes?",
            .missingFile = "This file no longer exists!",
            .open = Prompt({{"Harbek Project Files", {"*.hbf"}}, {"All Files", {"*"}}}, "hbf"),
            .save = Prompt({{"Harbek Files", {"*.hbf"}}}, "hbf")};
}

FilePrompt RatesPrompt() {
    return Prompt({{"Harbek Export File", {"*.hbx"}}}, "hbx");
}

// empty when the work succeeds
std::string Refusal(const fs::path& file, const char* failure, const std::function<void()>& work) {
    try {
        work();
        return "";
    } catch (const TPonError& error) {
        return "File [ " + file.string() + " ] " + failure + "\n" + error.Message;
    }
}

bool WithFile(const fs::path& file, const char* failure, const std::function<void()>& work) {
    const std::string refusal = Refusal(file, failure, work);
    if (!refusal.empty()) Refuse(refusal);
    return refusal.empty();
}

} // namespace

std::string StartArgument(const std::vector<std::string>& arguments) {
    std::string path = arguments.empty() ? "" : arguments.front();
    for (std::size_t i = 1;
         arguments.size() > 2 && arguments.front() != "NEW" && i < arguments.size(); ++i)
        path += " " + arguments[i];
    return path;
}

ProjectFiles::ProjectFiles(TdmData& module, QWidget* window)
    : document(*this, ProjectTexts(), RecentFileList(HarbekSettings(), "MRU", "MRU", 5)),
      dmData(module), owner(window),
      renamed(document.Renamed.Subscribe([this] { dmData.FProject.FileName = document.Path(); })) {
    dmData.PutBackOwnRates = [this] { PutBackOwnRates(); };
}

ProjectFiles::~ProjectFiles() {
    dmData.PutBackOwnRates = nullptr;
}

// ---- the project ----

void ProjectFiles::Start(const std::string& argument) {
    ReadOwnRates();
    const std::vector<std::string> recent = document.Recent().Files();
    fs::path file = argument;
    if (argument.empty() && !recent.empty()) file = recent.front();
    if (argument != "NEW") {
        if (!Exists(file) && !argument.empty())
            Inform("File [ " + argument + " ] could not be located.");
        if (Exists(file) && OpenDocument(file)) return document.SetPath(fs::absolute(file));
    }
    DoOpenNewProject();
}

void ProjectFiles::DoOpenNewProject() {
    dmData.DoAddProjectFile(
        {.DataVersionName = dmData.DoGetVersionSource(kNinthEdition), .Name = "New Project"});
}

bool ProjectFiles::New() {
    const QScopedValueRollback<std::string> shorter(document.Texts().saveQuestion,
                                                    "Do you want to save your changes?");
    return document.New();
}

bool ProjectFiles::NewDocument() {
    return TfrmOpenProject(owner, dmData).exec() == QDialog::Accepted;
}

bool ProjectFiles::OpenDocument(const fs::path& file) {
    if (Exists(file))
        return WithFile(file, "could not be opened.", [&] { DoXMLReadProject(dmData, file); });
    Refuse("File does not exist.");
    return false;
}

bool ProjectFiles::SaveDocument(const fs::path& file) {
    const bool saved =
        WithFile(file, "could not be saved.", [&] { DoXMLWriteProject(dmData, file); });
    if (saved) StoreCustomRates();
    return saved;
}

bool ProjectFiles::MayOverwrite(const fs::path& file) {
    return !Exists(file) || ConfirmLoss("File already exists! Overwrite?");
}

// ---- custom rates ----

bool ProjectFiles::WithStore(const char* failure, const std::function<void()>& work) {
    const std::string refusal = Refusal(ProgramDataPath(kRatesStore), failure, work);
    if (!refusal.empty() && refusal != toldOfStore) Refuse(toldOfStore = refusal);
    return refusal.empty();
}

bool ProjectFiles::ReadOwnRates() {
    const fs::path store = ProgramDataPath(kRatesStore);
    std::error_code error;
    if (!Exists(store) || fs::is_empty(store, error) || WithStore("could not be read.", [&] {
            std::shared_ptr<const XmlElement> read = ReadXmlFile(store);
            dmData.WithOwnRates([&] { MergeCustomRates(dmData, *read); });
            ownRates = std::move(read);
        }))
        return true;
    fs::path aside;
    for (int n = 1;
         Exists(aside = store.parent_path() / ("CustRates.unread" + std::to_string(n) + ".hbx"));)
        ++n;
    fs::rename(store, aside, error);
    if (error) return false;
    MakeNewFile(store); // or that of an earlier version would be taken over again
    Inform("The file is kept as [ " + aside.string() + " ].");
    return true;
}

void ProjectFiles::PutBackOwnRates() {
    dmData.DeleteCustomRates();
    if (ownRates) MergeCustomRates(dmData, *ownRates);
    for (const TdmData::RateChange& change : dmData.ownRateChanges) change(dmData);
}

void ProjectFiles::StoreCustomRates() {
    if (dmData.ownRateChanges.empty()) return;
    const fs::path store = ProgramDataPath(kRatesStore);
    FileLock otherWindows; // the store itself is replaced, and no lock outlives that
    otherWindows.WaitFor(store.string() + ".lock", std::chrono::seconds(5));
    if (!ReadOwnRates()) return;
    WithStore("could not be saved.", [&] {
        dmData.WithOwnRates([&] { DoXMLExportCustomRates(dmData, store); });
        ownRates = ReadXmlFile(store);
        dmData.ownRateChanges.clear();
        toldOfStore.clear();
    });
}

void ProjectFiles::ImportCustomRates() {
    FilePrompt prompt = RatesPrompt();
    for (const fs::path& file : Prompts().OpenFiles(prompt))
        if (Exists(file))
            WithFile(file, "could not be read.", [&] {
                const std::shared_ptr<const XmlElement> read = ReadXmlFile(file);
                std::set<int> others = MergeCustomRates(dmData, *read, OwnRates::Kept);
                dmData.WithOwnRates([&] { // in whose place the open project may have others
                    others.merge(MergeCustomRates(dmData, *read, OwnRates::Kept));
                });
                const bool replace =
                    !others.empty() &&
                    ConfirmLoss("Rates of this file that differ from yours: " +
                                std::to_string(others.size()) + ". Replace yours by them?");
                const OwnRates own = replace ? OwnRates::Replaced : OwnRates::Kept;
                if (replace) MergeCustomRates(dmData, *read, own);
                dmData.ownRateChanges.emplace_back(
                    [read, own](TdmData& data) { MergeCustomRates(data, *read, own); });
            });
}

void ProjectFiles::ExportCustomRates() {
    FilePrompt prompt = RatesPrompt();
    const auto file = Prompts().SaveFile(prompt);
    if (file && MayOverwrite(*file))
        WithFile(*file, "could not be saved.", [&] { DoXMLExportCustomRates(dmData, *file); });
}

} // namespace harbek
