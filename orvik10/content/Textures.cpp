#include "Mesh.h"
#include <QPainter>
#include <random>

namespace orvik::content {

namespace {

constexpr int kSide = 256;

// Smooth noise between -1 and 1 that repeats with the picture.
class Mottle {
public:
    Mottle(int cellsAcross, std::minstd_rand& random)
        : cells(cellsAcross), values(std::size_t(cells * cells)) {
        for (double& value : values) value = double(random() % 2001) / 1000 - 1;
    }
    double At(int x, int y) const {
        const int cell = kSide / cells, column = x / cell, row = y / cell;
        const auto value = [&](int right, int down) {
            return values[(row + down) % cells * cells + (column + right) % cells];
        };
        const double u = double(x % cell) / cell, v = double(y % cell) / cell;
        return std::lerp(std::lerp(value(0, 0), value(1, 0), u),
                         std::lerp(value(0, 1), value(1, 1), u), v);
    }

private:
    int cells;
    std::vector<double> values;
};

struct Surface {
    const char* file;
    Colour colour;
    double patches, clumps, grain; // how much each varies the brightness
};
constexpr Surface kSurfaces[] = {{"road.jpg", 0x55585D, 0, 0.035, 0.13},
                                 {"concrete.jpg", 0xC4C2B8, 0.015, 0.03, 0.05},
                                 {"grass.jpg", 0x6A9448, 0.01, 0.08, 0.14},
                                 {"terrain.jpg", 0x7FA05C, 0.014, 0.05, 0.10}};

QImage Painted(const Surface& surface) {
    std::minstd_rand random(11);
    const Mottle patches(8, random), clumps(64, random), grain(kSide, random);
    QImage picture(kSide, kSide, QImage::Format_RGB32);
    for (int y = 0; y < kSide; ++y)
        for (int x = 0; x < kSide; ++x) {
            const double light = 1 + surface.patches * patches.At(x, y) +
                                 surface.clumps * clumps.At(x, y) + surface.grain * grain.At(x, y);
            picture.setPixel(x, y, 0xFF000000 | Shaded(surface.colour, light));
        }
    return picture;
}

QImage Notice(int width, const QString& text) {
    QImage picture(width, 32, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    QFont font("Liberation Sans");
    font.setPixelSize(22);
    painter.setFont(font);
    painter.drawText(picture.rect(), Qt::AlignCenter, text);
    return picture;
}

} // namespace

void MakeTextures(const std::filesystem::path& folder) {
    const auto save = [&](const QImage& picture, const char* file) {
        if (!picture.save(QString::fromStdString(folder / file), nullptr, 92))
            throw std::runtime_error(std::string("Can't write ") + file);
    };
    for (const Surface& surface : kSurfaces) save(Painted(surface), surface.file);
    save(Notice(128, "Map"), "bing_logo.bmp");
    save(Notice(512, "Imagery © the map service and its suppliers"), "bing_copyrights.bmp");
}

} // namespace orvik::content
