#include "PartedScene.h"
#include "PonCanvasUnit.h"
#include <algorithm>
#include <utility>

// ---- drawing ----

void PartedScene::Begin() {
    mSceneItemsList = mSceneBackgroundList = {}; // left by a drawing that failed
    drawn.clear();
}

void PartedScene::EndPiece(int inset) {
    const SIM_List items = std::exchange(mSceneItemsList, {});
    Piece piece{inset, MeasuredList(std::exchange(mSceneBackgroundList, {})), MeasuredList(items)};
    if (inset == kNoInset && piece.background.IsEmpty() && piece.items.IsEmpty()) return;
    if (RectInfo extent; FindListExtent(items, extent)) piece.extent = extent;
    drawn.push_back(std::move(piece));
}

PartedScene::InsetBeingDrawn::InsetBeingDrawn(PartedScene& drawing, int inset)
    : scene(drawing), number(inset) {
    scene.EndPiece(kNoInset);
    scene.itemHeap = scene.insetHeap.get();
}

PartedScene::InsetBeingDrawn::~InsetBeingDrawn() {
    scene.EndPiece(number);
    scene.itemHeap = &scene.GetHeap();
}

RectInfo PartedScene::BoxOf(const std::vector<Piece>& pieces) {
    RectInfo box = EmptyBox();
    for (const Piece& piece : pieces) {
        piece.background.WidenToHold(box);
        piece.items.WidenToHold(box);
    }
    return box;
}

void PartedScene::KeepAs(const PartKey& key) {
    Part part{key, std::exchange(drawn, {}), {}};
    part.box = BoxOf(part.pieces);
    const auto place = std::ranges::lower_bound(parts, key, {}, &Part::key);
    if (place != parts.end() && place->key == key) {
        *place = std::move(part);
        ++replaced;
    } else if (!part.pieces.empty()) {
        parts.insert(place, std::move(part));
    }
}

void PartedScene::ReplaceInsets(const PartKey& key) {
    const auto part = std::ranges::lower_bound(parts, key, {}, &Part::key);
    if (part == parts.end() || part->key != key) return;
    for (Piece& piece : drawn) {
        const auto former = std::ranges::find(part->pieces, piece.inset, &Piece::inset);
        if (piece.inset == kNoInset || former == part->pieces.end()) continue;
        if (!former->items.IsEmpty()) ++replacedInsets;
        *former = std::move(piece);
    }
    part->box = BoxOf(part->pieces);
}

void PartedScene::ClearInsets() {
    for (Part& part : parts)
        for (Piece& piece : part.pieces)
            if (piece.inset != kNoInset) piece = {piece.inset};
    insetHeap = std::make_unique<TDisposalHeap>();
    replacedInsets = 0;
}

// ---- looking at it ----

bool PartedScene::FindSceneExtent(RectInfo& ri) const {
    ri = EmptyBox();
    bool found = false;
    for (const Part& part : parts)
        for (const Piece& piece : part.pieces) {
            if (!piece.extent) continue;
            Widen(ri, piece.extent->p1);
            Widen(ri, piece.extent->p2);
            found = true;
        }
    if (!found) ri = {};
    return found;
}

void PartedScene::MeasuredList::WidenToHold(RectInfo& all) const {
    if (IsEmpty()) return;
    Widen(all, box.p1);
    Widen(all, box.p2);
}

void PartedScene::MeasuredList::Paint(SIM_Canvas& canvas) const {
    if (!IsEmpty() && canvas.IsVisible(std::array{box.p1, box.p2})) stretches.Paint(list, canvas);
}

void PartedScene::PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                             Colour bkErase) const {
    SIM_Canvas canvas(wi, tcan);
    canvas.SetROP2(rop, bkErase);
    std::vector<const Part*> visible;
    for (const Part& part : parts)
        if (canvas.IsVisible(std::array{part.box.p1, part.box.p2})) visible.push_back(&part);
    for (const Part* part : visible)
        for (const Piece& piece : part->pieces) piece.background.Paint(canvas);
    for (const Part* part : visible)
        for (const Piece& piece : part->pieces) piece.items.Paint(canvas);
    canvas.ThrowFailure();
}
