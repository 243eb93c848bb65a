#include "PonReportInfoUnit.h"
#include "PonNetworkUnit.h"
#include "StoredPaths.h"
#include <charconv>

namespace {

constexpr IndexedArray<const char*, rptInt1, rptFile2> kTitles{
    {"Lanes, Volumes, Timings",
     "Lanes and Geometrics",
     "Volume",
     "Timings",
     "Phasings",
     "Queues",
     "Simulation Settings",
     "Intersection Capacity Utilization",
     "HCM Signalized Analysis",
     "HCM Unsignalized Analysis",
     "HCM 2010 Signalized",
     "HCM 2010 Roundabout",
     "HCM 2010 Signals-Pedestrians",
     "HCM 2010 Signals-Bicycles",
     "HCM 2010 AWSC",
     "HCM 2010 TWSC",
     "HCM 6th Signalized",
     "HCM 6th Detail",
     "HCM 6th Signals-Pedestrians",
     "HCM 6th Signals-Bicycles",
     "HCM 6th Roundabout",
     "HCM 6th AWSC",
     "HCM 6th TWSC",
     "HCM 6th Pedestrians",
     "",
     "Measures of Effectiveness",
     "Detailed Measures of Effectiveness",
     "Alternative Comparisons",
     "Detailed Alternative Comparisons"}};

constexpr IndexedArray<TReportOptions, rptInt1, rptInt7> kUsualRows{
    {TReportOptions{irLaneInputs, irLaneOutputs, irVolumeInputs, irVolumeOutputs, irSimulation,
                    irDetectors, irLOS, irTimingInputs, irVCDelay, irActuatedInputs, irSkipUnused},
     {irLaneInputs, irLaneOutputs},
     {irVolumeInputs, irVolumeOutputs},
     {irTimingInputs, irVCDelay},
     {irActuatedInputs, irActuatedGreens},
     {irQueues, irSkipUnused},
     {irSimulation, irDetectors, irSkipUnused}}};

constexpr EnumSet<Moe> kMainMeasures{Moe::TotalDelay, Moe::TotalStops, Moe::Speed,
                                     Moe::Fuel,       Moe::Unserved,   Moe::DilemmaZone};
constexpr EnumSet<Moe> kAllMeasures =
    kMainMeasures + EnumSet<Moe>{Moe::ControlDelay, Moe::QueueDelay, Moe::DelayPerVehicle,
                                 Moe::StopsPerVehicle, Moe::Emissions};

std::string Key(const std::string& name, std::size_t index) {
    return name + std::to_string(index);
}

std::string ArterialsKey(int type) {
    return Key("Arterial", type) + "a";
}

template <typename Set>
void ReadSet(const IniFile& file, const std::string& section, const std::string& key, Set& set) {
    set = Set::FromBits(file.ReadInteger(section, key, set.ToBits()));
}

// A list ends at its first empty entry.
std::vector<std::string> ReadList(const IniFile& file, const std::string& section,
                                  const std::string& name, std::size_t most) {
    std::vector<std::string> list;
    while (list.size() < most) {
        const std::string entry = file.ReadString(section, Key(name, list.size()));
        if (entry.empty()) break;
        list.push_back(entry);
    }
    return list;
}

void WriteList(IniFile& file, const std::string& section, const std::string& name,
               const std::vector<std::string>& list, std::size_t mostKeys) {
    for (std::size_t i = 0; i <= list.size() && i < mostKeys; ++i)
        file.WriteString(section, Key(name, i), i < list.size() ? list[i] : "");
}

} // namespace

const char* ReportTitle(TReportType type) {
    return kTitles[type];
}

TReportInfo::TReportInfo(const TCNetwork& net, std::string a_sect)
    : TReportFormat(net.CreateNetIniFileObject(), TCNetwork::NetDefaultsIniFile(),
                    std::move(a_sect)) {
    TReportInfo::clear();
}

void TReportInfo::clear() {
    TReportFormat::clear();
    FReportTypeSet = rptInt1;
    FIntReportOptions = kUsualRows;
    for (const TReportType type : {rptNet1, rptNet2, rptFile1, rptFile2}) {
        FMOEReportOptions[type] =
            type == rptNet1 || type == rptFile1 ? kMainMeasures : kAllMeasures;
        FMOEReportDetail[type] = {MoeDetail::Arterial, MoeDetail::Total};
        FArterials[type].clear();
    }
    FMOEReportDetail[rptNet2] += {MoeDetail::Approach, MoeDetail::Intersection};
    FReportFileNames.clear();
    FReportNodeId = FReportApproachId = 0;
    FCurZone = kAnyZone;
}

int64_t TReportInfo::SetReportTypeSetAsInt64(TReportSet set) {
    return static_cast<int64_t>(set.ToBits());
}

TReportSet TReportInfo::GetReportTypeSetAsInt64(int64_t bits) {
    return TReportSet::FromBits(static_cast<uint64_t>(bits) & ((uint64_t{1} << kReportTypes) - 1));
}

void TReportInfo::ReadFromIni(Source source) {
    TReportFormat::ReadFromIni(source);
    const IniFile& file = FileOf(source);

    const std::string reports = Trim(
        file.ReadString(sect, "Reports", std::to_string(SetReportTypeSetAsInt64(FReportTypeSet))));
    int64_t bits = 0;
    const char* end = reports.data() + reports.size();
    FReportTypeSet =
        GetReportTypeSetAsInt64(std::from_chars(reports.data(), end, bits).ptr == end ? bits : 0);

    for (int type = rptInt1; type <= rptInt7; ++type)
        ReadSet(file, sect, Key("Int", type), FIntReportOptions[type]);
    for (int type = rptNet1; type <= rptFile2; ++type) {
        ReadSet(file, sect, Key("MOE", type), FMOEReportOptions[type]);
        ReadSet(file, sect, Key("Detail2", type), FMOEReportDetail[type]);
    }
    FArterials.fill({});
    if (UsesDefaults(source)) return;
    for (int type = rptArt; type <= rptFile2; ++type)
        FArterials[type] = ReadList(file, sect, ArterialsKey(type), kMostArterials);
    for (const std::string& name : ReadList(file, sect, "Files", kMostFiles))
        FReportFileNames.push_back(PathAsWritten(name));
}

void TReportInfo::WriteKeys(IniFile& file) const {
    TReportFormat::WriteKeys(file);
    file.WriteString(sect, "Reports", std::to_string(SetReportTypeSetAsInt64(FReportTypeSet)));
    for (int type = rptInt1; type <= rptInt7; ++type)
        file.WriteInteger(sect, Key("Int", type), FIntReportOptions[type].ToBits());
    for (int type = rptArt; type <= rptFile2; ++type) {
        if (type != rptArt) {
            file.WriteInteger(sect, Key("MOE", type), FMOEReportOptions[type].ToBits());
            file.WriteInteger(sect, Key("Detail2", type), FMOEReportDetail[type].ToBits());
        }
        WriteList(file, sect, ArterialsKey(type), FArterials[type], kMostArterials + 1);
    }
    std::vector<std::string> files;
    for (const std::filesystem::path& name : FReportFileNames)
        files.push_back(StoredPath(name, file.FileName().parent_path()));
    WriteList(file, sect, "Files", files, kMostFiles);
}
