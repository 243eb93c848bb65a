// The map settings in the side file of a network.
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "IniFile.h"
#include "PonNetworkTerrain.h"

namespace {

constexpr const char* kSection = "QLMap60";
constexpr int kNoColour = -99;
constexpr int kLargestSize = 31000; // beyond all that the map settings offer

std::string Key(const char* name, int number) {
    return name + std::to_string(number);
}
std::string ColourKey(const char* name, int row, int number) {
    return name + std::to_string(row) + "x" + std::to_string(number);
}
std::string SizeKey(int item, bool metric) {
    return Key("Size", metric ? 20 + item : item);
}

// The colours of the file by their keys' names: (name, first number, colours of one row)
template <typename Settings, typename Action>
void ForEachColour(Settings& settings, Action action) {
    const auto row = [&](const char* name, int j, auto& colours) {
        for (int i = colours.first; i <= colours.last; ++i)
            action(ColourKey(name, j, i), colours[i]);
    };
    for (const int j : {0, 1}) {
        row("Color6_", j, settings.colours[j]);
        row("VehColor6_", j, settings.vehicleColours[j]);
        row("stColor6_", j, settings.congestionColours[j]);
    }
}

IniFile Written(const MapSettings& settings, bool metric) {
    IniFile inMemory;
    settings.Write(inMemory, metric);
    return inMemory;
}

} // namespace

void MapSettings::Read(const IniFile& file, bool metric) {
    UseBuiltIn(metric);
    const auto integer = [&](const std::string& key, auto& value) {
        value = static_cast<std::remove_reference_t<decltype(value)>>(
            file.ReadInteger(kSection, key, value));
    };
    const auto radiusOr = [&](const char* key, int16_t otherwise) {
        const int value = file.ReadInteger(kSection, key, otherwise);
        return value == static_cast<int16_t>(value) ? static_cast<int16_t>(value) : otherwise;
    };
    // Coordinates are written as real numbers.
    const auto coordinate = [&](const char* key, int32_t otherwise) {
        const double value = file.ReadFloat(kSection, key, otherwise);
        return std::abs(value) <= kNoPoint ? Round(value) : otherwise;
    };
    bitmapVisible = file.ReadBool(kSection, "ShownBitmap", bitmapVisible);
    tileZoom = static_cast<SIM_BingMapZoomEnum>(
        std::clamp(file.ReadInteger(kSection, "BingZoom"), 0, int{BING_ZOOM_LOW}));
    integer("SaveMapZoom", saveMapZoom);
    integer("ShowMapZoom", showMapZoom);
    anchorLatLon = {file.ReadFloat(kSection, "BingAnchorLatitude", 1000),
                    file.ReadFloat(kSection, "BingAnchorLongitude", 1000)};
    anchorPoint = {coordinate("BingAnchorX", kNoPoint), coordinate("BingAnchorY", kNoPoint)};
    for (int i = 0; i < miCount; ++i) {
        visible[i] = file.ReadBool(kSection, Key("Shown", i), visible[i]);
        const int size = file.ReadInteger(kSection, SizeKey(i, metric), sizes[i]);
        if (size >= 0 && size <= kLargestSize) sizes[i] = size;
    }
    ForEachColour(*this, [&](const std::string& key, Colour& colour) {
        const int stored = file.ReadInteger(kSection, key, kNoColour);
        if (stored != kNoColour) colour = stored;
    });
    integer("Sigs", signalPlacement);
    integer("VehVol", vehicleColourScheme);
    turnSignals = file.ReadInteger(kSection, "VehSignal") != 0;
    radius = radiusOr("IntRad", radius);
    radiusUnsignalised = radiusOr("IntRadU", radiusUnsignalised);
    dirty = false;
}

void MapSettings::Write(IniFile& file, bool metric) const {
    file.WriteInteger(kSection, "InUse", 1);
    file.WriteBool(kSection, "ShownBitmap", bitmapVisible);
    file.WriteInteger(kSection, "BingZoom", tileZoom);
    file.WriteInteger(kSection, "SaveMapZoom", saveMapZoom);
    file.WriteInteger(kSection, "ShowMapZoom", showMapZoom);
    if (AnchorLatLonValid()) {
        file.WriteFloat(kSection, "BingAnchorLatitude", anchorLatLon.Latitude);
        file.WriteFloat(kSection, "BingAnchorLongitude", anchorLatLon.Longitude);
    }
    if (AnchorPointValid()) {
        file.WriteInteger(kSection, "BingAnchorX", anchorPoint.x);
        file.WriteInteger(kSection, "BingAnchorY", anchorPoint.y);
    }
    for (int i = 0; i < miCount; ++i) {
        file.WriteBool(kSection, Key("Shown", i), visible[i]);
        file.WriteInteger(kSection, SizeKey(i, metric), sizes[i]);
    }
    ForEachColour(*this, [&](const std::string& key, const Colour& colour) {
        file.WriteInteger(kSection, key, colour);
    });
    file.WriteInteger(kSection, "VehVol", vehicleColourScheme);
    file.WriteInteger(kSection, "VehSignal", turnSignals);
    file.WriteInteger(kSection, "IntRad", radius);
    file.WriteInteger(kSection, "IntRadU", radiusUnsignalised);
}

void SIM_NetworkTerrain::LoadMapSettingsFromINI() {
    const std::filesystem::path& network = mNetwork->NetworkFileName;
    IniFile own = mNetwork->CreateNetIniFileObject();
    // A former version kept those of "Elm.tf" in "Elm.sim".
    if (!own.SectionExists(kSection) && SameText(network.extension().string(), ".tf"))
        own = IniFile(std::filesystem::path(network).replace_extension(".sim"));
    if (network.empty() || !own.SectionExists(kSection))
        UpdateToMapDefaults(); // a network that came without its settings looks like a new one
    else
        settings.Read(own, NetIsMetric());
    mStoredSettings = Written(settings, NetIsMetric());
}

void SIM_NetworkTerrain::UpdateToMapDefaults() {
    settings.Read(TCNetwork::NetDefaultsIniFile(), NetIsMetric());
    settings.dirty = true;
}

// Another window may have changed other settings of the same network since they were read here, so
// only those that were changed here are written. A network's new file gets all.
void SIM_NetworkTerrain::SaveMapSettings(const std::filesystem::path& network) {
    try {
        IniFile file(TCNetwork::SideSettingsPath(network));
        const bool all = !file.SectionExists(kSection);
        if (!all && !settings.dirty) return;
        const IniFile now = Written(settings, NetIsMetric());
        IniFile::Batch batch(file);
        for (const std::string& key : now.ReadSection(kSection))
            if (const std::string value = now.ReadString(kSection, key);
                all || value != mStoredSettings.ReadString(kSection, key))
                file.WriteString(kSection, key, value);
        if (!batch.Finish()) throw std::runtime_error(file.Error());
        mStoredSettings = now;
        settings.dirty = false;
    } catch (std::exception& e) {
        RaisePreparedException(e, "SIM_NetworkTerrain.SaveMapSettings", elCritical, "Main");
    }
}
