#include "master/SystemMaster.h"

namespace caldrin {
namespace {

// What a command's first octet says about where the pattern comes from.
enum SourcePattern : uint8_t {
    kFollowInterconnect = 1,
    kFixedPattern = 2,
    kMatrix = 4,
    kSecondMatrix = 5,
    kNoPattern = 8
};
enum PatternMode : uint8_t {
    kFreeMode = 0,
    kStandbyMode = 2,
    kFlashMode = 6,
    kCoordinatedMode = 7
};

constexpr int kAlarmLogFull = 3145;

struct Commands {
    explicit Commands(const Working& work)
        : manual(work.now.manualCommand), system(work.master.responsive.systemCommand),
          timeBase(work.master.timeBase.currentSystemAction.command) {
        if (!manual.pattern) manual.second = 0;
        if (!system.pattern) system.second = 0;
    }

    CommandSource SourceOf(uint8_t SystemCommand::*octet) const {
        if (manual.*octet) return kManualSource;
        return system.*octet ? kSystemSource : kTimeBaseSource;
    }
    const SystemCommand& Of(uint8_t source) const {
        if (source == kManualSource) return manual;
        return source == kSystemSource ? system : timeBase;
    }

    SystemCommand manual, system, timeBase;
};

void ChooseSources(SystemSelection& selection, const Commands& commands, const CoordState& coord) {
    selection.systemPatternSource = commands.SourceOf(&SystemCommand::pattern);
    const SystemCommand& winner = commands.Of(selection.systemPatternSource);
    selection.patternSourcePattern = winner.pattern ? winner.pattern : uint8_t(kFixedPattern);
    selection.thirdOctet = winner.third;
    const bool followsUnit =
        selection.patternSourcePattern == kFollowInterconnect && coord.localFreeStatus <= 2;

    selection.offsetSource = kTimeBaseSource;
    selection.selectedOffset = followsUnit ? coord.interconnectOffset : commands.timeBase.offset;
    if (commands.manual.offset) {
        selection.offsetSource = kManualSource;
        selection.selectedOffset = commands.manual.offset - 1;
    }

    const CommandSource secondSource = commands.SourceOf(&SystemCommand::second);
    selection.selectedSecond = commands.Of(secondSource).second;
    if (secondSource != kTimeBaseSource) return;
    if (selection.patternSourcePattern == kNoPattern) selection.selectedSecond = 0;
    if (followsUnit) selection.selectedSecond = coord.interconnectPattern;
}

uint8_t CommandedPattern(const SystemSelection& selection, const Commands& commands,
                         const TrafficResponsiveState& responsive) {
    if (commands.manual.second || commands.system.second) return selection.selectedSecond;
    if (selection.patternSourcePattern == kMatrix && !responsive.cycleOverride)
        return responsive.matrixPattern;
    if (selection.patternSourcePattern == kSecondMatrix && !responsive.secondOverride)
        return responsive.secondMatrixPattern;
    return selection.selectedSecond;
}

PatternMode ModeOf(uint8_t pattern) {
    if (pattern >= 1 && pattern <= kPatterns) return kCoordinatedMode;
    switch (pattern) {
    case 0: return kStandbyMode;
    case kPatternFlash: return kFlashMode;
    default: return kFreeMode;
    }
}

void SetCommand(SystemSelection& selection, uint8_t pattern, const MasterDatabase& db) {
    selection.systemPatternCommand = pattern;
    selection.systemPatternMode = ModeOf(pattern);
    if (selection.systemPatternMode == kCoordinatedMode) {
        selection.cycleIndex = (pattern - 1) / 3;
        selection.offsetIndex = (pattern - 1) % 3;
        selection.splitNumber = db.splitOfCycle[selection.cycleIndex];
    }
    if (selection.offsetSource == kManualSource) selection.offsetIndex = selection.selectedOffset;
    if (selection.plan.mode == 2) selection.offsetIndex = 0;
}

void NoteChange(Controller& c, const SystemSelection& before) {
    MasterState& master = c.work.master;
    const SystemSelection& now = master.selection;
    const uint8_t source = now.patternSourcePattern;
    const bool otherMode = now.systemPatternMode != before.systemPatternMode ||
                           now.offsetAdjust != before.offsetAdjust;
    const bool otherCommand = now.systemPatternCommand != before.systemPatternCommand;
    const bool responded =
        (source == kMatrix || source == kSecondMatrix) &&
        (otherMode || (otherCommand && now.systemPatternMode == kCoordinatedMode));
    if (responded) master.responsive.holdMinutes = c.db.master.trpHoldMinutes;
    const bool changed = responded || otherMode || source != before.patternSourcePattern ||
                         now.thirdOctet != before.thirdOctet ||
                         (source <= kFixedPattern && otherCommand);
    if (changed && AlarmLogLength(c.db.alarmLog) > kAlarmLogFull)
        master.alarms.alarmPoint[kLogFullAlarm] = 1;
}

uint8_t PriorityOf(uint8_t source) {
    switch (source) {
    case kManualSource: return 8;
    case kSystemSource: return 7;
    default: return 1;
    }
}

} // namespace

void LoadTrpPlanRecord(Controller& c) {
    SystemSelection& selection = c.work.master.selection;
    const Commands commands(c.work);
    selection.planSource = commands.SourceOf(&SystemCommand::systemPlan);
    const uint8_t plan = selection.activeSystemPlan = commands.Of(selection.planSource).systemPlan;
    selection.plan = plan >= 1 && plan <= std::size(c.db.master.systemPlans)
                         ? c.db.master.systemPlans[plan - 1]
                         : SystemPlanRecord{};
}

void SelectSystemPattern(Controller& c) {
    MasterState& master = c.work.master;
    SystemSelection& selection = master.selection;
    const MasterDatabase& db = c.db.master;
    const SystemSelection before = std::exchange(selection, {});
    const Commands commands(c.work);
    ChooseSources(selection, commands, c.work.coord);
    LoadTrpPlanRecord(c);

    const uint8_t strongest =
        std::min({selection.systemPatternSource, selection.planSource, selection.offsetSource});
    if (IsMaster(c)) selection.sourcePriority = PriorityOf(strongest);
    master.alarms.alarmPoint[kOffScheduleAlarm] = strongest != kTimeBaseSource;
    if (selection.plan.offsetAdjust && selection.selectedSecond &&
        selection.selectedSecond < std::size(db.offsetAdjust))
        if (const auto [cycle, shift] = db.offsetAdjust[selection.selectedSecond]; cycle)
            selection.offsetAdjust = shift % cycle;
    if (selection.plan.mode != 1)
        SetCommand(selection, CommandedPattern(selection, commands, master.responsive), db);
    NoteChange(c, before);
}

void MasterStatusSnapshot(Controller& c) {
    MasterState& master = c.work.master;
    Clear(master.statusBlock);
    if (!master.wasMaster) return;
    const PollingState& polling = master.polling;
    const TrafficResponsiveState& r = master.responsive;
    const Commands commands(c.work);
    const uint8_t kind = polling.tx.masterRequestKind;
    const uint8_t shownKind = kind == kRelayRequest ? 5 : std::min<uint8_t>(kind, 4);
    const uint8_t asked = kind == kDetectorRequest ? r.pollDetectorIndex : polling.tx.local;
    const uint8_t item = kind ? asked + 1 : 0;
    const uint8_t responsive[] = {r.matrixPattern,     r.secondMatrixPattern, r.groupValue[0],
                                  r.groupValue[1],     r.groupValue[2],       r.compositeVolume,
                                  r.directionalFigure, r.offsetFigure,        r.cycleLevel,
                                  r.splitLevel,        r.offsetLevel};
    const uint8_t progress[] = {kind != 0,
                                shownKind,
                                item,
                                polling.tx.txReplySeconds,
                                master.timeSyncMinutes,
                                polling.patternResendMinutes,
                                polling.retryMinutes,
                                polling.sampleMinutes,
                                r.holdMinutes,
                                polling.failedRequestCount,
                                r.failedLocals,
                                r.failedDetectors,
                                r.fallbackInForce};
    uint8_t* out = master.statusBlock;
    for (const ConstBytes part : std::initializer_list<ConstBytes>{
             BytesOf(commands), BytesOf(master.selection), responsive, progress, r.detectorSource,
             r.detectorStatus, polling.localCommState})
        out = std::ranges::copy(part, out).out;
    static_assert(sizeof commands + sizeof master.selection + sizeof responsive + sizeof progress +
                      2 * kSystemDetectors + kLocals <=
                  sizeof master.statusBlock);
}

} // namespace caldrin
