#pragma once
#include <array>
#include <cstdint>

namespace orvik {

class SimObjectBase;

enum class DrawPass { Picture, Shadow, Picking };
using PickColor = std::array<uint8_t, 4>;

// Draws the object that it is bound to. Many objects may share a renderer; it outlives all of them.
class IRenderer {
public:
    virtual ~IRenderer() = default;

    virtual void Bind(SimObjectBase* object) { bound = object; }
    virtual void LoadModel() {}
    virtual void Draw(DrawPass pass) = 0;
    // the bound object, if it covers that point of the window
    virtual SimObjectBase* HitTest(int x, int y) = 0;
    virtual void Prepare(SimObjectBase&) {} // once, when the renderer is given to the object

    void SetSelected(bool value) { selected = value; }
    bool IsSelected() const { return selected; }
    SimObjectBase* Bound() const { return bound; }
    void Forget(const SimObjectBase* object) {
        if (bound == object) bound = nullptr;
    }

    PickColor GetPickColor() const {
        return {uint8_t(pickId & 15), uint8_t(pickId >> 4 & 15), uint8_t(pickId >> 8 & 15),
                uint8_t(pickId >> 12 & 15)};
    }
    bool IsPickColor(const PickColor& colour) const { return colour == GetPickColor(); }

protected:
    int pickId = 0; // 1 to 65535 for what can be picked
    SimObjectBase* bound = nullptr;
    bool selected = false;
};

// Gives a list's new objects their renderers.
class IRendererSource {
public:
    virtual ~IRendererSource() = default;
    virtual IRenderer* CreateRenderer(SimObjectBase& object) = 0;
};

} // namespace orvik
