#include "ModelStrip.h"

namespace orvik {

// Through one degree of view, a cell at this depth just fills the height of the panel.
constexpr double kCell = 20, kDepth = -1150, kModelSize = 15, kFloor = -7;

ModelStrip::ModelStrip() {
    scene.fogWanted = scene.selectionShown = false;
}

const std::vector<ModelStrip::Entry>& ModelStrip::Shown() const {
    static const std::vector<Entry> none;
    const auto found = categories.find(category);
    return found == categories.end() ? none : found->second;
}

void ModelStrip::Add(const Model& model) {
    Entry& entry = categories[model.category].emplace_back(
        Entry{std::make_unique<SceneryRenderer>(scene), std::make_unique<Scenery>(model.file, model.isCustom)});
    entry.object->renderer = entry.renderer.get();
    entry.object->mRotation.y = -25; // from the front and a little from the side
}

void ModelStrip::ListModels() {
    scene.models.EnsureLoaded();
    for (int index = 0; const Model* model = scene.models.GetModel(index); ++index)
        if (model->kind != MK_VEHICLE && model->kind != MK_PEDESTRIAN && !model->file.empty()) Add(*model);
    if (!categories.empty()) ChooseCategory(categories.begin()->first);
}

bool ModelStrip::SyncCustomModels() {
    if (!scene.models.SyncCustomModels()) return false;
    if (categories.contains(kCustomCategory)) categories[kCustomCategory].clear();
    for (const auto& model : scene.models.CustomModels()) Add(*model);
    ChooseCategory(category);
    return true;
}

bool ModelStrip::AddCustomModel(const std::string& file) {
    const bool isNew = !scene.models.FindModel(file, true);
    Model& model = scene.models.GetOrAddCustomModel(file, {});
    if (!model.EnsureLoaded()) {
        if (isNew) scene.models.RemoveCustomModel(file);
        return false;
    }
    if (isNew) Add(model);
    category = kCustomCategory;
    SelectIndex(
        int(std::ranges::find(Shown(), file, [](const Entry& entry) { return entry.object->mModelName; }) - Shown().begin()));
    ScrollToIndex(selected);
    return true;
}

std::vector<std::string> ModelStrip::Categories() const {
    std::vector<std::string> names;
    for (const auto& [name, entries] : categories) names.push_back(name);
    return names;
}

void ModelStrip::ChooseCategory(const std::string& name) {
    category = name;
    SelectIndex(selected);
    ScrollToIndex(selected);
}

std::string ModelStrip::Label(int index) const {
    const std::string& file = Shown()[index].object->mModelName;
    const std::string name = file.substr(file.find_last_of("/\\") + 1);
    return name.substr(0, name.find('.'));
}

void ModelStrip::SelectIndex(int index) {
    selected = std::max(std::min(index, Count() - 1), 0);
}

void ModelStrip::ScrollBy(double cells) {
    if (Count() > 0) fraction = std::clamp(fraction + cells / Count(), 0.0, 1.0);
}

void ModelStrip::SetUpCamera(QSize size) {
    constexpr GLfloat kLight[] = {0.35f, 0.1f, 0.35f, 0};
    GlNamePool::FreeAbandoned();
    scene.Resize(size);
    glViewport(0, 0, size.width(), size.height());
    glMatrixMode(GL_PROJECTION);
    glLoadIdentity();
    gluPerspective(1, double(size.width()) / size.height(), 1000, 1500);
    glMatrixMode(GL_MODELVIEW);
    glLoadIdentity();
    gluLookAt(0, 0, 0.4, 0, 0, 0, 0, 1, 0);
    glLightfv(GL_LIGHT0, GL_POSITION, kLight);
    Translate({-kCell * fraction * Count(), 0, kDepth});
}

void ModelStrip::Draw(QSize size) {
    SetUpCamera(size);
    glClearColor(0.8f, 0.8f, 0.8f, 0.8f);
    scene.ClearBuffers();
    if (Count() > 0) DrawSelectionSquare();
    DrawModels(DrawPass::Picture);
}

void ModelStrip::DrawSelectionSquare() const {
    const PushedAttributes former(GL_ENABLE_BIT);
    for (const GLenum ability : {GL_DEPTH_TEST, GL_TEXTURE_2D, GL_LIGHTING}) glDisable(ability);
    const double middle = kCell * selected, half = kCell / 2, inner = half - 0.15;
    glColor3f(1, 0, 0);
    glRectd(middle - half, -half, middle + half, half);
    glColor3f(1, 1, 0.7f);
    glRectd(middle - inner, -inner, middle + inner, inner);
}

void ModelStrip::DrawModels(DrawPass pass) const {
    for (int index = 0; index < Count(); ++index) {
        const Entry& entry = Shown()[index];
        const Model* model = LoadedModelOf(*entry.object);
        if (!model) continue;
        const double largest = std::max({model->size.x, model->size.y, model->size.z});
        const double factor = kModelSize / GetDisplayUnitFactor() / (largest > 0 ? largest : 1);
        const PushedMatrix matrix;
        Translate({kCell * index, kFloor, 0});
        Scale({factor, factor, factor});
        if (pass == DrawPass::Picking) glColor4ubv(entry.renderer->GetPickColor().data());
        entry.renderer->Draw(pass);
    }
}

bool ModelStrip::Pick(QSize size, QPoint point) {
    SetUpCamera(size);
    const PickColor colour = scene.PickColorAt(point.x(), point.y(), [this] { DrawModels(DrawPass::Picking); });
    const auto hit = std::ranges::find_if(Shown(), [&](const Entry& entry) { return entry.renderer->IsPickColor(colour); });
    if (hit != Shown().end()) SelectIndex(int(hit - Shown().begin()));
    return hit != Shown().end();
}

} // namespace orvik
