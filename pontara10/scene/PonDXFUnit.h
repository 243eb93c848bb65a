#pragma once
#include "PonDXFEntsUnit.h"
#include <filesystem>
#include <memory>
#include <string>
#include <vector>

class SIM_SceneFile;

// A layer or a text style of a drawing: an object in a scene, a number in a record writer.
struct SceneRef {
    SceneRef() = default;
    SceneRef(SIM_ListItem* item) : item(item) {}
    explicit SceneRef(int32_t no) : no(no) {}
    explicit operator bool() const { return item || no >= 0; }

    SIM_ListItem* item = nullptr;
    int32_t no = -1;
};

// What a list takes from a file. An item of another kind is left out, or shows that the list's end
// was forgotten.
enum class ListContent : uint8_t {
    Items,
    Layers,
    Styles,
    Blocks,
    BlockItems,
    Vertices,
    Attributes
};
bool Accepts(ListContent content, char entityType);
bool EndsAtOthers(ListContent content);

// Neighbours in a scene's list are neighbours on the map, so most of a large scene can be passed
// over in stretches of items whose common box misses the window. Items are measured when they are
// first painted and stay where they are from then on.
class SceneStretches {
public:
    void Paint(const SIM_List& list, SIM_Canvas& canvas);
    RectInfo Measure(const SIM_List& list); // the box of all

private:
    struct Stretch {
        const SIM_ListItem* first;
        int count;
        RectInfo box;
    };
    void MeasureNewItems(const SIM_List& list);

    std::vector<Stretch> stretches;
    const SIM_ListItem* last = nullptr; // measured
};

// A drawing in memory. The eleven virtual operations are how everything on the map describes
// itself; a record writer answers them too (SIM_SceneFile). Points are world units, `clr` may be
// LayerColour, angles are whole degrees. Arcs run counter-clockwise; the points of a quadrilateral
// are the two ends of a strip, 0 and 1, then 2 and 3.
class SIM_Scene {
public:
    SIM_Scene() = default;
    virtual ~SIM_Scene();
    SIM_Scene(const SIM_Scene&) = delete;
    SIM_Scene& operator=(const SIM_Scene&) = delete;

    virtual SceneRef CreateAddLayer(std::string_view str, Colour nColor);
    virtual SceneRef CreateAddStyle(std::string_view szName, int nHeight, std::string_view szFont,
                                    bool a_bItal, bool a_bBold);
    virtual SIM_ListItem* AddCircle(SceneRef pLay, const PointInfo& rPI, int nRad, int nWidth,
                                    Colour crFill);
    virtual SIM_ListItem* AddLine(SceneRef lay, Colour clr, int wid, const PointInfo& pi1,
                                  const PointInfo& pi2);
    virtual SIM_ListItem* AddArc(SceneRef lay, Colour clr, int wid, int rad,
                                 const PointInfo& ptCent, const PointInfo& pt1,
                                 const PointInfo& pt2);
    virtual SIM_ListItem* AddQuad(SceneRef lay, Colour clr, std::span<const PointInfo, 4> pts);
    virtual SIM_ListItem* AddPolygon(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                     int nPts);
    virtual SIM_ListItem* AddBackgroundPolygon(SceneRef lay, Colour clr,
                                               std::span<const PointInfo> pts, int nPts);
    virtual SIM_ListItem* AddText(SceneRef lay, SceneRef Sty, Colour cl, const PointInfo& pi,
                                  int nAng, std::string_view szNme, int htNames, int nAlign,
                                  Colour crBack);
    virtual SIM_ListItem* AddPolyline(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                      int nPts, int wid, bool bClosed);
    virtual SIM_ListItem* AddBezier(SceneRef lay, Colour clr, int wid, const Bez& a_pts);

    // The record writer behind these operations, for what is drawn otherwise in three dimensions;
    // none for a scene.
    virtual SIM_SceneFile* AsSceneFile() { return nullptr; }

    // Lines, arcs, quadrilaterals and Beziers without a layer go to this one.
    void SetLayer(DLayer* lay) { activeLayer = lay; }

    // The first of that name; made when there is none.
    DLayer* GetLayer(std::string_view szLay);
    DTextStyle* GetTextStyle(std::string_view szStyle);
    DBlock* GetBlock(std::string_view szBlock);
    DLayer* GetLayerByNumb(int nInt) const;
    int GetNumbForLayer(const DLayer* pLay) const;

    // false, and all 0, for a scene that shows nothing
    virtual bool FindSceneExtent(RectInfo& ri) const;
    virtual void PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                            Colour bkErase) const;

    // The drawing that old network files carry inside; false when it is cut short.
    bool ReadScene(DBufferedFile& pFile);
    // true when the file ended
    bool ReadSection(DBufferedFile& pFile, SIM_List& el, ListContent content);
    int Read16or32(DBufferedFile& pFile) const; // as the drawing's form has it
    void ReadPoints(DBufferedFile& pFile, std::span<PointInfo> points) const;
    void ReadBox(DBufferedFile& pFile, RectInfo& box) const;

    TDisposalHeap& GetHeap() { return pHeap; }
    DLayer* FirstLayer() const { return static_cast<DLayer*>(mSceneLayerList.mFirstListItem); }
    DTextStyle* FirstStyle() const {
        return static_cast<DTextStyle*>(mSceneTextStylesList.mFirstListItem);
    }
    SIM_SceneListItem* FirstSceneItem() const {
        return static_cast<SIM_SceneListItem*>(mSceneItemsList.mFirstListItem);
    }

    // A new item in this scene's memory.
    template <typename Item, typename... Arguments> Item* Make(Arguments&&... arguments) {
        static_assert(std::is_trivially_destructible_v<Item>, "scene items are never destructed");
        DisposalHeapUse use(*itemHeap);
        return new Item(std::forward<Arguments>(arguments)...);
    }

    // RangeError when there are fewer.
    static std::span<const PointInfo> FirstPoints(std::span<const PointInfo> pts, int nPts) {
        if (nPts < 0 || static_cast<std::size_t>(nPts) > pts.size()) ThrowRangeError("points");
        return pts.first(nPts);
    }

    // once all blocks stand: leaves out the inserts whose drawing would never end
    void LimitInserts();

protected:
    void AddToList(SIM_SceneListItem* item, SIM_List& el, ListContent content);

private:
    DLayer* LayerOrActive(SceneRef lay) const;
    SIM_ListItem* AddItem(SIM_SceneListItem* item, Colour clr);

    TDisposalHeap pHeap;

protected:
    TDisposalHeap* itemHeap = &pHeap; // of new items

public:
    SIM_List mSceneItemsList;
    SIM_List mSceneBackgroundList; // drawn before all others
    SIM_List mSceneLayerList;
    SIM_List mSceneBlocksList;
    SIM_List mSceneTextStylesList;
    DLayer* activeLayer = nullptr;
    int32_t mSceneExtentKnownFlag = 0; // sides that a file gave: 1 left, 2 bottom, 4 right, 8 top
    RectInfo mSceneKnownExtent;
    bool b16Bit = false; // reading a drawing of the old short form

private:
    int nestedSections = 0;
    mutable SceneStretches itemStretches, backgroundStretches;
};

// of the visible items; false, and all 0, when there are none
bool FindListExtent(const SIM_List& items, RectInfo& ri);

// The scene of a background file.
class SIM_BackScene : public SIM_Scene {
public:
    // These answer 0, or -1 when the file can't be opened. An item with a number beyond 32 bits is
    // left out, and a DXF file answers -1 for it in the end; in a shapefile it throws an
    // ArithmeticError that ends the reading. What was read stays.
    int DXFIn(const std::filesystem::path& szFile, int a_nPrec);
    // -1 also when it can't be written whole
    int DXFOut(const std::filesystem::path& szFile, int a_nPrec);
    int GISIn(const std::filesystem::path& szFile, double scale, Colour color);
    // a shapefile whose coordinates are no lengths
    static bool IsInDegrees(const std::filesystem::path& shapeFile);

    void DXFReadEnts(DDXFFile& dfile, SIM_List& el, std::string_view endName,
                     ListContent content = ListContent::Items);

    int GetPrec() const { return mSceneCoorPrecision; }
    int GetPrecMult() const { return nPrecMult; }

private:
    void SetPrec(int digits);
    void ReadHeader(DDXFFile& dfile);
    void ReadExtent(DDXFFile& dfile, int32_t& x, int xFlag, int32_t& y, int yFlag);
    void ReadTables(DDXFFile& dfile);
    void ReadBlocks(DDXFFile& dfile);
    void WriteTable(DDXFFile& dfile, std::string_view name, const SIM_List& entries);

    // decimal digits of DXF coordinates kept in world units, 0 to 4
    int32_t mSceneCoorPrecision = 0;
    int32_t nPrecMult = 1;
    bool itemsLeftOut = false;
};
