#include "Mesh.h"
#include "SafeFileWriter.h"
#include <algorithm>
#include <QImage>
#include <random>
#include <stdexcept>

namespace orvik::content {

namespace {

constexpr int kPaletteSide = 64;
constexpr double kUnitsPerFoot = 10;
std::vector<Colour> palette;

int PaletteIndex(Colour colour) {
    const auto index = std::ranges::find(palette, colour) - palette.begin();
    if (index == std::ssize(palette)) palette.push_back(colour);
    return int(index);
}

GLVector Middle(const Ring& ring) {
    GLVector sum;
    for (const GLVector& corner : ring) sum += corner;
    return sum / double(ring.size());
}

template <typename... Values> std::string Bytes(Values... values) {
    return (std::string(reinterpret_cast<const char*>(&values), sizeof values) + ...);
}

std::string Text(const std::string& text) {
    return text + '\0';
}

std::string Chunk(uint16_t id, const std::string& data) {
    return Bytes(id, uint32_t(data.size() + 6)) + data;
}

void Write(const std::filesystem::path& file, const std::string& content) {
    if (const std::string error = ReplaceFile(file, content); !error.empty())
        throw std::runtime_error(error);
}

} // namespace

Colour Shaded(Colour colour, double factor) {
    const auto part = [&](int shift) {
        return Colour(std::min(255.0, (colour >> shift & 255) * factor)) << shift;
    };
    return part(16) | part(8) | part(0);
}

Ring Polygon(const GLVector& centre, const GLVector& axis, double radius, int sides) {
    const GLVector across =
        axis.Cross(std::abs(axis.Normalized().y) < 0.7 ? GLVector{0, 1, 0} : GLVector{1, 0, 0})
            .Normalized();
    Ring ring;
    for (int side = 0; side < sides; ++side) {
        const double angle = 2 * std::numbers::pi * side / sides;
        ring.push_back(centre + across * (radius * std::cos(angle)) +
                       axis.Normalized().Cross(across) * (radius * std::sin(angle)));
    }
    return ring;
}

// The scene's light burns out whatever faces it, so each face brings a little shading of its own.
void Mesh::Face(const Ring& corners, Colour colour, const GLVector& behind) {
    for (std::size_t i = 2; i < corners.size(); ++i) {
        Triangle triangle{{corners[0], corners[i - 1], corners[i]}};
        GLVector normal = (corners[i - 1] - corners[0]).Cross(corners[i] - corners[0]);
        if (normal.Length() < 1e-9) continue;
        if (normal.Dot(Middle(corners) - behind) < 0) {
            std::swap(triangle.corners[1], triangle.corners[2]);
            normal = normal * -1;
        }
        triangle.colour =
            PaletteIndex(Shaded(colour, 0.96 + std::round(4 * normal.Normalized().y) / 100));
        triangles.push_back(triangle);
    }
}

void Mesh::Skin(const Ring& a, const Ring& b, Colour colour) {
    const GLVector inside = (Middle(a) + Middle(b)) / 2;
    for (std::size_t i = 0, next = 1; i < a.size(); ++i, next = (i + 1) % a.size())
        Face({a[i], a[next], b[next], b[i]}, colour, inside);
}

void Mesh::Solid(const Ring& a, const Ring& b, Colour sides, Colour ends) {
    Skin(a, b, sides);
    Face(a, ends, Middle(b));
    Face(b, ends, Middle(a));
}

void Mesh::Box(const GLVector& from, const GLVector& to, Colour colour) {
    const auto floor = [&](double y) {
        return Ring{{from.x, y, from.z}, {to.x, y, from.z}, {to.x, y, to.z}, {from.x, y, to.z}};
    };
    Solid(floor(from.y), floor(to.y), colour, colour);
}

void Mesh::Limb(const GLVector& from, const GLVector& to, double fromRadius, double toRadius,
                Colour colour, int sides) {
    Solid(Polygon(from, to - from, fromRadius, sides), Polygon(to, to - from, toRadius, sides),
          colour, colour);
}

void Mesh::Ball(const GLVector& centre, const GLVector& radii, Colour colour, double roughness) {
    constexpr int kSides = 7, kBands = 4;
    static std::minstd_rand random(7);
    const auto jitter = [&] { return 1 + roughness * (double(random() % 200) / 100 - 1); };
    Ring below(kSides, centre - GLVector{0, radii.y, 0});
    for (int band = 1; band <= kBands; ++band) {
        const double angle = std::numbers::pi * band / kBands;
        Ring ring = Polygon({0, -std::cos(angle), 0}, {0, 1, 0},
                            band == kBands ? 0 : std::sin(angle), kSides);
        for (GLVector& corner : ring)
            corner = centre + GLVector{corner.x * radii.x, corner.y * radii.y, corner.z * radii.z} *
                                  (band == kBands ? 1 : jitter());
        for (int i = 0, next = 1; i < kSides; ++i, next = (i + 1) % kSides) {
            Face({below[i], below[next], ring[next]},
                 Shaded(colour, 1 + std::round(8 * (jitter() - 1)) / 12), centre);
            Face({below[i], ring[next], ring[i]}, colour, centre);
        }
        below = ring;
    }
}

void Mesh::PatchAcross(double z, double left, double right, double bottom, double top,
                       Colour colour) {
    Face({{left, bottom, z}, {right, bottom, z}, {right, top, z}, {left, top, z}}, colour,
         {left, bottom, 0});
}

void Mesh::PatchAlong(double x, double back, double front, double bottom, double top,
                      Colour colour) {
    Face({{x, bottom, back}, {x, bottom, front}, {x, top, front}, {x, top, back}}, colour,
         {0, bottom, back});
}

std::string Mesh::As3ds() const {
    const auto count = uint16_t(triangles.size());
    std::string vertices = Bytes(uint16_t(3 * count)), coordinates = vertices, faces = Bytes(count),
                group = Text("paint") + faces;
    for (uint16_t face = 0; face < count; ++face) {
        const Triangle& triangle = triangles[face];
        for (const GLVector& corner : triangle.corners) {
            const GLVector at = corner * kUnitsPerFoot;
            vertices += Bytes(float(at.x), float(-at.z), float(at.y));
            coordinates += Bytes((float(triangle.colour % kPaletteSide) + 0.5f) / kPaletteSide,
                                 (float(triangle.colour / kPaletteSide) + 0.5f) / kPaletteSide);
        }
        faces +=
            Bytes(uint16_t(3 * face), uint16_t(3 * face + 1), uint16_t(3 * face + 2), uint16_t(0));
        group += Bytes(face);
    }
    const std::string material = Chunk(
        0xAFFF, Chunk(0xA000, Text("paint")) + Chunk(0xA200, Chunk(0xA300, Text("palette.bmp"))));
    const std::string mesh = Chunk(0x4100, Chunk(0x4110, vertices) + Chunk(0x4140, coordinates) +
                                               Chunk(0x4120, faces + Chunk(0x4130, group)));
    return Chunk(0x4D4D, Chunk(0x3D3D, material + Chunk(0x4000, Text("model") + mesh)));
}

void Catalogue::Add(const std::string& name, const Mesh& mesh, const std::string& keys) {
    Write(folder / (name + ".3ds"), mesh.As3ds());
    lines += keys + ",file=" + name + ".3ds\n";
}

void Catalogue::Finish() const {
    if (palette.size() > kPaletteSide * kPaletteSide)
        throw std::runtime_error("The palette is full");
    QImage picture(kPaletteSide, kPaletteSide, QImage::Format_RGB32);
    picture.fill(Qt::gray);
    for (int i = 0; i < std::ssize(palette); ++i)
        picture.setPixel(i % kPaletteSide, kPaletteSide - 1 - i / kPaletteSide,
                         0xFF000000 | palette[i]);
    if (!picture.save(QString::fromStdString(folder / "palette.bmp")))
        throw std::runtime_error("The palette can't be written");
    Write(folder / "standard.mod", lines);
}

} // namespace orvik::content
