#include "DetectorRows.h"

namespace {

constexpr int kCalls = 1, kExtends = 2;

int TypeChoice(const DetectorRecord& detector) {
    if (!(detector.mDetectorType & kExtends)) return 0;
    return detector.mDetectorType & kCalls ? 2 : 1;
}

} // namespace

SheetRows DetectorRows(int detector, const DetectorOwner& owner) {
    const std::string name = "Detector " + std::to_string(detector);
    const auto exists = [=](Cell c) { return owner.find(c, detector) != nullptr; };
    const auto field = [&](SheetRow row, int16_t DetectorRecord::*member, eLGItem item) {
        row.where = exists;
        row.show = [=](Cell c) { return owner.find(c, detector)->*member; };
        row.store = [=](Cell c, const Entry& entry) {
            owner.store(c, detector, member, item, entry.value);
        };
        return row;
    };
    const auto time = [&](const char* label, const char* tip) -> SheetRow {
        return {.label = name + label,
                .tip = name + tip,
                .type = riDecimal,
                .decimals = 1,
                .limits = {0, 255}};
    };
    SheetRows rows = {
        field({.label = name + " Position (ft)",
               .tip = name +
                      ", distance, trailing edge to stop bar.  Detector 1 is closest to stop bar.",
               .type = riNumber,
               .limits = {-10, 900},
               .metric = {.label = name + " Position (m)", .decimals = 1, .limits = {-30, 2700}}},
              &DetectorRecord::mDetectorPosition, itDetectPosition),
        field({.label = name + " Size (ft)",
               .tip = name + " size longitudinally.",
               .type = riNumber,
               .limits = {0, 100},
               .metric = {.label = name + " Size (m)", .decimals = 1, .limits = {0, 300}}},
              &DetectorRecord::mDetectorSize, itDetectSize),
        {.label = name + " Type",
         .tip = name + " type.  Call, extend, or both.",
         .type = riCombo,
         .choices = {"Call", "Extend", "Cl+Ex"},
         .where = exists,
         .show = [=](Cell c) { return TypeChoice(*owner.find(c, detector)); },
         .store =
             [=](Cell c, const Entry& entry) {
                 const int others = owner.find(c, detector)->mDetectorType & ~(kCalls | kExtends);
                 owner.store(c, detector, &DetectorRecord::mDetectorType, itDetectFlags,
                             others + entry.value + 1);
             }},
        field(time(" Extend", " Extend Time, call for this detector extended by this time."),
              &DetectorRecord::mDetectorExtendTicks, itExtend)};
    if (detector > 1) return rows;
    rows.push_back(field(time(" Queue", " Queue Time, detector inactive after Q seconds of green."),
                         &DetectorRecord::queue, itQueue));
    rows.push_back(field(time(" Delay", " Delay Time, calls are delayed D seconds for RTOR."),
                         &DetectorRecord::Delay, itDelay));
    return rows;
}

namespace rows {

SheetRow NumberOfDetectors() {
    return {.label = "Number of Detectors (#)",
            .tip = "Number of Detectors sets longitudinally",
            .type = riNumber,
            .limits = {0, kMostDetectors}};
}

SheetRow AddUpdateTemplate() {
    return {.label = "Add/Update Template",
            .tip = "Create or Modify a detector template to this layout.",
            .type = riString,
            .limits = {0, kTemplateNameLength},
            .isCommand = true};
}

} // namespace rows
