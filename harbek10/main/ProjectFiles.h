#pragma once
#include "data.h"
#include "SingleDocument.h"
#include "XmlTree.h"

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
    ~ProjectFiles();

    // Takes in the stored custom rates, then opens the named project or the latest one; a new one
    // when there is none, or for "NEW". A store that can't be read is set aside, never overwritten.
    void Start(const std::string& argument);
    bool New();
    // With every save and at the program's end. Only what this window changed goes into the store,
    // which other windows may have changed meanwhile.
    void StoreCustomRates();
    void ImportCustomRates();
    void ExportCustomRates();

    SingleDocument document;

private:
    bool NewDocument() override;
    bool OpenDocument(const std::filesystem::path& file) override;
    bool SaveDocument(const std::filesystem::path& file) override;
    bool MayOverwrite(const std::filesystem::path& file) override;
    bool IsChanged() const override { return dmData.FHasChanged; }
    void DoOpenNewProject();
    bool ReadOwnRates(); // of the store; false: it must not be replaced
    void PutBackOwnRates();
    // A failure that comes again with the next save is told once.
    bool WithStore(const char* failure, const std::function<void()>& work);

    TdmData& dmData;
    QWidget* owner;
    Subscription renamed;
    std::shared_ptr<const XmlElement> ownRates; // as stored; null for none
    std::string toldOfStore;
};

} // namespace harbek
