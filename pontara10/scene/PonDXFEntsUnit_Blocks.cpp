#include "ActivityLog.h"
#include "PonCanvasUnit.h"
#include "PonDXFUnit.h"
#include "Wrapping.h"
#include <cstdlib>
#include <map>
#include <set>

namespace {

constexpr int deepestInsert = 64; // blocks within blocks

constexpr int64_t mostItems = 5'000'000; // that all inserts of a drawing may come to

// Counts what inserts draw, and takes the block from those that would never end: a faulty file lets
// a block hold itself, and ten inserts on each of a few levels are more than anybody can wait for.
class InsertLimits {
public:
    int64_t Count(const SIM_List& items, int depth) {
        int64_t total = 0;
        for (SIM_SceneListItem& item : Each<SIM_SceneListItem>(items)) {
            ++total;
            auto* insert = item.GetEntType() == 'i' ? static_cast<DInsert*>(&item) : nullptr;
            if (!insert || !insert->pBlock) continue;
            const DBlock& block = *insert->pBlock;
            const auto [known, isNew] = counts.try_emplace(&block, kBeingCounted);
            if (isNew)
                known->second = depth < deepestInsert ? Count(block.entList, depth + 1) : kTooMany;
            const int64_t count = known->second;
            if (count == kBeingCounted)
                LeaveOut(*insert, "contains itself");
            else if (depth == 0 && total + count > mostItems)
                LeaveOut(*insert, "has too many items");
            else
                total = std::min(total + count, kTooMany);
        }
        return total;
    }

private:
    void LeaveOut(DInsert& insert, const char* why) {
        if (reported.insert(insert.pBlock).second)
            AddToActivityLog("DXF",
                             "Block \"" + std::string(insert.pBlock->GetName()) + "\" " + why);
        insert.pBlock = nullptr;
    }

    static constexpr int64_t kBeingCounted = -1, kTooMany = mostItems + 1;
    std::map<const DBlock*, int64_t> counts;
    std::set<const DBlock*> reported;
};

} // namespace

void SIM_Scene::LimitInserts() {
    InsertLimits().Count(mSceneItemsList, 0);
}

DTranslator::DTranslator(int a_nScale100, const PointInfo& a_rPt, int a_nAngle,
                         const DTranslator* a_pTransNext)
    : nScale100(a_nScale100), ptOffset(a_rPt), nAngle(ModCycle(a_nAngle, 360)),
      pTransNext(a_pTransNext) {
    if (nAngle == 0) return;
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

double DTranslator::Scale() const {
    return std::abs(nScale100) / 100.0 * (pTransNext ? pTransNext->Scale() : 1);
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

DInsert::DInsert(DLayer* a_pLayer, const PointInfo& rPI, DBlock* a_pBlock)
    : pBlock(a_pBlock), ptInsert(rPI) {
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
    if (translator.Depth() > deepestInsert) return;
    for (const SIM_SceneListItem& item : Each<SIM_SceneListItem>(pBlock->entList))
        if (item.IsVisible()) item.PaintTrans(canv, translator);
}

void DInsert::FindExtents(RectInfo& rri) const {
    const RectInfo box = pBlock ? pBlock->GetExtents() : RectInfo();
    std::array corners{PointInfo{box.L, box.t, 0}, PointInfo{box.r, box.b, 0},
                       PointInfo{box.L, box.b, 0}, PointInfo{box.r, box.t, 0}};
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
