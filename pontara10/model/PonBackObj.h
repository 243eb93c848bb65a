#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class SettingsStore;
class SIM_BackScene;
struct RectInfo;

enum eBackType { btDXF, btSHP, btJPEG };

// What lies under a network: a drawing, a shapefile or a georeferenced picture. Its rectangle is in network units with
// top above bottom. What was read of it for painting is shared by its copies.
struct TBackObj {
    double mBackObjLeft = 0, mBackObjTop = 0, mBackObjRight = 0, mBackObjBottom = 0;
    double mFeetPerPixelX = 0, mFeetPerPixelY = 0;             // network units per picture pixel
    double mBackObjPoint1Lon = 1000, mBackObjPoint1Lat = 1000; // degrees; 1000 is not set
    double mBackObjPoint2Lon = 1000, mBackObjPoint2Lat = 1000;
    int32_t mBackObjID = 0;
    int32_t mBackObjColor = 0;
    std::string mBackObjFilename;
    bool mBackObjHide = false;
    eBackType mBackObjType = btDXF;
    std::shared_ptr<SIM_BackScene> mBackObjScene;

    bool IsBing() const; // a map tile: a file without extension that has geographic points
    bool IsBackObjDifferent(const TBackObj& other) const;
};

class SIM_BackObjList {
public:
    int Count() const { return static_cast<int>(objects.size()); }
    bool Empty() const { return objects.empty(); }
    void Clear() { objects.clear(); }
    TBackObj& AddBackObj();
    TBackObj& GetBackObj(int index) { return *objects.at(static_cast<std::size_t>(index)); }
    const TBackObj& GetBackObj(int index) const { return *objects.at(static_cast<std::size_t>(index)); }
    TBackObj& GetOrAddBackObj(const std::string& file);
    void Remove(int index);
    void Assign(const SIM_BackObjList& other);
    bool IsChanged(const SIM_BackObjList& other) const;
    bool FindExts(RectInfo& rect) const; // false and untouched when nothing is visible

    void ReadFromSTX(SettingsStore& settings, const std::string& section);
    void WriteToSTX(SettingsStore& settings, const std::string& section) const;

private:
    std::vector<std::unique_ptr<TBackObj>> objects;
};
