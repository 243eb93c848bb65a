#pragma once
#include "PonDXFUnit.h"
#include <compare>
#include <optional>

// A drawing whose parts can be drawn anew one by one while all others stay as they are. A part may
// hold insets, such as figures that change more often than what they stand on: they keep their
// place among its items, and can be drawn anew alone.
class PartedScene : public SIM_Scene {
public:
    struct PartKey { // painted in this order
        int elevation;
        bool details; // above the surfaces
        int node;
        auto operator<=>(const PartKey&) const = default;
    };

    // What `draw` adds to this scene takes the place of all that the part showed.
    template <typename Draw> void DrawPart(const PartKey& key, Draw draw) {
        Begin();
        draw();
        EndPiece(kNoInset);
        KeepAs(key);
    }

    // Within DrawPart. The number, from 0 on, tells the part's insets apart.
    template <typename Draw> void DrawInset(int number, Draw draw) {
        const InsetBeingDrawn inset(*this, number);
        draw();
    }

    // The inset that `draw` adds takes the place of the one with its number; without such a one, it
    // is not kept.
    template <typename Draw> void RedrawInset(const PartKey& key, Draw draw) {
        Begin();
        draw();
        ReplaceInsets(key);
    }

    void ClearInsets(); // before all are drawn anew: releases their memory
    template <typename Test> void RemoveParts(Test isGone) { // by their node
        replaced += std::erase_if(parts, [&](const Part& part) { return isGone(part.key.node); });
    }

    bool FindSceneExtent(RectInfo& ri) const override;
    void PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                    Colour bkErase) const override;

    // Memory of replaced items is only released with the scene.
    bool IsMostlyReplaced() const {
        return replaced + replacedInsets / kInsetsOfAPart > parts.size();
    }

private:
    static constexpr int kNoInset = -1;
    static constexpr std::size_t kInsetsOfAPart = 4; // or so

    class MeasuredList {
    public:
        MeasuredList() = default;
        explicit MeasuredList(const SIM_List& list) : list(list), box(stretches.Measure(list)) {}
        void Paint(SIM_Canvas& canvas) const;
        bool IsEmpty() const { return !list.mFirstListItem; }
        void WidenToHold(RectInfo& all) const;

    private:
        SIM_List list;
        mutable SceneStretches stretches;
        RectInfo box = EmptyBox();
    };
    struct Piece {
        int inset = kNoInset;
        MeasuredList background, items;
        std::optional<RectInfo> extent; // of its visible items
    };
    struct Part {
        PartKey key;
        std::vector<Piece> pieces;
        RectInfo box;
    };
    class InsetBeingDrawn {
    public:
        InsetBeingDrawn(PartedScene& scene, int number);
        ~InsetBeingDrawn();

    private:
        PartedScene& scene;
        const int number;
    };

    void Begin();
    void EndPiece(int inset);
    void KeepAs(const PartKey& key);
    void ReplaceInsets(const PartKey& key);
    static RectInfo BoxOf(const std::vector<Piece>& pieces);

    std::vector<Part> parts; // by key
    std::size_t replaced = 0, replacedInsets = 0;
    std::vector<Piece> drawn; // of the part that is being drawn
    std::unique_ptr<TDisposalHeap> insetHeap = std::make_unique<TDisposalHeap>();
};
