#pragma once
#include "Obj3DS.h"
#include <atomic>

namespace orvik {

class ModelManager;

inline std::atomic<bool> gMetricRecording = false;
// Sizes of models are given in tenths of a foot; this makes them the open recording's units.
inline double GetDisplayUnitFactor() {
    return gMetricRecording ? double(3.048f) : 1.0;
}

enum MODELKIND { MK_VEHICLE, MK_BUILDING, MK_SIGNAL, MK_SIGN, MK_SCENERY, MK_PEDESTRIAN, MK_OTHER };

// selected: in a red box; plain: in the current colour
enum class ModelLook { Normal, Selected, Plain };

class ModelBounds {
public:
    void SetExtents(const Box& extents) { box = extents; }
    const Box& GetExtents() const { return box; }
    GLVector GetSize() const { return box.maximum - box.minimum; }
    GLVector MiddleOfBottom() const;

    // Under the current matrices
    void DrawBox();
    bool HitTest(int x, int y) const;

private:
    GLVector Corner(int number) const; // one bit for each axis
    QRectF ProjectToScreen(const QRect& viewport) const;

    Box box;
    GLTexture red;
    DisplayList edges;
};

// An entry of a catalogue: a 3DS file, and how it is sized, turned and moved. Its file is read when
// it is first needed.
class Model {
public:
    Model(ModelManager& owner, const std::string& type);
    virtual ~Model() = default;

    virtual void Load();
    bool EnsureLoaded(); // false for a file that can't be read; it is not tried again
    bool IsLoaded() const { return reader != nullptr; }

    void Draw(ModelLook look); // at the current matrix
    void DrawDefault() { Draw(ModelLook::Normal); }
    bool HitTest(int x, int y); // a point of the window, from its top left corner

    MODELKIND kind;
    // the file: in the models folder; of a custom model its whole path
    std::string file, texture, category;
    bool isCustom = false;
    GLVector size; // 0 on an axis keeps the file's own; once loaded, what it is drawn with
    GLVector rotation, offset, scale{1, 1, 1};
    ModelBounds bounds;

protected:
    virtual void Transform() const;
    void MoveAndTurn() const;

    ModelManager& catalogue;

private:
    void FitScale();

    std::unique_ptr<Model3DSInterface> reader;
    bool loadFailed = false;
};

class PedModel : public Model {
public:
    explicit PedModel(ModelManager& owner);
};

// Looks along +z and stands on its origin.
class VehicleModel : public Model {
public:
    VehicleModel(ModelManager& owner, const std::string& typeName);

    void Load() override;
    void SetVehicleSize(double length, double width); // the height follows the length

    const std::string vehtype;
    const int vehicleClass;

private:
    void Transform() const override;
};

} // namespace orvik
