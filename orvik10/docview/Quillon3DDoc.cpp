#include "Quillon3DDoc.h"
#include "BackInfo.h"
#include "ModelRenderers.h"
#include "NumberTexts.h"
#include "Profile.h"
#include "SafeFileWriter.h"
#include "StoredPaths.h"
#include "ViewerFiles.h"

namespace orvik {

namespace fs = std::filesystem;

namespace {

constexpr char kBackgroundSection[] = "Back70:";
constexpr int kBitmapBackground = 2;

// A model's name may hold commas and equals signs: it runs to the next key.
StringTable KeysOf(const std::string& line) {
    static const QRegularExpression named(
        "^(path|file)=(.*?)(,(?:[xyz](?:size|rot|trans|scale)|path|file)=.*)?$");
    StringTable keys;
    const QRegularExpressionMatch match =
        named.match(QString::fromLatin1(line.data(), qsizetype(line.size())));
    const auto part = [&](int number) { return match.captured(number).toLatin1().toStdString(); };
    if (match.hasMatch()) keys.Set(part(1), part(2));
    if (!line.starts_with('#')) keys.Parse(match.hasMatch() ? part(3) : line);
    return keys;
}

// ",xrot=0,yrot=90,zrot=0"
std::string VectorKeys(const std::string& name, const GLVector& value) {
    std::string text;
    for (int axis = 0; axis < 3; ++axis)
        text += std::string{',', "xyz"[axis]} + name + '=' +
                QString::number(value[axis], 'g', 10).toStdString();
    return text;
}

fs::path MakeRelativePath(const fs::path& file, const fs::path& folder) {
    const fs::path relative = file.lexically_relative(folder);
    return relative.empty() || *relative.begin() == ".." ? file : relative;
}

GLVector SizeOfModelFile(Scenery& object) {
    if (const Model* model = LoadedModelOf(object)) return model->size;
    for (const SIM_CustomModelInfo& info : gModelManagerMap.Custom().models)
        if (info.file == object.mModelName) return info.size;
    return {};
}

// Map tiles have a name without extension, and corners in degrees.
bool IsMapTile(const std::vector<std::string>& fields, const fs::path& file) {
    constexpr double kNotSet = 1000;
    const auto isSet = [](const std::string& degrees) {
        return !degrees.empty() && StrToFloatLoose(degrees) != kNotSet;
    };
    return file.extension().string().size() < 2 &&
           std::any_of(fields.begin() + BackInfo::Lat1, fields.end(), isSet);
}

} // namespace

void Quillon3DDoc::CloseHistory() {
    mView.StopActivities();
    const auto hold = mView.PauseAndWait();
    mScenery.Clear();
    mHistory.Close();
    mSettingsPath = mHistoryPath = "";
    mGroundIsMapTiles = modified = false;
    mHistoryMajorVersion = 1;
    gSceneCenterX = gSceneCenterY = 0;
    gUntoldLengthFactor = 1;
    gModelManagerMap.ClearCustomModelInfos();
    gModelManagerMap.RequestCustomRefresh(ModelManagerMap::Refresh::ClearModels);
    mView.OnHistoryClosed();
}

bool Quillon3DDoc::NewDocument() {
    CloseHistory();
    return true;
}

bool Quillon3DDoc::OpenDocument(const fs::path& file) {
    if (!FileExists(file)) {
        Tell("File is not found:\n" + file.string());
        return false;
    }
    CloseHistory();
    const std::string problem = Load(absolute(file));
    RememberLastFile(problem.empty() ? file.string() : "");
    if (problem.empty()) return true;
    CloseHistory();
    Tell(problem);
    return false;
}

std::string Quillon3DDoc::Load(const fs::path& file) {
    const std::string cannotLoad = "Cannot load file.\n\n";
    if (!HasExtension(file, ".s3d") && !HasExtension(file, ".s3x"))
        return cannotLoad + file.string();
    const auto hold = mView.PauseAndWait();
    mSettingsPath = HasExtension(file, ".s3x") ? file : WithExtension(file, ".s3x");
    const bool hasSettings = FileExists(mSettingsPath);
    const std::vector<std::string> lines = Lines(hasSettings ? ReadWholeFile(mSettingsPath) : "");
    if (hasSettings && (lines.empty() || lines.front().find('=') == std::string::npos))
        return cannotLoad + mSettingsPath.string();
    mHistoryPath = HasExtension(file, ".s3d") ? file : HistoryNamedBy(lines.front());

    // first: positions are converted while they are read
    const IniFile sideSettings = ReadSideSettings();
    mRecording = FileStamp(mHistoryPath);
    if (!OpenHistory(mHistoryPath))
        return cannotLoad + mHistoryPath.string() + '\n' + mHistory.Error();
    const bool metric = mHistory.IsMetric();
    gUntoldLengthFactor =
        LengthFactor(sideSettings.ReadBool("Orvik10", "OlderFilesMetric", metric), metric);
    if (hasSettings) ReadSettingsBody(std::span(lines).subspan(1));
    LoadBackground(sideSettings);

    modified = !hasSettings;
    gModelManagerMap.SetDocumentFolder(GetDocumentFolder());
    gModelManagerMap.RequestCustomRefresh(ModelManagerMap::Refresh::ClearModels);
    mView.OnHistoryOpened();
    return "";
}

// "net.s3d" for "net-3.s3d", the third of several runs
static fs::path NetworksOwnRun(const fs::path& recording) {
    const std::string name = recording.stem().string();
    const std::size_t number = name.find_last_not_of("0123456789") + 1;
    const bool isRun = number > 1 && number < name.size() && name[number - 1] == '-';
    return recording.parent_path() / (name.substr(0, isRun ? number - 1 : name.size()) + ".s3d");
}

// Settings that were saved elsewhere go by those of their recording, and one of several runs by its
// network's.
IniFile Quillon3DDoc::ReadSideSettings() const {
    fs::path side;
    for (const fs::path& file : {mSettingsPath, mHistoryPath, NetworksOwnRun(mHistoryPath)})
        if (side = WithExtension(file, ".sim"); FileExists(side)) break;
    IniFile sideSettings(side);
    gSceneCenterX = sideSettings.ReadInteger(kBackgroundSection, "CenterX");
    gSceneCenterY = sideSettings.ReadInteger(kBackgroundSection, "CenterY");
    return sideSettings;
}

// The whole rest of the line if there is such a file, else what stands before its first comma.
fs::path Quillon3DDoc::HistoryNamedBy(const std::string& line) const {
    const std::string rest = line.substr(line.find('=') + 1);
    for (const std::string& name : {rest, rest.substr(0, rest.find(','))})
        if (const fs::path found =
                ResolveStoredPath(MakeAbsolutePath(name).string(), GetDocumentFolder());
            FileExists(found))
            return found.lexically_normal();
    return MakeAbsolutePath(rest);
}

bool Quillon3DDoc::OpenHistory(const fs::path& file) {
    if (!mHistory.Open(file, [this](double part) { mView.ShowCopyProgress(part); })) return false;
    mExtentsRect = mHistory.GetExtents();
    LookDownOn(mHistory.GetCenterPoint());
    mZoom = 4;
    return true;
}

void Quillon3DDoc::LookDownOn(const PointInfo& point) {
    mLookAt = GLVector::FromHistoryPoint(point);
    mPosition = {mLookAt.x, mHistory.IsMetric() ? 20000 : 20000 / double(3.048f), mLookAt.z - 1};
}

void Quillon3DDoc::ReadSettingsBody(std::span<const std::string> lines) {
    mHistoryMajorVersion = 0;
    double lengthFactor = gUntoldLengthFactor;
    for (const std::string& line : lines) {
        const StringTable keys = KeysOf(line);
        if (AddSceneryFromKeys(keys, GetDocumentFolder(), lengthFactor)) continue;
        if (keys.HasKey("history_major_version"))
            mHistoryMajorVersion = keys.GetInt("history_major_version");
        if (keys.HasKey("xlookat")) {
            mLookAt = keys.GetVector("lookat") * lengthFactor;
            mPosition = keys.GetVector("position") * lengthFactor;
            mZoom = keys.GetDouble("zoom");
        }
    }
}

bool Quillon3DDoc::AddSceneryFromKeys(const StringTable& keys, const fs::path& folder,
                                      double& lengthFactor) {
    if (keys.HasKey("metric"))
        lengthFactor = LengthFactor(keys.GetInt("metric") != 0, mHistory.IsMetric());
    const std::string file = keys.GetString("file"), path = keys.GetString("path");
    if (file.empty() && path.empty()) return false;
    const bool isModelFile = file.empty();
    const fs::path model = FileExists(folder / path) ? folder / path : MakeAbsolutePath(path);
    auto object = std::make_unique<Scenery>(isModelFile ? model.string() : file, isModelFile);
    if (isModelFile)
        gModelManagerMap.AddCustomModelInfo(object->mModelName, keys.GetVector("size"));
    object->mRotation = GLVector::FromFileRotation(keys.GetVector("rot"));
    object->mPosition = GLVector::FromWorld(keys.GetVector("trans") * lengthFactor);
    object->mScale = keys.GetVector("scale") / 100;
    mScenery.Add(std::move(object));
    return true;
}

void Quillon3DDoc::LoadBackground(const IniFile& sideSettings) {
    if (!LoadBackgroundImages(sideSettings)) CreateDefaultTerrain();
}

bool Quillon3DDoc::LoadBackgroundImages(const IniFile& sideSettings) {
    using namespace BackInfo;
    const Extents streets = mHistory.GetBackground()->GetExtents().value_or(mExtentsRect);
    bool any = false;
    for (int number = 0; number < sideSettings.ReadInteger(kBackgroundSection, "Number");
         ++number) {
        const std::string entry =
            sideSettings.ReadString(kBackgroundSection, "BackInfo" + std::to_string(number));
        if (entry.empty()) break;
        const std::vector<std::string> fields = SplitEntry(entry);
        const fs::path file =
            ResolveStoredPath(fields[File], sideSettings.FileName().parent_path());
        if (LeadingInteger(fields[Kind]) != kBitmapBackground ||
            LeadingInteger(fields[Hidden]) == 1 || !FileExists(file))
            continue;

        constexpr int kFarthestEdge = 200'000'000;
        const auto edge = [&](Field field) {
            return 10 * std::clamp(LeadingInteger(fields[field]), -kFarthestEdge, kFarthestEdge);
        };
        const Extents area{std::min(edge(Left), edge(Right)), std::max(edge(Top), edge(Bottom)),
                           std::max(edge(Left), edge(Right)), std::min(edge(Top), edge(Bottom))};
        AddTerrain(std::make_unique<Terrain>(area, file));
        mGroundIsMapTiles = mGroundIsMapTiles || IsMapTile(fields, file);
        mExtent = std::abs(double(std::min(streets.bottom, area.bottom)) -
                           std::max(streets.top, area.top));
        any = true;
    }
    return any;
}

void Quillon3DDoc::CreateDefaultTerrain() {
    AddTerrain(std::make_unique<Terrain>(mExtentsRect));
    mExtent = double(mExtentsRect.right) - mExtentsRect.left;
}

void Quillon3DDoc::AddTerrain(std::unique_ptr<Terrain> terrain) {
    terrain->MakeName();
    terrain->AssignKey();
    (*mHistory.GetBackground())[Background::Ground].Add(std::move(terrain));
}

fs::path Quillon3DDoc::FileToWrite(const fs::path& file) const {
    if (HasExtension(file, ".s3d")) return absolute(WithExtension(file, ".s3x"));
    if (!HasExtension(file, ".s3x")) return absolute(file).string() + ".s3x";
    // Who chooses the recording "Town.s3d" in the save dialog gets "Town.s3d.s3x" from it.
    const fs::path named = WithExtension(file, "");
    return HasExtension(named, ".s3d") ? FileToWrite(named) : absolute(file);
}

bool Quillon3DDoc::SaveDocument(const fs::path& file) {
    if (!IsOpen()) {
        Tell("Cannot save file.\n\nNo recording is open.");
        return false;
    }
    const fs::path target = FileToWrite(file);
    if (const std::string error = ReplaceFile(target, WriteSettings(target.parent_path()));
        !error.empty()) {
        Tell("Cannot save file.\n\n" + error);
        return false;
    }
    mSettingsPath = target;
    modified = false;
    return true;
}

std::string Quillon3DDoc::WriteSettings(const fs::path& folder) const {
    const auto hold = mView.PauseAndWait();
    std::string text = "historyfile=" + mHistoryPath.lexically_proximate(folder).string() +
                       "\nhistory_major_version=1\nmetric=" + (mHistory.IsMetric() ? "1\n" : "0\n");
    for (const auto& entry : mScenery) {
        auto& object = static_cast<Scenery&>(*entry);
        text += object.mIsModelFile
                    ? "path=" + MakeRelativePath(object.mModelName, folder).string() +
                          VectorKeys("size", SizeOfModelFile(object))
                    : "file=" + object.mModelName;
        text += VectorKeys("rot", GLVector::ToFileRotation(object.mRotation)) +
                VectorKeys("trans", GLVector::ToWorld(object.mPosition)) +
                VectorKeys("scale", object.mScale * 100) + '\n';
    }
    const Camera& camera = mView.GetCamera();
    return text + VectorKeys("lookat", GLVector::ToWorld(camera.lookAt)).substr(1) +
           VectorKeys("position", GLVector::ToWorld(camera.eye)) + ",zoom=1,yaw=0\n";
}

bool Quillon3DDoc::IsBaseOfTour(const std::string& baseName) const {
    return baseName == HistoryFileName() ||
           baseName == WithExtension(HistoryFileName(), ".s3x").string();
}

Scenery& Quillon3DDoc::AddSceneryCopy(const std::string& modelName, bool isModelFile) {
    const auto hold = mView.PauseAndWait();
    if (isModelFile) {
        gModelManagerMap.AddCustomModelInfo(modelName, {});
        gModelManagerMap.RequestCustomRefresh(ModelManagerMap::Refresh::KeepModels);
    }
    modified = true;
    return static_cast<Scenery&>(mScenery.Add(std::make_unique<Scenery>(modelName, isModelFile)));
}

void Quillon3DDoc::RemoveScenery(const Scenery* object) {
    const auto hold = mView.PauseAndWait();
    if (mScenery.Remove(object)) modified = true;
}

void Quillon3DDoc::ImportSceneryFile(const fs::path& file) {
    if (!FileExists(file)) return Tell("Cannot open scenery file\n\n" + file.string());
    const auto hold = mView.PauseAndWait();
    double lengthFactor = gUntoldLengthFactor;
    for (const std::string& line : Lines(ReadWholeFile(file)))
        if (AddSceneryFromKeys(KeysOf(line), file.parent_path(), lengthFactor)) modified = true;
    gModelManagerMap.RequestCustomRefresh(ModelManagerMap::Refresh::KeepModels);
}

} // namespace orvik
