#include "Intersection.h"

namespace ostrel {

static bool IsOfHourWithoutTime(const UnitVolume& count) {
    return count.type.Equals(kHourWithoutTime);
}

Intersection::Intersection() : DomainObject("Intersection") {
    Register("intersectionID", intersectionID,
             {{"id", id},
              {"type", type},
              {"notes", notes},
              {"approaches", approaches},
              {"siteInfo", siteInfo},
              {"studentInfo", studentInfo},
              {"gisInfo", gisInfo},
              {"includeWarrant1", includeWarrant1},
              {"includeWarrant2", includeWarrant2},
              {"includeWarrant3", includeWarrant3},
              {"includeWarrant4", includeWarrant4},
              {"includeWarrant5", includeWarrant5},
              {"includeWarrant6", includeWarrant6},
              {"includeWarrant7", includeWarrant7},
              {"includeWarrant8", includeWarrant8},
              {"includeWarrant9", includeWarrant9},
              {"includebicycleWarrant", includebicycleWarrant},
              {"includeAWSCWarrant", includeAWSCWarrant},
              {"includeLeftVolumeWarrant1", includeLeftVolumeWarrant1},
              {"includeLeftVolumeWarrant2", includeLeftVolumeWarrant2},
              {"includeLeftVolumeWarrant3", includeLeftVolumeWarrant3},
              {"includeLeftVolumeWarrant7", includeLeftVolumeWarrant7},
              {"includeLeftVolumeWarrant8", includeLeftVolumeWarrant8}});
    // The study file knows an embedded object only by the name that it holds itself.
    for (DomainObject* embedded :
         std::initializer_list<DomainObject*>{&siteInfo, &studentInfo, &gisInfo})
        embedded->nameProperty.value = embedded->name;
    for (int index = 0; PropertyBase* property = GetPropertyAt(index); ++index)
        if (std::string_view(property->name).starts_with("include"))
            property->alias = property->name;
}

void Intersection::CreateDefaultApproaches() {
    for (const Direction& direction : kDirections) {
        auto approach = std::make_shared<Approach>();
        approach->direction.Set(direction.bit);
        approaches.Add(std::move(approach), false);
    }
}

Approach* Intersection::FindApproach(int32_t directionBit) const {
    return approaches.FindIf(
        [&](const Approach& approach) { return approach.direction.Equals(directionBit); });
}

Approach* Intersection::FindGradeCrossingApproach() const {
    return approaches.FindIf([](const Approach& approach) {
        return approach.IsMinor() && approach.railCrossingLanes > 0;
    });
}

bool Intersection::HasGradeCrossing() const {
    return approaches.FindIf([](const Approach& approach) {
        return approach.IsMinor() && approach.crossingRailMovements.Differs(0);
    });
}

bool Intersection::HasMajorStreet() const {
    return approaches.FindIf([](const Approach& approach) {
        return approach.include.IsSet() && approach.major.IsSet();
    });
}

void Intersection::ClearGradeCrossings() {
    for (Approach& approach : approaches)
        if (approach.crossingRailMovements.Differs(0)) approach.crossingRailMovements.SetQuietly(0);
}

void Intersection::UpdateLaneTotals() {
    for (Approach& approach : approaches) approach.UpdateLaneTotals();
}

void Intersection::DropHourWithoutTime(const Approach& counted) {
    for (Approach& approach : approaches) {
        if (!approach.include.IsSet() && &approach != &counted) continue;
        while (const UnitVolume* count = approach.vehicleVolumes.FindIf(IsOfHourWithoutTime))
            approach.vehicleVolumes.Remove(*count, false);
    }
}

bool Intersection::HasCounts() const {
    return approaches.FindIf([](const Approach& approach) {
        return approach.vehicleVolumes.FindIf(std::not_fn(IsOfHourWithoutTime));
    });
}

std::string Intersection::NamesOf(const std::function<bool(const Approach&)>& holds) const {
    std::string names;
    for (const Approach& approach : approaches)
        if (holds(approach)) names += (names.empty() ? "" : ", ") + approach.GetDirectionText();
    return names;
}

std::string Intersection::ApproachesWithoutPart() const {
    return NamesOf([](const Approach& approach) {
        return !approach.include.IsSet() && !approach.GetVehicleVolumeTimes().empty();
    });
}

std::string Intersection::ApproachesWithoutCounts() const {
    return NamesOf([](const Approach& approach) {
        return approach.include.IsSet() && approach.totalLanes.value > 0 &&
               approach.GetVehicleVolumeTimes().empty();
    });
}

std::vector<const Approach*> Intersection::ApproachesOf(Street street) const {
    std::vector<const Approach*> chosen;
    for (const Approach& approach : approaches)
        if (approach.include.Get() &&
            (street == Street::Both || approach.major.Get() == (street == Street::Major)))
            chosen.push_back(&approach);
    return chosen;
}

} // namespace ostrel
