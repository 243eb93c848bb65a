#pragma once
#include "SuiteDialog.h"
#include "VideoParametersBox.h"
#include <filesystem>

class QComboBox;
class QLineEdit;

namespace quillon {

// "Video Recorder Settings": how a playback becomes a video, frame by frame. It keeps the choices
// between its showings.
class TmVideoRecorderSettings : public SuiteDialog {
public:
    explicit TmVideoRecorderSettings(QWidget* owner);

    bool Show(const std::filesystem::path& network, QSize frame); // true: "Generate"
    void accept() override;

    std::filesystem::path OutputFile() const; // with an extension; empty when none was entered
    double PlaySpeed() const;                 // seconds of the run in one of the video

    QLabel* const mResolutionLabel;
    VideoParametersBox* const parameters;
    QComboBox* const VideoSpeedComboBox;
    QLineEdit* const mOutputFileEdit;

private:
    void mSelectOutputFileButtonClick();
};

} // namespace quillon
