#include "PonDetectFrm.h"
#include "CommonRows.h"
#include "DetectorRows.h"
#include "DetectorTemplates.h"
#include "NumberTexts.h"
#include "PonDetectTempFrm.h"
#include "PonDetectTemplUnit.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include "SignalRows.h"

namespace {

const DetectorRecord* DetectorOf(Cell c, int detector) {
    return c.group && detector <= c.group->mDetectsNumber
               ? &c.group->mLaneGroupDetects[detector - 1]
               : nullptr;
}

void StoreDetector(Cell c, int detector, int16_t DetectorRecord::*, eLGItem item, int value) {
    constexpr int kNextDetector = 10000; // the setter finds both in one number
    c.group->SetData((detector - 1) * kNextDetector + value, item);
}

std::string ChannelsText(const DetectorRecord& detector) {
    std::string text;
    for (const int channel : detector.channels)
        if (channel != 0) text += (text.empty() ? "" : ",") + std::to_string(channel);
    return text;
}

void StoreChannels(Cell c, int detector, std::string text) {
    constexpr int kHighest = std::numeric_limits<uint8_t>::max(), kMost = 4;
    IndexedArray<uint8_t, 0, kMost - 1> channels{};
    bool valid = text.find_first_not_of("0123456789 +,") == std::string::npos;
    std::string number;
    for (int count = 0; valid && !text.empty();) {
        NextToken(text, number, " +,");
        if (number.empty()) continue;
        const int channel = StrToIntLoose(number);
        valid = channel <= kHighest && count < kMost;
        if (valid) channels[count++] = static_cast<uint8_t>(channel);
    }
    if (!valid) return;
    auto& stored = c.group->mLaneGroupDetects[detector - 1].channels;
    if (std::ranges::equal(channels, stored)) return;
    const NodeEdit edit(*c.node, dirLane);
    std::ranges::copy(channels, stored);
}

SheetRows RowsOfDetector(int detector) {
    const std::string name = "Detector " + std::to_string(detector);
    SheetRows fields = DetectorRows(detector, {DetectorOf, StoreDetector});
    fields.insert(
        fields.begin() + kDetectorExtendRow,
        {.label = name + " Channels",
         .tip =
             name + " input channel.  For channels by lane, enter left to right like \"12,13,14\".",
         .type = riString,
         .limits = {0, 15}, // four of three digits
         .where = fields.front().where,
         .show = [detector](Cell c) { return ChannelsText(*DetectorOf(c, detector)); },
         .store = [detector](Cell c,
                             const Entry& entry) { StoreChannels(c, detector, entry.text); }});
    return fields;
}

void StoreTemplate(Cell c, const Entry& entry) {
    constexpr char kQuestion[] = "A Detector Template with this name exists.\nClick OK to replace.";
    if (entry.text.empty()) return;
    if (c.net.FindTemplate(entry.text) < 0 ||
        DontAskMessageDlg(kQuestion, mtInformation, mbOK | mbCancel, "TempReplace") == mrOk)
        SaveDetectorsAsTemplate(*c.group, entry.text);
}

// What holds for all detectors of a movement.
SheetRows LayoutRows(const TCNetwork& net) {
    SheetRow number = rows::NumberOfDetectors(), trailing = rows::TrailingDetector(),
             update = rows::AddUpdateTemplate();
    number.show = [](Cell c) { return c.group->mDetectsNumber; };
    number.store = itNumDetects;
    trailing.tip = "Distance of final detector to stop bar (ft)";
    trailing.metric.tip = "Distance of final detector to stop bar (m)";
    update.show = [](Cell) { return ""; };
    update.store = StoreTemplate;
    SheetRow layout = {
        .label = "Detector Template",
        .tip = "Detector Template, predefined layout.",
        .type = riCombo,
        .choices = {"(none)"},
        .show = [](Cell c) { return c.net.FindTemplate(c.group->DetectTemplate) + 1; },
        .store = itDetectTemplate};
    for (const auto& known : net.detectTemplates) layout.choices.push_back(known->GetName());

    SheetRows all = {number,
                     rows::DetectorPhases(),
                     rows::SwitchPhase(),
                     rows::LeadingDetector(),
                     trailing,
                     layout,
                     update};
    for (SheetRow& row : all) row.where = AtMovement;
    return all;
}

} // namespace

void TDetectorWnd::UpdateData() {
    SaveData();
    TPropForm::UpdateData();
}

SheetRows TDetectorWnd::Rows() const {
    int most = 1;
    for (int col = 1; col < mPropSheet->ColCount(); ++col)
        if (const TCLaneGroup* group = CellOf(col).group)
            most = std::max(most, std::min(group->mDetectsNumber, kMostDetectors));
    SheetRows all = Joined({{rows::Lanes(), rows::TrafficVolume(), rows::FutureVolume()},
                            LayoutRows(*mPropFormNetwork)});
    for (int detector = 1; detector <= most; ++detector)
        all = Joined({all, RowsOfDetector(detector)});
    return all;
}

void TDetectorWnd::ctlDblClick() {
    SaveData();
    TDetectTempWnd(this, *mPropFormNetwork).Show();
    mPropSheet->Reselect();
}
