#include "Scene.h"

namespace orvik {

namespace {

constexpr double kFieldOfView = 52, kNearPlane = 0.05, kFarPlane = 500, kWorldScale = 0.001;
constexpr GLfloat kLightDirection[] = {0, 1, 0.5f, 0}, kSky[] = {0.6f, 0.8f, 1, 0};
constexpr double kFarObjectFactor = 36, kShadowFactor = 0.1;

bool IsModelled(const SimObjectBase& object) {
    return object.type == 'V' || object.type == 'D' || object.type == 'O';
}

std::array<double, 4> PlaneFromPoints(const std::array<GLVector, 3>& points) {
    const GLVector normal = (points[1] - points[0]).Cross(points[2] - points[0]);
    return {normal.x, normal.y, normal.z, -normal.Dot(points[0])};
}

std::array<double, 16> BuildShadowMatrix(const std::array<double, 4>& plane) {
    double dot = 0;
    for (int i = 0; i < 4; ++i) dot += plane[i] * kLightDirection[i];
    std::array<double, 16> matrix;
    for (int column = 0; column < 4; ++column)
        for (int row = 0; row < 4; ++row)
            matrix[4 * column + row] =
                (row == column ? dot : 0) - kLightDirection[row] * plane[column];
    return matrix;
}

constexpr std::array<double, 4> kGroundPlane{0, 1, 0, 0};

// Black, and drawn a little nearer than the deck that it may lie on.
struct ShadowPaint {
    PushedAttributes former{GL_ENABLE_BIT | GL_DEPTH_BUFFER_BIT};

    ShadowPaint() {
        glDisable(GL_LIGHTING);
        glColor3f(0, 0, 0);
        glEnable(GL_POLYGON_OFFSET_FILL);
        glPolygonOffset(-2, -4);
        glDepthMask(GL_FALSE);
    }
};

} // namespace

void Scene::Create() {
    constexpr GLfloat kAmbient[] = {0.4f, 0.4f, 0.4f, 1}, kWhite[] = {1, 1, 1, 1};
    for (const GLenum ability : {GL_DEPTH_TEST, GL_CULL_FACE, GL_TEXTURE_2D, GL_LIGHTING, GL_LIGHT0,
                                 GL_COLOR_MATERIAL, GL_NORMALIZE})
        glEnable(ability);
    glDisable(GL_DITHER);
    glDepthFunc(GL_LEQUAL);
    glHint(GL_PERSPECTIVE_CORRECTION_HINT, GL_NICEST);
    glLightfv(GL_LIGHT0, GL_AMBIENT, kAmbient);
    glLightfv(GL_LIGHT0, GL_DIFFUSE, kWhite);
    glColorMaterial(GL_FRONT, GL_AMBIENT_AND_DIFFUSE);
    glColor3f(1, 1, 1);
    glClearColor(kSky[0], kSky[1], kSky[2], kSky[3]);

    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    InitFog();
}

void Scene::InitFog() {
    glFogi(GL_FOG_MODE, GL_EXP2);
    glFogfv(GL_FOG_COLOR, kSky);
    glHint(GL_FOG_HINT, GL_NICEST);
    // Without its sign the distance is wrong all over a polygon that reaches behind the eye.
    if (QByteArray(reinterpret_cast<const char*>(glGetString(GL_EXTENSIONS)))
            .contains("GL_NV_fog_distance"))
        glFogi(GL_FOG_DISTANCE_MODE_NV, GL_EYE_PLANE);
}

void Scene::ClearBuffers() const {
    glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void Scene::BeginFrame() {
    GlNamePool::FreeAbandoned();
    glViewport(0, 0, viewport.width(), viewport.height());
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    gluPerspective(kFieldOfView, double(viewport.width()) / viewport.height(), kNearPlane,
                   kFarPlane);
    SetupModelview();
    ClearBuffers();
    glLightfv(GL_LIGHT0, GL_POSITION, kLightDirection);
    glFogf(GL_FOG_DENSITY, GLfloat(0.012 * unitsDivisor));
    (fogWanted ? glEnable : glDisable)(GL_FOG);
}

void Scene::SetupModelview() {
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    glScaled(kWorldScale, kWorldScale, kWorldScale);
    const GLVector &eye = camera.eye, &at = camera.lookAt, up = camera.Up();
    gluLookAt(eye.x, eye.y, eye.z, at.x, at.y, at.z, up.x, up.y, up.z);
    UpdateFrustum();
}

void Scene::UpdateFrustum() {
    const GLVector sight = camera.Sight(), right = camera.Right(), up = camera.Up();
    const double halfHeight = PixelSize(1) * viewport.height() / 2,
                 halfWidth = PixelSize(1) * viewport.width() / 2;
    frustum = {right - sight * halfWidth, right * -1 - sight * halfWidth, up - sight * halfHeight,
               up * -1 - sight * halfHeight};
    for (GLVector& normal : frustum) normal = normal.Normalized();
}

double Scene::PixelSize(double depth) const {
    return 2 * depth * std::tan(kFieldOfView / 2 / kDegreesPerRadian) / viewport.height();
}

bool Scene::IsVisible(const GLVector& centre, double radius, double farFactor) const {
    const GLVector seen = centre - camera.eye;
    if (seen.x * seen.x + seen.z * seen.z > farFactor * 50000 * radius * radius) return false;
    return std::ranges::none_of(
        frustum, [&](const GLVector& normal) { return normal.Dot(seen) > std::abs(radius); });
}

void Scene::BindColour(Rgb colour) {
    if (drawingList && std::exchange(boundColour, colour) == colour) return;
    models.textures.GetColourTexture(colour).Bind();
}

void Scene::DrawObjects(const TimeSlice& list) {
    for (const auto& object : list) {
        if (!object->renderer) continue;
        object->renderer->Bind(object.get());
        if (IsVisible(object->GetPosition(), object->GetRadius(),
                      IsModelled(*object) ? 1 : kFarObjectFactor))
            object->renderer->Draw(DrawPass::Picture);
    }
}

void Scene::CastShadow(const Plane& plane, const std::function<void()>& draw) const {
    const PushedMatrix matrix;
    glMultMatrixd(BuildShadowMatrix(plane).data());
    draw();
}

void Scene::DrawShadows(const TimeSlice& list) {
    const ShadowPaint paint;
    for (const auto& object : list) {
        if (!object->renderer || !IsModelled(*object)) continue;
        object->renderer->Bind(object.get());
        if (!IsVisible(object->GetPosition(), object->GetRadius(), kShadowFactor)) continue;
        const auto frame = object->type == 'V' ? static_cast<const Vehicle&>(*object).GetBodyFrame()
                                               : std::nullopt;
        CastShadow(frame ? PlaneFromPoints(*frame) : kGroundPlane,
                   [&] { object->renderer->Draw(DrawPass::Shadow); });
    }
}

void Scene::DrawStaticShadows(const std::function<void()>& draw) {
    const ShadowPaint paint;
    CastShadow(kGroundPlane, draw);
}

void Scene::DrawTextured(const TimeSlice& list, GLTexture* texture) {
    std::optional<RepeatedTexture> repeated;
    if (texture) {
        texture->Bind();
        repeated.emplace(GLVector{0, 1, 1}); // over the roads and up their walls
    }
    drawingList = true;
    boundColour.reset();
    for (const auto& object : list) {
        if (!object->renderer) continue;
        object->renderer->Bind(object.get());
        object->renderer->Draw(DrawPass::Picture);
    }
    drawingList = false;
}

void Scene::ReadFrame(QSize size, unsigned char* buffer) const {
    if (!buffer || size.isEmpty()) return;
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, size.width(), size.height(), GL_BGR, GL_UNSIGNED_BYTE, buffer);
}

// A window would not give the fourth byte back.
PickColor Scene::PickColorAt(int x, int y, const std::function<void()>& drawInPickColours) {
    PickColor colour{};
    pickBuffer.Bind(viewport);
    {
        const PushedAttributes former(GL_ENABLE_BIT | GL_COLOR_BUFFER_BIT);
        glDisable(GL_FOG);
        glDisable(GL_LIGHTING);
        glClearColor(0, 0, 0, 0);
        ClearBuffers();
        drawInPickColours();
        glReadPixels(x, viewport.height() - 1 - y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, colour.data());
    }
    FrameBuffer::BindSurface();
    return colour;
}

int Scene::PickObject(const TimeSlice& list, char kind, int x, int y) {
    const auto candidate = [kind](const auto& object) {
        return object->type == kind && object->renderer;
    };
    const PickColor colour = PickColorAt(x, y, [&] {
        for (const auto& object : list) {
            if (!candidate(object)) continue;
            glColor4ubv(object->renderer->GetPickColor().data());
            object->renderer->Bind(object.get());
            object->renderer->Draw(DrawPass::Picking);
        }
    });
    const auto hit = std::ranges::find_if(list, [&](const auto& object) {
        return colour != PickColor{} && candidate(object) && object->renderer->IsPickColor(colour);
    });
    if (hit == list.end()) {
        SelectVehicle(nullptr);
        SelectObject(nullptr);
        return -1;
    }
    if (kind == 'V')
        SelectVehicle((*hit)->renderer);
    else
        SelectObject(dynamic_cast<Scenery*>(hit->get()));
    return int(hit - list.begin());
}

SimObjectBase* Scene::HitTest(const TimeSlice& list, int x, int y) const {
    for (const auto& object : list) {
        if (!object->renderer) continue;
        object->renderer->Bind(object.get());
        if (SimObjectBase* hit = object->renderer->HitTest(x, y)) return hit;
    }
    return nullptr;
}

void Scene::PickObjectAt(const TimeSlice& list, int x, int y) {
    SelectObject(dynamic_cast<Scenery*>(HitTest(list, x, y)));
}

} // namespace orvik
