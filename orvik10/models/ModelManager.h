#pragma once
#include "Model.h"
#include <mutex>

namespace orvik {

constexpr char kCustomCategory[] = "Custom Models";

struct VehicleClassInfo {
    const char* vehtype;
    unsigned acceptMask; // bit n: class n may borrow these models when it has none
    double defaultLength;
};
constexpr int kOtherVehicleClass = 9;
constexpr VehicleClassInfo kVehicleClasses[] = {
    {"car1", 0x1, 160},         {"car2", 0x2, 140},
    {"truck_suv", 0x44, 170},   {"semi_truck1", 0x18, 530},
    {"semi_truck2", 0x18, 530}, {"truck_db", 0x38, 640},
    {"bus", 0x78, 350},         {"carpool1", 0x80, 160},
    {"carpool2", 0x100, 140},   {"", 0x200, 160}};
int VehicleClassNamed(const std::string& vehtype);

struct SIM_CustomModelInfo {
    std::string file;
    GLVector size;
};

// What all catalogues share: the model files that the open document names. For any thread.
class ModelManagerMap {
public:
    struct Snapshot {
        std::vector<SIM_CustomModelInfo> models;
        int refreshes = 0, clearings = 0; // how often they have been asked for
    };
    enum class Refresh { KeepModels, ClearModels };

    // a file that is there keeps its size
    int AddCustomModelInfo(const std::string& file, const GLVector& size);
    void ClearCustomModelInfos();
    void RequestCustomRefresh(Refresh how); // each catalogue follows with its next SyncCustomModels
    Snapshot Custom() const;

    void SetDocumentFolder(const std::filesystem::path& folder);
    std::filesystem::path GetDocumentFolder() const;

private:
    mutable std::mutex lock;
    Snapshot custom;
    std::filesystem::path documentFolder;
};
inline ModelManagerMap gModelManagerMap;

// The models and textures of one OpenGL context: those that the "*.mod" files list
// (docs/viewer-files.md), and the custom ones.
class ModelManager {
public:
    ModelManager();
    ModelManager(const ModelManager&) = delete;

    void EnsureLoaded();
    void ReadCatalogueFile(const std::filesystem::path& file);
    const std::filesystem::path& GetModelsFolder() const { return modelsFolder; }
    GLTexture& StockTexture(const char* name); // of the models folder's "Textures"

    int GetModelCount() const { return int(catalogue.size()); }
    Model* GetModel(int index) const {
        return index >= 0 && index < GetModelCount() ? catalogue[index].get() : nullptr;
    }
    std::shared_ptr<Model> FindModel(const std::string& file, bool custom) const;

    // Each call gives the next in turn, so that neighbours look different; null when there is none.
    VehicleModel* GetVehicleModel(int vehicleClass);
    PedModel* GetNextPedModel() { return pedestrians.Next(); }

    Model& GetOrAddCustomModel(const std::string& file, const GLVector& size);
    const std::vector<std::shared_ptr<Model>>& CustomModels() const { return customModels; }
    void ClearCustomModels() { customModels.clear(); }
    void RemoveCustomModel(const std::string& file);
    bool SyncCustomModels(); // true when the document had asked for it

    void ReportUnreadable(const std::filesystem::path& file) const;
    std::function<void(const std::filesystem::path&)> onUnreadable, onUnreadableCatalogue;
    GLTextureFactory textures;

private:
    template <typename Kind> struct Rotation {
        std::vector<Kind*> models;
        std::size_t handedOut = 0;
        Kind* Next() { return models.empty() ? nullptr : models[handedOut++ % models.size()]; }
    };

    void LoadCatalogue();
    void ParseCatalogueLine(const std::string& line);

    std::vector<std::shared_ptr<Model>> catalogue, customModels;
    std::array<Rotation<VehicleModel>, std::size(kVehicleClasses)> vehicles;
    Rotation<PedModel> pedestrians;
    std::filesystem::path modelsFolder;
    bool loaded = false;
    int refreshes = -1, clearings = -1;
};

} // namespace orvik
