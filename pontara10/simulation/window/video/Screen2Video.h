#pragma once
#include "VideoWriter.h"
#include <QElapsedTimer>
#include <QImage>
#include <QTimer>

namespace quillon {

QSize EvenSize(const QImage& picture); // as a video needs it
// Into the frame of a VideoWriter; a picture of another size is stretched.
void CopyToFrame(const QImage& picture, QSize size, uint8_t* frame);

// Films a picture while it changes, in real time, into an AVI file.
class TScreen2Video {
public:
    static QStringList GetVideoCompressors() { return {VideoWriter::kCompressor}; }

    TScreen2Video();
    bool Start(const QImage& picture); // which stays where it is until the end
    bool Stop();                       // whether the file stands complete
    bool IsCapturing() const { return video != nullptr; }

    std::filesystem::path FileName;
    int FPS = 20;

private:
    void AddDueFrames();

    const QImage* filmed = nullptr;
    std::unique_ptr<VideoWriter> video;
    QTimer timer;
    QElapsedTimer clock;
    int64_t frames = 0;
};

} // namespace quillon
