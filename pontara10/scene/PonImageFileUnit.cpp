#include "PonImageFileUnit.h"

namespace {
constexpr int layerWithoutPolygons = 6;
}

bool SIM_SceneFile::IsShown(SceneRef layer) const {
    const std::size_t item = layer.no & 127;
    if (item >= visibleItems.size()) ThrowRangeError("map item");
    return visibleItems[item];
}

void SIM_SceneFile::WriteHeader(SceneRecordType type, std::size_t size) {
    const TImageData header{type, Narrow<int16_t>(size)};
    strm(&header, sizeof header);
}

template <typename Record>
void SIM_SceneFile::Write(const Record& record, std::initializer_list<std::string_view> texts) {
    std::size_t size = sizeof record;
    for (std::string_view text : texts) size += sizeof(int16_t) + text.size();
    WriteHeader(Record::type, size);
    strm(&record, sizeof record);
    for (std::string_view text : texts) {
        const auto length = Narrow<int16_t>(text.size());
        strm(&length, sizeof length);
        if (length > 0) strm(text.data(), length);
    }
}

void SIM_SceneFile::WritePoints(SceneRecordType type, const ScenePointsRecord& record,
                                std::span<const PointInfo> points) {
    WriteHeader(type, sizeof record + points.size_bytes());
    strm(&record, sizeof record);
    if (!points.empty()) strm(points.data(), static_cast<int>(points.size_bytes()));
}

SIM_SceneFile::~SIM_SceneFile() {
    if (hasEndRecord) WriteHeader(SceneRecordType::End, 0);
}

SceneRef SIM_SceneFile::CreateAddLayer(std::string_view str, Colour nColor) {
    Write(SceneLayerRecord{nLays, nColor}, {str});
    return SceneRef(nLays++);
}

SceneRef SIM_SceneFile::CreateAddStyle(std::string_view szName, int nHeight,
                                       std::string_view szFont, bool a_bItal, bool a_bBold) {
    Write(SceneStyleRecord{nHeight, a_bItal, a_bBold}, {szName, szFont});
    return SceneRef(nStyles++);
}

SIM_ListItem* SIM_SceneFile::AddCircle(SceneRef pLay, const PointInfo& rPI, int nRad, int nWidth,
                                       Colour crFill) {
    AddCircle3D(pLay, rPI, {rPI.x, rPI.y, AddChk(rPI.z, std::max(nWidth, 1))}, nRad, nWidth,
                crFill);
    return nullptr;
}

void SIM_SceneFile::AddCircle3D(SceneRef pLay, const PointInfo& pt1, const PointInfo& pt2, int nRad,
                                int nWidth, Colour crFill) {
    if (IsShown(pLay)) Write(SceneCircleRecord{pLay.no, pt1, pt2, nRad, nWidth, crFill});
}

SIM_ListItem* SIM_SceneFile::AddLine(SceneRef lay, Colour clr, int wid, const PointInfo& pi1,
                                     const PointInfo& pi2) {
    if (IsShown(lay)) Write(SceneLineRecord{lay.no, clr, wid, {pi1, pi2}});
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddArc(SceneRef lay, Colour clr, int wid, int rad,
                                    const PointInfo& ptCent, const PointInfo& pt1,
                                    const PointInfo& pt2) {
    if (IsShown(lay)) Write(SceneArcRecord{lay.no, clr, wid, rad, ptCent, {pt1, pt2}});
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddQuad(SceneRef lay, Colour clr, std::span<const PointInfo, 4> pts) {
    if (IsShown(lay)) Write(SceneQuadRecord{lay.no, clr, 0, {pts[0], pts[2], pts[3], pts[1]}});
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddPolygon(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                        int nPts) {
    if (IsShown(lay) && lay.no != layerWithoutPolygons)
        WritePoints(SceneRecordType::Polygon, {lay.no, clr, 0, nPts, false},
                    FirstPoints(pts, nPts));
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddPolyline(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                         int nPts, int wid, bool bClosed) {
    if (IsShown(lay))
        WritePoints(SceneRecordType::Polyline, {lay.no, clr, wid, nPts, bClosed},
                    FirstPoints(pts, nPts));
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddText(SceneRef lay, SceneRef Sty, Colour cl, const PointInfo& pi,
                                     int nAng, std::string_view szNme, int htNames, int nAlign,
                                     Colour crBack) {
    Write(SceneTextRecord{lay.no, cl, Sty.no, htNames, nAng, nAlign, crBack, pi}, {szNme});
    return nullptr;
}

SIM_ListItem* SIM_SceneFile::AddBezier(SceneRef lay, Colour clr, int wid, const Bez& a_pts) {
    if (IsShown(lay))
        Write(SceneBezierRecord{lay.no, clr, wid, {a_pts[0], a_pts[1], a_pts[2], a_pts[3]}});
    return nullptr;
}
