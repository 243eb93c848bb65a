#pragma once
#include "PonDXFUnit.h"
#include <compare>

// A drawing whose parts can be drawn anew one by one while all others stay as they are.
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
        mSceneItemsList = mSceneBackgroundList = {}; // left by a drawing that failed
        draw();
        KeepAs(key);
    }

    bool FindSceneExtent(RectInfo& ri) const override;
    void PaintScene(const WorldInfo& wi, PaintDevice& tcan, RasterOp rop,
                    Colour bkErase) const override;

    // Memory of replaced items is only released with the scene.
    bool IsMostlyReplaced() const { return replaced > parts.size(); }

private:
    struct MeasuredList {
        explicit MeasuredList(const SIM_List& list) : list(list), box(stretches.Measure(list)) {}
        void Paint(SIM_Canvas& canvas) const;

        SIM_List list;
        mutable SceneStretches stretches;
        RectInfo box;
    };
    struct Part {
        PartKey key;
        MeasuredList background, items;
        RectInfo extent; // of its visible items
        bool hasExtent;
    };
    void KeepAs(const PartKey& key);

    std::vector<Part> parts; // by key
    std::size_t replaced = 0;
};
