#include "GLTexture.h"
#include "SafeFileWriter.h"
#include "ViewerFiles.h"
#include <QImageReader>

namespace orvik {

namespace {

constexpr int kLargestSide = 8192;

// Uncompressed true colour only. The rows are taken as they are stored, the bottom one first.
QImage ReadTarga(const std::filesystem::path& file) {
    constexpr std::size_t kHeaderSize = 18;
    constexpr std::string_view kSignature("\0\0\2\0\0\0\0\0\0\0\0\0", 12);
    const std::string content = ReadWholeFile(file);
    if (content.size() < kHeaderSize || !content.starts_with(kSignature)) return {};
    const auto* bytes = reinterpret_cast<const uint8_t*>(content.data());
    const int width = bytes[12] | bytes[13] << 8, height = bytes[14] | bytes[15] << 8,
              bits = bytes[16];
    const qsizetype row = width * bits / 8;
    if ((bits != 24 && bits != 32) || content.size() - kHeaderSize < std::size_t(row * height))
        return {};
    const std::vector<uint8_t> pixels(bytes + kHeaderSize, bytes + content.size());
    return QImage(pixels.data(), width, height, row,
                  bits == 24 ? QImage::Format_BGR888 : QImage::Format_ARGB32)
        .copy();
}

int NearestPowerOfTwo(int length) {
    return std::min(1 << std::lround(std::log2(length)), kLargestSide);
}

// An aerial photo may have the 300 million pixels that the map takes; it is reduced while it is
// read.
QImage ReadPicture(const std::filesystem::path& file) {
    constexpr int kMostMegabytes = 1200;
    QImageReader::setAllocationLimit(kMostMegabytes);
    QImageReader reader(QString::fromStdString(file.string()));
    reader.setDecideFormatFromContent(true);
    const QSize stored = reader.size(), usable = stored.boundedTo({kLargestSide, kLargestSide});
    if (usable != stored) reader.setScaledSize(usable);
    return reader.read().convertToFormat(QImage::Format_RGB32).mirrored();
}

} // namespace

bool GLTexture::LoadFile(const std::filesystem::path& file) {
    if (!FileExists(file)) return false;
    image = HasExtension(file, ".tga") ? ReadTarga(file) : ReadPicture(file);
    if (image.isNull()) return false;
    size = {NearestPowerOfTwo(image.width()), NearestPowerOfTwo(image.height())};
    return true;
}

void GLTexture::MakeColour(Rgb colour) {
    size = {2, 2};
    image = QImage(size, QImage::Format_RGB32);
    image.fill(qRgb(colour.red, colour.green, colour.blue));
}

void GLTexture::Bind(Wrap wrap) {
    if (!name && !image.isNull()) Upload(wrap);
    glBindTexture(GL_TEXTURE_2D, name);
}

void GLTexture::Upload(Wrap wrap) {
    GLint largest = 64;
    glGetIntegerv(GL_MAX_TEXTURE_SIZE, &largest);
    size = size.boundedTo({largest, largest});
    const QImage pixels = std::exchange(image, {})
                              .scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation)
                              .convertToFormat(QImage::Format_ARGB32);
    if (pixels.isNull()) return;

    GLuint made = 0;
    glGenTextures(1, &made);
    name.Adopt(made, [](GLuint texture) { glDeleteTextures(1, &texture); });
    glBindTexture(GL_TEXTURE_2D, name);
    const bool plain = size.width() <= 2 && size.height() <= 2;
    glTexParameteri(GL_TEXTURE_2D, GL_GENERATE_MIPMAP, !plain);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER,
                    plain ? GL_NEAREST : GL_LINEAR_MIPMAP_NEAREST);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, plain ? GL_NEAREST : GL_LINEAR);
    for (const GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
        glTexParameteri(GL_TEXTURE_2D, axis, wrap == Wrap::Repeat ? GL_REPEAT : GL_CLAMP_TO_EDGE);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA, size.width(), size.height(), 0, GL_BGRA,
                 GL_UNSIGNED_BYTE, pixels.constBits());
}

GLTexture& GLTextureFactory::GetFileTexture(const std::filesystem::path& file) {
    const auto [entry, isNew] = files.try_emplace(file);
    if (isNew && !entry->second.LoadFile(file) && onUnreadable) onUnreadable(file);
    return entry->second;
}

GLTexture& GLTextureFactory::GetColourTexture(Rgb colour) {
    const auto [entry, isNew] = colours.try_emplace(colour);
    if (isNew) entry->second.MakeColour(colour);
    return entry->second;
}

} // namespace orvik
