#pragma once
#include "IntegerGeometry.h"
#include "PonDHeapUnit.h"
#include <span>

class DBufferedFile;
class DDXFFile;
class DVariant;
class SIM_BackScene;
class SIM_Canvas;
class SIM_Scene;
struct DFontDefn;
class DLayer;

inline constexpr Colour LayerColour = -2; // an item in the colour of its layer

RectInfo EmptyBox(); // to be widened
void Widen(RectInfo& rri, const PointInfo& point);
void WidenToAll(RectInfo& rri);

// Where the items of a block land: scaled, turned, moved, then the same by the enclosing insert.
class DTranslator {
public:
    DTranslator(int a_nScale100, const PointInfo& a_rPt, int a_nAngle,
                const DTranslator* a_pTransNext);
    void TranslatePoints(std::span<PointInfo> pts) const;
    int TranslateRadius(int nDist) const; // widths too
    double Scale() const;
    int TranslateAngle(int a_nAngle) const;
    int Depth() const { return pTransNext ? pTransNext->Depth() + 1 : 1; }

private:
    int32_t nScale100;
    PointInfo ptOffset;
    int32_t nAngle;
    int32_t nCos10000 = 10000, nSin10000 = 0;
    const DTranslator* pTransNext;
};

// Items belong to a heap and are never destructed, so their destructors are neither virtual nor
// needed.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wnon-virtual-dtor"

// What a scene is made of. Coordinates, widths and heights are world units, angles whole degrees
// counter-clockwise.
class SIM_SceneListItem : public SIM_ListItem {
public:
    virtual bool Paint(SIM_Canvas&) const { return false; } // false: nothing drawn
    virtual bool PaintTrans(SIM_Canvas&, const DTranslator&) const { return false; }
    virtual const char* GetClass() const { return "ENTITY"; }
    virtual char GetEntType() const { return 'e'; }
    virtual void ProcessData(SIM_BackScene&, DDXFFile&, int /*nGroup*/, DVariant&) {}
    virtual void ProcessZeroGroup(SIM_BackScene&, DDXFFile& dfile, std::string_view name);
    virtual void FindExtents(RectInfo&) const {} // widens
    // what lies outside need not be painted
    virtual void FindDrawnBox(RectInfo& rri) const { FindExtents(rri); }
    virtual void Translate(const PointInfo&) {}
    virtual bool IsVisible() const;
    // true when the file ended inside the item
    virtual bool ReadDXF(SIM_BackScene& img, DDXFFile& dfile);
    virtual bool DXFWrite(SIM_BackScene&, DDXFFile&) const { return false; }
    virtual void ReadBinary(SIM_Scene& img, DBufferedFile& pFile);

    DLayer* GetLayer() const { return pLayer; }
    void SetLayer(DLayer* lay) { pLayer = lay; }
    Colour GetEntColor() const { return mEntityColor; }
    void SetColor(Colour clr) { mEntityColor = clr; }
    Colour GetColor() const;
    void DXFWriteClassLayCol(DDXFFile& dfile) const;

    DLayer* pLayer = nullptr;
    Colour mEntityColor = LayerColour;
    bool isOnLayout = false; // in a DXF file: a part of a printed sheet, and not of the drawing
};

class DLayer : public SIM_SceneListItem {
public:
    DLayer() = default;
    DLayer(std::string_view szName, Colour a_nColor);
    const char* GetClass() const override { return "LAYER"; }
    char GetEntType() const override { return 'L'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    bool IsVisible() const override { return GetColor() >= 0 && !mLayerIsHidden; }
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    std::string_view GetName() const { return strName.view(); }

    DString strName;
    bool bFrozen = false, mLayerIsHidden = false;
};

class DTextStyle : public SIM_SceneListItem {
public:
    DTextStyle() = default;
    DTextStyle(std::string_view szName, int nHeight, std::string_view szFont, bool a_bItal,
               bool a_bBold);
    const char* GetClass() const override { return "STYLE"; }
    char GetEntType() const override { return 'y'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    std::string_view GetName() const { return strName.view(); }
    int GetHeight() const { return nSize; }
    void GetFontDefn(DFontDefn& font) const;

    DString strName;
    int32_t nSize = 0;
    DString strFont;
    bool bItal = false, bBold = false;
};

class DLine : public SIM_SceneListItem {
public:
    DLine() = default;
    DLine(DLayer* pLay, int a_nWidth, const PointInfo& pt1, const PointInfo& pt2);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "LINE"; }
    char GetEntType() const override { return 'l'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindExtents(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    int32_t nWidth = 0;
    std::array<PointInfo, 2> pts; // start, end
};

class DCircle : public SIM_SceneListItem {
public:
    DCircle() = default;
    DCircle(DLayer* pLay, const PointInfo& rPI, int nRad, int nWid, Colour crFill);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "CIRCLE"; }
    char GetEntType() const override { return 'c'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindExtents(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    PointInfo ptCenter;
    int32_t nRadius = 0, nWidth = 0;
    Colour crFillColor = NoColour;
};

class DArc : public DCircle { // counter-clockwise
public:
    DArc() = default;
    DArc(DLayer* pLay, int rad, int wid, const PointInfo& ptCent, const PointInfo& pt1,
         const PointInfo& pt2);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "ARC"; }
    char GetEntType() const override { return 'a'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    std::array<PointInfo, 2> pts; // start, end
};

class DBezier : public SIM_SceneListItem {
public:
    DBezier() = default;
    DBezier(DLayer* pLay, int wid, const Bez& a_pts);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "BEZIER"; }
    char GetEntType() const override { return 'B'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindDrawnBox(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    int32_t nWidth = 0;
    Bez pts;
};

class DSolid : public SIM_SceneListItem {
public:
    DSolid() = default;
    DSolid(DLayer* pLay, std::span<const PointInfo, 4> a_pts);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "SOLID"; }
    char GetEntType() const override { return 's'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindExtents(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    std::array<PointInfo, 4> ptVerts; // the two ends of a strip: 0 and 1, 2 and 3
};

class DText : public SIM_SceneListItem {
public:
    explicit DText(SIM_Scene& img); // in the scene's style "STANDARD"
    DText(DLayer* a_pLay, std::string_view a_szText, DTextStyle* a_pStyle, const PointInfo& a_rpi,
          int a_nHeight, int a_nAngle, int a_nAlign, Colour a_crBack);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "TEXT"; }
    char GetEntType() const override { return 't'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindExtents(RectInfo& rri) const override;
    void FindDrawnBox(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    DTextStyle* GetStyle() const { return pStyle; }
    int GetHeight() const; // its own, else the style's, else 1

    PointInfo ptStart;
    int32_t nAlign = 0; // justification: low 4 bits across, next 4 bits upright
    DString strText;
    int32_t nHeight = 0, nAngle = 0;
    double exactHeight = 0; // given by a DXF file: an insert may enlarge what is below 1
    DTextStyle* pStyle;
    Colour crBack = NoColour;

protected:
    DFontDefn FontDefn() const;
    int HeightBelowMiddle() const;
    void DXFWriteStart(SIM_BackScene& img, DDXFFile& dfile) const;
    void DXFWriteAlignment(SIM_BackScene& img, DDXFFile& dfile, int verticalGroup) const;
};

class DAttrib : public DText {
public:
    using DText::DText;
    DAttrib(DLayer* a_pLay, std::string_view a_szText, DTextStyle* a_pStyle, const PointInfo& a_rpi,
            int a_nHeight, int a_nAngle, std::string_view a_strTag);
    const char* GetClass() const override { return "ATTRIB"; }
    char GetEntType() const override { return '@'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    bool IsVisible() const override { return !bInvis && DText::IsVisible(); }
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    std::string_view GetTag() const { return strTag.view(); }

    bool bInvis = false;
    DString strTag;

protected:
    bool WriteAttribute(SIM_BackScene& img, DDXFFile& dfile, bool withPrompt) const;
};

class DAttdef : public DAttrib { // a block's empty field: not drawn where the block is inserted
public:
    using DAttrib::DAttrib;
    bool PaintTrans(SIM_Canvas&, const DTranslator&) const override { return false; }
    const char* GetClass() const override { return "ATTDEF"; }
    char GetEntType() const override { return 'A'; }
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
};

class DVertex : public SIM_SceneListItem {
public:
    DVertex() = default;
    explicit DVertex(const PointInfo& pt) : ptVert(pt) {}
    const char* GetClass() const override { return "VERTEX"; }
    char GetEntType() const override { return 'v'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void FindExtents(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    const PointInfo& GetPoint() const { return ptVert; }
    void SetBulge(int bulge10000);

    PointInfo ptVert;
    int32_t nWidth = 0;      // 0: the polyline's
    int32_t nBulge10000 = 0; // tangent of a quarter of the arc's angle to the next vertex; 0
                             // straight, above 0 counter-clockwise
};

class DPolyline : public SIM_SceneListItem {
public:
    DPolyline() = default;
    DPolyline(DLayer* lay, Colour clr, std::span<const PointInfo> pts, int wid, bool a_bClosed);
    DVertex* AddVertex(const PointInfo& pt);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "POLYLINE"; }
    char GetEntType() const override { return 'p'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) override;
    void FindExtents(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    SIM_List vertList;
    int32_t nDefaultWidth = 0;
    bool bClosed = false;
    bool bComplex = false; // some vertex has a width, a colour or a bulge of its own

protected:
    void PaintSimple(SIM_Canvas& canv, const DTranslator* rTrans) const;
    void PaintEx(SIM_Canvas& canv, const DTranslator* rTrans) const;
    bool HasOwnVertexLooks() const;
};

class DLWPolyline : public DPolyline { // the vertices stand in the item itself
public:
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) override;
};

class DPolygon : public DPolyline { // filled
public:
    DPolygon() { bClosed = true; }
    DPolygon(DLayer* lay, Colour clr, std::span<const PointInfo> pts)
        : DPolyline(lay, clr, pts, 0, false) {}
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "POLYGON"; }
    char GetEntType() const override { return 'P'; }
};

// A named group of items in coordinates of its own; drawn only where it is inserted.
class DBlock : public SIM_SceneListItem {
public:
    DBlock() = default;
    DBlock(DLayer* a_pLayer, std::string_view szName);
    const char* GetClass() const override { return "BLOCK"; }
    char GetEntType() const override { return 'b'; }
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;
    std::string_view GetName() const { return strName.view(); }
    const RectInfo& GetExtents() const { return riExtents; }

    DString strName;
    PointInfo ptInsert; // the point of the block that lands on an insert's
    SIM_List entList;
    RectInfo riExtents;     // over its visible items
    bool isDefined = false; // else an insert named it before its definition came

private:
    void MoveToInsertPoint();
};

class DInsert : public SIM_SceneListItem {
public:
    DInsert() = default;
    DInsert(DLayer* a_pLayer, const PointInfo& rPI, DBlock* a_pBlock);
    bool Paint(SIM_Canvas& canv) const override;
    bool PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const override;
    const char* GetClass() const override { return "INSERT"; }
    char GetEntType() const override { return 'i'; }
    bool ReadDXF(SIM_BackScene& img, DDXFFile& dfile) override;
    void ProcessData(SIM_BackScene& img, DDXFFile& dfile, int nGroup, DVariant& varnt) override;
    void ProcessZeroGroup(SIM_BackScene& img, DDXFFile& dfile, std::string_view name) override;
    void FindExtents(RectInfo& rri) const override;
    void FindDrawnBox(RectInfo& rri) const override;
    void Translate(const PointInfo& pi) override;
    bool DXFWrite(SIM_BackScene& img, DDXFFile& dfile) const override;
    void ReadBinary(SIM_Scene& img, DBufferedFile& pFile) override;

    DBlock* pBlock = nullptr;
    PointInfo ptInsert;
    int32_t nScale100 = 100; // from a DXF file also times the scene's precision, since block items
                             // are stored without it
    int32_t nAngle = 0;
    SIM_List attList; // in world coordinates

private:
    void PaintBlock(SIM_Canvas& canv, const DTranslator* outer) const;
};
#pragma GCC diagnostic pop
