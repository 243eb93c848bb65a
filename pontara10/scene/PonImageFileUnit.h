#pragma once
#include "PonDXFUnit.h"
#include "SceneRecords.h"
#include <functional>

// Takes the drawing operations of a scene and writes each as a record (SceneRecords.h) instead of
// keeping an item. Layers and styles are the numbers that its own CreateAddLayer and CreateAddStyle
// answer.
class SIM_SceneFile : public SIM_Scene {
public:
    using Sink = std::function<void(const void* bytes, int count)>;

    // visibleItems: the map items that are switched on; layer n belongs to item n. What is switched
    // off is not written, except texts. A record that would exceed 32767 bytes throws RangeError.
    SIM_SceneFile(Sink strm, std::span<const bool> visibleItems)
        : strm(std::move(strm)), visibleItems(visibleItems) {}
    ~SIM_SceneFile() override; // writes the record that ends the drawing

    SIM_SceneFile* AsSceneFile() override { return this; }
    SceneRef CreateAddLayer(std::string_view str, Colour nColor) override;
    SceneRef CreateAddStyle(std::string_view szName, int nHeight, std::string_view szFont,
                            bool a_bItal, bool a_bBold) override;
    SIM_ListItem* AddCircle(SceneRef pLay, const PointInfo& rPI, int nRad, int nWidth,
                            Colour crFill) override;
    SIM_ListItem* AddLine(SceneRef lay, Colour clr, int wid, const PointInfo& pi1,
                          const PointInfo& pi2) override;
    SIM_ListItem* AddArc(SceneRef lay, Colour clr, int wid, int rad, const PointInfo& ptCent,
                         const PointInfo& pt1, const PointInfo& pt2) override;
    SIM_ListItem* AddQuad(SceneRef lay, Colour clr, std::span<const PointInfo, 4> pts) override;
    SIM_ListItem* AddPolygon(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                             int nPts) override;
    SIM_ListItem* AddBackgroundPolygon(SceneRef, Colour, std::span<const PointInfo>, int) override {
        return nullptr;
    }
    SIM_ListItem* AddText(SceneRef lay, SceneRef Sty, Colour cl, const PointInfo& pi, int nAng,
                          std::string_view szNme, int htNames, int nAlign, Colour crBack) override;
    SIM_ListItem* AddPolyline(SceneRef lay, Colour clr, std::span<const PointInfo> pts, int nPts,
                              int wid, bool bClosed) override;
    SIM_ListItem* AddBezier(SceneRef lay, Colour clr, int wid, const Bez& a_pts) override;

    // A disc that faces from the first point to the second, such as a signal's lamp.
    void AddCircle3D(SceneRef pLay, const PointInfo& pt1, const PointInfo& pt2, int nRad,
                     int nWidth, Colour crFill);

protected:
    bool hasEndRecord = true;

private:
    bool IsShown(SceneRef layer) const;
    template <typename Record>
    void Write(const Record& record, std::initializer_list<std::string_view> texts = {});
    void WritePoints(SceneRecordType type, const ScenePointsRecord& record,
                     std::span<const PointInfo> points);
    void WriteHeader(SceneRecordType type, std::size_t size);

    Sink strm;
    std::span<const bool> visibleItems;
    int16_t nLays = 0;
    int32_t nStyles = 0;
};

// The same records as part of a history record, which ends by its own size. The sink is the history
// manager's AddRecord0.
class DImageHistory : public SIM_SceneFile {
public:
    DImageHistory(Sink hist, std::span<const bool> visibleItems)
        : SIM_SceneFile(std::move(hist), visibleItems) {
        hasEndRecord = false;
    }
};
