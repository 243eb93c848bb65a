// Vehicles look along +z, people along -z. The viewer stretches a vehicle to its recorded length
// and width.
#include "Mesh.h"

namespace orvik::content {

namespace {

constexpr Colour kGlass = 0x2B3B4A, kTyre = 0x1C1C1E, kHub = 0xC2C6CC, kTrim = 0x34363A,
                 kHeadlamp = 0xFFFBE0, kTailLamp = 0xD81E1E;
constexpr double kProud = 0.04; // how far a patch stands off its wall

void Axle(Mesh& mesh, double z, double halfWidth, double radius) {
    constexpr int kSides = 8;
    for (const double side : {-1, 1}) {
        const GLVector axis{1, 0, 0}, outer{side * (halfWidth + kProud), radius, z},
            inner{side * (halfWidth - 0.9), radius, z};
        mesh.Skin(Polygon(inner, axis, radius, kSides), Polygon(outer, axis, radius, kSides),
                  kTyre);
        mesh.Face(Polygon(outer, axis, radius, kSides), kTyre, inner);
        mesh.Face(Polygon(outer + axis * (side * kProud), axis, radius * 0.55, 6), kHub, inner);
    }
}

void Lamps(Mesh& mesh, double z, double outer, double bottom, double top, Colour colour) {
    for (const double side : {-1, 1})
        mesh.PatchAcross(z, side * outer, side * outer * 0.55, bottom, top, colour);
}

// A cut through a body, with its shoulders rounded off
Ring Section(double z, double halfWidth, double bottom, double top) {
    constexpr double kShoulder = 0.35;
    return {{-halfWidth, bottom, z},          {halfWidth, bottom, z},
            {halfWidth, top - kShoulder, z},  {halfWidth - kShoulder, top, z},
            {-halfWidth + kShoulder, top, z}, {-halfWidth, top - kShoulder, z}};
}

void Body(Mesh& mesh, const std::vector<Ring>& sections, Colour paint) {
    for (std::size_t i = 1; i < sections.size(); ++i)
        mesh.Skin(sections[i - 1], sections[i], paint);
    mesh.Face(sections.front(), paint, sections[1][0]);
    mesh.Face(sections.back(), paint, sections[sections.size() - 2][0]);
}

struct CarShape {
    const char* name;
    double length, belt, roof;
    double cabinBack, roofBack, roofFront, cabinFront; // from the middle
    double wheel;
    bool openBed = false;
};
constexpr CarShape kSedan{"Sedan", 16, 3.1, 4.8, -5.4, -3.2, 1.0, 3.6, 1.15},
    kHatchback{"Hatchback", 14, 3.1, 4.9, -6.6, -5.2, 0.8, 3.4, 1.1},
    kWagon{"Wagon", 16, 3.1, 4.9, -7.6, -6.4, 1.2, 3.8, 1.15},
    kUtility{"Utility", 17, 3.8, 5.9, -8.1, -7.3, 1.8, 4.0, 1.4},
    kPickup{"Pickup", 17, 3.8, 5.9, -2.0, -1.6, 2.2, 4.2, 1.4, true};

void Cabin(Mesh& mesh, const CarShape& shape, Colour paint) {
    constexpr double kBelow = 2.65, kAbove = 2.15, kPillar = 0.2;
    const auto outline = [](double half, double y, double back, double front) {
        return Ring{{-half, y, back}, {half, y, back}, {half, y, front}, {-half, y, front}};
    };
    const double eaves = shape.roof - 0.15;
    const Ring sill = outline(kBelow, shape.belt, shape.cabinBack, shape.cabinFront),
               top = outline(kAbove, eaves, shape.roofBack, shape.roofFront);
    const Ring crown =
        outline(kAbove - 0.3, shape.roof, shape.roofBack + 0.3, shape.roofFront - 0.4);
    mesh.Skin(sill, top, kGlass);
    mesh.Skin(top, crown, paint);
    mesh.Face(crown, paint, {});
    const double middle = (shape.roofBack + shape.roofFront) / 2;
    for (const double side : {-1, 1})
        for (const auto& [foot, head] :
             {std::pair{shape.cabinBack + kPillar, shape.roofBack + kPillar},
              {middle, middle},
              {shape.cabinFront - kPillar, shape.roofFront - kPillar}}) {
            const GLVector low{side * (kBelow + kProud), shape.belt, foot},
                high{side * (kAbove + kProud), eaves, head}, along{0, 0, kPillar};
            mesh.Face({low - along, low + along, high + along, high - along}, paint,
                      {0, shape.belt, middle});
        }
}

Mesh Car(const CarShape& shape, Colour paint) {
    constexpr double kHalf = 3;
    const double end = shape.length / 2, floor = 0.65 * shape.wheel, nose = shape.belt - 0.65;
    Mesh mesh;
    Body(mesh,
         {Section(-end, kHalf - 0.3, floor + 0.3, shape.belt - 0.15),
          Section(-end + 0.4, kHalf, floor, shape.belt),
          Section(shape.cabinFront, kHalf, floor, shape.belt),
          Section(end - 1.1, kHalf, floor, shape.belt - 0.3),
          Section(end, kHalf - 0.45, floor + 0.15, nose)},
         paint);
    Cabin(mesh, shape, paint);
    for (const double z : {-0.3 * shape.length, 0.31 * shape.length})
        Axle(mesh, z, kHalf, shape.wheel);
    Lamps(mesh, end + kProud, kHalf - 0.55, nose - 0.7, nose - 0.25, kHeadlamp);
    Lamps(mesh, -end - kProud, kHalf - 0.35, shape.belt - 0.95, shape.belt - 0.45, kTailLamp);
    mesh.PatchAcross(end + kProud, -1.15, 1.15, floor + 0.45, nose - 0.3, kTrim);
    mesh.PatchAcross(-end - kProud, -kHalf + 0.3, kHalf - 0.3, floor + 0.3, floor + 0.7, kTrim);
    mesh.PatchAcross(-end - kProud, -0.5, 0.5, shape.belt - 1.15, shape.belt - 0.65, 0xE8E8E0);
    if (shape.openBed) {
        const double y = shape.belt + kProud, back = -end + 0.7, front = shape.cabinBack - 0.3;
        mesh.Face({{-2.4, y, back}, {2.4, y, back}, {2.4, y, front}, {-2.4, y, front}}, kTrim, {});
    }
    return mesh;
}

constexpr double kLorryHalf = 4;

// A bonneted cab, 13 feet long, whose bumper is at `front`
void Cab(Mesh& mesh, double front, Colour paint) {
    const double screen = front - 5;
    Body(mesh, {Section(screen, 3.3, 1.8, 6.2), Section(front, 2.9, 1.8, 5.4)}, paint);
    Body(mesh,
         {Section(front - 13, 3.8, 1.8, 11), Section(screen - 3, 3.8, 1.8, 10.2),
          Section(screen, 3.8, 1.8, 9)},
         paint);
    mesh.PatchAcross(screen + kProud, -3.3, 3.3, 6.5, 8.5, kGlass);
    for (const double side : {-1, 1})
        mesh.PatchAlong(side * (3.8 + kProud), screen - 3.2, screen - 0.4, 6.3, 8.4, kGlass);
    mesh.PatchAcross(front + kProud, -1.4, 1.4, 2.4, 5, kHub);
    Lamps(mesh, front + kProud, 2.8, 2.7, 3.5, kHeadlamp);
    Axle(mesh, front - 3, kLorryHalf - 0.2, 1.7);
}

void CargoBox(Mesh& mesh, double back, double front, double top, Colour stripe) {
    mesh.Box({-kLorryHalf, 3.8, back}, {kLorryHalf, top, front}, 0xECEEF0);
    for (const double side : {-1, 1})
        mesh.PatchAlong(side * (kLorryHalf + 2 * kProud), back + 1, front - 1, 6.2, 7.8, stripe);
    Lamps(mesh, back - kProud, kLorryHalf - 0.3, 4, 4.6, kTailLamp);
    mesh.PatchAcross(back - kProud, -0.06, 0.06, 4, top - 0.2, kTrim);
}

// Its trailers share what the cab leaves of the length.
Mesh Lorry(double length, int trailers, Colour paint) {
    const double front = length / 2, each = (length - 13) / trailers;
    Mesh mesh;
    Cab(mesh, front, paint);
    mesh.Box({-2.6, 1.8, -front + 1}, {2.6, 3.8, front - 13}, kTrim);
    for (int trailer = 0; trailer < trailers; ++trailer) {
        const double back = -front + trailer * each;
        CargoBox(mesh, back, back + each - 1, length > 40 ? 13 : 11.5, paint);
        Axle(mesh, back + 4.5, kLorryHalf - 0.2, 1.7);
        if (length > 40) Axle(mesh, back + each - 4.5, kLorryHalf - 0.2, 1.7);
    }
    return mesh;
}

Mesh Bus(Colour band) {
    constexpr double kEnd = 20, kWall = kLorryHalf + kProud;
    Mesh mesh;
    Body(mesh, {Section(-kEnd, kLorryHalf, 1.1, 10), Section(kEnd, kLorryHalf, 1.1, 10)}, 0xF2F3F0);
    mesh.Box({-2.6, 10, -13}, {2.6, 10.8, -2}, 0xC9CDD0);
    for (const double side : {-1, 1}) {
        mesh.PatchAlong(side * kWall, -kEnd, kEnd, 3.5, 4.8, band);
        for (double back = -18.5; back < 17; back += 5.4)
            mesh.PatchAlong(side * kWall, back, back + 4.9, 5.2, 8.7, kGlass);
    }
    mesh.PatchAcross(kEnd + kProud, -3.6, 3.6, 4.4, 8.5, kGlass);
    mesh.PatchAcross(kEnd + kProud, -2.6, 2.6, 8.7, 9.5, 0xF0A818);
    mesh.PatchAcross(-kEnd - kProud, -3.2, 3.2, 6, 8.7, kGlass);
    mesh.PatchAcross(-kEnd - kProud, -kLorryHalf, kLorryHalf, 3.5, 4.8, band);
    Lamps(mesh, kEnd + kProud, 3.6, 2.4, 3.1, kHeadlamp);
    Lamps(mesh, -kEnd - kProud, 3.7, 2.3, 3.1, kTailLamp);
    for (const double z : {-11, 13}) Axle(mesh, z, kLorryHalf, 1.65);
    return mesh;
}

Mesh Walker(Colour top, Colour trousers, Colour skin, Colour hair) {
    const auto waist = [](double half, double y) {
        return Ring{{-half, y, -0.3}, {half, y, -0.3}, {half, y, 0.3}, {-half, y, 0.3}};
    };
    Mesh mesh;
    mesh.Solid(waist(0.48, 2.7), waist(0.6, 4.65), top, top);
    for (const double side : {-1, 1}) {
        mesh.Limb({side * 0.25, 2.8, 0}, {side * 0.25, 0.2, side * 0.35}, 0.3, 0.2, trousers, 4);
        mesh.Box({side * 0.1, 0, side * 0.35 - 0.4}, {side * 0.42, 0.22, side * 0.35 + 0.15},
                 kTrim);
        mesh.Limb({side * 0.66, 4.55, 0}, {side * 0.7, 2.75, -side * 0.35}, 0.19, 0.13, top, 4);
    }
    mesh.Ball({0, 5.08, -0.06}, {0.32, 0.44, 0.34}, skin);
    mesh.Ball({0, 5.22, 0.07}, {0.35, 0.38, 0.35}, hair);
    return mesh;
}

struct Paint {
    const char* name;
    Colour colour;
};
constexpr Paint kWhite{"White", 0xF2F2F0}, kSilver{"Silver", 0xB9BEC4}, kRed{"Red", 0xC22B2B},
    kBlue{"Blue", 0x2C62B0}, kGraphite{"Graphite", 0x3A3F47}, kGreen{"Green", 0x2F7D5B},
    kSand{"Sand", 0xCDB98E}, kYellow{"Yellow", 0xEDC02F}, kTeal{"Teal", 0x3E9DB0};

} // namespace

void AddVehicles(Catalogue& catalogue) {
    const auto add = [&](const std::string& vehtype, const std::string& kind, const Paint& paint,
                         const Mesh& mesh) {
        catalogue.Add(paint.name + (' ' + kind), mesh,
                      "type=vehicle,category=Vehicles,vehtype=" + vehtype);
    };
    const auto cars = [&](const std::string& vehtype, const CarShape& shape,
                          std::initializer_list<Paint> paints) {
        for (const Paint& paint : paints) add(vehtype, shape.name, paint, Car(shape, paint.colour));
    };
    cars("car1", kSedan, {kWhite, kRed, kSilver, kBlue, kGraphite, kSand});
    cars("car1", kUtility, {kWhite, kGreen, kGraphite});
    cars("car1", kPickup, {kRed, kSilver});
    cars("car2", kHatchback, {kBlue, kSilver, kYellow, kRed, kWhite, kTeal});
    cars("carpool1", kWagon, {kGreen, kSilver, kBlue});
    cars("carpool2", kHatchback, {kGreen, kSand});
    for (const Paint& paint : {kBlue, kRed}) {
        add("truck_suv", "Truck", paint, Lorry(35, 1, paint.colour));
        add("semi_truck1", "Semi", paint, Lorry(53, 1, paint.colour));
    }
    add("truck_db", "Double", kGreen, Lorry(64, 2, kGreen.colour));
    add("bus", "Bus", kTeal, Bus(kTeal.colour));

    const Mesh walkers[] = {Walker(0xC83C3C, 0x2C3A55, 0xE8B896, 0x4A3020),
                            Walker(0x2F74C0, 0x4A4A4E, 0x8D5A3B, 0x1A1512),
                            Walker(0xF0C838, 0x35507A, 0xF0C8A8, 0xB88A40),
                            Walker(0xF2F2EE, 0x2A2A2E, 0xC68E63, 0x241A14)};
    for (int number = 0; const Mesh& walker : walkers)
        catalogue.Add("Walker " + std::to_string(++number), walker, "type=ped,category=People");
}

} // namespace orvik::content
