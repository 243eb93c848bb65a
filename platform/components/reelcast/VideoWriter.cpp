#include "VideoWriter.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <vector>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

namespace {

constexpr int kBytesAPixel = 3, kLargestSide = 8192, kMostFramesPerSecond = 120;
constexpr int kFinestQuantiser = 2, kCoarsestQuantiser = 31;

bool CanEncode(const VideoFormat& format) {
    const auto fits = [](int side) { return side >= 2 && side <= kLargestSide && side % 2 == 0; };
    return fits(format.width) && fits(format.height) && format.framesPerSecond >= 1 &&
           format.framesPerSecond <= kMostFramesPerSecond;
}

} // namespace

struct VideoWriter::Encoder {
    Encoder(const std::filesystem::path& target, const VideoFormat& wanted)
        : format(wanted), file(target) {}
    ~Encoder() {
        avformat_free_context(container);
        if (output) av_freep(&output->buffer);
        avio_context_free(&output);
        avcodec_free_context(&codec);
        av_frame_free(&picture);
        av_packet_free(&packet);
        sws_freeContext(converter);
    }

    bool OpenCodec();
    bool OpenPicture();
    bool OpenOutput();
    bool OpenContainer();
    bool Encode(const AVFrame* frame); // null: what the encoder still holds

    const VideoFormat format;
    SafeFileWriter file;
    std::vector<uint8_t> pixels;
    AVIOContext* output = nullptr; // into `file`
    AVFormatContext* container = nullptr;
    AVCodecContext* codec = nullptr;
    AVFrame* picture = av_frame_alloc();
    AVPacket* packet = av_packet_alloc();
    SwsContext* converter = nullptr;
    int64_t frames = 0;
    bool writable = true;
};

bool VideoWriter::Encoder::OpenCodec() {
    const AVCodec* kind = avcodec_find_encoder(AV_CODEC_ID_WMV2);
    if (!kind || !(codec = avcodec_alloc_context3(kind))) return false;
    codec->width = format.width;
    codec->height = format.height;
    codec->pix_fmt = AV_PIX_FMT_YUV420P;
    codec->time_base = {1, format.framesPerSecond};
    codec->framerate = {format.framesPerSecond, 1};
    codec->gop_size = 2 * format.framesPerSecond;
    const int64_t pixelsASecond = int64_t{format.width} * format.height * format.framesPerSecond;
    codec->bit_rate =
        std::clamp<int64_t>(pixelsASecond / (format.largerFile ? 5 : 10), 200'000, 100'000'000);
    if (format.quality > 0) {
        const int quantiser = kCoarsestQuantiser - (kCoarsestQuantiser - kFinestQuantiser) *
                                                       std::min(format.quality, 100) / 100;
        codec->flags |= AV_CODEC_FLAG_QSCALE;
        codec->global_quality = FF_QP2LAMBDA * quantiser;
    }
    return avcodec_open2(codec, kind, nullptr) >= 0;
}

bool VideoWriter::Encoder::OpenPicture() {
    if (!picture || !packet) return false;
    picture->format = codec->pix_fmt;
    picture->width = format.width;
    picture->height = format.height;
    picture->quality = codec->global_quality;
    // The converter reads some bytes past the end of a row.
    pixels.resize(static_cast<std::size_t>(format.width * format.height * kBytesAPixel +
                                           AV_INPUT_BUFFER_PADDING_SIZE));
    converter =
        sws_getContext(format.width, format.height, AV_PIX_FMT_BGR24, format.width, format.height,
                       codec->pix_fmt, SWS_BILINEAR, nullptr, nullptr, nullptr);
    return converter && av_frame_get_buffer(picture, 0) >= 0;
}

// Some versions of the library give the bytes as constant.
template <typename Byte> static int Write(void* file, Byte* bytes, int count) {
    const bool written =
        static_cast<SafeFileWriter*>(file)->Write(bytes, static_cast<std::size_t>(count));
    return written ? count : AVERROR(EIO);
}

// In the end the headers are written again.
static int64_t MoveTo(void* file, int64_t position, int from) {
    const bool moved = from == SEEK_SET && static_cast<SafeFileWriter*>(file)->MoveTo(position);
    return moved ? position : AVERROR(EINVAL);
}

bool VideoWriter::Encoder::OpenOutput() {
    constexpr int kBuffer = 65536;
    auto* buffer = static_cast<unsigned char*>(av_malloc(kBuffer));
    output =
        buffer ? avio_alloc_context(buffer, kBuffer, 1, &file, nullptr, Write, MoveTo) : nullptr;
    if (!output) av_free(buffer);
    return output;
}

bool VideoWriter::Encoder::OpenContainer() {
    const char* muxer = format.container == VideoFormat::Container::Avi ? "avi" : "asf";
    if (file.Failed() || avformat_alloc_output_context2(&container, nullptr, muxer, nullptr) < 0)
        return false;
    AVStream* stream = avformat_new_stream(container, nullptr);
    if (!stream || avcodec_parameters_from_context(stream->codecpar, codec) < 0) return false;
    stream->time_base = codec->time_base;
    stream->avg_frame_rate = codec->framerate;
    if (!OpenOutput()) return false;
    container->pb = output;
    return avformat_write_header(container, nullptr) >= 0;
}

bool VideoWriter::Encoder::Encode(const AVFrame* frame) {
    if (avcodec_send_frame(codec, frame) < 0) return false;
    int received = 0;
    while ((received = avcodec_receive_packet(codec, packet)) >= 0) {
        av_packet_rescale_ts(packet, codec->time_base, container->streams[0]->time_base);
        if (av_interleaved_write_frame(container, packet) < 0) return false;
    }
    return received == AVERROR(EAGAIN) || received == AVERROR_EOF;
}

std::unique_ptr<VideoWriter> VideoWriter::Open(const std::filesystem::path& file,
                                               const VideoFormat& format) {
    if (!CanEncode(format)) return nullptr;
    av_log_set_level(AV_LOG_ERROR);
    auto encoder = std::make_unique<Encoder>(file, format);
    if (!encoder->OpenCodec() || !encoder->OpenPicture() || !encoder->OpenContainer())
        return nullptr;
    return std::unique_ptr<VideoWriter>(new VideoWriter(std::move(encoder)));
}

VideoWriter::VideoWriter(std::unique_ptr<Encoder> opened) : encoder(std::move(opened)) {}

VideoWriter::~VideoWriter() = default;

const VideoFormat& VideoWriter::Format() const {
    return encoder->format;
}

std::span<uint8_t> VideoWriter::Frame() {
    return std::span(encoder->pixels).first(encoder->pixels.size() - AV_INPUT_BUFFER_PADDING_SIZE);
}

bool VideoWriter::AddFrame() {
    Encoder& state = *encoder;
    if (!state.writable || av_frame_make_writable(state.picture) < 0) return state.writable = false;
    const int row = state.format.width * kBytesAPixel;
    const uint8_t* const topRow[4] = {state.pixels.data() + (state.format.height - 1) * row};
    const int downwards[4] = {-row};
    sws_scale(state.converter, topRow, downwards, 0, state.format.height, state.picture->data,
              state.picture->linesize);
    state.picture->pts = state.frames++;
    return state.writable = state.Encode(state.picture);
}

bool VideoWriter::Finish() {
    Encoder& state = *encoder;
    return std::exchange(state.writable, false) && state.frames > 0 && state.Encode(nullptr) &&
           av_write_trailer(state.container) >= 0 && state.file.Commit();
}
