#pragma once
#include <cstdint>
#include <filesystem>
#include <memory>
#include <span>

struct VideoFormat {
    enum class Container { WindowsMedia, Avi };

    Container container = Container::WindowsMedia;
    int width = 0, height = 0; // pixels, both even
    int framesPerSecond = 20;
    int quality = 100;      // 1 to 100; 0: a steady bit rate, for the web
    bool largerFile = true; // that steady rate is twice as high
};

// Encodes frames into a video file. It writes beside the target, which stays as it was until Finish
// has succeeded.
class VideoWriter {
public:
    static constexpr const char* kCompressor = "WMV2";

    // None when the file can't be made or the encoder refuses the format.
    static std::unique_ptr<VideoWriter> Open(const std::filesystem::path& file,
                                             const VideoFormat& format);
    ~VideoWriter(); // without Finish the video is given up

    const VideoFormat& Format() const;
    // To be filled before AddFrame: three bytes a pixel, blue first; the bottom row first, and no
    // gap between rows.
    std::span<uint8_t> Frame();
    bool AddFrame();
    bool Finish(); // false without a frame, and after any failure

private:
    struct Encoder;
    explicit VideoWriter(std::unique_ptr<Encoder> opened);
    std::unique_ptr<Encoder> encoder;
};
