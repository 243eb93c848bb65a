#pragma once
#include "PonPoints.h"
#include <cstdint>
#include <filesystem>
#include <memory>
#include <vector>

class INetworkHost;
class IniFile;
class SIM_BackScene;
struct RectInfo;

enum eBackType { btDXF, btSHP, btJPEG };

constexpr double kNoDegrees = 1000; // a geographic coordinate that is not set

// What lies under a network: a drawing, a shapefile or a georeferenced picture. Its rectangle is in
// network units with top above bottom. What was read of it for painting is shared by its copies.
struct TBackObj {
    double mBackObjLeft = 0, mBackObjTop = 0, mBackObjRight = 0, mBackObjBottom = 0;
    // Network units per pixel of a picture, or per unit of a drawing's or shapefile's own
    // coordinates. These are 0 as long as they are the network's: feet or metres.
    double mFeetPerPixelX = 0, mFeetPerPixelY = 0;
    // two corners, in degrees
    double mBackObjPoint1Lon = kNoDegrees, mBackObjPoint1Lat = kNoDegrees;
    double mBackObjPoint2Lon = kNoDegrees, mBackObjPoint2Lat = kNoDegrees;
    int32_t mBackObjID = 0;
    int32_t mBackObjColor = 0;
    std::filesystem::path mBackObjFilename;
    bool mBackObjHide = false;
    eBackType mBackObjType = btDXF;
    std::shared_ptr<SIM_BackScene> mBackObjScene;
    double mSceneUnit = 1; // of the scene, in network units

    bool IsBing() const; // a map tile: a file without extension that has geographic points
    bool IsBackObjDifferent(const TBackObj& other) const;
    RectInfo GetBackObjRect() const; // in whole network units

    // A picture, with its two geographic corners where they are known.
    void SetBackObjBitmap(double left, double top, double right, double bottom,
                          double feetPerPixelX, double feetPerPixelY,
                          const SIM_LatLon& point1 = {kNoDegrees, kNoDegrees},
                          const SIM_LatLon& point2 = {kNoDegrees, kNoDegrees});
    void SetBackObjPosition(int pixelsWide, int pixelsHigh, double left, double top,
                            double feetPerPixelX, double feetPerPixelY);
    void SetColor(int32_t color); // a shapefile is read again in its new colour
    void ReadBackObjFromDXF(bool metric);
    void ReadBackObjFromSHP(bool metric, const char* logCategory = "SHP");
    void ExtendBackObjToBackScene(); // the rectangle becomes that of what was read
    void ConvertUnits(bool toMetric, double factor);

private:
    double UnitOfFile(bool metric) const;
};

enum class MapTiles { Skip, Keep }; // skipped where the download brings them back

class SIM_BackObjList {
public:
    int Count() const { return static_cast<int>(objects.size()); }
    bool Empty() const { return objects.empty(); }
    void Clear();
    TBackObj& AddBackObj();
    TBackObj& GetBackObj(int index) { return *objects.at(static_cast<std::size_t>(index)); }
    const TBackObj& GetBackObj(int index) const {
        return *objects.at(static_cast<std::size_t>(index));
    }
    TBackObj& GetOrAddBackObj(const std::filesystem::path& file);
    void Remove(int index) { objects.erase(objects.begin() + index); }
    void Assign(const SIM_BackObjList& other);
    bool IsChanged(const SIM_BackObjList& other) const;
    // of all that is visible; false and untouched when nothing is
    bool FindExts(RectInfo& rect) const;

    void ConvertUnits(bool toMetric, double factor);

    // An entry whose file is not found is logged and stays out of the list, but is written again:
    // its disk may come back.
    void ReadFromSTX(const IniFile& settings, const std::string& section, INetworkHost& log,
                     MapTiles tiles = MapTiles::Skip);
    bool WriteToSTX(IniFile& settings, const std::string& section) const;

    std::vector<TBackObj> away; // whose files were not found

private:
    std::vector<std::unique_ptr<TBackObj>> objects;
};
