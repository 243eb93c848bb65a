#pragma once
#include "Camera.h"
#include "GlSurface.h"
#include "ModelManager.h"
#include "MovingObjects.h"
#include "TimeSlice.h"

namespace orvik {

enum PlayMode { SceneMode = 1, RideMode = 2, TrackMode = 4 }; // bits of a set
PlayMode TourModeToPlayMode(int code);
int PlayModeToTourMode(PlayMode mode);

// Turns lists of objects into a picture: the state of one OpenGL context, its models, the camera
// and the selection. It has no lock: the render loop lets one thread at a time use it. What is
// selected is borrowed, and must be let go before it ends.
class Scene {
public:
    // ---- drawing: with the context current ----
    void Create();
    void ClearBuffers() const;
    void Resize(QSize size) { viewport = size.expandedTo({1, 1}); }
    void BeginFrame();
    void DrawObjects(const TimeSlice& list);
    void DrawShadows(const TimeSlice& list);
    void DrawStaticShadows(const std::function<void()>& draw); // of whatever that draws
    void DrawTextured(const TimeSlice& list, GLTexture* texture);
    void ReadFrame(QSize size, unsigned char* buffer) const; // blue first, the bottom row first
    void BindColour(Rgb colour);
    bool IsVisible(const GLVector& centre, double radius, double farFactor) const;

    // ---- picking: after BeginFrame. Points count from the top left corner; a miss selects nothing
    // ----
    int PickObject(const TimeSlice& list, char kind, int x, int y); // its place in the list, or -1
    PickColor PickColorAt(int x, int y, const std::function<void()>& drawInPickColours);
    void PickObjectAt(const TimeSlice& list, int x, int y); // by the models' boxes

    // ---- the camera; amounts are the navigators' units ----
    void SetUnits(bool metric);
    void Initialize(const PointInfo& middle, const GLVector& lookAt, const GLVector& eye);
    double DefaultViewHeight() const { return 20000 / unitsDivisor; }
    void MoveForward(double amount) { Pan(camera.Forward(), amount); }
    void MoveBackward(double amount) { Pan(camera.Forward(), -amount); }
    void MoveLeft(double amount) { Pan(camera.Right(), -amount); }
    void MoveRight(double amount) { Pan(camera.Right(), amount); }
    void TurnLeft(double amount);
    void TurnRight(double amount) { TurnLeft(-amount); }
    void TiltUp(double amount);   // lowers the eye
    void TiltDown(double amount); // raises it
    void ZoomIn(double amount);
    void ZoomOut(double amount);
    void ResetView();
    void SaveView();
    void RestoreView();
    void SetViewDistance(double extent, double zoom);

    // ---- following a vehicle ----
    PlayMode Mode() const { return mode; }
    int GetAllowedModes() const { return followed ? SceneMode | RideMode | TrackMode : SceneMode; }
    void SetSceneMode();
    void SetRideMode();
    void SetTrackMode();
    void UpdateFollowCamera(const TimeSlice& slice); // once a frame
    void SetCameraState(const TimeSlice& slice, const GLVector& eye, const GLVector& lookAt,
                        int vehicleId, PlayMode wanted);

    // ---- the selection: a vehicle, a scenery object, or nothing ----
    void SelectVehicle(IRenderer* renderer);
    void SelectVehicleById(const TimeSlice& slice, int id);
    void SelectObject(Scenery* object);
    // as the current slice has it; null once it has left the network
    Vehicle* FollowedVehicle() const;
    Scenery* SelectedObject() const { return selectedObject; }

    // ---- the selected scenery object. Sizes and altitudes are as the user reads them ----
    void MoveObjectForward(double amount) { MoveObject(camera.Forward(), amount); }
    void MoveObjectBackward(double amount) { MoveObject(camera.Forward(), -amount); }
    void MoveObjectLeft(double amount) { MoveObject(camera.Right(), -amount); }
    void MoveObjectRight(double amount) { MoveObject(camera.Right(), amount); }
    void DragObject(QPointF pixels); // at its altitude, so that it stays under the mouse
    void RotateObjectLeft(double amount);
    void RotateObjectRight(double amount) { RotateObjectLeft(-amount); }
    void GrowObject(double amount);
    void ShrinkObject(double amount);
    // none without an object, or when its model can't be read
    std::optional<GLVector> GetObjectSize() const;
    double GetObjectAltitude() const;
    bool SetObjectSize(const GLVector& size); // these two: whether it changed
    bool SetObjectAltitude(double altitude);

    Camera camera;
    ModelManager models;
    bool fogWanted = true, selectionShown = true, followedVehicleDrawn = true;

private:
    using Plane = std::array<double, 4>;

    void InitFog();
    void SetupModelview();
    void UpdateFrustum();
    double PixelSize(double depth) const; // of what lies so far before the eye
    void CastShadow(const Plane& plane, const std::function<void()>& draw) const;
    SimObjectBase* HitTest(const TimeSlice& list, int x, int y) const;
    void Pan(const GLVector& direction, double amount);
    void PlaceRideCamera();
    void PlaceTrackCamera();
    void UpdateTrackCamera();
    void ResetFollowOffsets();
    void MoveObject(const GLVector& direction, double amount);
    double GrowthFactor(double amount) const;
    const Model* SelectedModel() const;

    QSize viewport{1, 1};
    GLVector overview;               // what "Zoom all" looks down on
    double unitsDivisor = 1;         // of the distances that are given in centimetres
    std::array<GLVector, 4> frustum; // outward normals of the planes through the eye
    FrameBuffer pickBuffer;
    bool drawingList = false;
    std::optional<Rgb> boundColour; // while a list is drawn

    PlayMode mode = SceneMode;
    double trackDistance = 1500, trackHeight = 1500;
    IRenderer* followed = nullptr;
    Scenery* selectedObject = nullptr;
};

} // namespace orvik
