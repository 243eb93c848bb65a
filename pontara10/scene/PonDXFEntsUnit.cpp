#include "PonDXFEntsUnit.h"
#include "PonCanvasUnit.h"
#include "PonDXFUnit.h"
#include <cstdlib>

namespace {

void Shift(PointInfo& point, const PointInfo& by) {
    point.x = AddChk(point.x, by.x);
    point.y = AddChk(point.y, by.y);
}
void Shift(std::span<PointInfo> points, const PointInfo& by) {
    for (PointInfo& point : points) Shift(point, by);
}

void WidenBox(RectInfo& rri, const PointInfo& centre, int halfSide) {
    Widen(rri, {SubChk(centre.x, halfSide), SubChk(centre.y, halfSide), 0});
    Widen(rri, {AddChk(centre.x, halfSide), AddChk(centre.y, halfSide), 0});
}

template <typename Points> Points Translated(Points points, const DTranslator& rTrans) {
    rTrans.TranslatePoints(points);
    return points;
}
PointInfo Translated(PointInfo point, const DTranslator& rTrans) {
    rTrans.TranslatePoints({&point, 1});
    return point;
}

} // namespace

namespace {
constexpr int32_t farthest = 2147483632;
}

RectInfo EmptyBox() {
    RectInfo box;
    box.L = box.b = farthest;
    box.r = box.t = -farthest;
    return box;
}

void WidenToAll(RectInfo& rri) {
    Widen(rri, {-farthest, -farthest, 0});
    Widen(rri, {farthest, farthest, 0});
}

void Widen(RectInfo& rri, const PointInfo& point) {
    rri.L = std::min(rri.L, point.x);
    rri.r = std::max(rri.r, point.x);
    rri.b = std::min(rri.b, point.y);
    rri.t = std::max(rri.t, point.y);
}

Colour SIM_SceneListItem::GetColor() const {
    if (mEntityColor != LayerColour) return mEntityColor;
    return pLayer ? pLayer->GetColor() : 0;
}

bool SIM_SceneListItem::IsVisible() const {
    return !pLayer || pLayer->IsVisible();
}

DLayer::DLayer(std::string_view szName, Colour a_nColor) {
    mEntityColor = a_nColor;
    strName.SetStr(*CurrentDisposalHeap, szName);
}

DTextStyle::DTextStyle(std::string_view szName, int nHeight, std::string_view szFont, bool a_bItal,
                       bool a_bBold)
    : nSize(nHeight), bItal(a_bItal), bBold(a_bBold) {
    strName.SetStr(*CurrentDisposalHeap, szName);
    strFont.SetStr(*CurrentDisposalHeap, szFont);
}

void DTextStyle::GetFontDefn(DFontDefn& font) const {
    font.szFontName = strFont.view().substr(0, 31);
    font.nHeight = nSize;
    font.bItal = bItal;
    font.bBold = bBold;
}

DLine::DLine(DLayer* pLay, int a_nWidth, const PointInfo& pt1, const PointInfo& pt2)
    : nWidth(a_nWidth), pts{pt1, pt2} {
    pLayer = pLay;
}
bool DLine::Paint(SIM_Canvas& canv) const {
    return canv.Line(pts, nWidth, GetColor());
}
bool DLine::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return canv.Line(Translated(pts, rTrans), rTrans.TranslateRadius(nWidth), GetColor());
}
void DLine::FindExtents(RectInfo& rri) const {
    for (const PointInfo& point : pts) Widen(rri, point);
}
void DLine::Translate(const PointInfo& pi) {
    Shift(pts, pi);
}

DCircle::DCircle(DLayer* pLay, const PointInfo& rPI, int nRad, int nWid, Colour crFill)
    : ptCenter(rPI), nRadius(nRad), nWidth(nWid), crFillColor(crFill) {
    pLayer = pLay;
}
bool DCircle::Paint(SIM_Canvas& canv) const {
    return canv.Circle(ptCenter, nRadius, nWidth, GetColor(), crFillColor);
}
bool DCircle::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return canv.Circle(Translated(ptCenter, rTrans), rTrans.TranslateRadius(nRadius), 0, GetColor(),
                       crFillColor);
}
void DCircle::FindExtents(RectInfo& rri) const {
    WidenBox(rri, ptCenter, nRadius);
}
void DCircle::Translate(const PointInfo& pi) {
    Shift(ptCenter, pi);
}

DArc::DArc(DLayer* pLay, int rad, int wid, const PointInfo& ptCent, const PointInfo& pt1,
           const PointInfo& pt2)
    : DCircle(pLay, ptCent, rad, wid, NoColour), pts{pt1, pt2} {}
bool DArc::Paint(SIM_Canvas& canv) const {
    return canv.Arc(ptCenter, nRadius, nWidth, GetColor(), pts);
}
bool DArc::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return canv.Arc(Translated(ptCenter, rTrans), rTrans.TranslateRadius(nRadius),
                    rTrans.TranslateRadius(nWidth), GetColor(), Translated(pts, rTrans));
}
void DArc::Translate(const PointInfo& pi) {
    DCircle::Translate(pi);
    Shift(pts, pi);
}

DBezier::DBezier(DLayer* pLay, int wid, const Bez& a_pts) : nWidth(wid), pts(a_pts) {
    pLayer = pLay;
}
bool DBezier::Paint(SIM_Canvas& canv) const {
    return canv.Bezier(pts, nWidth, GetColor());
}
bool DBezier::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return canv.Bezier(Translated(pts, rTrans), rTrans.TranslateRadius(nWidth), GetColor());
}
void DBezier::FindDrawnBox(RectInfo& rri) const {
    for (const PointInfo& point : pts) Widen(rri, point);
}
void DBezier::Translate(const PointInfo& pi) {
    Shift(pts, pi);
}

DSolid::DSolid(DLayer* pLay, std::span<const PointInfo, 4> a_pts)
    : ptVerts{a_pts[0], a_pts[1], a_pts[2], a_pts[3]} {
    pLayer = pLay;
}
bool DSolid::Paint(SIM_Canvas& canv) const {
    return canv.Quad(ptVerts, GetColor());
}
bool DSolid::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    return canv.Quad(Translated(ptVerts, rTrans), GetColor());
}
void DSolid::FindExtents(RectInfo& rri) const {
    for (const PointInfo& point : ptVerts) Widen(rri, point);
}
void DSolid::Translate(const PointInfo& pi) {
    Shift(ptVerts, pi);
}

DText::DText(SIM_Scene& img) : pStyle(img.GetTextStyle("STANDARD")) {}
DText::DText(DLayer* a_pLay, std::string_view a_szText, DTextStyle* a_pStyle,
             const PointInfo& a_rpi, int a_nHeight, int a_nAngle, int a_nAlign, Colour a_crBack)
    : ptStart(a_rpi), nAlign(a_nAlign), nHeight(a_nHeight), nAngle(a_nAngle), pStyle(a_pStyle),
      crBack(a_crBack) {
    pLayer = a_pLay;
    strText.SetStr(*CurrentDisposalHeap, a_szText);
}
int DText::GetHeight() const {
    if (nHeight > 0) return nHeight;
    return pStyle && pStyle->GetHeight() > 0 ? pStyle->GetHeight() : 1;
}
DFontDefn DText::FontDefn() const {
    DFontDefn font;
    if (pStyle) pStyle->GetFontDefn(font);
    if (nHeight > 0) font.nHeight = nHeight;
    font.nAngle = nAngle;
    font.nAlign = nAlign;
    font.crColor = GetColor();
    return font;
}
bool DText::Paint(SIM_Canvas& canv) const {
    if (strText.length() == 0) return false;
    DFontDefn font = FontDefn();
    font.crBkColor = crBack;
    return canv.Text(ptStart, strText.view(), font);
}
bool DText::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    if (strText.length() == 0) return false;
    DFontDefn font = FontDefn();
    // half a unit counts as one, as it does in TranslateRadius
    font.nHeight = exactHeight > 0 ? std::max(Round(std::round(exactHeight * rTrans.Scale())), 1)
                                   : rTrans.TranslateRadius(font.nHeight);
    font.nAngle = rTrans.TranslateAngle(font.nAngle);
    return canv.Text(Translated(ptStart, rTrans), strText.view(), font);
}
void DText::FindExtents(RectInfo& rri) const {
    WidenBox(rri, ptStart, MulChk(strText.length(), GetHeight()));
}
void DText::FindDrawnBox(RectInfo& rri) const {
    WidenBox(rri, ptStart, MulChk(strText.length(), std::max(GetHeight(), DFontDefn().nHeight)));
}
void DText::Translate(const PointInfo& pi) {
    Shift(ptStart, pi);
}

DAttrib::DAttrib(DLayer* a_pLay, std::string_view a_szText, DTextStyle* a_pStyle,
                 const PointInfo& a_rpi, int a_nHeight, int a_nAngle, std::string_view a_strTag)
    : DText(a_pLay, a_szText, a_pStyle, a_rpi, a_nHeight, a_nAngle, 0, NoColour) {
    strTag.SetStr(*CurrentDisposalHeap, a_strTag);
}

void DVertex::FindExtents(RectInfo& rri) const {
    Widen(rri, ptVert);
}
void DVertex::Translate(const PointInfo& pi) {
    Shift(ptVert, pi);
}
