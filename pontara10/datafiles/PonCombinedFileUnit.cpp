// Combined data files: the file as a whole, the network's settings and its nodes.
#include "PonCombinedFileUnit.h"
#include "ClockTimes.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "NetworkFileFormats.h"
#include "NumberTexts.h"
#include "PonApproachsUnit.h"
#include "PonNetworkSUnit.h"
#include "PonNodeUnit.h"
#include "UsUnits.h"
#include <charconv>

namespace {

enum Section { kNetwork, kNodes, kLinks, kLanes, kTimePlans, kPhases, kSections };

struct SectionLine {
    std::string_view line; // in capitals
    Section section;
    bool merges;
};
constexpr SectionLine kSectionLines[] = {
    {"[NETWORK]", kNetwork, false},    {"[NODES]", kNodes, false},
    {"[LINKS]", kLinks, true},         {"[LANES]", kLanes, true},
    {"LANE GROUP DATA", kLanes, true}, // files of lanes alone
    {"[TIMEPLANS]", kTimePlans, true}, {"[PHASES]", kPhases, true},
    {"PHASING DATA", kPhases, true},
};

std::unique_ptr<TCombinedSection> MakeSection(int section, TSNetwork& network,
                                              TTempDatTable& staging) {
    switch (section) {
    case kNetwork: return std::make_unique<TNetworkFile>(network);
    case kNodes: return std::make_unique<TNodeFile>(network);
    case kLinks: return std::make_unique<TLinkFile>(network);
    case kLanes: return std::make_unique<TLaneFile>(network, staging);
    case kTimePlans: return std::make_unique<TTimePlanFile>(network, staging);
    default: return std::make_unique<TPhasingFile>(network);
    }
}

} // namespace

// ---- the file ----

TCombinedFile::TCombinedFile(TSNetwork& edited)
    : TSmartTextFile(edited, ttVolume), network(edited) {}

bool TCombinedFile::writeFile(const std::filesystem::path& file) {
    if (!OpenWrite(file)) return false;
    const BusyHost busy(network.Host(), "Saving File");
    for (int section = kNetwork; section < kSections; ++section) WriteCombinedSection(section);
    return Close();
}

void TCombinedFile::WriteCombinedSection(int section) {
    TTempDatTable unused;
    const auto part = MakeSection(section, network, unused);
    part->AdoptFile(*this);
    part->SetRecordNames(0, "%any%");
    part->WriteSection();
}

bool TCombinedFile::ReadFile(const std::filesystem::path& file, bool merge) {
    const auto refuse = [&](const std::string& why) {
        network.Host().Log("CSV Read", why + FromDisplay(file.string()));
        return false;
    };
    if (!OpenRead(file)) {
        network.Host().Log("CSV Read", Trouble());
        return refuse("File Open Error with ");
    }
    if (merge && HasOtherUnits(file)) {
        network.Host().Log("Merge File", "Both files must use same units.");
        return false;
    }
    const BusyHost busy(network.Host(), "Loading File");
    const auto staging = std::make_unique<TTempDatTable>();
    NetTrans trans(network);
    try {
        if (!ReadSections(merge, *staging)) {
            trans.cancel();
            return refuse("Unrecognized File Format of ");
        }
        FinishReading(merge, *staging);
    } catch (std::exception& error) {
        if (merge && network.IsLoaded()) {
            // there is a step, however little it did
            network.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
            trans.end({efNoRecalc, efNoUpdate});
            network.undoMang.TakeBack();
        }
        RaisePreparedException(error, "TCombinedFile.ReadFile");
    }
    trans.end();
    return true;
}

// Merging passes over the file's settings, and takes its lengths and speeds as they stand.
bool TCombinedFile::HasOtherUnits(const std::filesystem::path& file) const {
    struct Units : TNetworkFile {
        using TNetworkFile::TNetworkFile;
        void VProcessReadRecord(int /*node*/, const std::string& /*text*/) override {
            if (SameText(GetFieldFA(faRecordName), "Metric"))
                areOther = (GetFieldIntFA(faData0) != 0) != (network.mIsMetric != 0);
        }
        bool areOther = false;
    };
    TCombinedFile ahead(network);
    Units units(network);
    for (ahead.OpenRead(file); !ahead.Eof();) {
        ahead.ReadLine();
        if (UpperCase(ahead.GetCurLine()) != "[NETWORK]") continue;
        units.AdoptFile(ahead);
        units.ReadSection();
    }
    return units.areOther;
}

// False when the file holds none of what is wanted: a network has nodes.
bool TCombinedFile::ReadSections(bool merge, TTempDatTable& staging) {
    bool found = false;
    while (!Eof()) {
        ReadLine();
        const std::string line = UpperCase(GetCurLine());
        for (const SectionLine& known : kSectionLines) {
            if (line != known.line || (merge && !known.merges)) continue;
            found = true;
            if (!ReadCombinedSection(known.section, merge, staging)) return false;
            break;
        }
    }
    return found && (merge || !network.Nodes().empty());
}

void TCombinedFile::RepairChangedNodes(TSNetwork& network) {
    for (TCNode* node : network.Nodes()) {
        if (node->mNodeCurChanges.Empty()) continue;
        ForEachApproach(*node, [](TSApproach& approach) {
            approach.RepairValues();
            ForEachLaneGroup(approach, [](TSLaneGroup& group) { group.RepairValues(); });
        });
    }
}

void TCombinedFile::FinishReading(bool merge, const TTempDatTable& staging) {
    // What stood further down in the file may have made room for phases.
    TLaneFile::DoTempDat(network, staging);
    TTimePlanFile::FinishPlans(network, staging);
    RepairChangedNodes(network);
    if (merge) return;
    network.AddToNetworkCurChanges({NET_CHANGED_NEW_OR_OLD, NET_CHANGED_UNITS});
    TTimePlanFile::FindMainStreets(network);
    TLinkFile::LogLonelyNodes(network);
}

// False for coordinates that can't be used; the user is told.
bool TCombinedFile::ReadCombinedSection(int section, bool merge, TTempDatTable& staging) {
    const auto part = MakeSection(section, network, staging);
    part->AdoptFile(*this);
    part->SetRecordNames(0, "%any%");
    if (section == kLinks)
        static_cast<TLinkFile&>(*part).ReadLinkSection(merge);
    else
        part->ReadSection();
    if (section == kLanes) TLaneFile::DoTempDat(network, staging);
    if (section != kNodes || !static_cast<TNodeFile&>(*part).coordinates.AreDegrees()) return true;
    network.Host().Warn(CoordinateCheck::kInDegrees);
    return false;
}

// ---- what the sections share ----

TCombinedSection::TCombinedSection(TSNetwork& edited, TTableType kind,
                                   std::vector<std::string> names)
    : TSmartTextFile(edited, kind), network(edited), records(std::move(names)) {}

void TCombinedSection::SetRecordNames(int node, const std::string& zone) {
    TTextFilter all;
    all.curI = node;
    all.curZone = zone;
    all.recNames = records;
    all.bAddInts = bNewNodes;
    SetFilter(all);
}

std::string TCombinedSection::Distance(int value) const {
    return FixedToStr(value, network.MetDec());
}
int TCombinedSection::ReadDistance(const std::string& text) const {
    return StrToFixed(text, network.MetDec());
}

int TCombinedSection::ReadSpeed(const std::string& text) {
    constexpr int kFastest = 1000;
    const int speed = StrToIntLoose(text);
    if (speed < 0 || speed > kFastest) ThrowRangeError("speed");
    return speed;
}

// ---- the network's settings ----

namespace {

int Fixed(const std::string& text, int decimals, int least, int most) {
    return StrToFixed(text, decimals, least, false, most);
}
int16_t Fixed16(const std::string& text, int decimals, int least, int most) {
    return static_cast<int16_t>(Fixed(text, decimals, least, most));
}
float Tenths(const std::string& text, int least) {
    return static_cast<float>(Fixed(text, 1, least, 1000)) / 10;
}
std::string Tenths(float value) {
    return FixedToStr(Round(value * 10), 1);
}

// In the order of the file. Distances follow the units, so these come first.
struct Setting {
    std::string_view name;
    std::string (*text)(const TSNetwork&); // empty for a line that is left out
    void (*read)(TSNetwork&, const std::string&);
};
#define FIXED_SETTING(name, field, decimals, least, most)                                          \
    {                                                                                              \
        name, [](const TSNetwork& n) { return FixedToStr(n.field, decimals); },                    \
            [](TSNetwork& n, const std::string& t) {                                               \
                n.field = Fixed16(t, decimals, least, most);                                       \
            }                                                                                      \
    }
#define GAP_SETTING(name, item, least)                                                             \
    {                                                                                              \
        name, [](const TSNetwork& n) { return Tenths(n.Get##item()); },                            \
            [](TSNetwork& n, const std::string& t) { n.Update##item(Tenths(t, least)); }           \
    }
constexpr Setting kSettings[] = {
    {"KTDFVERSION", [](const TSNetwork&) { return std::string("8"); },
     [](TSNetwork& n, const std::string& t) { n.mKTDFVersion = Fixed(t, 0, 0, 9999); }},
    {"Metric", [](const TSNetwork& n) { return std::string(n.mIsMetric ? "1" : "0"); },
     [](TSNetwork& n, const std::string& t) { n.convertUnits(StrToIntLoose(t) != 0); }},
    FIXED_SETTING("yellowTime", yellowTime, 1, 0, 9999),
    FIXED_SETTING("allRedTime", allRedTime, 1, 0, 9999),
    FIXED_SETTING("Walk", DefaultWalk, 1, 0, 9999),
    FIXED_SETTING("DontWalk", DefaultDontWalk, 1, 0, 9999),
    FIXED_SETTING("HV", DefHV, 2, 0, 100),
    FIXED_SETTING("PHF", mDefaultPeakHourFactor, 2, 25, 100),
    FIXED_SETTING("DefWidth", DefWidth, n.MetDec(), 9, 60),
    FIXED_SETTING("DefFlow", mBaseSaturationFlowRate, 0, 900, 2000),
    FIXED_SETTING("vehLength", mVehLength, n.MetDec(), 10, 120),
    {"heavyvehlength",
     [](const TSNetwork& n) { return FixedToStr(n.GetStoredHeavyVehicleLength(), n.MetDec()); },
     [](TSNetwork& n, const std::string& t) {
         n.UpdateStoredHeavyVehicleLength(Fixed(t, n.MetDec(), 10, 1000));
     }},
    GAP_SETTING("criticalgap", CriticalGap, -45),
    GAP_SETTING("followuptime", FollowUpTime, -25),
    // Shown in the network's units, kept in miles an hour.
    {"stopthresholdspeed", [](const TSNetwork& n) { return Tenths(n.GetStopThresholdSpeed()); },
     [](TSNetwork& n, const std::string& t) {
         n.UpdateStopThresholdSpeed(
             static_cast<float>(Tenths(t, -50) * (n.mIsMetric ? us_units::kMphPerKmh : 1)));
     }},
    GAP_SETTING("criticalmergegap", CriticalMergeGap, -37),
    FIXED_SETTING("growth", defgrowth, 2, 50, 300),
    {"PedSpeed", [](const TSNetwork& n) { return FloatToStrErr(1, n.mPedSpeed); },
     [](TSNetwork& n, const std::string& t) { n.mPedSpeed = Fixed(t, 1, 5, 60) / 10.0; }},
    FIXED_SETTING("LostTimeAdjust", defLostTimeAdjust, 1, -40, 40),
    {"ScenarioDate",
     [](const TSNetwork& n) {
         return n.dataDateDisp > 0 ? DateToFileText(n.dataDateDisp) : std::string();
     },
     [](TSNetwork& n, const std::string& t) { n.dataDateDisp = AnsiTextToDateInt(t); }},
    {"ScenarioTime",
     [](const TSNetwork& n) {
         return n.dataTimeDisp > 0 ? MinutesToTimeStr(n.dataTimeDisp) : std::string();
     },
     [](TSNetwork& n, const std::string& t) { n.dataTimeDisp = StrToMinutes(t); }},
};
#undef FIXED_SETTING
#undef GAP_SETTING

} // namespace

void TNetworkFile::VAddFields(int /*node*/) {
    if (!groupBy.Has(grpByRec)) Use(faRecordName);
}

void TNetworkFile::AddGroup(int /*node*/, int /*only*/, int /*record*/) {
    for (const Setting& setting : kSettings)
        if (const std::string text = setting.text(network); !text.empty())
            WriteString(std::string(setting.name) + "," + text);
}

void TNetworkFile::VProcessReadRecord(int /*node*/, const std::string& /*text*/) {
    for (const Setting& setting : kSettings)
        if (SameText(setting.name, GetFieldFA(faRecordName)))
            TakeValue([&] { setting.read(network, GetFieldFA(faData0)); });
}

// ---- nodes ----

namespace {

constexpr int kSignal = 0, kStop = 3, kRoundabout = 4; // TYPE; 1 is the end of a street, 2 a bend
constexpr char kBreak = '\xFF';                        // a new line within a description

bool IsRoundabout(const TCNode& node) {
    return node.IsUnsig() && node.mUnsigNodeType == CIRCLE_CONTROLLER_TYPE;
}

std::string OnOneLine(const std::string& text) {
    std::string line;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\r' && i + 1 < text.size() && text[i + 1] == '\n') continue;
        line += text[i] == '\n' || text[i] == '\r' ? kBreak : text[i];
    }
    return line;
}
std::string OnItsLines(const std::string& line) {
    std::string text;
    for (const char c : line) text.append(c == kBreak ? "\r\n" : std::string(1, c));
    return text;
}

int WholeNumber(const std::string& text) {
    int value = 0;
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem != std::errc() || end != text.data() + text.size()) ThrowRangeError("whole number");
    return value;
}

} // namespace

bool TNodeFile::VInScope(int node) const {
    return network.NetNode(node) != nullptr;
}

void TNodeFile::VAddRecord(int id, int /*record*/) {
    if (!VInScope(id)) return;
    const TCNode& node = *network.NetNode(id);
    SetFieldIntFA(faIntID, id);
    SetFieldIntFA(faNodeType, IsRoundabout(node) ? kRoundabout : TCNode::GetIntType(node));
    SetFieldFA(faX, Distance(node.mCNodePoint.x));
    SetFieldFA(faY, Distance(node.mCNodePoint.y));
    SetFieldFA(faZ, Distance(node.mCNodePoint.z));
    SetFieldFA(faDescription, OnOneLine(node.description));
    if (IsRoundabout(node)) {
        SetFieldIntFA(faInsideRadius, node.mCircleInsideRadius);
        SetFieldIntFA(faOutsideRadius, node.mCircleOutsideRadius);
        SetFieldIntFA(faRoundaboutLanes, node.mCircleLanesNumber);
        SetFieldIntFA(faCircleSpeed, node.circspeed);
    }
    WriteLine();
}

void TNodeFile::SetKind(int id, int type) {
    const TCTimePlan* plan = network.NetNode(id)->Plan();
    if (type == kSignal)
        network.ChangeNodeControlType(id,
                                      plan ? plan->mTimePlanControlType : PRETIMED_CONTROLLER_TYPE);
    else if (type == kStop || type == kRoundabout)
        network.ChangeNodeControlType(id, type == kStop ? UNSIGNALLED_CONTROLLER_TYPE
                                                        : CIRCLE_CONTROLLER_TYPE);
}

void TNodeFile::VProcessReadRecord(int id, const std::string& /*text*/) {
    if (network.NetNode(id)) {
        network.SaveForUndo(id);
    } else {
        network.UndoAddInt(id, true);
        network.Build(OT_NODE, id);
    }
    const int type = GetFieldIntFA(faNodeType);
    SetKind(id, type);
    TCNode& node = *network.NetNode(id);
    node.mCNodePoint = {ReadDistance(GetFieldFA(faX)), ReadDistance(GetFieldFA(faY)),
                        ReadDistance(GetFieldFA(faZ))};
    coordinates.Add(LeadingNumber(GetFieldFA(faX)), LeadingNumber(GetFieldFA(faY)));
    LimitToWorld(node.mCNodePoint);
    node.OldPnt = {node.mCNodePoint.x, node.mCNodePoint.y};
    node.description = OnItsLines(GetFieldFA(faDescription));
    if (type == kRoundabout) {
        const auto take = [&](SIM_FieldEnum field, int32_t& value, auto number) {
            if (const std::string& text = GetFieldFA(field); !text.empty())
                TakeValue([&] { value = std::clamp(number(text), 0, 100'000); });
        };
        take(faInsideRadius, node.mCircleInsideRadius, StrToIntLoose);
        take(faOutsideRadius, node.mCircleOutsideRadius, StrToIntLoose);
        take(faRoundaboutLanes, node.mCircleLanesNumber, WholeNumber);
        take(faCircleSpeed, node.circspeed, WholeNumber);
    }
    node.AddToNodeCurrentChanges(dirSetLGs);
}
