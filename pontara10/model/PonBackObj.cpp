#include "PonBackObj.h"
#include "ActivityLog.h"
#include "BackInfo.h"
#include "CodePageText.h"
#include "IniFile.h"
#include "IntegerGeometry.h"
#include "NumberTexts.h"
#include "PonDXFUnit.h"
#include "PonModelTypes.h"
#include "PonNetworkHost.h"
#include "StoredPaths.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <tuple>

bool TBackObj::IsBing() const {
    const double corners[] = {mBackObjPoint1Lon, mBackObjPoint1Lat, mBackObjPoint2Lon,
                              mBackObjPoint2Lat};
    return !mBackObjFilename.has_extension() &&
           std::ranges::any_of(corners, [](double value) { return value != kNoDegrees; });
}

bool TBackObj::IsBackObjDifferent(const TBackObj& other) const {
    const auto compared = [](const TBackObj& o) {
        return std::tie(o.mBackObjType, o.mBackObjFilename, o.mBackObjLeft, o.mBackObjTop,
                        o.mBackObjRight, o.mBackObjBottom, o.mFeetPerPixelX, o.mFeetPerPixelY,
                        o.mBackObjColor, o.mBackObjHide);
    };
    return compared(*this) != compared(other);
}

RectInfo TBackObj::GetBackObjRect() const {
    constexpr double kMost = 2147483647;
    const auto whole = [kMost](double value) {
        return std::isfinite(value) ? Round(std::clamp(value, -kMost, kMost)) : 0;
    };
    RectInfo rect;
    rect.L = whole(mBackObjLeft);
    rect.t = whole(mBackObjTop);
    rect.r = whole(mBackObjRight);
    rect.b = whole(mBackObjBottom);
    return rect;
}

void TBackObj::SetBackObjBitmap(double left, double top, double right, double bottom,
                                double feetPerPixelX, double feetPerPixelY,
                                const SIM_LatLon& point1, const SIM_LatLon& point2) {
    mBackObjType = btJPEG;
    mBackObjLeft = left;
    mBackObjTop = top;
    mBackObjRight = right;
    mBackObjBottom = bottom;
    mFeetPerPixelX = std::abs(feetPerPixelX);
    mFeetPerPixelY = std::abs(feetPerPixelY);
    mBackObjPoint1Lat = point1.Latitude;
    mBackObjPoint1Lon = point1.Longitude;
    mBackObjPoint2Lat = point2.Latitude;
    mBackObjPoint2Lon = point2.Longitude;
}

void TBackObj::SetBackObjPosition(int pixelsWide, int pixelsHigh, double left, double top,
                                  double feetPerPixelX, double feetPerPixelY) {
    mFeetPerPixelX = std::abs(feetPerPixelX);
    mFeetPerPixelY = std::abs(feetPerPixelY);
    mBackObjLeft = left;
    mBackObjTop = top;
    mBackObjRight = left + pixelsWide * mFeetPerPixelX;
    mBackObjBottom = top - pixelsHigh * mFeetPerPixelY;
}

void TBackObj::SetColor(int32_t color) {
    if (mBackObjType == btSHP && color != mBackObjColor) mBackObjScene.reset();
    mBackObjColor = color;
}

namespace {

// What could be read stays, even when the rest is damaged.
template <typename Read>
std::shared_ptr<SIM_BackScene> ReadBackScene(const TBackObj& object, const char* category,
                                             Read read) {
    const auto scene = std::make_shared<SIM_BackScene>();
    bool whole = false;
    try {
        whole = read(*scene) == 0;
    } catch (const ArithmeticError&) {}
    if (!whole)
        AddToActivityLog(category,
                         "Error reading file " + FromDisplay(object.mBackObjFilename.string()));
    return scene;
}

} // namespace

// Metres become decimetres.
double TBackObj::UnitOfFile(bool metric) const {
    if (mFeetPerPixelX > 0) return mFeetPerPixelX;
    return metric ? 10 : 1;
}

void TBackObj::ReadBackObjFromDXF(bool metric) {
    mBackObjType = btDXF;
    const double unit = UnitOfFile(metric);
    const bool isFeetInFeet = std::abs(unit - 1) < 1e-6;
    mSceneUnit = isFeetInFeet ? 1 : unit / 10; // otherwise a decimal is read
    mBackObjScene = ReadBackScene(*this, "DXF", [&](SIM_BackScene& scene) {
        return scene.DXFIn(mBackObjFilename, isFeetInFeet ? 0 : 1);
    });
    ExtendBackObjToBackScene();
}

void TBackObj::ReadBackObjFromSHP(bool metric, const char* logCategory) {
    mBackObjType = btSHP;
    mSceneUnit = 1;
    mBackObjScene = ReadBackScene(*this, logCategory, [&](SIM_BackScene& scene) {
        return scene.GISIn(mBackObjFilename, UnitOfFile(metric), mBackObjColor);
    });
    ExtendBackObjToBackScene();
}

void TBackObj::ExtendBackObjToBackScene() {
    if (!mBackObjScene) return;
    RectInfo extent;
    mBackObjScene->FindSceneExtent(extent);
    mBackObjLeft = extent.L * mSceneUnit;
    mBackObjTop = extent.t * mSceneUnit;
    mBackObjRight = extent.r * mSceneUnit;
    mBackObjBottom = extent.b * mSceneUnit;
}

// A drawing keeps its coordinates, which are from now on in other units than the network's.
void TBackObj::ConvertUnits(bool toMetric, double factor) {
    if (mBackObjType != btJPEG) mFeetPerPixelX = mFeetPerPixelY = UnitOfFile(!toMetric);
    for (double* value : {&mBackObjLeft, &mBackObjTop, &mBackObjRight, &mBackObjBottom,
                          &mFeetPerPixelX, &mFeetPerPixelY, &mSceneUnit})
        *value *= factor;
}

void SIM_BackObjList::Clear() {
    objects.clear();
    away.clear();
}

TBackObj& SIM_BackObjList::AddBackObj() {
    return *objects.emplace_back(std::make_unique<TBackObj>());
}

TBackObj& SIM_BackObjList::GetOrAddBackObj(const std::filesystem::path& file) {
    const auto found = std::ranges::find_if(
        objects, [&](const auto& object) { return object->mBackObjFilename == file; });
    if (found != objects.end()) return **found;
    TBackObj& added = AddBackObj();
    added.mBackObjFilename = file;
    return added;
}

void SIM_BackObjList::Assign(const SIM_BackObjList& other) {
    std::vector<std::unique_ptr<TBackObj>> copies;
    for (const auto& object : other.objects) {
        copies.push_back(std::make_unique<TBackObj>(*object));
        copies.back()->mBackObjID = 0;
    }
    objects = std::move(copies);
    away = other.away;
}

bool SIM_BackObjList::IsChanged(const SIM_BackObjList& other) const {
    const auto isSame = [](const TBackObj& a, const TBackObj& b) {
        return !a.IsBackObjDifferent(b);
    };
    const auto pointee = [](const auto& object) -> const TBackObj& { return *object; };
    return !std::ranges::equal(objects, other.objects, isSame, pointee, pointee) ||
           !std::ranges::equal(away, other.away, isSame);
}

bool SIM_BackObjList::FindExts(RectInfo& rect) const {
    bool found = false;
    for (const auto& object : objects) {
        if (object->mBackObjHide) continue;
        const RectInfo one = object->GetBackObjRect();
        if (!found) rect = one;
        found = true;
        rect.L = std::min(rect.L, one.L);
        rect.t = std::max(rect.t, one.t);
        rect.r = std::max(rect.r, one.r);
        rect.b = std::min(rect.b, one.b);
    }
    return found;
}

void SIM_BackObjList::ConvertUnits(bool toMetric, double factor) {
    for (const auto& object : objects) object->ConvertUnits(toMetric, factor);
    for (TBackObj& object : away) object.ConvertUnits(toMetric, factor);
}

// ---- the section of the side settings file ----

namespace {

using namespace BackInfo;

std::string EntryKey(int index) {
    return "BackInfo" + IntToAnsiStr(index);
}

std::string GeneralText(double value) {
    char text[40];
    const auto end =
        std::to_chars(text, text + sizeof text, value, std::chars_format::general, 15).ptr;
    return {text, end};
}

std::string EntryText(const TBackObj& object, const std::filesystem::path& folder) {
    std::string text =
        IntToAnsiStr(object.mBackObjType) + ';' + StoredPath(object.mBackObjFilename, folder) + ';';
    for (const double side :
         {object.mBackObjLeft, object.mBackObjTop, object.mBackObjRight, object.mBackObjBottom})
        text += FloatToStrFixed(2, side) + ';';
    for (const double size : {object.mFeetPerPixelX, object.mFeetPerPixelY})
        text += FloatToStrFixed(7, size) + ';';
    text += IntToAnsiStr(object.mBackObjColor) + ';' + IntToAnsiStr(object.mBackObjHide) + ';';
    for (const double degrees : {object.mBackObjPoint1Lat, object.mBackObjPoint1Lon,
                                 object.mBackObjPoint2Lat, object.mBackObjPoint2Lon})
        text += GeneralText(degrees) + ';';
    return text;
}

double PixelSize(const std::string& text) {
    const double size = std::abs(StrToFloatLoose(text));
    return size > 15000 ? 1 : size;
}

TBackObj ParseEntry(const std::vector<std::string>& fields) {
    const auto edge = [&](Field field) {
        return std::clamp<double>(StrToFloatLoose(fields[field]), -kWorldLimit, kWorldLimit);
    };
    const auto number = [&](Field field) { return StrToFloatLoose(fields[field]); };
    TBackObj object;
    object.mBackObjType = static_cast<eBackType>(std::clamp(StrToIntLoose(fields[Kind]), 0, 2));
    object.mBackObjLeft = edge(Left);
    object.mBackObjTop = edge(Top);
    object.mBackObjRight = edge(Right);
    object.mBackObjBottom = edge(Bottom);
    if (object.mBackObjRight < object.mBackObjLeft)
        object.mBackObjRight = 2 * object.mBackObjLeft - object.mBackObjRight;
    if (object.mBackObjBottom > object.mBackObjTop)
        object.mBackObjBottom = 2 * object.mBackObjTop - object.mBackObjBottom;
    object.mFeetPerPixelX = PixelSize(fields[PixelX]);
    object.mFeetPerPixelY = PixelSize(fields[PixelY]);
    object.mBackObjColor = StrToIntLoose(fields[Color]);
    object.mBackObjHide = StrToIntLoose(fields[Hidden]) != 0;
    if (!fields[Lat1].empty()) {
        object.mBackObjPoint1Lat = number(Lat1);
        object.mBackObjPoint1Lon = number(Lon1);
        object.mBackObjPoint2Lat = number(Lat2);
        object.mBackObjPoint2Lon = number(Lon2);
    }
    return object;
}

} // namespace

void SIM_BackObjList::ReadFromSTX(const IniFile& settings, const std::string& section,
                                  INetworkHost& log, MapTiles tiles) {
    Clear();
    const std::filesystem::path folder = settings.FileName().parent_path();
    const int count = settings.ReadInteger(section, "Number");
    for (int i = 0; i < count && settings.ValueExists(section, EntryKey(i)); ++i) {
        const std::vector<std::string> fields =
            SplitEntry(settings.ReadString(section, EntryKey(i)));
        const std::string name = fields[File].substr(fields[File].find_last_of("/\\") + 1);
        const bool isTile = std::filesystem::path(name).extension().string().size() < 2;
        if (isTile && tiles == MapTiles::Skip) continue;
        TBackObj object = ParseEntry(fields);
        object.mBackObjFilename = ResolveStoredPath(fields[File], folder);
        if (std::error_code ignored;
            !std::filesystem::is_regular_file(object.mBackObjFilename, ignored)) {
            object.mBackObjFilename = PathAsWritten(fields[File]);
            const std::string shown = object.mBackObjFilename.lexically_normal().string();
            if (!isTile) // those are fetched anew
                log.Log("Back", "Background file " + FromDisplay(shown) + " not found.");
            away.push_back(object);
            continue;
        }
        object.mBackObjID = Count();
        AddBackObj() = object;
    }
}

bool SIM_BackObjList::WriteToSTX(IniFile& settings, const std::string& section) const {
    const std::filesystem::path folder = settings.FileName().parent_path();
    IniFile::Batch batch(settings);
    settings.EraseSection(section);
    settings.WriteInteger(section, "Number", Count() + static_cast<int>(away.size()));
    int index = 0;
    for (const auto& object : objects)
        settings.WriteString(section, EntryKey(index++), EntryText(*object, folder));
    for (const TBackObj& object : away)
        settings.WriteString(section, EntryKey(index++), EntryText(object, folder));
    return batch.Finish();
}
