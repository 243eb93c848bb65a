#pragma once
#include "Prompts.h"
#include "SuiteDialog.h"
#include "VideoParametersBox.h"
#include "VideoSettings.h"
#include <QLineEdit>
#include <QSlider>
#include <QTreeWidget>

namespace orvik {

struct SIM_VideoListItem {
    std::filesystem::path mFilePath; // the folder
    std::string mTourFileName, m3DFileName;
};

struct VideoJob {
    std::vector<SIM_VideoListItem> tours;
    std::filesystem::path output;
    VideoSettings settings;
};

FilePrompt TourFilePrompt(const std::filesystem::path& folder);

// Asks which tours are to become a video, and what kind of video.
class AviDialog : public SuiteDialog {
public:
    AviDialog(QWidget* owner, std::filesystem::path startFolder);

    void SetVideoSettings(const VideoSettings& value);
    const VideoSettings& GetVideoSettings() const { return settings; }
    VideoJob Job() const;
    void accept() override; // asks before a former video is replaced

    void AddTour();
    void RemoveTour();
    void MoveTour(int rows);
    void SelectOutput();

    QTreeWidget* const tours;
    QSlider* const screenSize;
    QLineEdit* const output;
    VideoParametersBox* parameters;

private:
    QWidget* ScreenSizeRow();
    void ConnectParameters();
    void ApplySettings();

    std::filesystem::path folder;
    std::string last3DFileName;
    VideoSettings settings;
    bool applying = false;
    QLabel* const sizeText;
};

} // namespace orvik
