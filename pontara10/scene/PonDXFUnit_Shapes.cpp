#include "Geography.h"
#include "PonDXFUnit.h"
#include <cstdlib>
#include <fstream>
#include <shapefil.h>

namespace {

constexpr int thinning = 2; // a vertex this close to the last one kept adds nothing

struct ShapeFileCloser {
    void operator()(SHPInfo* file) const { SHPClose(file); }
};
struct ShapeDestroyer {
    void operator()(SHPObject* shape) const { SHPDestroyObject(shape); }
};

int Apart(const PointInfo& a, const PointInfo& b) {
    return AddChk(std::abs(SubChk(a.x, b.x)), std::abs(SubChk(a.y, b.y)));
}

void AddShape(DPolyline& line, const SHPObject& shape, double scale) {
    PointInfo kept;
    for (int i = 0; i < shape.nVertices; ++i) {
        const PointInfo point{Round(scale * shape.padfX[i]), Round(scale * shape.padfY[i]), 0};
        const bool isEnd = i == 0 || i == shape.nVertices - 1;
        if (!isEnd && Apart(point, kept) <= thinning) continue;
        line.AddVertex(point);
        kept = point;
    }
}

} // namespace

// Its projection file tells, where there is one.
bool SIM_BackScene::IsInDegrees(const std::filesystem::path& shapeFile) {
    std::string projection;
    std::getline(std::ifstream(std::filesystem::path(shapeFile).replace_extension(".prj")),
                 projection);
    if (!projection.empty())
        return projection.starts_with("GEOG") || projection.starts_with("GEOD");

    const std::unique_ptr<SHPInfo, ShapeFileCloser> file(SHPOpen(shapeFile.c_str(), "rb"));
    if (!file) return false;
    double least[4] = {}, most[4] = {};
    SHPGetInfo(file.get(), nullptr, nullptr, least, most);
    CoordinateCheck coordinates;
    coordinates.Add(least[0], least[1]);
    coordinates.Add(most[0], most[1]);
    return coordinates.AreDegrees();
}

int SIM_BackScene::GISIn(const std::filesystem::path& szFile, double scale, Colour color) {
    const std::unique_ptr<SHPInfo, ShapeFileCloser> file(SHPOpen(szFile.c_str(), "rb"));
    if (!file) return -1;
    int count = 0, type = 0;
    double least[4] = {}, most[4] = {};
    SHPGetInfo(file.get(), &count, &type, least, most);
    mSceneKnownExtent.L = Round(scale * least[0]);
    mSceneKnownExtent.b = Round(scale * least[1]);
    mSceneKnownExtent.r = Round(scale * most[0]);
    mSceneKnownExtent.t = Round(scale * most[1]);
    mSceneExtentKnownFlag = 15;

    const SceneRef layer = CreateAddLayer("GIS", color);
    const DisposalHeapUse use(GetHeap());
    for (int i = 0; i < count; ++i) {
        const std::unique_ptr<SHPObject, ShapeDestroyer> shape(SHPReadObject(file.get(), i));
        if (!shape) continue; // damaged
        auto* line = static_cast<DPolyline*>(AddPolyline(layer, LayerColour, {}, 0, 0, false));
        AddShape(*line, *shape, scale);
    }
    return 0;
}
