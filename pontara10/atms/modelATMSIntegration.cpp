#include "modelATMSIntegration.h"
#include "CommonExceptionsUnit.h"
#include "Folders.h"
#include "JsonText.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include "SafeFileWriter.h"

namespace {

template <typename Call>
auto Ask(const char* method, Call call, TExceptionLevel level = elCritical) {
    try {
        return call();
    } catch (std::exception& e) {
        RaisePreparedException(e, std::string("TATMSIntegration.") + method, level);
    }
}

std::vector<std::string> Split(const std::string& text, char separator) {
    std::vector<std::string> pieces;
    std::istringstream stream(text);
    for (std::string piece; std::getline(stream, piece, separator);) pieces.push_back(piece);
    return pieces;
}

// The GUIDs of files that were seen, or imported: a line each in a file that only grows.
class GuidList {
public:
    explicit GuidList(const char* name) : file(ProgramDataPath(name)) {
        for (const std::string& line : Split(ReadWholeFile(file), '\n')) guids.insert(Trim(line));
    }
    bool Has(const std::string& guid) const { return guids.contains(guid); }
    void Add(const std::string& guid) {
        if (guids.insert(guid).second &&
            !(std::ofstream(file, std::ios::app | std::ios::binary) << guid << "\r\n").flush())
            throw EInOutError("Can't write " + FromDisplay(file.string()));
    }

private:
    std::filesystem::path file;
    std::set<std::string> guids;
};
constexpr const char *kViewed = "viewedguids.dat", *kImported = "importedguids.dat";

std::optional<TDateTime> ReadLastModified(const std::string& text) {
    DateFields utc;
    try {
        if (std::sscanf(text.c_str(), "%4d-%2d-%2dT%2d:%2d:%2d", &utc.year, &utc.month, &utc.day,
                        &utc.hour, &utc.minute, &utc.second) == 6)
            return UtcToLocalTime(EncodeDateTime(utc));
    } catch (const RangeError&) {}
    return std::nullopt;
}

ExchangeFile ReadFileRecord(const std::string& record, const std::string& bucket, bool showErrors) {
    const JsonValue object = ParseJsonObject(record).object;
    const auto text = [&](const char* key) {
        return object.Find(key) ? object.Find(key)->text : "";
    };
    const std::optional<TDateTime> uploadedOn = ReadLastModified(text("LastModified"));
    if (!uploadedOn && showErrors)
        Prompts().Message({text("LastModified") + " is invalid as a date and time."});
    return {text("Id"),
            bucket,
            text("ATMSControllerID"),
            text("IntersectionName"),
            text("NoteInfo"),
            text("CreatedByApp"),
            uploadedOn.value_or(0)};
}

} // namespace

int ExchangeFile::ControllerNumber() const {
    const int64_t number = JsonInteger(Trim(ATMSControllerID)).value_or(0);
    return number > 0 && number <= UINT16_MAX ? static_cast<int>(number) : 0;
}

TATMSIntegration::TATMSIntegration(std::unique_ptr<IKvIntegration> service)
    : fIntegration(std::move(service)) {}

bool TATMSIntegration::Init(bool aShowErrors) {
    fIntegration->Init((ProgramFolder() / "Pontara10.exe.config").string());
    FATMSStaging.reset();
    for (TModelBase* model : GetRequiredModels())
        if (!FNetwork) FNetwork = dynamic_cast<TSNetwork*>(model);
    return TModelBase::Init(aShowErrors);
}

// ---- folders and files ----

std::vector<ExchangeFolder> TATMSIntegration::GetBuckets() {
    std::vector<ExchangeFolder> folders;
    for (const std::string& record :
         Split(FromDisplay(Ask("GetBuckets", [&] { return fIntegration->GetBuckets(); })), '`')) {
        const std::vector<std::string> fields = Split(record, '|');
        ExchangeFolder& folder = folders.emplace_back(fields.at(0), fields.at(1));
        if (fields.size() > 2) folder.AgencyName = fields[2] + " : ";
        if (fields.size() > 3) folder.AgencyName += fields[3];
    }
    return folders;
}

std::vector<ExchangeFile> TATMSIntegration::GetFiles(const std::string& bucketGuid) {
    const GuidList viewed(kViewed), imported(kImported);
    std::vector<ExchangeFile> files;
    for (const std::string& record :
         Split(Ask("GetFiles", [&] { return fIntegration->GetFiles(bucketGuid); }), '`')) {
        ExchangeFile& file = files.emplace_back(ReadFileRecord(record, bucketGuid, FShowErrors));
        if (viewed.Has(file.FileGUID) || file.IsOwn())
            file.status = imported.Has(file.FileGUID) ? ExchangeFile::Imported : ExchangeFile::Seen;
    }
    std::ranges::stable_sort(files, std::greater(), &ExchangeFile::uploadedOn);
    return files;
}

bool TATMSIntegration::SubscribeToBucket(const std::string& aSubscriptionKey) {
    const std::string name = ToDisplay(GetDefaultFullName());
    return Ask(
        "SubscribeToBucket",
        [&] { return fIntegration->SubscribeToBucket(ToDisplay(aSubscriptionKey), name); },
        elError);
}

bool TATMSIntegration::UnsubscribeFromBucket(const std::string& bucketGuid) {
    return Ask("UnsubscribeFromBucket",
               [&] { return fIntegration->UnsubscribeFromBucket(bucketGuid); });
}

bool TATMSIntegration::GetNewFilesAvailable() {
    return std::ranges::any_of(GetBuckets(), [this](const ExchangeFolder& folder) {
        return std::ranges::count(GetFiles(folder.BucketGUID), ExchangeFile::New,
                                  &ExchangeFile::status) > 0;
    });
}

void TATMSIntegration::SetFilesViewed(const std::string& bucket) {
    const std::string guids =
        bucket.empty()
            ? fIntegration->GetAllFileGuids()
            : Ask("GetFilesForBucket", [&] { return fIntegration->GetFilesForBucket(bucket); });
    GuidList viewed(kViewed);
    for (const std::string& guid : Split(guids, ',')) viewed.Add(guid);
}

// ---- the user's choices ----

std::string TATMSIntegration::GetDefaultFullName() {
    std::string name =
        FromDisplay(Ask("GetDefaultFullName", [&] { return fIntegration->GetDefaultFullName(); }));
    if (name.empty()) SetDefaultFullName(name = Settings().ReadString("User", "FullName"));
    return name;
}

void TATMSIntegration::SetDefaultFullName(const std::string& aFullName) {
    Ask("SetDefaultFullName", [&] { fIntegration->SetDefaultFullName(ToDisplay(aFullName)); });
}

bool TATMSIntegration::GetNotificationsActive() {
    return Ask("GetNotificationsActive", [&] { return fIntegration->GetNotificationsActive(); });
}

void TATMSIntegration::SetNotificationsActive(bool Value) {
    Ask("SetNotificationsActive", [&] { fIntegration->SetNotificationsActive(Value); });
}

std::string TATMSIntegration::DefaultBucket() {
    return Ask("GetLastBucketFromRegistry",
               [&] { return fIntegration->GetLastBucketFromRegistry(); });
}

void TATMSIntegration::SetDefaultBucket(const std::string& Value) {
    Ask("SetLastBucketToRegistry", [&] { fIntegration->SetLastBucketToRegistry(Value); });
}

// ---- the network ----

std::string TATMSIntegration::GetNodeIntersectionLabel(int aNodeID) const {
    const TCNode* node = FNetwork->NetNode(aNodeID);
    return node ? std::to_string(aNodeID) + ": " + TCNode::GetIntersectionName(*node) : "";
}

std::string TATMSIntegration::GetPatternLabelFromNetwork() const {
    return FNetwork->dataTiming;
}

IntegrationResults TATMSIntegration::ValidateTimingData(const ExchangeFile& file,
                                                        TDateTime dateTime, int aNodeId) {
    FATMSStaging.reset();
    if (file.ControllerNumber() == 0) return {{"Controller ID is required for import."}};
    const IKvIntegration::Pattern pattern{file.FileGUID, file.BucketGUID,
                                          FormatDateTime("mm/dd/yyyy hh:nn:ss", dateTime)};
    IntegrationResults refusals;
    for (const std::string& reason :
         Split(Ask("ValidateTimingData", [&] { return fIntegration->ValidateTimingData(pattern); }),
               ','))
        refusals.push_back({FromDisplay(reason)});
    if (!refusals.empty()) return refusals;

    TATMSStaging staging;
    if (std::string error; !staging.FromJSON(
            Ask("GetStagingData", [&] { return fIntegration->GetStagingData(pattern); }), error))
        return {{error}};
    return CheckStagedTiming(FATMSStaging.emplace(staging), *FNetwork, aNodeId);
}

// The cycle follows from the splits, which need not add up to the one that the file names.
static std::string CycleNote(const TATMSStaging& staging, const TCTimePlan& plan) {
    if (!staging.IsCoordinated() || plan.mTimePlanCycle == 10 * staging.Patterns_Cycle) return "";
    return "\nThe cycle length is " + FloatToStrFixed(1, plan.mTimePlanCycle / 10.0) +
           " s, the sum of the imported splits, and not the " +
           IntToAnsiStr(staging.Patterns_Cycle) + " s that the file names.";
}

std::string TATMSIntegration::ImportStagingData(const ExchangeFile& file, int aNodeId) {
    const TCNode* node = FNetwork->NetNode(aNodeId);
    if (!node || !FATMSStaging) return "";
    if (node->Plan() && node->Plan()->mTimePlanIsLocked) return "Error - Timing plan is locked.";
    for (const auto& [message, type] : CheckStagedTiming(
             *FATMSStaging, *FNetwork, aNodeId)) // the node may have been edited since
        if (type == irmError) return message;
    ApplyStagedTiming(*FATMSStaging, *FNetwork, aNodeId, file.ControllerNumber());
    SetDefaultBucket(file.BucketGUID);
    GuidList(kImported).Add(file.FileGUID);
    return "Imported timing data successfully." + CycleNote(*FATMSStaging, *node->Plan());
}

IntegrationResults TATMSIntegration::UploadIntersection(int aIntersectionNumber,
                                                        const std::string& PontaraPatternLabel,
                                                        const std::string& pontaraNotes,
                                                        const std::string& aBucketGuid) {
    const TCNode* node = FNetwork->NetNode(aIntersectionNumber);
    if (!node) return {{kSignalsOnly}};
    const auto isNamed = [](const auto& approach) {
        return approach && !Trim(approach->mApproachName).empty();
    };
    if (std::ranges::none_of(node->mApproachs, isNamed))
        return {{"Intersection name must not be blank. Enter Street Names in the Lane Settings."}};
    if (node->mATMSControllerID == 0) // nobody could import the file
        return {{"Controller ID is required for export. Enter the Tellura Controller ID in the "
                 "Node Settings."}};
    TATMSStaging staging;
    if (const std::string refusal = staging.PopulateFromPontara(*FNetwork, aIntersectionNumber);
        !refusal.empty())
        return {{refusal}};

    const IKvIntegration::Upload upload{.staging = staging.ToJSON(),
                                        .intersectionName =
                                            ToDisplay(TCNode::GetIntersectionName(*node)),
                                        .intersectionNumber = std::to_string(aIntersectionNumber),
                                        .patternLabel = ToDisplay(PontaraPatternLabel),
                                        .notes = ToDisplay(pontaraNotes),
                                        .bucket = aBucketGuid,
                                        .controllerId = std::to_string(node->mATMSControllerID)};
    const std::string refusal =
        Ask("UploadIntersection", [&] { return fIntegration->UploadIntersection(upload); });
    if (!refusal.empty()) return {{FromDisplay(refusal)}};
    SetDefaultBucket(aBucketGuid);
    return {};
}
