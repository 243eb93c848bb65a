#include "ModelStrip.h"

namespace orvik {

// Through one degree of view, a cell at this depth just fills the height of the panel.
constexpr double kCell = 20, kDepth = -1150, kModelSize = 15, kFloor = -7;

// Of a catalogue's model only the part above the ground has to fit; a custom one has been stood on
// the ground.
static double FactorToFit(const Model& model) {
    const auto fitting = [](double size) {
        return kModelSize / GetDisplayUnitFactor() / (size > 0 ? size : 1);
    };
    const double top = model.bounds.GetExtents().maximum.y, height = model.bounds.GetSize().y;
    const double wholeToShown = !model.isCustom && top > 0 && height > 0 ? height / top : 1;
    return std::min(
        {fitting(model.size.x), fitting(model.size.y) * wholeToShown, fitting(model.size.z)});
}

ModelStrip::ModelStrip() {
    scene.fogWanted = scene.selectionShown = false;
}

const std::vector<ModelStrip::Entry>& ModelStrip::EntriesOf(const std::string& name) const {
    static const std::vector<Entry> none;
    const auto found = categories.find(name);
    return found == categories.end() ? none : found->second;
}

void ModelStrip::Add(const Model& model) {
    Entry& entry = categories[model.category].emplace_back(
        Entry{std::make_unique<SceneryRenderer>(scene),
              std::make_unique<Scenery>(model.file, model.isCustom)});
    entry.object->renderer = entry.renderer.get();
    // it holds on to this very model from now on
    if (model.isCustom) entry.renderer->Bind(entry.object.get());
}

void ModelStrip::ListModels() {
    scene.models.EnsureLoaded();
    for (int index = 0; const Model* model = scene.models.GetModel(index); ++index)
        if (model->kind != MK_VEHICLE && model->kind != MK_PEDESTRIAN && !model->file.empty())
            Add(*model);
    if (!categories.empty()) ChooseCategory(Categories().front());
}

// The objects whose models have stayed keep their turn.
bool ModelStrip::SyncCustomModels() {
    if (!scene.models.SyncCustomModels()) return false;
    if (const auto custom = categories.find(kCustomCategory); custom != categories.end())
        std::erase_if(custom->second, [this](const Entry& entry) {
            return entry.renderer->GetModel() !=
                   scene.models.FindModel(entry.object->mModelName, true).get();
        });
    SelectIndex(selected);
    for (const auto& model : scene.models.CustomModels())
        if (!IndexOfCustom(model->file)) ShowCustom(*model);
    return true;
}

bool ModelStrip::AddCustomModel(const std::string& file) {
    Model& model = scene.models.GetOrAddCustomModel(file, {});
    if (!model.EnsureLoaded()) {
        if (!IndexOfCustom(file)) scene.models.RemoveCustomModel(file);
        return false;
    }
    ShowCustom(model);
    return true;
}

std::optional<int> ModelStrip::IndexOfCustom(const std::string& file) const {
    const std::vector<Entry>& custom = EntriesOf(kCustomCategory);
    const auto found = std::ranges::find(
        custom, file, [](const Entry& entry) { return entry.object->mModelName; });
    return found == custom.end() ? std::nullopt : std::optional(int(found - custom.begin()));
}

void ModelStrip::ShowCustom(const Model& model) {
    if (!IndexOfCustom(model.file)) Add(model);
    selected = *IndexOfCustom(model.file);
    ChooseCategory(kCustomCategory);
}

std::vector<std::string> ModelStrip::Categories() const {
    std::vector<std::string> names;
    for (const auto& [name, entries] : categories) names.push_back(name);
    std::ranges::stable_sort(
        names, {}, [](const std::string& name) { return QString::fromStdString(name).toLower(); });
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
        const double factor = FactorToFit(*model);
        const PushedMatrix matrix;
        Translate({kCell * index, kFloor, 0});
        Scale({factor, factor, factor});
        if (pass == DrawPass::Picking) glColor4ubv(entry.renderer->GetPickColor().data());
        entry.renderer->Draw(pass);
    }
}

bool ModelStrip::Pick(QSize size, QPoint point) {
    SetUpCamera(size);
    const PickColor colour =
        scene.PickColorAt(point.x(), point.y(), [this] { DrawModels(DrawPass::Picking); });
    const auto hit = std::ranges::find_if(
        Shown(), [&](const Entry& entry) { return entry.renderer->IsPickColor(colour); });
    if (hit != Shown().end()) SelectIndex(int(hit - Shown().begin()));
    return hit != Shown().end();
}

} // namespace orvik
