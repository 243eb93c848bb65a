// Trees, buildings and street furniture. Each stands on its origin and shows its front to +z.
#include "Mesh.h"

namespace orvik::content {

namespace {

constexpr Colour kBark = 0x6B4F38, kWindow = 0x4C6A84, kSteel = 0x7C838A, kWhite = 0xF4F4F0;
constexpr double kProud = 0.2;

Mesh LeafyTree(double height, double spread, Colour leaves) {
    Mesh mesh;
    mesh.Limb({}, {0, height * 0.5, 0}, 0.9, 0.5, kBark, 5);
    mesh.Ball({0, height * 0.68, 0}, {spread * 0.8, height * 0.32, spread * 0.8}, leaves, 0.14);
    for (const double heading : {20, 140, 260})
        mesh.Ball(GLVector::Towards(heading) * (spread * 0.45) + GLVector{0, height * 0.52, 0},
                  {spread * 0.6, height * 0.2, spread * 0.6}, Shaded(leaves, 0.92), 0.14);
    return mesh;
}

Mesh Pine() {
    Mesh mesh;
    mesh.Limb({}, {0, 8, 0}, 0.8, 0.7, kBark, 5);
    for (int tier = 0; tier < 4; ++tier)
        mesh.Limb({0, 5.0 + 7 * tier, 0}, {0, 18.0 + 6 * tier, 0}, 9.0 - 1.8 * tier, 0,
                  Shaded(0x2F6544, 1 + 0.07 * tier), 8);
    return mesh;
}

Mesh Bush() {
    Mesh mesh;
    for (const double x : {-2.5, 0.0, 2.5}) mesh.Ball({x, 2, 0}, {2.6, 2, 2.4}, 0x4C8440, 0.15);
    return mesh;
}

// Walls with rows of windows all round
void Storeys(Mesh& mesh, double width, double depth, int storeys, Colour wall, double windowShare) {
    constexpr double kStorey = 11, kBay = 10;
    const double x = width / 2, z = depth / 2;
    mesh.Box({-x, 0, -z}, {x, storeys * kStorey, z}, wall);
    for (int storey = 0; storey < storeys; ++storey) {
        const double sill = storey * kStorey + 3.5, lintel = sill + 5,
                     half = kBay * windowShare / 2;
        for (const double side : {-1, 1}) {
            for (double at = kBay / 2 - x; at < x; at += kBay)
                mesh.PatchAcross(side * (z + kProud), at - half, at + half, sill, lintel, kWindow);
            for (double at = kBay / 2 - z; at < z; at += kBay)
                mesh.PatchAlong(side * (x + kProud), at - half, at + half, sill, lintel, kWindow);
        }
    }
    mesh.PatchAcross(z + 2 * kProud, -1.8, 1.8, 0, 7.5, 0x5A3F30);
}

Mesh House(int storeys, Colour wall, Colour roof) {
    const double eaves = 11.0 * storeys;
    const auto gable = [&](double x) {
        return Ring{{x, eaves, -16.5}, {x, eaves, 16.5}, {x, eaves + 9, 0}};
    };
    Mesh mesh;
    Storeys(mesh, 40, 30, storeys, wall, 0.4);
    mesh.Solid(gable(-21), gable(21), roof, wall);
    mesh.Box({9, eaves, -6}, {12, eaves + 11, -3}, 0x96574A);
    return mesh;
}

Mesh Block(double width, double depth, int storeys, Colour wall, double windowShare) {
    const double top = 11.0 * storeys;
    Mesh mesh;
    Storeys(mesh, width, depth, storeys, wall, windowShare);
    mesh.Box({-width / 2 - 0.6, top, -depth / 2 - 0.6},
             {width / 2 + 0.6, top + 1.6, depth / 2 + 0.6}, 0x9A9C9E);
    mesh.Box({-10, top + 1.6, -8}, {2, top + 5, 1}, 0xC3C6C8);
    return mesh;
}

Mesh Shop(Colour awning) {
    const auto slope = [](double x) { return Ring{{x, 10.8, 20}, {x, 8.8, 20}, {x, 8.8, 25}}; };
    Mesh mesh = Block(60, 40, 1, 0xE6DCC6, 0.85);
    mesh.Solid(slope(-29), slope(29), awning, awning);
    return mesh;
}

Mesh StreetLamp() {
    Mesh mesh;
    mesh.Limb({}, {0, 26, 0}, 0.45, 0.25, kSteel);
    mesh.Limb({0, 25.8, 0}, {0, 27.6, 6}, 0.22, 0.18, kSteel, 4);
    mesh.Box({-0.55, 27.3, 5.6}, {0.55, 27.9, 8.4}, 0xDADDE0);
    return mesh;
}

Mesh Bench() {
    Mesh mesh;
    mesh.Box({-3, 1.3, -0.8}, {3, 1.5, 0.8}, 0xA87848);
    mesh.Box({-3, 1.8, -0.9}, {3, 2.9, -0.7}, 0xA87848);
    for (const double x : {-2.6, 2.3}) mesh.Box({x, 0, -0.9}, {x + 0.3, 1.8, 0.6}, 0x34363A);
    return mesh;
}

Mesh BusShelter() {
    Mesh mesh = Bench();
    mesh.Box({-6, 0.5, -2}, {6, 7.5, -1.8}, 0xA9C8D8);
    mesh.Box({-6.5, 7.5, -2.4}, {6.5, 7.9, 3}, 0x2C62B0);
    for (const double x : {-6, 6}) mesh.Limb({x, 0, 2.5}, {x, 7.5, 2.5}, 0.15, 0.15, kSteel, 4);
    return mesh;
}

// A regular plate on a post; `turn` is the angle of its first corner from straight up.
Mesh RoadSign(int corners, double turn, Colour rim, Colour field, double fieldShare) {
    const auto plate = [&](double radius, double z) {
        Ring ring;
        for (int corner = 0; corner < corners; ++corner) {
            const GLVector outward = GLVector::Towards(turn + 360.0 * corner / corners) * radius;
            ring.push_back({outward.x, 8 + outward.z, z});
        }
        return ring;
    };
    Mesh mesh;
    mesh.Limb({}, {0, 8.5, 0}, 0.12, 0.12, kSteel, 4);
    mesh.Solid(plate(1.6, 0.13), plate(1.6, 0.17), kSteel, kSteel);
    mesh.Face(plate(1.6, 0.2), rim, {});
    mesh.Face(plate(1.6 * fieldShare, 0.24), field, {});
    return mesh;
}

Mesh StopSign() {
    constexpr const char* kLettering[] = {"### ### ### ###", "#    #  # # # #", "###  #  # # ###",
                                          "  #  #  # # #  ", "###  #  ### #  "};
    constexpr double kDot = 0.15;
    Mesh mesh = RoadSign(8, 22.5, kWhite, 0xC41E26, 0.92);
    for (int row = 0; row < 5; ++row)
        for (int column = 0; kLettering[row][column]; ++column) {
            const double left = (column - 7.5) * kDot, top = 8 + (2.5 - row) * kDot;
            if (kLettering[row][column] == '#')
                mesh.PatchAcross(0.28, left, left + kDot, top - kDot, top, kWhite);
        }
    return mesh;
}

} // namespace

void AddTownscape(Catalogue& catalogue) {
    const std::string plant = "type=scenery,category=Trees and Plants",
                      building = "type=building,category=Buildings",
                      furniture = "type=scenery,category=Street Furniture",
                      sign = "type=sign,category=Signs";
    catalogue.Add("Oak", LeafyTree(32, 14, 0x4F8A3C), plant);
    catalogue.Add("Maple", LeafyTree(26, 10, 0x76A23E), plant);
    catalogue.Add("Autumn Maple", LeafyTree(26, 11, 0xCC7A2E), plant);
    catalogue.Add("Pine", Pine(), plant);
    catalogue.Add("Bush", Bush(), plant);
    catalogue.Add("Cottage", House(1, 0xF0E6D0, 0x9A4E3C), building);
    catalogue.Add("House", House(2, 0xC9D6DE, 0x565B63), building);
    catalogue.Add("Shop", Shop(0x2F7D5B), building);
    catalogue.Add("Cafe", Shop(0xB8402F), building);
    catalogue.Add("Apartments", Block(80, 50, 4, 0xBC7A5E, 0.5), building);
    catalogue.Add("Offices", Block(80, 60, 6, 0xD9DCDD, 0.88), building);
    catalogue.Add("Street Lamp", StreetLamp(), furniture);
    catalogue.Add("Bench", Bench(), furniture);
    catalogue.Add("Bus Shelter", BusShelter(), furniture);
    catalogue.Add("Stop", StopSign(), sign);
    catalogue.Add("Yield", RoadSign(3, 180, 0xC41E26, kWhite, 0.55), sign);
    catalogue.Add("Warning", RoadSign(4, 0, 0x202020, 0xF5C518, 0.9), sign);
}

} // namespace orvik::content
