#pragma once
#include "Screen2Video.h"
#include "SuiteDialog.h"

class LabelledSlider;
class QComboBox;
class QLineEdit;

namespace quillon {

// "Video Recorder Parameters": where and how the map is filmed as the user sees it.
class TSimRecorder : public SuiteDialog {
public:
    explicit TSimRecorder(QWidget* owner);

    void Show(const std::filesystem::path& network); // beside the main window
    void accept() override;

    TScreen2Video SV;
    LabelledSlider* const sbFPS;
    QComboBox* const cbVideo;
    QLineEdit* const edtFile;

private:
    void btnBrowseClick();
};

} // namespace quillon
