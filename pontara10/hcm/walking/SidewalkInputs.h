#pragma once
#include "PonApproachIds.h"
#include "PonApproachsUnit.h"
#include "PonLaneGroupSUnit.h"
#include "PonNodeUnit.h"
#include "UsUnits.h"
#include <span>

// What the pedestrian and the bicycle method share. The network stores their inputs in US units
// whatever its own are; the calculators hold them as the sheets show them:
//
//                  stored, and in feet        metric
//      lengths     tenths of a foot           centimetres
//      areas       hundredths of a ft2        hundredths of a m2
//      vehicles    mph                        km/h
class SidewalkUnits {
public:
    explicit SidewalkUnits(bool isMetric) : metric(isMetric) {}

    // Tenths of a foot are too coarse for centimetres: whole ones stand for the round number that
    // gives them, so that 7 m stay 7 m. Other lengths keep their centimetres.
    int Length(double stored) const {
        const int length = Round(stored / Factor(us_units::kFeetPerDecimetre));
        const int inDecimetres = Round(length / 10.0) * 10;
        return metric && StoredLength(inDecimetres) == stored ? inDecimetres : length;
    }
    int Area(double stored) const {
        return Round(stored / Factor(us_units::kSquareFeetPerSquareMetre));
    }
    int Speed(double stored) const { // likewise, so that 30 km/h stay 30 km/h
        const int speed = Round(stored / Factor(us_units::kMphPerKmh));
        const int inFives = Round(speed / 5.0) * 5;
        return metric && Mph(inFives) == stored ? inFives : speed;
    }
    double TenthsOfFoot(int length) const { return length * Factor(us_units::kFeetPerDecimetre); }
    int StoredLength(int length) const { return Round(TenthsOfFoot(length)); }
    int StoredArea(int area) const {
        return Round(area * Factor(us_units::kSquareFeetPerSquareMetre));
    }
    int Mph(int speed) const { return Round(speed * Factor(us_units::kMphPerKmh)); }

    double Feet(int length) const { return TenthsOfFoot(length) / 10; }
    double SquareFeet(int area) const {
        return area / 100.0 * Factor(us_units::kSquareFeetPerSquareMetre);
    }
    float AreaShown(double squareFeet) const {
        return static_cast<float>(squareFeet / Factor(us_units::kSquareFeetPerSquareMetre));
    }

private:
    double Factor(double ofMetric) const { return metric ? ofMetric : 1; }
    bool metric;
};

// Writes the inputs of one node that have changed, inside the caller's transaction.
class SidewalkInputWriter {
public:
    explicit SidewalkInputWriter(TCNode& edited) : node(edited) {}

    // RangeError for a value that the field can't hold.
    template <typename Block, typename Field>
    void Store(std::type_identity_t<Block>& block, Field Block::*field, int value) const {
        const Field narrowed = Narrow<Field>(value);
        if (block.*field == narrowed) return;
        Announce();
        block.*field = narrowed;
    }
    void Store(TCApproach& approach, SIM_ApproachFlagEnum flag, bool on) const {
        if (approach.GetApproachFlag(flag) == on) return;
        Announce();
        approach.SetApproachFlag(flag, on);
    }

private:
    void Announce() const {
        node.SaveForUndo();
        node.AddToNodeCurrentChanges(NODE_CHANGE_PED);
    }
    TCNode& node;
};

// A stored 0 means that the user has entered nothing.
inline SIM_Overridable EnteredOr(int stored, int entered, int otherwise) {
    const auto limited = [](int value) { return std::clamp<int>(value, 0, kOverridableValueMask); };
    return stored != 0 ? MakeOverridden(limited(entered)) : OverridableRaw(limited(otherwise));
}

// Whether another leg of the node is the same street beyond it. Of legs that don't quite face each
// other, common greens tell.
inline bool AreOneStreet(const TCApproach& approach, int other) {
    const auto& leg = static_cast<const TSApproach&>(approach);
    if (other == OppositeApproach(leg.mApproachId)) return true;
    if (other != leg.OncomingFlowAppId()) return false;
    const TSLaneGroup& ahead = *leg.GetLG(leg.GetConjMovement());
    return ahead.RunsWith(*ahead.OpposingGroup());
}

// How likely people are to wait for their signal, by their delay in seconds.
inline const char* ComplianceCode(double delay) {
    if (delay > 30) return "Poor";
    if (delay > 10) return "Fair";
    return delay > 0 ? "Good" : "-";
}

// 'A' up to the first bound, 'F' beyond the last one. The best streets have a score below 0.
inline char LetterOfScore(double score, const std::array<double, 5>& bounds) {
    return static_cast<char>(
        'A' + std::ranges::count_if(bounds, [=](double bound) { return score > bound; }));
}
