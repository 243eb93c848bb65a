#include "Reelcast.h"
#include "VideoWriter.h"
#include <atomic>

namespace {
std::unique_ptr<VideoWriter> video;
std::atomic<bool> recording = false; // other threads ask too
} // namespace

int vr_open_wmv_file(const char* path, int fps, int profile, int width, int height, int quality,
                     int bits) {
    if (recording || !path || bits != 24) return 0;
    video = VideoWriter::Open(path, {.width = width,
                                     .height = height,
                                     .framesPerSecond = fps,
                                     .quality = quality,
                                     .largerFile = profile != 0});
    return video != nullptr;
}

int vr_start_video_record(int) {
    return recording = video != nullptr;
}

int vr_is_recording() {
    return recording;
}

int vr_frame_width() {
    return video ? video->Format().width : 0;
}

int vr_frame_height() {
    return video ? video->Format().height : 0;
}

int vr_frame_period_millis() {
    return video ? 1000 / video->Format().framesPerSecond : 0;
}

unsigned char* vr_frame_color_array() {
    return video ? video->Frame().data() : nullptr;
}

int vr_add_video_frame() {
    return recording && video->AddFrame();
}

int vr_stop_video_record(int) {
    const bool complete = recording.exchange(false) && video->Finish();
    video.reset();
    return complete;
}
