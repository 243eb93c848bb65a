#pragma once
#include "SuiteDialog.h"
#include <filesystem>
#include <optional>

class TRangeEdit;

namespace quillon {

// "Record Multiple Runs": how many, and under which numbers.
class TRecordMult : public SuiteDialog {
public:
    explicit TRecordMult(QWidget* owner);

    struct Runs {
        int number, first;
    };
    std::optional<Runs> Show(); // remembers what is confirmed

    TRangeEdit *const numRUns, *const FirstRun;
};

// "Existing Multiple Runs Files". It ends with mrYes when they are to be deleted, with mrNo when
// they stay beside the new ones.
class TMultiRunFileList : public SuiteDialog {
public:
    TMultiRunFileList(QWidget* owner, const std::vector<std::filesystem::path>& names);
};

} // namespace quillon
