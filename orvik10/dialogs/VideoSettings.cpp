#include "VideoSettings.h"
#include "Profile.h"
#include <algorithm>

namespace orvik {

namespace {

constexpr char kPreset[] = "WMV video quality", kCustom[] = "WMV is custom video quality",
               kWidth[] = "WMV frame width", kFrames[] = "WMV frames per second",
               kQuality[] = "WMV variable bit rate quality",
               kConstant[] = "WMV is constant bit rate";

struct Preset {
    const char* name;
    int width, frames;
};
constexpr Preset kPresets[] = {{"Low", 320, 20}, {"Medium", 640, 30}, {"High", 1024, 40}};
constexpr int kLargest = 2;

int PresetNamed(const std::string& name) {
    if (name == kPresets[0].name) return 0;
    return name == kPresets[1].name ? 1 : kLargest;
}

} // namespace

int VideoSettings::WidthIndex() const {
    return int(std::ranges::lower_bound(kFrameWidths, std::min(mFrameWidth, kFrameWidths.back())) -
               kFrameWidths.begin());
}

VideoSettings VideoSettings::Settled() const {
    VideoSettings settled = *this;
    if (mQualityPreset < 0 || mQualityPreset > kLargest) settled.mQualityPreset = 0;
    if (!mIsCustom) {
        settled.mFrameWidth = kPresets[settled.mQualityPreset].width;
        settled.mFramesPerSecond = kPresets[settled.mQualityPreset].frames;
        settled.mIsConstantBitRate = mQualityPreset != kLargest;
        if (mQualityPreset == kLargest) settled.mVbrQuality = 95;
    }
    settled.mFrameWidth = kFrameWidths[settled.WidthIndex()];
    settled.mFrameHeight = settled.mFrameWidth * 3 / 4;
    settled.mFramesPerSecond = std::clamp(settled.mFramesPerSecond, 20, 40);
    settled.mVbrQuality = std::clamp(settled.mVbrQuality, 1, 100);
    return settled;
}

VideoSettings VideoSettings::FromProfile() {
    const std::string preset = ReadProfileText(kPreset);
    if (preset.empty()) return {};
    return {.mQualityPreset = PresetNamed(preset),
            .mIsCustom = ReadProfileYesNo(kCustom),
            .mFrameWidth = ReadProfileNumber(kWidth),
            .mFramesPerSecond = ReadProfileNumber(kFrames),
            .mIsConstantBitRate = ReadProfileYesNo(kConstant),
            .mVbrQuality = ReadProfileNumber(kQuality)};
}

void VideoSettings::WriteToProfile() const {
    WriteProfileText(kPreset, kPresets[std::clamp(mQualityPreset, 0, kLargest)].name);
    WriteProfileYesNo(kCustom, mIsCustom);
    WriteProfileNumber(kWidth, mFrameWidth);
    WriteProfileNumber(kFrames, mFramesPerSecond);
    WriteProfileNumber(kQuality, mVbrQuality);
    WriteProfileYesNo(kConstant, mIsConstantBitRate);
}

} // namespace orvik
