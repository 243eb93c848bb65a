#include "ModelManager.h"
#include "Folders.h"
#include "SafeFileWriter.h"
#include "StringTable.h"
#include "ViewerFiles.h"
#include <fstream>
#include <set>

namespace orvik {

namespace fs = std::filesystem;

int VehicleClassNamed(const std::string& vehtype) {
    for (int number = 0; number < kOtherVehicleClass; ++number)
        if (vehtype == kVehicleClasses[number].vehtype) return number;
    return kOtherVehicleClass;
}

int ModelManagerMap::AddCustomModelInfo(const std::string& file, const GLVector& size) {
    const std::lock_guard guard(lock);
    const auto index =
        std::ranges::find(custom.models, file, &SIM_CustomModelInfo::file) - custom.models.begin();
    if (index == std::ssize(custom.models)) custom.models.push_back({file, size});
    return int(index);
}

void ModelManagerMap::ClearCustomModelInfos() {
    const std::lock_guard guard(lock);
    custom.models.clear();
}

void ModelManagerMap::RequestCustomRefresh(Refresh how) {
    const std::lock_guard guard(lock);
    ++custom.refreshes;
    if (how == Refresh::ClearModels) ++custom.clearings;
}

ModelManagerMap::Snapshot ModelManagerMap::Custom() const {
    const std::lock_guard guard(lock);
    return custom;
}

void ModelManagerMap::SetDocumentFolder(const fs::path& folder) {
    const std::lock_guard guard(lock);
    documentFolder = folder;
}

fs::path ModelManagerMap::GetDocumentFolder() const {
    const std::lock_guard guard(lock);
    return documentFolder;
}

ModelManager::ModelManager() {
    textures.onUnreadable = [this](const fs::path& file) { ReportUnreadable(file); };
}

void ModelManager::ReportUnreadable(const fs::path& file) const {
    if (onUnreadable) onUnreadable(file);
}

void ModelManager::EnsureLoaded() {
    if (!loaded) LoadCatalogue();
}

void ModelManager::LoadCatalogue() {
    std::error_code ignored;
    for (const fs::path& folder : {fs::current_path(ignored), ProgramFolder() / "models",
                                   ProgramFolder() / "../../models"}) {
        std::set<fs::path> files;
        for (const auto& entry : fs::directory_iterator(folder, ignored))
            if (HasExtension(entry.path(), ".mod")) files.insert(entry.path());
        for (const fs::path& file : files) ReadCatalogueFile(file);
        if (loaded) return;
    }
}

// Camcorders give their films the same ending, and these have gigabytes.
static bool NamesModels(const fs::path& file) {
    std::string beginning(1 << 16, '\0');
    std::ifstream in(file, std::ios::binary);
    in.read(beginning.data(), std::ssize(beginning));
    beginning.resize(std::size_t(in.gcount()));
    return beginning.find('\0') == std::string::npos &&
           std::ranges::any_of(Lines(beginning), [](const std::string& line) {
               return !line.starts_with('#') && line.find("file=") != std::string::npos;
           });
}

void ModelManager::ReadCatalogueFile(const fs::path& file) {
    if (!FileExists(file)) {
        if (onUnreadableCatalogue) onUnreadableCatalogue(file);
        return;
    }
    if (!NamesModels(file)) return;
    modelsFolder = file.parent_path();
    for (const std::string& line : Lines(ReadWholeFile(file)))
        if (!line.starts_with('#')) ParseCatalogueLine(line);
    loaded = true;
}

void ModelManager::ParseCatalogueLine(const std::string& line) {
    StringTable keys;
    keys.Parse(line);
    const auto enter = [&]<typename Kind>(std::shared_ptr<Kind> model) {
        model->file = keys.GetString("file");
        model->texture = keys.GetString("texture");
        model->category = keys.GetString("category");
        model->rotation = keys.GetVector("rot");
        model->offset = keys.GetVector("trans");
        catalogue.push_back(model);
        return model.get();
    };
    const std::string type = keys.GetString("type");
    if (type == "vehicle") {
        VehicleModel* vehicle =
            enter(std::make_shared<VehicleModel>(*this, keys.GetString("vehtype")));
        if (vehicle->EnsureLoaded()) vehicles[vehicle->vehicleClass].models.push_back(vehicle);
    } else if (type == "ped") {
        pedestrians.models.push_back(enter(std::make_shared<PedModel>(*this)));
        pedestrians.models.back()->Load();
    } else {
        enter(std::make_shared<Model>(*this, type))->size = keys.GetVector("size");
    }
}

GLTexture& ModelManager::StockTexture(const char* name) {
    return textures.GetFileTexture(modelsFolder / "Textures" / name);
}

std::shared_ptr<Model> ModelManager::FindModel(const std::string& file, bool custom) const {
    for (const auto& model : custom ? customModels : catalogue)
        if (model->file == file) return model;
    return nullptr;
}

VehicleModel* ModelManager::GetVehicleModel(int vehicleClass) {
    if (vehicleClass < 0 || vehicleClass > kOtherVehicleClass) vehicleClass = kOtherVehicleClass;
    if (VehicleModel* own = vehicles[vehicleClass].Next()) return own;
    for (int lender = 0; lender <= kOtherVehicleClass; ++lender)
        if (kVehicleClasses[lender].acceptMask >> vehicleClass & 1)
            if (VehicleModel* borrowed = vehicles[lender].Next()) return borrowed;
    return vehicles[0].Next();
}

Model& ModelManager::GetOrAddCustomModel(const std::string& file, const GLVector& size) {
    if (const auto known = FindModel(file, true)) return *known;
    Model& model = *customModels.emplace_back(std::make_shared<Model>(*this, "scenery"));
    model.file = file;
    model.category = kCustomCategory;
    model.isCustom = true;
    model.size = size;
    return model;
}

void ModelManager::RemoveCustomModel(const std::string& file) {
    std::erase_if(customModels, [&](const auto& model) { return model->file == file; });
}

bool ModelManager::SyncCustomModels() {
    const ModelManagerMap::Snapshot wanted = gModelManagerMap.Custom();
    if (std::exchange(refreshes, wanted.refreshes) == wanted.refreshes) return false;
    if (std::exchange(clearings, wanted.clearings) != wanted.clearings) ClearCustomModels();
    for (const SIM_CustomModelInfo& info : wanted.models) GetOrAddCustomModel(info.file, info.size);
    return true;
}

} // namespace orvik
