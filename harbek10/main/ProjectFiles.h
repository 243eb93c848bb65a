#pragma once
#include "data.h"
#include "SingleDocument.h"

class QWidget;

namespace harbek {

// What a command line asks for: its first argument, or with three and more all of them as one path
// with blanks.
std::string StartArgument(const std::vector<std::string>& arguments);

// The program's files: the project with its commands, and the user's custom rates. Every failure is
// shown.
class ProjectFiles : private IDocument {
public:
    ProjectFiles(TdmData& module, QWidget* window);

    // Takes in the stored custom rates, then opens the named project or the latest one; a new one
    // when there is none, or for "NEW". A store that can't be read is set aside, never overwritten.
    void Start(const std::string& argument);
    bool New();
    void StoreCustomRates(); // at the program's end
    void ImportCustomRates();
    void ExportCustomRates();

    SingleDocument document;

private:
    bool NewDocument() override;
    bool OpenDocument(const std::filesystem::path& file) override;
    bool SaveDocument(const std::filesystem::path& file) override;
    bool IsChanged() const override { return dmData.FHasChanged; }
    void DoOpenNewProject();
    void LoadCustomRates();

    TdmData& dmData;
    QWidget* owner;
    Subscription renamed;
    bool mayStoreRates = false;
};

} // namespace harbek
