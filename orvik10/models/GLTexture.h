#pragma once
#include "OpenGL.h"
#include <filesystem>
#include <map>
#include <QImage>

namespace orvik {

// A picture or a plain colour to draw with. Loading needs no context: the picture goes to the one
// in which it is first bound.
class GLTexture {
public:
    enum class Wrap { Repeat, Clamp };

    // false: whatever uses it is drawn without a picture
    bool LoadFile(const std::filesystem::path& file);
    void MakeColour(Rgb colour);
    void Bind(Wrap wrap = Wrap::Repeat); // the first call settles the wrap

    QSize Size() const { return size; } // powers of two

private:
    void Upload(Wrap wrap);

    QImage image; // bottom row first
    QSize size{0, 0};
    GlName name;
};

// The textures of one context. Each is made once and stays; a file that can't be read is not tried
// again.
class GLTextureFactory {
public:
    GLTexture& GetFileTexture(const std::filesystem::path& file);
    GLTexture& GetColourTexture(Rgb colour);

    std::function<void(const std::filesystem::path&)> onUnreadable;

private:
    std::map<std::filesystem::path, GLTexture> files;
    std::map<Rgb, GLTexture> colours;
};

} // namespace orvik
