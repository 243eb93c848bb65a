#include "Model.h"
#include "ModelManager.h"
#include "StoredPaths.h"

namespace orvik {

GLVector ModelBounds::MiddleOfBottom() const {
    const GLVector middle = (box.minimum + box.maximum) / 2;
    return {middle.x, box.minimum.y, middle.z};
}

GLVector ModelBounds::Corner(int number) const {
    GLVector corner;
    for (int axis = 0; axis < 3; ++axis)
        corner[axis] = (number >> axis & 1 ? box.maximum : box.minimum)[axis];
    return corner;
}

void ModelBounds::DrawBox() {
    if (red.Size().isEmpty()) red.MakeColour({255, 0, 0});
    red.Bind();
    edges.Call([this] {
        constexpr int kUpAxis = 1, kSides = 15;
        const GLVector size = GetSize();
        const double radius = std::max({size.x, size.y, size.z}) / 60;
        for (int corner = 0; corner < 8; ++corner)
            for (int axis = 0; axis < 3; ++axis) {
                if (corner >> axis & 1) continue;
                const bool onGround = axis != kUpAxis && !(corner >> kUpAxis & 1);
                const GLVector lift{0, onGround ? radius : 0, 0};
                DrawCylinder(Corner(corner) + lift, Corner(corner | 1 << axis) + lift, radius,
                             kSides);
            }
    });
}

QRectF ModelBounds::ProjectToScreen(const QRect& viewport) const {
    const GLint window[] = {viewport.x(), viewport.y(), viewport.width(), viewport.height()};
    GLdouble modelview[16], projection[16];
    glGetDoublev(GL_MODELVIEW_MATRIX, modelview);
    glGetDoublev(GL_PROJECTION_MATRIX, projection);
    double left = HUGE_VAL, top = HUGE_VAL, right = -HUGE_VAL, bottom = -HUGE_VAL;
    for (int number = 0; number < 8; ++number) {
        const GLVector corner = Corner(number);
        GLVector seen;
        gluProject(corner.x, corner.y, corner.z, modelview, projection, window, &seen.x, &seen.y,
                   &seen.z);
        const double column = std::trunc(seen.x), row = std::trunc(viewport.height() - seen.y - 1);
        left = std::min(left, column);
        right = std::max(right, column);
        top = std::min(top, row);
        bottom = std::max(bottom, row);
    }
    return {QPointF(left, top), QPointF(right, bottom)};
}

bool ModelBounds::HitTest(int x, int y) const {
    GLint window[4];
    glGetIntegerv(GL_VIEWPORT, window);
    const QRect viewport(window[0], window[1], window[2], window[3]);
    const QRectF seen = ProjectToScreen(viewport);
    const bool fits = seen.width() <= viewport.width() - viewport.x() &&
                      seen.height() <= viewport.height() - viewport.y();
    return fits && x >= seen.left() && x < seen.right() && y >= seen.top() && y < seen.bottom();
}

static MODELKIND KindOf(const std::string& type) {
    constexpr std::pair<const char*, MODELKIND> kKinds[] = {{"sign", MK_SIGN},
                                                            {"signal", MK_SIGNAL},
                                                            {"building", MK_BUILDING},
                                                            {"scenery", MK_SCENERY}};
    for (const auto& [name, kind] : kKinds)
        if (type == name) return kind;
    return MK_OTHER;
}

Model::Model(ModelManager& owner, const std::string& type) : kind(KindOf(type)), catalogue(owner) {}

void Model::Load() {
    if (loadFailed) return;
    const std::filesystem::path stated =
        isCustom ? std::filesystem::path(file) : catalogue.GetModelsFolder() / file;
    const std::filesystem::path elsewhere =
        isCustom ? gModelManagerMap.GetDocumentFolder() : stated.parent_path();
    reader = std::make_unique<Obj3DS>(catalogue.textures);
    loadFailed = !reader->Load(ResolveStoredPath(stated.string(), elsewhere));
    if (loadFailed) {
        reader.reset();
        if (!file.empty()) catalogue.ReportUnreadable(stated);
        return;
    }
    bounds.SetExtents(reader->GetBounds());
    FitScale();
}

bool Model::EnsureLoaded() {
    if (!reader) Load();
    return IsLoaded();
}

void Model::FitScale() {
    constexpr double kDefaultExtent = 200;
    const GLVector extent = bounds.GetSize();
    const double largest = std::max({extent.x, extent.y, extent.z});
    const double defaultScale = largest > 0 ? GetDisplayUnitFactor() * kDefaultExtent / largest : 1;
    if (isCustom) {
        scale = {defaultScale, defaultScale, defaultScale};
        offset = bounds.MiddleOfBottom() * -defaultScale;
    }
    for (int axis = 0; axis < 3; ++axis) {
        if (size[axis] > 0)
            scale[axis] = extent[axis] > 0 ? size[axis] / extent[axis] : defaultScale;
        else
            size[axis] = extent[axis] * scale[axis];
    }
}

void Model::MoveAndTurn() const {
    Translate(offset * GetDisplayUnitFactor());
    if (rotation == GLVector{}) return;
    glRotated(rotation.x, 1, 0, 0);
    glRotated(rotation.y, 0, 1, 0);
    glRotated(rotation.z, 0, 0, 1);
}

void Model::Transform() const {
    MoveAndTurn();
    Scale(scale * GetDisplayUnitFactor());
}

void Model::Draw(ModelLook look) {
    if (!EnsureLoaded()) return;
    const PushedMatrix matrix;
    Transform();
    reader->Draw(look == ModelLook::Plain);
    if (look == ModelLook::Selected) bounds.DrawBox();
}

bool Model::HitTest(int x, int y) {
    const PushedMatrix matrix;
    Transform();
    return IsLoaded() && bounds.HitTest(x, y);
}

PedModel::PedModel(ModelManager& owner) : Model(owner, "") {
    kind = MK_PEDESTRIAN;
    size = {16, 56, 11};
}

VehicleModel::VehicleModel(ModelManager& owner, const std::string& typeName)
    : Model(owner, ""), vehtype(typeName), vehicleClass(VehicleClassNamed(typeName)) {
    kind = MK_VEHICLE;
}

void VehicleModel::Load() {
    Model::Load();
    const double length = bounds.GetSize().z;
    if (!IsLoaded() || length <= 0) return;
    const double factor =
        kVehicleClasses[vehicleClass].defaultLength * GetDisplayUnitFactor() / length;
    scale = {factor, factor, factor};
}

void VehicleModel::SetVehicleSize(double length, double width) {
    const GLVector extent = bounds.GetSize();
    if (length > 0 && extent.z > 0) scale.z = scale.y = length / extent.z;
    if (width > 0 && extent.x > 0) scale.x = width / extent.x;
}

void VehicleModel::Transform() const {
    MoveAndTurn();
    Scale(scale);
    Translate(bounds.MiddleOfBottom() * -1);
}

} // namespace orvik
