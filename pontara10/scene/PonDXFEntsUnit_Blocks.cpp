#include "ActivityLog.h"
#include "PonCanvasUnit.h"
#include "PonDXFUnit.h"
#include <cstdlib>

namespace {

constexpr int deepestInsert = 64; // blocks within blocks

// Blocks may hold inserts of each other, and a faulty file lets one hold itself.
class BlockUse {
public:
    BlockUse(const DBlock& block, const DTranslator& translator)
        : block(block), allowed(!block.isBeingDrawn && translator.Depth() <= deepestInsert) {
        if (allowed) {
            block.isBeingDrawn = true;
        } else if (!block.isReported) {
            block.isReported = true;
            AddToActivityLog("DXF", "Block \"" + std::string(block.GetName()) + "\" contains itself");
        }
    }
    ~BlockUse() {
        if (allowed) block.isBeingDrawn = false;
    }
    BlockUse(const BlockUse&) = delete;
    BlockUse& operator=(const BlockUse&) = delete;
    explicit operator bool() const { return allowed; }

private:
    const DBlock& block;
    const bool allowed;
};

} // namespace

DTranslator::DTranslator(int a_nScale100, const PointInfo& a_rPt, int a_nAngle, const DTranslator* a_pTransNext)
    : nScale100(a_nScale100), ptOffset(a_rPt), nAngle(a_nAngle), pTransNext(a_pTransNext) {
    if (nAngle <= 0) return;
    nCos10000 = CosDeg(nAngle);
    nSin10000 = SinDeg(nAngle);
}

void DTranslator::TranslatePoints(std::span<PointInfo> pts) const {
    for (PointInfo& point : pts) {
        int x = point.x, y = point.y;
        if (nScale100 != 100) {
            x = MulDiv(x, nScale100, 100);
            y = MulDiv(y, nScale100, 100);
        }
        if (nAngle != 0) {
            const int turnedX = SubChk(MulDiv(x, nCos10000, 10000), MulDiv(y, nSin10000, 10000));
            y = AddChk(MulDiv(y, nCos10000, 10000), MulDiv(x, nSin10000, 10000));
            x = turnedX;
        }
        point.x = AddChk(x, ptOffset.x);
        point.y = AddChk(y, ptOffset.y);
    }
    if (pTransNext) pTransNext->TranslatePoints(pts);
}

int DTranslator::TranslateRadius(int nDist) const {
    if (nScale100 != 100) nDist = MulDiv(nDist, std::abs(nScale100), 100);
    return pTransNext ? pTransNext->TranslateRadius(nDist) : nDist;
}

int DTranslator::TranslateAngle(int a_nAngle) const {
    a_nAngle = AddChk(a_nAngle, nAngle);
    if (a_nAngle >= 360) a_nAngle %= 360;
    return pTransNext ? pTransNext->TranslateAngle(a_nAngle) : a_nAngle;
}

DBlock::DBlock(DLayer* a_pLayer, std::string_view szName) {
    pLayer = a_pLayer;
    strName.SetStr(*CurrentDisposalHeap, szName);
}

void DBlock::MoveToInsertPoint() {
    if (ptInsert.x == 0 && ptInsert.y == 0) return;
    const PointInfo back{SubChk(0, ptInsert.x), SubChk(0, ptInsert.y), 0};
    for (SIM_SceneListItem& item : Each<SIM_SceneListItem>(entList))
        if (item.IsVisible()) item.Translate(back);
}

DInsert::DInsert(DLayer* a_pLayer, const PointInfo& rPI, DBlock* a_pBlock) : pBlock(a_pBlock), ptInsert(rPI) {
    pLayer = a_pLayer;
}

bool DInsert::Paint(SIM_Canvas& canv) const {
    if (!pBlock) return false;
    PaintBlock(canv, nullptr);
    for (const DAttrib& attribute : Each<DAttrib>(attList))
        if (attribute.IsVisible()) attribute.Paint(canv);
    return true;
}

bool DInsert::PaintTrans(SIM_Canvas& canv, const DTranslator& rTrans) const {
    if (!pBlock) return false;
    PaintBlock(canv, &rTrans);
    for (const DAttrib& attribute : Each<DAttrib>(attList))
        if (attribute.IsVisible()) attribute.PaintTrans(canv, rTrans);
    return true;
}

void DInsert::PaintBlock(SIM_Canvas& canv, const DTranslator* outer) const {
    const DTranslator translator(nScale100, ptInsert, nAngle, outer);
    const BlockUse use(*pBlock, translator);
    if (!use) return;
    for (const SIM_SceneListItem& item : Each<SIM_SceneListItem>(pBlock->entList))
        if (item.IsVisible()) item.PaintTrans(canv, translator);
}

void DInsert::FindExtents(RectInfo& rri) const {
    const RectInfo box = pBlock ? pBlock->GetExtents() : RectInfo();
    std::array corners{PointInfo{box.L, box.t, 0}, PointInfo{box.r, box.b, 0}, PointInfo{box.L, box.b, 0},
                       PointInfo{box.r, box.t, 0}};
    const std::span used(corners.data(), nAngle % 90 == 0 ? 2 : 4);
    DTranslator(nScale100, ptInsert, nAngle, nullptr).TranslatePoints(used);
    for (const PointInfo& corner : used) Widen(rri, corner);
}

void DInsert::FindDrawnBox(RectInfo& rri) const {
    WidenToAll(rri); // a block is measured before all that it names is known
}

void DInsert::Translate(const PointInfo& pi) {
    ptInsert.x = AddChk(ptInsert.x, pi.x);
    ptInsert.y = AddChk(ptInsert.y, pi.y);
}
