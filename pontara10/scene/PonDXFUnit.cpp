#include "PonDXFUnit.h"
#include "PonCanvasUnit.h"
#include <algorithm>
#include <iterator>

namespace {

template <typename Item> Item* FindNamed(const SIM_List& list, std::string_view name) {
    for (Item& item : Each<Item>(list))
        if (item.GetName() == name) return &item;
    return nullptr;
}

template <typename Item> Item* Append(SIM_List& list, Item* item) {
    item->AddSelfToList(list);
    return item;
}

DLayer* AsLayer(SceneRef layer) {
    return static_cast<DLayer*>(layer.item);
}

} // namespace

bool FindListExtent(const SIM_List& items, RectInfo& ri) {
    ri = EmptyBox();
    for (const SIM_SceneListItem& item : Each<SIM_SceneListItem>(items)) {
        if (!item.IsVisible()) continue;
        try {
            item.FindExtents(ri);
        } catch (const ArithmeticError&) {} // it reaches beyond all maps
    }
    if (ri.L != EmptyBox().L) return true;
    ri = {};
    return false;
}

bool Accepts(ListContent content, char entityType) {
    switch (content) {
    case ListContent::Layers: return entityType == 'L';
    case ListContent::Styles: return entityType == 'y';
    case ListContent::Blocks: return entityType == 'b';
    case ListContent::BlockItems: return entityType != 'b';
    case ListContent::Vertices: return entityType == 'v';
    case ListContent::Attributes: return entityType == '@' || entityType == 'A';
    case ListContent::Items: break;
    }
    return true;
}

bool EndsAtOthers(ListContent content) {
    return content == ListContent::BlockItems || content == ListContent::Vertices ||
           content == ListContent::Attributes;
}

SIM_Scene::~SIM_Scene() = default;

DLayer* SIM_Scene::GetLayer(std::string_view szLay) {
    DLayer* found = FindNamed<DLayer>(mSceneLayerList, szLay);
    return found ? found : Append(mSceneLayerList, Make<DLayer>(szLay, 0));
}

DTextStyle* SIM_Scene::GetTextStyle(std::string_view szStyle) {
    DTextStyle* found = FindNamed<DTextStyle>(mSceneTextStylesList, szStyle);
    return found ? found
                 : Append(mSceneTextStylesList,
                          Make<DTextStyle>(szStyle, 150, "Arial", false, false));
}

DBlock* SIM_Scene::GetBlock(std::string_view szBlock) {
    DBlock* found = FindNamed<DBlock>(mSceneBlocksList, szBlock);
    return found ? found : Append(mSceneBlocksList, Make<DBlock>(GetLayer("0"), szBlock));
}

DLayer* SIM_Scene::GetLayerByNumb(int nInt) const {
    if (nInt < 0) return nullptr;
    for (DLayer& layer : Each<DLayer>(mSceneLayerList))
        if (nInt-- == 0) return &layer;
    return nullptr;
}

int SIM_Scene::GetNumbForLayer(const DLayer* pLay) const {
    int number = 0;
    for (const DLayer& layer : Each<DLayer>(mSceneLayerList)) {
        if (&layer == pLay) return number;
        ++number;
    }
    return -1;
}

// A block's definition takes the place of the empty block that an earlier insert asked for.
void SIM_Scene::AddToList(SIM_SceneListItem* item, SIM_List& el, ListContent content) {
    if (content == ListContent::Blocks) {
        const auto& block = static_cast<const DBlock&>(*item);
        if (DBlock* named = FindNamed<DBlock>(el, block.GetName()); named && !named->isDefined) {
            SIM_ListItem* const next = named->pNext;
            *named = block;
            named->pNext = next;
            return;
        }
    }
    item->AddSelfToList(el);
}

bool SIM_Scene::FindSceneExtent(RectInfo& ri) const {
    return FindListExtent(mSceneItemsList, ri);
}

void SIM_Scene::PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                           Colour bkErase) const {
    SIM_Canvas canvas(wi, tcan);
    canvas.SetROP2(rop, bkErase);
    backgroundStretches.Paint(mSceneBackgroundList, canvas);
    itemStretches.Paint(mSceneItemsList, canvas);
    canvas.ThrowFailure();
}

void SceneStretches::Paint(const SIM_List& list, SIM_Canvas& canvas) {
    MeasureNewItems(list);
    for (const Stretch& stretch : stretches) {
        if (!canvas.IsVisible(std::array{stretch.box.p1, stretch.box.p2})) continue;
        const auto* item = static_cast<const SIM_SceneListItem*>(stretch.first);
        for (int i = 0; i < stretch.count;
             ++i, item = static_cast<const SIM_SceneListItem*>(item->pNext)) {
            try {
                if (item->IsVisible()) item->Paint(canvas);
            } catch (const ArithmeticError&) { canvas.NoteFailure(); }
        }
    }
}

RectInfo SceneStretches::Measure(const SIM_List& list) {
    MeasureNewItems(list);
    RectInfo box = EmptyBox();
    for (const Stretch& stretch : stretches) {
        Widen(box, stretch.box.p1);
        Widen(box, stretch.box.p2);
    }
    return box;
}

void SceneStretches::MeasureNewItems(const SIM_List& list) {
    constexpr int longest = 64;
    for (const SIM_ListItem* item = last ? last->pNext : list.mFirstListItem; item;
         item = item->pNext) {
        if (stretches.empty() || stretches.back().count == longest)
            stretches.push_back({item, 0, EmptyBox()});
        Stretch& stretch = stretches.back();
        ++stretch.count;
        last = item;
        try {
            static_cast<const SIM_SceneListItem*>(item)->FindDrawnBox(stretch.box);
        } catch (const ArithmeticError&) { WidenToAll(stretch.box); }
    }
}

SceneRef SIM_Scene::CreateAddLayer(std::string_view str, Colour nColor) {
    return Append(mSceneLayerList, Make<DLayer>(str, nColor));
}

SceneRef SIM_Scene::CreateAddStyle(std::string_view szName, int nHeight, std::string_view szFont,
                                   bool a_bItal, bool a_bBold) {
    return Append(mSceneTextStylesList,
                  Make<DTextStyle>(szName, nHeight, szFont, a_bItal, a_bBold));
}

DLayer* SIM_Scene::LayerOrActive(SceneRef lay) const {
    return lay.item ? AsLayer(lay) : activeLayer;
}

SIM_ListItem* SIM_Scene::AddItem(SIM_SceneListItem* item, Colour clr) {
    item->SetColor(clr);
    return Append(mSceneItemsList, item);
}

SIM_ListItem* SIM_Scene::AddCircle(SceneRef pLay, const PointInfo& rPI, int nRad, int nWidth,
                                   Colour crFill) {
    return AddItem(Make<DCircle>(AsLayer(pLay), rPI, nRad, nWidth, crFill), LayerColour);
}

SIM_ListItem* SIM_Scene::AddLine(SceneRef lay, Colour clr, int wid, const PointInfo& pi1,
                                 const PointInfo& pi2) {
    return AddItem(Make<DLine>(LayerOrActive(lay), wid, pi1, pi2), clr);
}

SIM_ListItem* SIM_Scene::AddArc(SceneRef lay, Colour clr, int wid, int rad, const PointInfo& ptCent,
                                const PointInfo& pt1, const PointInfo& pt2) {
    return AddItem(Make<DArc>(LayerOrActive(lay), rad, wid, ptCent, pt1, pt2), clr);
}

SIM_ListItem* SIM_Scene::AddQuad(SceneRef lay, Colour clr, std::span<const PointInfo, 4> pts) {
    return AddItem(Make<DSolid>(LayerOrActive(lay), pts), clr);
}

SIM_ListItem* SIM_Scene::AddBezier(SceneRef lay, Colour clr, int wid, const Bez& a_pts) {
    return AddItem(Make<DBezier>(LayerOrActive(lay), wid, a_pts), clr);
}

SIM_ListItem* SIM_Scene::AddPolygon(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                    int nPts) {
    return Append(mSceneItemsList, Make<DPolygon>(AsLayer(lay), clr, FirstPoints(pts, nPts)));
}

SIM_ListItem* SIM_Scene::AddBackgroundPolygon(SceneRef lay, Colour clr,
                                              std::span<const PointInfo> pts, int nPts) {
    return Append(mSceneBackgroundList, Make<DPolygon>(AsLayer(lay), clr, FirstPoints(pts, nPts)));
}

SIM_ListItem* SIM_Scene::AddPolyline(SceneRef lay, Colour clr, std::span<const PointInfo> pts,
                                     int nPts, int wid, bool bClosed) {
    return Append(mSceneItemsList,
                  Make<DPolyline>(AsLayer(lay), clr, FirstPoints(pts, nPts), wid, bClosed));
}

SIM_ListItem* SIM_Scene::AddText(SceneRef lay, SceneRef Sty, Colour cl, const PointInfo& pi,
                                 int nAng, std::string_view szNme, int htNames, int nAlign,
                                 Colour crBack) {
    auto* style = static_cast<DTextStyle*>(Sty.item);
    return AddItem(Make<DText>(AsLayer(lay), szNme, style, pi, htNames, nAng, nAlign, crBack), cl);
}

void SIM_BackScene::SetPrec(int digits) {
    constexpr int32_t multipliers[] = {1, 10, 100, 1000, 10000};
    mSceneCoorPrecision = std::clamp<int32_t>(digits, 0, std::size(multipliers) - 1);
    nPrecMult = multipliers[mSceneCoorPrecision];
}
