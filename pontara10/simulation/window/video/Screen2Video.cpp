#include "Screen2Video.h"
#include <cstring>

namespace quillon {

QSize EvenSize(const QImage& picture) {
    return {picture.width() / 2 * 2, picture.height() / 2 * 2};
}

void CopyToFrame(const QImage& picture, QSize size, uint8_t* frame) {
    const QImage sized = EvenSize(picture) == size ? picture
                                                   : picture.scaled(size, Qt::IgnoreAspectRatio,
                                                                    Qt::SmoothTransformation);
    const QImage mVideoBitmap = sized.convertToFormat(QImage::Format_BGR888);
    const auto row = static_cast<std::size_t>(size.width()) * 3;
    for (int y = size.height() - 1; y >= 0; --y, frame += row)
        std::memcpy(frame, mVideoBitmap.constScanLine(y), row);
}

TScreen2Video::TScreen2Video() {
    timer.callOnTimeout([this] { AddDueFrames(); });
}

bool TScreen2Video::Start(const QImage& picture) {
    const QSize size = EvenSize(picture);
    video = VideoWriter::Open(FileName, {.container = VideoFormat::Container::Avi,
                                         .width = size.width(),
                                         .height = size.height(),
                                         .framesPerSecond = FPS});
    if (!video) return false;
    filmed = &picture;
    frames = 0;
    clock.start();
    timer.start(1000 / FPS);
    AddDueFrames();
    return true;
}

// A timer that comes late repeats its frame, so that the video keeps to the clock; but not at the
// cost of the window.
void TScreen2Video::AddDueFrames() {
    constexpr int kMostAtOnce = 4;
    const VideoFormat& format = video->Format();
    const int64_t due = clock.elapsed() * format.framesPerSecond / 1000 + 1;
    if (due <= frames) return;
    CopyToFrame(*filmed, {format.width, format.height}, video->Frame().data());
    // Finish tells of a failure
    for (frames = std::max(frames, due - kMostAtOnce); frames < due; ++frames) video->AddFrame();
}

bool TScreen2Video::Stop() {
    timer.stop();
    return std::exchange(video, nullptr)->Finish();
}

} // namespace quillon
