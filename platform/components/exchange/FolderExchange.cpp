#include "FolderExchange.h"
#include "Errors.h"
#include "FileNames.h"
#include "Folders.h"
#include "SafeFileWriter.h"
#include <QCryptographicHash>
#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <QUuid>

namespace fs = std::filesystem;

namespace {

constexpr const char *kSettings = "Exchange", *kSubscriptions = "Subscriptions",
                     *kFolderFile = "folder.json";
constexpr uint64_t kLargestFile = 4 << 20;
constexpr int kPhases = 32, kModeByFlags = 2;

QString Q(const std::string& text) {
    return QString::fromStdString(text);
}

// Nothing else ever becomes part of a path.
bool IsGuid(const std::string& text) {
    return !QUuid::fromString(Q(text)).isNull() &&
           QUuid::fromString(Q(text)).toString(QUuid::WithoutBraces) == Q(text).toLower();
}

std::string NewGuid() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces).toStdString();
}

QJsonObject ReadObject(const fs::path& file) { // empty for what is damaged
    std::error_code ignored;
    if (!fs::is_regular_file(file, ignored) || GetFileSize64(file) > kLargestFile) return {};
    return QJsonDocument::fromJson(QByteArray::fromStdString(ReadWholeFile(file))).object();
}

std::string Compact(const QJsonObject& object) {
    return QJsonDocument(object)
        .toJson(QJsonDocument::Compact)
        .replace('`', "\\u0060")
        .toStdString();
}

std::string Joined(const std::vector<std::string>& items, char separator) {
    std::string text;
    for (const std::string& item : items)
        text += (text.empty() ? "" : std::string(1, separator)) + item;
    return text;
}

// The names in a folder that are GUIDs followed by the extension.
std::vector<std::string> GuidsIn(const fs::path& folder, const char* extension) {
    std::vector<std::string> guids;
    std::error_code ignored;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder, ignored))
        if (entry.path().extension() == extension && IsGuid(entry.path().stem()))
            guids.push_back(entry.path().stem());
    std::ranges::sort(guids);
    return guids;
}

// What a controller's database would answer for the pattern: its own row of splits, and a maximum
// green for every phase.
QJsonObject Staged(QJsonObject timing) {
    const int row = timing.value("Patterns_Split").toInt();
    for (const char* table :
         {"Splits_Expanded_Time", "Splits_Expanded_Coord_Phase", "Splits_Expanded_Mode"})
        if (timing.contains(table)) timing[table] = timing.value(table)[row].toArray();
    QJsonArray modes, greens;
    for (int phase = 0; phase < kPhases; ++phase) {
        const auto of = [&](const char* field) { return timing.value(field)[phase].toDouble(); };
        const double inSplit = of("Splits_Expanded_Time") - of("Phase_Times_And_Options_Yel_Clr") -
                               of("Phase_Times_And_Options_Red_Clr");
        const double entered = of("Phase_Times_And_Options_Max_Grn");
        greens.append(entered != 0 ? entered : std::max(std::floor(inSplit), 0.0));
        modes.append(kModeByFlags);
    }
    if (timing.contains("Phase_Times_And_Options_Max_Grn"))
        timing["Phase_Times_And_Options_Max_Grn"] = greens;
    if (!timing.contains("Splits_Expanded_Mode")) timing["Splits_Expanded_Mode"] = modes;
    return timing;
}

class FolderExchange : public IKvIntegration {
public:
    explicit FolderExchange(const fs::path& settingsFile)
        : settings(settingsFile),
          root(settings.ReadString(kSettings, "Folder",
                                   (settingsFile.parent_path() / "Exchange").string())) {}

    void Init(const std::string&) override {} // all that it needs is in the user's settings

    std::string GetBuckets() override {
        std::vector<std::string> records;
        for (const std::string& bucket : Subscribed())
            records.push_back(Joined({bucket, Field(bucket, "AgencyID"),
                                      Field(bucket, "AgencyName"), Field(bucket, "Department")},
                                     '|'));
        return Joined(records, '`');
    }

    bool SubscribeToBucket(const std::string& key, const std::string& fullName) override {
        std::error_code ignored;
        if (!fs::exists(root, ignored)) {
            fs::create_directories(root, ignored);
            fs::copy(ProgramFolder() / "Sample Exchange", root, fs::copy_options::recursive,
                     ignored);
        }
        const QByteArray digest =
            QCryptographicHash::hash(Q(key).trimmed().toUtf8(), QCryptographicHash::Sha256).toHex();
        for (const std::string& bucket : GuidsIn(root, ""))
            if (Field(bucket, "KeySha256") == digest.toStdString())
                return settings.WriteString(kSubscriptions, bucket, fullName);
        return false;
    }

    bool UnsubscribeFromBucket(const std::string& bucket) override {
        return IsSubscribed(bucket) && settings.DeleteKey(kSubscriptions, bucket);
    }

    std::string GetNameFromBucket(const std::string& bucket) override {
        return IsSubscribed(bucket) ? Field(bucket, "AgencyName") : "";
    }

    std::string GetFiles(const std::string& bucket) override {
        std::vector<std::string> records;
        for (const std::string& guid : FilesOf(bucket)) {
            const QJsonObject file = ReadFile(guid, bucket);
            const bool own = !User().empty() && file["Uploader"].toString() == Q(User());
            QJsonObject record{{"Id", Q(guid)}, {"CreatedByApp", own ? "Pontara" : "Tellura"}};
            for (const char* key : {"ATMSControllerID", "IntersectionName", "NoteInfo"})
                record[key] = file[key].toVariant().toString();
            record["LastModified"] = file["LastModified"].toString("1970-01-01T00:00:00Z");
            if (file.isEmpty()) record["IntersectionName"] = "(a damaged file)";
            records.push_back(Compact(record));
        }
        return Joined(records, '`');
    }

    std::string GetFilesForBucket(const std::string& bucket) override {
        return Joined(FilesOf(bucket), ',');
    }

    std::string GetAllFileGuids() override {
        std::vector<std::string> guids;
        for (const std::string& bucket : Subscribed())
            std::ranges::copy(FilesOf(bucket), std::back_inserter(guids));
        return Joined(guids, ',');
    }

    std::string UploadIntersection(const Upload& upload) override {
        const QJsonObject timing =
            QJsonDocument::fromJson(QByteArray::fromStdString(upload.staging)).object();
        if (!IsSubscribed(upload.bucket)) return "You are not subscribed to this exchange folder.";
        if (timing.isEmpty()) return "The timing data can't be read.";
        if (User().empty()) Store("User", NewGuid());
        const QJsonObject file{
            {"ATMSControllerID", Q(upload.controllerId)},
            {"IntersectionName", Q(upload.intersectionName)},
            {"IntersectionNumber", Q(upload.intersectionNumber)},
            {"PatternLabel", Q(upload.patternLabel)},
            {"NoteInfo", Q(upload.notes)},
            {"LastModified", QDateTime::currentDateTimeUtc().toString(Qt::ISODate)},
            {"Uploader", Q(User())},
            {"UploaderName", Q(GetDefaultFullName())},
            {"Timing", timing}};
        return ReplaceFile(root / upload.bucket / (NewGuid() + ".json"), Compact(file));
    }

    // A file holds one pattern, which runs at all times.
    std::string ValidateTimingData(const Pattern& pattern) override {
        const QString digits = Q(pattern.dateTime).remove(QRegularExpression("\\D"));
        if (!QDate::fromString(digits.left(8), "MMddyyyy").isValid())
            return "The date can't be read.";
        if (std::ranges::count(FilesOf(pattern.bucket), pattern.file) == 0)
            return "The file is not in the exchange folder.";
        return ReadFile(pattern.file, pattern.bucket)["Timing"].isObject()
                   ? ""
                   : "The file is damaged or cut short.";
    }

    std::string GetStagingData(const Pattern& pattern) override {
        return Compact(Staged(ReadFile(pattern.file, pattern.bucket)["Timing"].toObject()));
    }

    std::string GetDefaultFullName() override { return settings.ReadString(kSettings, "FullName"); }
    void SetDefaultFullName(const std::string& name) override { Store("FullName", name); }
    bool GetNotificationsActive() override {
        return settings.ReadBool(kSettings, "Notifications", true);
    }
    void SetNotificationsActive(bool active) override {
        Store("Notifications", active ? "1" : "0");
    }
    std::string GetLastBucketFromRegistry() override {
        return settings.ReadString(kSettings, "LastFolder");
    }
    void SetLastBucketToRegistry(const std::string& bucket) override {
        Store("LastFolder", bucket);
    }

private:
    bool IsSubscribed(const std::string& bucket) const {
        return IsGuid(bucket) && settings.ValueExists(kSubscriptions, bucket);
    }
    std::string User() const { return settings.ReadString(kSettings, "User"); }

    std::vector<std::string> Subscribed() const {
        std::vector<std::string> buckets = GuidsIn(root, "");
        std::erase_if(buckets, [this](const std::string& bucket) { return !IsSubscribed(bucket); });
        return buckets;
    }

    std::vector<std::string> FilesOf(const std::string& bucket) const {
        return IsSubscribed(bucket) ? GuidsIn(root / bucket, ".json") : std::vector<std::string>();
    }

    const QJsonObject ReadFile(const std::string& file, const std::string& bucket) const {
        return IsSubscribed(bucket) && IsGuid(file) ? ReadObject(root / bucket / (file + ".json"))
                                                    : QJsonObject();
    }

    // without the lists' separators
    std::string Field(const std::string& bucket, const char* key) const {
        return ReadObject(root / bucket / kFolderFile)
            .value(key)
            .toString()
            .replace('|', '/')
            .replace('`', '\'')
            .toStdString();
    }

    void Store(const char* key, const std::string& value) {
        if (!settings.WriteString(kSettings, key, value)) throw EInOutError(settings.Error());
    }

    IniFile settings;
    const fs::path root;
};

} // namespace

std::unique_ptr<IKvIntegration> OpenFolderExchange(const fs::path& settings) {
    return std::make_unique<FolderExchange>(settings);
}

std::unique_ptr<IKvIntegration> OpenFolderExchange() {
    return OpenFolderExchange(SuiteDataFolder() / "exchange.ini");
}
