#pragma once
#include <array>
#include <QLabel>

class QButtonGroup;
class QRadioButton;
class QSlider;

// A slider with its value beside it.
class LabelledSlider : public QWidget {
public:
    LabelledSlider(int least, int most);
    int Value() const;
    void SetValue(int value);

    QSlider* const slider;
};

// What the dialogs that make a video share: three presets, and the parameters that they set.
class VideoParametersBox : public QWidget {
public:
    struct Texts {
        const char* presets;
        std::array<const char*, 3> presetNames; // the largest file first
        const char *size, *frames, *quality;
    };
    // `size` shows or sets that of the frames; begins with preset 0
    VideoParametersBox(const Texts& texts, QWidget* size);

    int Preset() const; // -1: none
    void ChoosePreset(int preset);
    int FramesPerSecond() const { return frames->Value(); }
    int Quality() const; // 1 to 100; 0 for the web

    QButtonGroup* const presets;
    LabelledSlider *const frames, *const quality;
    QRadioButton *const forWeb, *const forLocalMachine;
};
