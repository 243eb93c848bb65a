#pragma once
#include "Scene.h"

namespace orvik {

// What the navigation buttons, the keys and the mouse move: the camera, or the selected scenery
// object.
class NavigatorHelper {
public:
    explicit NavigatorHelper(Scene& moved) : scene(moved) {}
    virtual ~NavigatorHelper() = default;

    virtual void ZoomAll() {}
    virtual void RestoreView() {}
    virtual void SaveView() {}
    virtual void PanForward(double units) = 0;
    virtual void PanBackward(double units) = 0;
    virtual void PanLeft(double units) = 0;
    virtual void PanRight(double units) = 0;
    virtual void RotateClockwise(double units) = 0;
    virtual void RotateCounterClockwise(double units) = 0;
    virtual void TiltUp(double) {} // shows the ground more from above
    virtual void TiltDown(double) {}
    virtual void ZoomIn(double units) = 0;
    virtual void ZoomOut(double units) = 0;

protected:
    Scene& scene;
};

class SceneNavigator : public NavigatorHelper {
public:
    using NavigatorHelper::NavigatorHelper;

    void ZoomAll() override { scene.ResetView(); }
    void RestoreView() override { scene.RestoreView(); }
    void SaveView() override { scene.SaveView(); }
    void PanForward(double units) override { scene.MoveForward(units); }
    void PanBackward(double units) override { scene.MoveBackward(units); }
    void PanLeft(double units) override { scene.MoveLeft(units); }
    void PanRight(double units) override { scene.MoveRight(units); }
    void RotateClockwise(double units) override { scene.TurnLeft(units); }
    void RotateCounterClockwise(double units) override { scene.TurnRight(units); }
    void TiltUp(double units) override { scene.TiltDown(units); }
    void TiltDown(double units) override { scene.TiltUp(units); }
    void ZoomIn(double units) override { scene.ZoomIn(units); }
    void ZoomOut(double units) override { scene.ZoomOut(units); }
    void SetSceneMode() { scene.SetSceneMode(); }
    void SetRideMode() { scene.SetRideMode(); }
    void SetTrackMode() { scene.SetTrackMode(); }
};

class ObjectNavigator : public NavigatorHelper {
public:
    using NavigatorHelper::NavigatorHelper;

    void PanForward(double units) override { scene.MoveObjectForward(units); }
    void PanBackward(double units) override { scene.MoveObjectBackward(units); }
    void PanLeft(double units) override { scene.MoveObjectLeft(units); }
    void PanRight(double units) override { scene.MoveObjectRight(units); }
    void RotateClockwise(double units) override { scene.RotateObjectRight(units); }
    void RotateCounterClockwise(double units) override { scene.RotateObjectLeft(units); }
    void ZoomIn(double units) override { scene.GrowObject(units); }
    void ZoomOut(double units) override { scene.ShrinkObject(units); }
    bool SetSize(const GLVector& size) { return scene.SetObjectSize(size); }
    bool SetAltitude(double altitude) { return scene.SetObjectAltitude(altitude); }
};

// One press of a key or tick of a button. With Ctrl every step is one unit.
struct NavigationStep {
    void (NavigatorHelper::*move)(double);
    double units;
};
constexpr NavigationStep kPanForward{&NavigatorHelper::PanForward, 10},
    kPanBackward{&NavigatorHelper::PanBackward, 10}, kPanLeft{&NavigatorHelper::PanLeft, 10},
    kPanRight{&NavigatorHelper::PanRight, 10},
    kRotateClockwise{&NavigatorHelper::RotateClockwise, 20},
    kRotateCounterClockwise{&NavigatorHelper::RotateCounterClockwise, 20},
    kTiltUp{&NavigatorHelper::TiltUp, 10}, kTiltDown{&NavigatorHelper::TiltDown, 10},
    kZoomIn{&NavigatorHelper::ZoomIn, 25}, kZoomOut{&NavigatorHelper::ZoomOut, 25};

} // namespace orvik
