#include "PonVolumeFileUnit.h"
#include "ClockTimes.h"
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include "PonNodeUnit.h"

namespace {

template <typename Action> void ForEachGroupOfLegs(const TCNode& node, Action action) {
    for (int approach = 1; approach <= 9; ++approach)
        for (int movement = LN_U_TURN;
             node.GetAdjacentNodeId(approach) > 0 && movement <= LN_RIGHT_TURN_2; ++movement)
            if (const TCLaneGroup* group = node.GetLG(approach, movement))
                action(*group, MovementField(approach, movement));
}

CountQuality TakeFlags(std::string& count) {
    const bool questionable = std::erase(count, '?') > 0;
    if (std::erase(count, '*') > 0) return cqBad;
    return questionable ? cqQuestionable : cqGood;
}

} // namespace

TVolumeFile::TVolumeFile(TCNetwork& network, TVolumeStyle writtenStyle)
    : TSmartTextFile(network, ttVolume), volStyle(writtenStyle) {}

bool TVolumeFile::VInScope(int node) const {
    const TCNode* found = net.NetNode(node);
    return found && found->IsIntersection();
}

// ---- writing ----

void TVolumeFile::VGetSectionStyle() {
    groupBy = grpByDuration;
    if (!filter.comment.empty()) groupBy += grpByComment;
    if (volStyle != vsCSV) groupBy += grpByDate;
    if (volStyle == vsTMC) groupBy += grpByInt;
}

void TVolumeFile::VAddFields(int node) {
    if (!groupBy.Has(grpByInt)) Use(faIntID);
    if (!groupBy.Has(grpByDate)) Use(faDATE);
    if (!groupBy.Has(grpByTime)) Use(faTime);
    for (const int approach : {2, 4, 6, 8})
        for (const int movement : {LN_LEFT_TURN, LN_THRU, LN_RIGHT_TURN})
            Use(MovementField(approach, movement));
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (node == 0 ? IsSelected(id) : id == node && VInScope(id))
            UseMovementsOf(*net.NetNode(id));
}

void TVolumeFile::UseMovementsOf(const TCNode& node) {
    ForEachGroupOfLegs(node, [this](const TCLaneGroup& group, SIM_FieldEnum column) {
        if (group.mLaneGroupDirection != LN_U_TURN || group.mLaneGroupVolume > 0 ||
            group.mLaneGroupLanesNumber > 0)
            Use(column);
    });
}

void TVolumeFile::VAddRecord(int node, int /*record*/) {
    if (!VInScope(node)) return;
    SetFieldIntFA(faIntID, node);
    SetFieldFA(faTime, MinutesToHHMMStr(net.dataTime));
    SetFieldFA(faDATE, DateToFileText(Round(std::floor(net.dataDate))));
    SetFieldFA(faComment, filter.comment);
    ForEachGroupOfLegs(*net.NetNode(node), [this](const TCLaneGroup& group, SIM_FieldEnum column) {
        if (group.mLaneGroupVolume > 0) SetFieldIntFA(column, group.mLaneGroupVolume);
    });
    WriteLine();
    ++recsDone;
}

// ---- reading ----

int TVolumeFile::ReadFiles(const std::filesystem::path& fileOrMask, TVolumeStyle style,
                           const FileDone& done) {
    int records = 0;
    for (const auto& file : style == vsCSV ? std::vector{fileOrMask} : FilesMatching(fileOrMask)) {
        const int day = style == vsByDateCSV ? DateFromFileName(file) : -1;
        const int node = style == vsTMC ? NumberFromFileName(file) : 0;
        if ((style == vsByDateCSV && !MayHoldCountsOf(day)) ||
            (style == vsTMC && !IsSelected(node)))
            continue;
        recsDone = 0;
        ReadData(file, node, day);
        records += recsDone;
        if (done) done(file, recsDone);
    }
    return records;
}

int TVolumeFile::RecordDate() {
    if (const std::string& text = GetFieldFA(faDATE); text != lastDateText) {
        lastDate = AnsiTextToDateInt(text);
        lastDateText = text;
    }
    return lastDate;
}

void TVolumeFile::VProcessReadRecord(int node, const std::string& /*text*/) {
    if (!VInScope(node)) return;
    TakeValue([&] {
        int date = dateCur > 0 ? dateCur : RecordDate();
        // it would end the day of its neighbours
        if (date < 0 && !GetFieldFA(faDATE).empty()) ThrowRangeError("date");
        int time = timeCur >= 0 ? timeCur : HHMMStrToMinutes(GetFieldFA(faTime));
        CountFromWindowsDay(date, time);
        TIntCount& collector = IntCounts[node];
        TMovementCounts& interval =
            collector.NewInterval(date, time, durationCur != 0 ? durationCur : kQuarterHour);
        for (int approach = 1; approach <= 9; ++approach)
            for (int movement = LN_U_TURN; approach != kPedApproach && movement <= LN_RIGHT_TURN_2;
                 ++movement)
                if (std::string count = GetFieldFA(MovementField(approach, movement));
                    !count.empty()) {
                    const CountQuality quality = TakeFlags(count);
                    interval.Set(approach, movement, StrToIntLoose(count), quality);
                }
        collector.EndInterval();
        ++recsDone;
    });
}

// ---- scanning ----

void TVolumeFile::VScanAddHeaders() {
    if (dateCur > 0) scanSink->AddDate(dateCur);
    if (timeCur > 0) scanSink->AddTime(timeCur, durationCur);
    if (!commentCur.empty()) scanSink->AddComment(commentCur);
}

void TVolumeFile::VScanAddRecord() {
    if (const int date = RecordDate(); date >= 0) scanSink->AddDate(date);
    if (const std::string& time = GetFieldFA(faTime); !time.empty())
        scanSink->AddTime(HHMMStrToMinutes(time), durationCur);
    if (const std::string& comment = GetFieldFA(faComment); !comment.empty())
        scanSink->AddComment(comment);
}
