#pragma once
#include <array>

namespace orvik {

constexpr std::array kFrameWidths{320, 640, 800, 1024};

struct VideoSettings {
    int mQualityPreset = 2; // 0 for the smaller file, 2 for the larger
    bool mIsCustom = false; // something was changed after the preset was chosen
    int mFrameWidth = 0, mFrameHeight = 0, mFramesPerSecond = 0;
    bool mIsConstantBitRate = false;
    int mVbrQuality = 0;

    int WidthIndex() const;
    VideoSettings Settled() const; // within the limits; unless it is custom, as its preset has it

    static VideoSettings FromProfile();
    void WriteToProfile() const;
};

} // namespace orvik
