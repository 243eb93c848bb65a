#pragma once
#include "GLVector.h"
#include <filesystem>
#include <vector>

namespace orvik::content {

using Colour = uint32_t; // 0xRRGGBB
using Ring = std::vector<GLVector>;

// A model of flat faces, in feet with y up. All its colours stand in one palette, so that it is
// drawn in one go.
class Mesh {
public:
    // convex; it looks away from that point
    void Face(const Ring& corners, Colour colour, const GLVector& behind);
    void Skin(const Ring& a, const Ring& b, Colour colour); // the sides between two rings
    void Solid(const Ring& a, const Ring& b, Colour sides, Colour ends);
    void Box(const GLVector& from, const GLVector& to, Colour colour);
    void Limb(const GLVector& from, const GLVector& to, double fromRadius, double toRadius,
              Colour colour, int sides = 6);
    void Ball(const GLVector& centre, const GLVector& radii, Colour colour, double roughness = 0);
    // Flat patches, seen from outside: across the model at z, or along it at x
    void PatchAcross(double z, double left, double right, double bottom, double top, Colour colour);
    void PatchAlong(double x, double back, double front, double bottom, double top, Colour colour);

    std::string As3ds() const;

private:
    struct Triangle {
        GLVector corners[3];
        int colour;
    };
    std::vector<Triangle> triangles;
};

Ring Polygon(const GLVector& centre, const GLVector& axis, double radius, int sides);
Colour Shaded(Colour colour, double factor);

// Writes the models into a folder, and at last their palette and the catalogue that lists them.
class Catalogue {
public:
    explicit Catalogue(std::filesystem::path into) : folder(std::move(into)) {}
    void Add(const std::string& name, const Mesh& mesh, const std::string& keys);
    void Finish() const;

private:
    std::filesystem::path folder;
    std::string lines = "# One model a line; further catalogues may stand beside this one.\n";
};

void AddVehicles(Catalogue& catalogue);
void AddTownscape(Catalogue& catalogue);
void MakeTextures(const std::filesystem::path& folder);

} // namespace orvik::content
