#include "SimCIConfig.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"

namespace quillon {

namespace {

constexpr const char* kSection = "CIMapping";
enum Activity { kOff, kInterface, kRealTimeOnly };
constexpr std::pair<const char*, int32_t TCICOnfig::Record::*> kKeys[] = {
    {"Node", &TCICOnfig::Record::node},
    {"Type", &TCICOnfig::Record::type},
    {"Map", &TCICOnfig::Record::map}};

int StoredActivity(const TCICOnfig& config) {
    if (config.mIsCIActive) return kInterface;
    return config.mIsRealTime ? kRealTimeOnly : kOff;
}

} // namespace

void LoadCIConfig(const TCNetwork& network, TCICOnfig& config) {
    const IniFile settings = network.CreateNetIniFileObject();
    const int active = settings.ReadInteger(kSection, "active");
    config = {.mIsCIActive = active == kInterface, .mIsRealTime = active != kOff};
    if (!settings.SectionExists(kSection)) return;
    for (int port = 1; port <= config.mCIConfigRecords.last; ++port)
        for (const auto& [key, field] : kKeys)
            config.mCIConfigRecords[port].*field =
                settings.ReadInteger(kSection, key + std::to_string(port));
}

bool SaveCIConfig(const TCNetwork& network, const TCICOnfig& config) {
    IniFile settings = network.CreateNetIniFileObject();
    IniFile::Batch batch(settings);
    settings.EraseSection(kSection);
    settings.WriteInteger(kSection, "active", StoredActivity(config));
    for (int port = 1; port <= config.mCIConfigRecords.last; ++port)
        for (const auto& [key, field] : kKeys)
            if (const auto& record = config.mCIConfigRecords[port]; record.node != 0)
                settings.WriteInteger(kSection, key + std::to_string(port), record.*field);
    return batch.Finish();
}

} // namespace quillon
