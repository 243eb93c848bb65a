#pragma once
#include "HistoryManager.h"
#include "IniFile.h"
#include "RenderLoop.h"
#include "Scene.h"
#include "SingleDocument.h"
#include "StringTable.h"

namespace orvik {

// What the document needs of its view.
class IDocumentView {
public:
    virtual ~IDocumentView() = default;
    [[nodiscard]] virtual RenderLoop::Hold PauseAndWait() = 0;
    virtual void StopActivities() = 0; // before the recording is closed
    virtual void OnHistoryClosed() = 0;
    virtual void OnHistoryOpened() = 0;
    virtual void ShowCopyProgress(double part) = 0;
    virtual const Camera& GetCamera() const = 0;
};

// A recording with its ground, and what the settings file beside it keeps: the placed scenery and
// the camera (docs/viewer-files.md). For the main thread; it holds the view's frames back while it
// changes what they read.
class Quillon3DDoc : public IDocument {
public:
    Quillon3DDoc(IDocumentView& view, IRendererSource& renderers)
        : mHistory(&renderers), mScenery(&renderers), mView(view) {}

    bool NewDocument() override;
    // .s3d or .s3x. A failure may leave the document empty
    bool OpenDocument(const std::filesystem::path& file) override;
    bool SaveDocument(const std::filesystem::path& file) override; // always as a settings file
    std::filesystem::path FileToWrite(const std::filesystem::path& file) const override;
    bool IsChanged() const override { return modified; }
    void SetModifiedFlag() { modified = true; } // for any thread

    bool IsOpen() const { return mHistory.GetBackground() != nullptr; }
    bool IsRecordedAnew() const { return mRecording.IsReplaced(mHistoryPath); } // since then
    std::filesystem::path GetDocumentFolder() const { return mSettingsPath.parent_path(); }
    std::string HistoryFileName() const { return mHistoryPath.filename(); }
    bool IsBaseOfTour(const std::string& baseName) const;

    Scenery& AddSceneryCopy(const std::string& modelName, bool isModelFile);
    void RemoveScenery(const Scenery* object);
    void ImportSceneryFile(const std::filesystem::path& file);

    HistoryManager mHistory;
    TimeSlice mScenery;
    GLVector mLookAt, mPosition; // in world coordinates
    double mZoom = 1, mExtent = 1;
    int mHistoryMajorVersion = 1;
    Extents mExtentsRect;
    bool mGroundIsMapTiles = false;

private:
    void CloseHistory();
    std::string Load(const std::filesystem::path& file); // empty, or what to tell the user
    std::filesystem::path MakeAbsolutePath(const std::string& name) const {
        return GetDocumentFolder() / name;
    }
    IniFile ReadSideSettings() const; // and sets the scene's centre
    std::filesystem::path HistoryNamedBy(const std::string& line) const;
    bool OpenHistory(const std::filesystem::path& file);
    void LookDownOn(const PointInfo& point);
    void ReadSettingsBody(std::span<const std::string> lines);
    // What a line says of units holds for those behind it. Models are named from the file's folder.
    bool AddSceneryFromKeys(const StringTable& keys, const std::filesystem::path& folder,
                            double& lengthFactor);
    void LoadBackground(const IniFile& sideSettings);
    bool LoadBackgroundImages(const IniFile& sideSettings);
    void CreateDefaultTerrain();
    void AddTerrain(std::unique_ptr<Terrain> terrain);
    std::string WriteSettings(const std::filesystem::path& folder) const;

    IDocumentView& mView;
    std::filesystem::path mSettingsPath, mHistoryPath;
    FileStamp mRecording; // as it was opened
    std::atomic<bool> modified = false;
};

} // namespace orvik
