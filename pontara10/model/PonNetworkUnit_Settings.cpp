#include "CodePageText.h"
#include "Folders.h"
#include "IntegerGeometry.h"
#include "NetworkFileFormats.h"
#include "NumberTexts.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include "Processes.h"
#include "StoredPaths.h"
#include "UsUnits.h"
#include <algorithm>
#include <limits>

// Calibration values lie in the block as differences from these, so that a zeroed block means the
// base.
namespace {

constexpr double kHeavyVehicleLength = 1.8; // of a car's
constexpr float kCriticalGap = 4.5F, kFollowUpTime = 2.5F, kFollowUpTimeShared = 4.5F,
                kCriticalMergeGap = 3.7F;
constexpr float kStopThresholdSpeed = 5, kDecelerationRate = 4, kAccelerationRate = 3.5F,
                kDistBetweenStoredVeh = 8;
constexpr float kLeftTurnEquivalency = 1.05F, kRightTurnEquivalency = 1 / 0.85F,
                kHeavyVehEquivalency = 2;
constexpr int kIterations = 35, kQueueLengthPercentile = 50;

float InMetres(const TCNetwork& net, float feet) {
    return net.mIsMetric ? static_cast<float>(feet / us_units::kFeetPerMetre) : feet;
}

} // namespace

// ---- units ----

std::string TCNetwork::FormatDist(int distance) const {
    return mIsMetric ? FixedToStr(distance, 1) : IntToAnsiStr(distance);
}

int TCNetwork::GetDist(const std::string& text) const {
    constexpr int most = std::numeric_limits<int>::max();
    return mIsMetric ? StrToFixed(text, 1, -most, false, most) : StrToIntLoose(text);
}

// ---- calibration ----

int TCNetwork::GetStoredHeavyVehicleLength() const {
    return Round(mVehLength * (kHeavyVehicleLength + mHeavyVehLenCoeffAdd));
}
void TCNetwork::UpdateStoredHeavyVehicleLength(int length) {
    if (mVehLength != 0)
        mHeavyVehLenCoeffAdd =
            static_cast<float>(static_cast<double>(length) / mVehLength - kHeavyVehicleLength);
}

float TCNetwork::GetCriticalGap() const {
    return mCriticalGapDiff + kCriticalGap;
}
void TCNetwork::UpdateCriticalGap(float value) {
    mCriticalGapDiff = value - kCriticalGap;
}

float TCNetwork::GetFollowUpTime() const {
    return mFollowUpTimeDiff + kFollowUpTime;
}
void TCNetwork::UpdateFollowUpTime(float value) {
    mFollowUpTimeDiff = value - kFollowUpTime;
}

float TCNetwork::GetFollowUpTime_Shared() const {
    return mFollowUpTimeDiff_shared + kFollowUpTimeShared;
}
void TCNetwork::UpdateFollowUpTime_Shared(float value) {
    mFollowUpTimeDiff_shared = value - kFollowUpTimeShared;
}

float TCNetwork::GetStopThresholdSpeed() const {
    const float mph = mStopThresholdSpeedDiff + kStopThresholdSpeed;
    return mIsMetric ? static_cast<float>(mph / us_units::kMphPerKmh) : mph;
}
void TCNetwork::UpdateStopThresholdSpeed(float mph) {
    mStopThresholdSpeedDiff = mph - kStopThresholdSpeed;
}

float TCNetwork::GetCriticalMergeGap() const {
    return mCriticalMergeGapDiff + kCriticalMergeGap;
}
void TCNetwork::UpdateCriticalMergeGap(float value) {
    mCriticalMergeGapDiff = value - kCriticalMergeGap;
}

int TCNetwork::GetQueueLengthPercentile() const {
    const int stored = mQueueLengthPercentileDiff;
    return stored < -kQueueLengthPercentile ? kQueueLengthPercentile
                                            : stored + kQueueLengthPercentile;
}
void TCNetwork::UpdateQueueLengthPercentile(int value) {
    mQueueLengthPercentileDiff =
        static_cast<int16_t>(std::clamp(value, 0, 100) - kQueueLengthPercentile);
}

float TCNetwork::GetLeftTurnEquivalencyFactor() const {
    return mLeftTurnEquivalencyFactorDiff + kLeftTurnEquivalency;
}
void TCNetwork::UpdateLeftTurnEquivalencyFactor(float value) {
    mLeftTurnEquivalencyFactorDiff = value - kLeftTurnEquivalency;
}

float TCNetwork::GetRightTurnEquivalencyFactor() const {
    return mRightTurnEquivalencyFactorDiff + kRightTurnEquivalency;
}
void TCNetwork::UpdateRightTurnEquivalencyFactor(float value) {
    mRightTurnEquivalencyFactorDiff = value - kRightTurnEquivalency;
}

float TCNetwork::GetHeavyVehEquivalencyFactor() const {
    return mHeavyVehEquivalencyFactorDiff + kHeavyVehEquivalency;
}
void TCNetwork::UpdateHeavyVehEquivalencyFactor(float value) {
    mHeavyVehEquivalencyFactorDiff = value - kHeavyVehEquivalency;
}

double TCNetwork::HeavyVehAdjustmentFactor(double percent) const {
    return DivChk(1, (GetHeavyVehEquivalencyFactor() - 1) * percent / 100 + 1);
}

int TCNetwork::GetIterationNumber(const HcmEdition& edition) const {
    return Narrow<int16_t>(this->*edition.signalSettings.iterationsDiff + kIterations);
}
void TCNetwork::UpdateIterationNumber(const HcmEdition& edition, int value) {
    this->*edition.signalSettings.iterationsDiff = Narrow<int16_t>(value - kIterations);
}

float TCNetwork::GetDecelerationRate(const HcmEdition& edition) const {
    return InMetres(*this, edition.signalSettings.decelerationDiff.get(*this) + kDecelerationRate);
}
void TCNetwork::UpdateDecelerationRate(const HcmEdition& edition, float feet) {
    edition.signalSettings.decelerationDiff.set(*this, feet - kDecelerationRate);
}

float TCNetwork::GetAccelerationRate(const HcmEdition& edition) const {
    return InMetres(*this, edition.signalSettings.accelerationDiff.get(*this) + kAccelerationRate);
}
void TCNetwork::UpdateAccelerationRate(const HcmEdition& edition, float feet) {
    edition.signalSettings.accelerationDiff.set(*this, feet - kAccelerationRate);
}

float TCNetwork::GetDistBetweenStoredVeh(const HcmEdition& edition) const {
    return InMetres(*this, edition.signalSettings.storedVehicleDistanceDiff.get(*this) +
                               kDistBetweenStoredVeh);
}
void TCNetwork::UpdateDistBetweenStoredVeh(const HcmEdition& edition, float feet) {
    edition.signalSettings.storedVehicleDistanceDiff.set(*this, feet - kDistBetweenStoredVeh);
}

bool TCNetwork::AreMOEsValid() const {
    const double factors[] = {mEmissionsImperialCO, mEmissionsImperialNOX, mEmissionsImperialVOC,
                              mEmissionsMetricCO,   mEmissionsMetricNOX,   mEmissionsMetricVOC};
    return std::ranges::all_of(factors,
                               [](double factor) { return factor >= 0 && factor <= 9999.99; });
}

// ---- backgrounds and extents ----

void TCNetwork::clearBackground() {
    if (mNetBackObjList.Empty() && mNetBackObjList.away.empty()) return;
    NetTrans trans(*this);
    mNetBackObjList.Clear();
    AddToNetworkCurChanges({NET_CHANGED_ATTACHED_DXF, NET_CHANGED_BMP});
    trans.end();
}

void TCNetwork::UpdateBackgroundUnits(double factor) {
    NetTrans trans(*this);
    mNetBackObjList.ConvertUnits(mIsMetric != 0, factor);
    trans.end();
}

bool TCNetwork::HasTileAnchor() const {
    constexpr int32_t kNoPoint = std::numeric_limits<int32_t>::max();
    const SIM_LatLon place = saveBingAnchorLatLon;
    return (place.Latitude != 0 || place.Longitude != 0) && saveBingAnchorPoint.x != kNoPoint &&
           saveBingAnchorPoint.y != kNoPoint;
}

std::string TCNetwork::BitmapFilename() const {
    const std::string stored = mNetBmpFilename;
    if (!stored.starts_with('.')) return stored;
    return std::filesystem::path(NetworkFileName).replace_extension(stored).string();
}

void TCNetwork::FindExts() {
    RectInfo extent;
    bool found = mNetBackObjList.FindExts(extent);
    const auto cover = [&](const PointInfo& point) {
        const auto [x, y, z] = point;
        extent.L = found ? std::min(extent.L, x) : x;
        extent.r = found ? std::max(extent.r, x) : x;
        extent.b = found ? std::min(extent.b, y) : y;
        extent.t = found ? std::max(extent.t, y) : y;
        found = true;
    };
    for (TCNode* node : Nodes()) {
        cover(node->mCNodePoint);
        for (const auto& approach : node->mApproachs) // the other end has the other handle
            if (approach && approach->mApproachIsCurved) cover(approach->mBezierPoint1);
    }
    if (!found) {
        extent.r = extent.t = mIsMetric ? 25000 : 10000;
        extent.L = extent.b = -extent.r;
    }
    const int margin = mIsMetric ? 250 : 100;
    mNetMinX = SubChk(extent.L, margin);
    mNetMaxX = AddChk(extent.r, margin);
    mNetMinY = SubChk(extent.b, margin);
    mNetMaxY = AddChk(extent.t, margin);
}

RectInfo TCNetwork::Range() const {
    RectInfo range;
    range.L = mNetMinX;
    range.t = mNetMaxY;
    range.r = mNetMaxX;
    range.b = mNetMinY;
    return range;
}

// ---- files beside the network's ----

void TCNetwork::DisableTimeTracker(bool disable) {
    // No reason to save the network: it goes into the file with the next edit.
    if (mTimeTrackerAvailable) FTimeTrackerDisabled = disable;
}

std::filesystem::path TCNetwork::SideSettingsPath(const std::filesystem::path& network) {
    // Several programs may each have a new network open.
    if (network.empty())
        return SuiteDataFolder() / ("nofile" + std::to_string(ProcessId()) + ".sim");
    const std::string extension = LowerCase(network.extension().string());
    // "Elm.sim" would be the settings of the network "Elm.pon" in the same folder.
    if (extension == ".sav" || extension == ".sa2" || extension == ".tf")
        return network.string() + ".sim";
    const char* settings = ".sim";
    if (extension == ".po6") settings = ".ql6";
    if (extension == ".po7") settings = ".ql7";
    return std::filesystem::path(network).replace_extension(settings);
}

// Another scenario that has been saved and simulated: what its settings lack is as usual there. Who
// has only looked at a network that came by mail, hasn't saved it.
static bool IsScenarioBeside(const IniFile& own, const IniFile& replaced) {
    std::error_code ignored;
    return own.FileName() != replaced.FileName() && own.SectionExists(TCNetwork::kViewSection) &&
           own.SectionExists(kBackgroundSection) &&
           std::filesystem::equivalent(own.FileName().parent_path(),
                                       replaced.FileName().parent_path(), ignored);
}

// Section by section: who was opened without settings, as from a mail, has only some since, and
// keeps the others of the network that he replaces. A new network starts without any of those, and
// so does a scenario.
bool TCNetwork::CopySideSettings(const std::filesystem::path& from,
                                 const std::filesystem::path& to) {
    const IniFile source(SideSettingsPath(from));
    IniFile copy(SideSettingsPath(to));
    if (source.FileName() == copy.FileName()) return false;
    std::error_code ignored;
    if (from.empty()) std::filesystem::remove(copy.FileName(), ignored);
    if (!source.Exists()) return false;
    const std::vector<std::string> sections = source.ReadSections();
    IniFile::Batch batch(copy);
    if (IsScenarioBeside(source, copy))
        for (const std::string& section : copy.ReadSections()) copy.EraseSection(section);
    for (const std::string& section : sections) {
        copy.EraseSection(section);
        for (const std::string& key : source.ReadSection(section))
            copy.WriteString(section, key, source.ReadString(section, key));
    }
    RetellPaths(copy, sections, source.FileName().parent_path());
    return batch.Finish();
}

IniFile TCNetwork::CreateNetIniFileObject() const {
    return IniFile(SideSettingsPath(NetworkFileName));
}

IniFile TCNetwork::NetDefaultsIniFile() {
    return IniFile(OwnCopy(ProgramFolder() / "defaults.sim"));
}
