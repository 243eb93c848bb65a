#include "PonHCSUnit.h"
#include "ActivityLog.h"
#include "CodePageText.h"
#include "Folders.h"
#include "HcsFiles.h"
#include "IniFile.h"
#include "PonErrorCheckUnit.h"
#include "PonNodeSUnit.h"
#include "Prompts.h"
#include "SafeFileWriter.h"

namespace {

void CheckGrades(const TCNode& node, TErrorCheckBase& errors) {
    const int highest = node.IsSignal() ? 10 : 4, lowest = node.IsSignal() ? -6 : -4;
    ForEachApproach(node, [&](const TCApproach& approach) {
        const auto warn = [&](const std::string& text, int limit) {
            errors.AddLogD("Warning", 160, approach.mApproachId, node.mNodeId,
                           text + std::to_string(limit) + "%.");
        };
        if (approach.mGrade > highest) warn("Grade exceeds ", highest);
        if (approach.mGrade < lowest) warn("Grade less than ", lowest);
    });
}

void CheckIntervals(const TSSignal& signal, TErrorCheckBase& errors) {
    TSigIntervals intervals;
    int eastWest = 0, northSouth = 0;
    for (const IntervalMask mask : BuildIntervalMasks(signal, intervals)) {
        if (mask.ServesEastWest() && mask.ServesNorthSouth()) {
            errors.AddLogI("Error", 291, signal.mNodeId,
                           "NS Phases conflict with EW Phases for HCS.");
        } else {
            eastWest += mask.ServesEastWest();
            northSouth += mask.ServesNorthSouth();
        }
    }
    if (eastWest > kMostIntervalsOfStreet)
        errors.AddLogI("Error", 292, signal.mNodeId, "Too many East-West phase intervals for HCS.");
    if (northSouth > kMostIntervalsOfStreet)
        errors.AddLogI("Error", 292, signal.mNodeId,
                       "Too many North-South phase intervals for HCS.");
}

} // namespace

void THCS::CheckHCS(const TIntegerValuesList& nodes) const try {
    const std::unique_ptr<TErrorCheckBase> errors =
        openErrorList("Pontara HCS: Errors and Warnings");
    for (const int id : nodes) {
        TCNode* node = net.NetNode(id);
        if (!node) continue;
        TPontaraErrorCheck(*errors).CheckPontaraNodeForErrors(
            chHCS, {eoTiming, eoVolume, eoCapacity, eoBlocking}, net, id, id, "%any%");
        CheckGrades(*node, *errors);
        if (DataDirections(*node).HasFifthLeg())
            errors->AddLogI("Error", 290, id,
                            "This intersection has approaches that won't fit into HCS.");
        if (const TSSignal* signal = AsSignal(node)) CheckIntervals(*signal, *errors);
    }
} catch (const std::exception& error) { AddToActivityLog("ErrChk", error.what()); }

std::optional<std::filesystem::path> THCS::AskForFile(const TCNode& node, bool several) const {
    const std::string number = several ? "####" : std::to_string(node.mNodeId);
    FilePrompt prompt;
    prompt.caption = "Enter filename for HCS file";
    prompt.folder = Settings().ReadString("HCS60", "HCSPATH");
    prompt.name =
        net.NetworkFileName.stem().string() + " " + number + (node.IsSignal() ? ".HCS" : ".HCU");
    prompt.filters = {{"HCS 3 Data Files (*.HCS or *.HCU)", {"*.HCS", "*.HCU"}}};
    prompt.defaultExtension = "HCS";
    const std::optional<std::filesystem::path> file = Prompts().SaveFile(prompt);
    if (file) Settings().WriteString("HCS60", "HCSPATH", file->parent_path().string());
    return file;
}

void THCS::Export(TCNode& node, const std::filesystem::path& file) const {
    const std::string name = FromDisplay(file.string());
    try {
        TSSignal* signal = AsSignal(&node);
        const CompoundFile data =
            signal ? WriteSignalizedFile(*signal) : WriteUnsignalizedFile(node);
        if (!ReplaceFile(file, data.Bytes()).empty())
            throw EInOutError("Can't create file " + name);
        net.Host().Status(signal ? "HCS File Written" : "HCU File Written");
    } catch (const std::exception& error) {
        AddToActivityLog("HCS", error.what());
        AddToActivityLog("HCS", "Problem writing HCS file " + name);
    }
}

void THCS::DoHCS(int nodeId, const TIntegerValuesList& selection) const {
    const bool several = selection.Len() > 1;
    TCNode* first = net.NetNode(several ? selection[0] : nodeId);
    const std::optional<std::filesystem::path> chosen =
        first ? AskForFile(*first, several) : std::nullopt;
    if (!chosen) return;
    CheckHCS(several ? selection : TIntegerValuesList{nodeId});
    if (!several) return Export(*first, *chosen);

    std::string base = chosen->stem().string();
    base.erase(base.find_last_not_of("0123456789#") + 1);
    std::vector<TCNode*> nodes;
    std::vector<std::filesystem::path> files;
    for (const int id : selection)
        if (TCNode* node = net.NetNode(id); node && node->IsIntersection()) {
            nodes.push_back(node);
            files.push_back(chosen->parent_path() /
                            (base + std::to_string(id) + (node->IsSignal() ? ".hcs" : ".hcu")));
        }
    if (!MayReplace(files)) return;
    for (std::size_t i = 0; i < nodes.size(); ++i) Export(*nodes[i], files[i]);
}
