#pragma once
#include "PonModelTypes.h"
#include "SuiteDialog.h"
#include <functional>
#include <string>

class QButtonGroup;
class QCheckBox;
class QLineEdit;

// Asks for a file to merge into the network and for what to take of it. The choice is remembered. A
// data file (CSV) brings values for nodes that are there and is merged without the options.
class TMergeWnd : public SuiteDialog {
    Q_OBJECT
public:
    TMergeWnd(QWidget* owner, std::string networkFile);

    void Show(); // the whole command

    std::function<void(const std::string& file, sMergeOptions options)> MergeFile;
    std::function<void(const std::string& file)> MergeDataFile;

    sMergeOptions Options() const;
    void SetOptions(sMergeOptions options);

private:
    std::string AskForFile() const; // empty when cancelled

    std::string networkFile;
    QLineEdit* fileName;
    QButtonGroup* matching;
    std::vector<QCheckBox*> parts;
};
