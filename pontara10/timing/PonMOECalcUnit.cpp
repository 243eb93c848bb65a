#include "PonMOECalcUnit.h"

double CalcFuelUsed(int32_t stops, int32_t volume, int32_t speed, bool metric, int32_t distance,
                    double delayHours) {
    constexpr double kMilesPerKilometre = 0.62137, kFeetPerDecimetre = 0.328084,
                     kLitresPerGallon = 3.78;
    if (delayHours < 0) return -1;
    const double mph = speed * (metric ? kMilesPerKilometre : 1.0);
    const double feet = distance * (metric ? kFeetPerDecimetre : 1.0);
    const double vehicleMiles = volume * feet / 5280;
    const double cruising = vehicleMiles * (0.075283 - 0.0015892 * mph + 1.5066e-5 * mph * mph);
    const double gallons = cruising + 0.7329 * delayHours + stops * 6.1411e-6 * mph * mph;
    return metric ? gallons * kLitresPerGallon : gallons;
}

void TMOEReportInfo::AddMOEReportInfo(const TMOEReportInfo& moe) {
    unVolume = AddChk(unVolume, moe.unVolume);
    mMOEStops = AddChk(mMOEStops, moe.mMOEStops);
    for (auto field :
         {&TMOEReportInfo::delayPerc, &TMOEReportInfo::Blockdelays, &TMOEReportInfo::fuel,
          &TMOEReportInfo::NOX, &TMOEReportInfo::VOC, &TMOEReportInfo::CO,
          &TMOEReportInfo::yellowCutoff, &TMOEReportInfo::unservedVehs, &TMOEReportInfo::travelTime,
          &TMOEReportInfo::dist})
        this->*field += moe.*field;
    lacksDelay |= moe.lacksDelay;
    lacksStops |= moe.lacksStops;
    lacksUnserved |= moe.lacksUnserved;
}

double TMOEReportInfo::MOEDelayScore() const {
    return 10.0 * mMOEStops + delayPerc + Blockdelays;
}

void TZoneMOEInfo::AddZ(const TZoneMOEInfo& moe) {
    AddMOEReportInfo(moe);
    if (mMOECycleLength != moe.mMOECycleLength) mMOECycleLength = 0;
    for (auto counter : {&TZoneMOEInfo::numCycle, &TZoneMOEInfo::numUnCoord, &TZoneMOEInfo::numHalf,
                         &TZoneMOEInfo::numOther, &TZoneMOEInfo::numOtherLocked})
        this->*counter += moe.*counter;
    mMOEZoneName.clear();
}

void TZoneMOEInfo::AddType(SIM_NodeMOEType ie) {
    switch (ie) {
    case isNormal: ++numCycle; break;
    case isUncoord: ++numUnCoord; break;
    case isHalf: ++numHalf; break;
    case isOther: ++numOther; break;
    case isLockedOther: ++numOtherLocked; break;
    }
}

void TCicleOptimizationMOEInfo::clear() {
    mBaseZoneInfo.ClearZoneMOEInfo();
    for (auto& zone : mZonesMoeInfos) zone.reset();
    for (auto& store : intPIs) store.reset();
    mCicleOptimizeZonesNumber = 0;
}

int32_t TCicleOptimizationMOEInfo::AddZoneMOEInfo(const std::string& zne, int32_t cyc) {
    mZonesMoeInfos[mCicleOptimizeZonesNumber] = std::make_unique<TZoneMOEInfo>(zne, cyc);
    return mCicleOptimizeZonesNumber++;
}

int32_t TCicleOptimizationMOEInfo::OptimizeZoneIdByName(const std::string& zne) const {
    for (int32_t z = 0; z < mCicleOptimizeZonesNumber; ++z)
        if (mZonesMoeInfos[z]->mMOEZoneName == zne) return z;
    return -1;
}
