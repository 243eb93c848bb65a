#include "CountFile.h"
#include "CodePageText.h"
#include "Dates.h"
#include "NumberTexts.h"
#include "PonApproachIds.h"
#include <algorithm>
#include <charconv>
#include <cmath>
#include <regex>

namespace {

constexpr int kHour = 60;
constexpr const char* kOwnTitle = "Turning Movement Count";

std::string Quoted(const std::string& text) {
    return "\"" + text + "\"";
}

// What others call a column: "Start Time", "Int ID" or "NB_L"
int FieldOfColumn(std::string name) {
    std::erase_if(name, [](char c) { return c == ' ' || c == '_'; });
    for (const char* time : {"STARTTIME", "BEGINTIME", "TIMEPERIOD"})
        if (name == time) return faTime;
    if (const int field = MasterFieldNamed(name); field >= 0) return field;
    return name.size() > 3 && name[2] == 'B' ? MasterFieldNamed(name.erase(2, 1)) : -1; // "NEBL"
}

// "AM Peak Hour" or "1 Hour Counts"; a "24-Hour Count" only lasted as long.
bool NamesHours(std::string_view title) {
    const std::size_t found = title.find("HOUR");
    if (found == std::string_view::npos) return false;
    title = title.substr(0, title.substr(0, found).find_last_not_of(" -") + 1);
    title.remove_prefix(title.find_last_not_of("0123456789") + 1);
    return title.empty() || title == "1";
}

// "Main St - All Vehicles (Cars + Trucks)", but neither a share, "Trucks in % of All Vehicles", nor
// a firm, "All Traffic Data", nor a sum, "Total Vehicles,1204"
bool NamesAllVehicles(std::string_view title) {
    for (const char* word : {"EXCEPT", "EXCL", "WITHOUT", "%", "PERCENT"})
        if (title.find(word) != std::string_view::npos) return false;
    title = title.substr(0, title.find('('));
    title = title.substr(0, title.find_last_not_of(" ,;:\t-") + 1);
    for (const std::string_view name : {"ALL VEHICLES", "TOTAL VEHICLES", "ALL TRAFFIC",
                                        "TOTAL TRAFFIC", "ALL CLASSES", "ALL VEHICLE CLASSES"}) {
        if (!title.ends_with(name)) continue;
        title.remove_suffix(name.size());
        title = title.substr(0, title.find_last_not_of(' ') + 1);
        return title.empty() || std::string_view("-:,;|").find(title.back()) != title.npos;
    }
    return false;
}

// The leg of which a column may count a movement whose name is not known: "NB" for "NB Thru" and
// "Northbound Left", none for "End Time", "NB Total" and "NB Peds".
std::string LegNamedBy(const std::string& column) {
    static const std::regex turn("([NSEW])(ORTH|OUTH|AST|EST)?([EW])?(AST|EST)?(B(OUND)?|[^A-Z])"
                                 "[^A-Z]*(L|R|U|TH|T$|STRA).*");
    std::smatch found;
    if (!std::regex_match(column, found, turn)) return {};
    return found.str(1) + (found[3].matched ? found.str(3) : "B");
}

// "0700,12,3" or "0700  12  3", or a remark beside the table
bool IsRow(const std::string& line) {
    const std::size_t begin = line.find_first_not_of(' ');
    const bool hasCells = line.find_first_of(",;\t") != std::string::npos ||
                          line.find("  ", begin) != std::string::npos;
    return hasCells && line.find_first_of("0123456789,;\t") == begin;
}

// "Main  St" is "MAIN ST"
bool IsSamePlace(const std::string& a, const std::string& b) {
    const auto withoutRepeatedBlanks = [](std::string text) {
        const auto isRepeated = [](char left, char right) { return left == ' ' && right == ' '; };
        text.erase(std::unique(text.begin(), text.end(), isRepeated), text.end());
        return text;
    };
    return a == b || SameText(withoutRepeatedBlanks(a), withoutRepeatedBlanks(b));
}

bool IsMovement(const TTextField& column) {
    return column.known && MasterFieldNamed(column.name) > faIntID;
}

// Of each place and day, in the order of the file
using CountedLines = std::map<std::pair<int, int>, std::vector<int>>;

// As most neighbouring lines are apart, the longer step of two. A count lasts an hour or a part of
// it; where all lie farther apart, the shortest pause.
int MostFrequentStep(const CountedLines& lines) {
    std::map<int, int> times;
    int pause = kMinutesPerDay;
    for (const auto& [place, ofDay] : lines)
        for (std::size_t i = 1; i < ofDay.size(); ++i) {
            const int minutes = std::abs(ofDay[i] - ofDay[i - 1]);
            if (minutes > kHour) pause = std::min(pause, minutes);
            if (minutes > 0 && kHour % minutes == 0) ++times[minutes];
        }
    const auto most = std::max_element(times.rbegin(), times.rend(), [](auto& one, auto& other) {
        return one.second < other.second;
    });
    return most == times.rend() ? pause : most->first;
}

// Whether at most a third begins within another one, as peak hours do
bool MayLast(int minutes, const CountedLines& inOrder) {
    std::size_t inside = 0, all = 0;
    for (const auto& [place, ofDay] : inOrder) {
        all += ofDay.size();
        for (int other = ofDay.front(); const int line : ofDay) {
            if (line >= other + minutes) other = line;
            inside += line > other;
        }
    }
    return 3 * inside <= all;
}

// Each quarter of an hour may have a table of its own, and so may each leg. Adds the counts to
// those of the tables above.
bool AnHourOverlaps(const CountedLines& counts,
                    std::map<std::pair<int, int>, std::set<int>>& above) {
    bool overlaps = false;
    for (const auto& [place, ofDay] : counts) {
        std::set<int>& others = above[place];
        for (const int time : ofDay) {
            overlaps = overlaps || std::ranges::any_of(others, [time](int other) {
                           return other != time && std::abs(other - time) < kHour;
                       });
            others.insert(time);
        }
    }
    return overlaps;
}

// Peak hours and mistyped times are outnumbered, in whichever order the lines stand. No count lasts
// as long as the pause between a morning and an evening.
int StepBetween(const CountedLines& lines) {
    CountedLines inOrder = lines;
    for (auto& [place, ofDay] : inOrder) std::ranges::sort(ofDay);
    const int step = MostFrequentStep(lines);
    return step <= kHour && MayLast(step, inOrder) ? step : MostFrequentStep(inOrder);
}

} // namespace

void LeftOutLines::Add(int line, const std::string& reason, Loss loss) {
    auto& [lines, worst] = reasons[reason];
    lines.insert(line);
    worst = std::min(worst, loss);
}

LeftOutLines::Texts LeftOutLines::Sorted() const {
    Texts texts;
    for (const auto& [reason, found] : reasons) {
        const auto& [numbers, loss] = found;
        constexpr std::size_t kLongest = 60; // of what is a sentence for somebody
        std::string text;
        for (auto line = numbers.begin(); line != numbers.end();) {
            if (text.size() > kLongest) {
                text += " and others, " + std::to_string(numbers.size()) + " in all";
                break;
            }
            const int first = *line;
            int last = first;
            while (++line != numbers.end() && *line == last + 1) ++last;
            text += (text.empty() ? "" : ", ") + std::to_string(first);
            if (last > first) text += "-" + std::to_string(last);
        }
        texts.emplace(std::tuple(loss, -static_cast<int>(numbers.size()), *numbers.begin()),
                      (numbers.size() > 1 ? "lines " : "line ") + text + ": " + reason);
    }
    return texts;
}

// ---- lines ----

CountFile::CountFile(int nodeOfName, int dayOfName)
    : ofName{.node = nodeOfName, .day = dayOfName}, titles(ofName) {}

int CountFile::ReadLine() {
    // Below one table may stand the names of the next.
    if (posStat == psData && !Eof()) {
        const char next = strm->content[strm->position + (strm->content[strm->position] == '"')];
        if ((next | 0x20) >= 'a' && (next | 0x20) <= 'z') posStat = psHeader;
    }
    const int kind = TTextFile::ReadLine();
    if (kind == lkText) TakeTitle();
    if (kind == lkHeader) TakeColumns();
    if (kind == lkRecord) TakeRecord();
    if (kind == lkRecord || kind == lkText)
        isBelowOthers = table && nextTitles &&
                        (kind == lkRecord || IsRow(curLine) || (isBelowOthers && !isBelowBlank));
    isBelowBlank = kind == lkBlank || curLine.empty();
    return kind;
}

bool CountFile::VFindFieldInfo(const std::string& name, int k) {
    const int field = FieldOfColumn(name);
    if (field < 0 || !MasterFields[field].tUsed.Has(ttVolume)) return false;
    if (const int same = FindField(MasterFields[field].name); same > 0 && same < k) return false;
    flds[k].name = MasterFields[field].name;
    flds[k].length = MasterFields[field].length;
    flds[k].bRightAlign = MasterFields[field].bRt;
    return true;
}

bool CountFile::VNamesTable() const {
    return TTextFile::VNamesTable() && std::any_of(flds.begin(), flds.begin() + nFlds, IsMovement);
}

// Everything but a title; rows of a fixed width hold parts of titles as well.
bool CountFile::VGoesOn() {
    if (nFlds == 0 || ReadRecord() != lkRecord || FirstCellBegins("IntID:")) return false;
    TakeRecord();
    // The year of "Date: March 16, 2016" may stand below a movement.
    const bool mayBeTitle = !bCSV || FirstCellBegins("Date:");
    return std::ranges::any_of(table->movements,
                               [this](const Column& column) {
                                   return column.number > 0 &&
                                          !flds[column.number].curData.empty() &&
                                          CountIn(column).quality != cqNone;
                               }) &&
           (!mayBeTitle || whyLeftOut.empty());
}

bool CountFile::FirstCellBegins(std::string_view tag) const {
    return SameText(flds[1].curData.substr(0, tag.size()), tag);
}

// ---- titles ----

void CountFile::TakeTitle() {
    // What the program has written below others' rows has titles of its own.
    const bool isOwn = isBelowOthers && GetCurLine() == kOwnTitle;
    // A form names its day once. Its next table may be of another intersection.
    if (!nextTitles || isOwn) {
        nextTitles = ofName;
        nextTitles->day = titles.day;
        nextTitles->areBelowOthers = isOwn;
    }
    const int dayAbove = titles.day;
    for (Titles* each : {&titles, &*nextTitles}) {
        each->Take(GetCurLine());
        if (each->day < 0) each->day = ofName.day;
    }
    // Between records "Date: 3/16/2016" begins another day, but not "Printed 3/18/2016". With
    // commas of its own it stands in quotes.
    const std::size_t begin = GetCurLine().starts_with('"') ? 1 : 0;
    const bool isDay = titles.day >= 0 && SameText(GetCurLine().substr(begin, 5), "Date:");
    if (timeAbove && dayAbove >= 0 && !isDay) titles.day = dayAbove;
    if (titles.duration > 0) tableDuration = titles.duration;
    // A remark between records changes nothing, but others may follow below their own names.
    const bool isRemark = !isBelowBlank && GetCurLine().find_first_of(",;\t") == std::string::npos;
    if (!isRemark && !GetCurLine().empty()) holdsStoredHours = false;
}

void CountFile::Titles::Take(const std::string& line) {
    const std::vector<TitleTag> tags = TagsIn(line, ttVolume);
    const std::string capitals = UpperCase(line);
    areOwn = areOwn &&
             (line.empty() || line == kOwnTitle || std::ranges::any_of(tags, &TitleTag::begins));
    nameHours = nameHours || NamesHours(capitals);
    if (tags.empty() && !line.empty()) last = line;
    for (const auto& [type, value, begins] : tags) {
        const auto span = type == ttTime ? ReadTimeSpan(value) : std::nullopt;
        const int found = type == ttDate ? AnsiTextToDateInt(value) : -1; // it may hold a "/"
        if (type == ttInt) node = StrToIntLoose(value);
        if (type == ttComment) comment = value;
        if (span) time = span->begin;
        const bool isOtherDay = type == ttDate && begins && !value.empty(); // "Date: Wednesday"
        if (found >= 0 || isOtherDay) day = found;
        if (type != ttDuration) continue;
        const int minutes = StrToIntLoose(value);
        // "Study Duration: 60 Minutes", but "Duration: 60" is a count's own
        const std::size_t word = capitals.find("DURATION");
        const bool mayBeAll = minutes > kHour || (word > 0 && word != std::string::npos);
        (mayBeAll ? lasted : duration) = minutes;
    }
}

// ---- columns ----

void CountFile::TakeColumns() {
    if (nextTitles) titles = *std::exchange(nextTitles, std::nullopt);
    columnOf.fill(0);
    auto found = std::make_shared<Table>();
    found->line = LineNumber();
    found->title = titles.last;
    found->isOfAllVehicles = NamesAllVehicles(UpperCase(titles.last));
    found->isBelowOthers = titles.areBelowOthers;
    std::set<std::string> legs; // of which a column may be whose name is not known
    for (int k = 1; k <= nFlds; ++k) {
        const int field = MasterFieldNamed(flds[k].name);
        if (flds[k].known && columnOf.Holds(field)) columnOf[field] = k;
        if (!flds[k].known && !flds[k].name.empty() && !Repeats(k))
            legs.insert(LegNamedBy(flds[k].name));
    }
    ForEachMovement([&](int approach, int movement) {
        if (approach == kPedApproach) return;
        const std::string name(MasterFields[MovementField(approach, movement)].name);
        const int k = FindField(name);
        if (k > 0 || legs.contains(name.substr(0, 2)))
            found->movements.push_back({k, approach, movement});
    });
    // With a number: whoever counts an intersection alone needs none, and the program writes it
    // always.
    holdsStoredHours =
        titles.areOwn && titles.duration == kHour && (titles.node > 0 || columnOf[faIntID] > 0);
    table = std::move(found);

    const int step = UsualStep();
    // "Started 30 minutes late" is no length. Only hours may begin within one another.
    if (titles.duration > step && titles.duration < kHour) titles.duration = step;
    // "Study Duration: 120 Minutes" says nothing of the quarter hours below it.
    const bool lasted = titles.lasted <= step && titles.lasted % kQuarterHour == 0;
    const int said = titles.duration == 0 && lasted ? titles.lasted : titles.duration;
    const bool isUsual = step < kQuarterHour || step == 2 * kQuarterHour || step == kHour;
    tableDuration = said > 0 ? said : kQuarterHour;
    if (said == 0 ? isUsual : said == kQuarterHour && step == kHour) tableDuration = step;
    // Single counts, as peak hours, last an hour where a title has said so, also of a table above.
    // That of the program's own table says nothing of others.
    const bool isOwn = holdsStoredHours && titles.last == kOwnTitle;
    if (!isOwn && (said > 0 || titles.nameHours))
        areSingleHours = said == kHour || (said == 0 && step > kHour);
    if (said == 0 && step > kHour && areSingleHours) tableDuration = kHour;
}

// Between the times of one day in the table that begins here; reads ahead.
int CountFile::UsualStep() {
    constexpr int kEnough = 10000; // lines that tell how those of a whole year stand
    const auto columns = flds;
    const std::string line = curLine;
    const int count = nFlds, number = strm->line;
    const std::size_t position = strm->position;
    const char separator = strm->separator;
    const bool hasCells = bCSV;
    const Titles above = titles;
    tableDuration = kQuarterHour;
    const auto restart = [this] {
        dayAbove = -1;
        timeAbove = false;
    };
    restart();

    CountedLines lines;
    for (int i = 0; i < kEnough && !Eof(); ++i) {
        int kind = TTextFile::ReadLine();
        if (kind == lkHeader || (kind == lkText && !lines.empty())) break;
        const bool isDay = FirstCellBegins("Date:"), isTitle = isDay || FirstCellBegins("IntID:");
        if (kind == lkRecord && isTitle) kind = ReadText();
        if (kind == lkText && isTitle) titles.Take(curLine);
        if (isDay && titles.day < 0) titles.day = -strm->line; // unreadable, but another one
        if (kind == lkRecord) TakeRecord();
        if (kind != lkRecord || !whyLeftOut.empty() || time < 0 || hasOwnDuration) continue;
        std::vector<int>& ofDay = lines[{node, day}];
        if (ofDay.empty() || ofDay.back() != time) ofDay.push_back(time);
    }
    const int step = StepBetween(lines);
    if (step > kHour && AnHourOverlaps(lines, singleTimes)) areSingleHours = false;

    flds = columns;
    nFlds = count;
    curLine = line;
    strm->line = number;
    strm->position = position;
    strm->separator = separator;
    bCSV = hasCells;
    titles = above;
    posStat = psData;
    restart();
    return step;
}

bool CountFile::Repeats(int k) const {
    return FindField(flds[k].name) < k;
}

void CountFile::LeaveOutUnknownColumns(LeftOutLines& leftOut) const {
    for (int k = 1; k <= nFlds; ++k) {
        if (flds[k].known || flds[k].name.empty()) continue;
        const std::string column = "the column " + Quoted(flds[k].name);
        if (Repeats(k))
            leftOut.Add(LineNumber(), column + " stands there again");
        else
            leftOut.Add(LineNumber(), column + " is not known",
                        LegNamedBy(flds[k].name).empty() ? LeftOutLines::OfAColumn
                                                         : LeftOutLines::OfALeg);
    }
}

// ---- places ----

// Not "Intersection Total"; and "Int" alone may be an interval.
bool CountFile::MayNamePlaces(int k) const {
    static const std::string number = "[ _.]*(ID|NAME|NO|NUMBER|CODE|#)\\.?";
    static const std::regex place("(SITE|NODE|INTERSECTION|JUNCTION|LOCATION)(" + number +
                                  ")?|(INT|SIGNAL)" + number);
    return !flds[k].known && std::regex_match(flds[k].name, place);
}

// Each leg of one intersection may have a site of its own, so two places have counted the same
// movement.
std::string CountFile::SeveralPlacesText(const std::filesystem::path& file) {
    onlyNode = 1; // whichever it is
    OpenRead(file);
    std::map<std::tuple<std::string, int, int>, std::string> places; // by column and movement
    while (!Eof()) {
        const int kind = ReadLine();
        if (kind == lkHeader && (columnOf[faIntID] > 0 || titles.node > 0)) break;
        if (kind != lkRecord || !whyLeftOut.empty()) continue;
        for (int k = 1; k <= nFlds; ++k) {
            const auto& [name, place] = std::tie(flds[k].name, flds[k].curData);
            if (place.empty() || !MayNamePlaces(k)) continue;
            for (const Column& column : table->movements) {
                const auto [vehicles, quality] = CountIn(column);
                if (vehicles <= 0 || quality == cqNone) continue;
                const auto [first, isFirst] =
                    places.try_emplace({name, column.approach, column.movement}, place);
                if (!isFirst && !IsSamePlace(first->second, place))
                    return "\"" + FromDisplay(file.filename().string()) +
                           "\" has counts of several intersections, which its column " +
                           Quoted(name) + " tells apart, as " + Quoted(first->second) + " and " +
                           Quoted(place) +
                           ". Call that column \"INTID\" and give the network's numbers to "
                           "read one of them.";
            }
        }
    }
    return {};
}

// ---- records ----

const std::string& CountFile::Cell(SIM_FieldEnum field) const {
    static const std::string none;
    return columnOf[field] > 0 ? flds[columnOf[field]].curData : none;
}

void CountFile::TakeRecord() {
    const std::string &date = Cell(faDATE), &clock = Cell(faTime);
    whyLeftOut.clear();
    TakeTime(columnOf[faTime] == 0 && date.find(':') != std::string::npos ? date : clock);
    if (whyLeftOut.empty()) TakeDay(date, clock);
    node = NodeOfRecord();
    if (whyLeftOut.empty() && node == 0) whyLeftOut = "IntID not specified";
    if (whyLeftOut.empty() && duration % kQuarterHour != 0)
        whyLeftOut = "a count of " + std::to_string(duration) + " minutes is not used";
}

const std::string& CountFile::Comment() const {
    return Cell(faComment).empty() ? titles.comment : Cell(faComment);
}

int CountFile::NodeOfRecord() const {
    const std::string& text = Cell(faIntID);
    if (text.empty()) return titles.node > 0 || columnOf[faIntID] > 0 ? titles.node : onlyNode;
    const std::size_t end = text.find_first_not_of("0123456789");
    return end == std::string::npos || text[end] == ' ' ? StrToIntLoose(text) : 0;
}

std::string CountFile::NoTimeText() const {
    const auto holdsClock = [](const TTextField& field) {
        return field.curData.find(':') != std::string::npos && ReadTimeSpan(field.curData);
    };
    const auto isNamed = [](const TTextField& field) {
        constexpr const char* kNames[] = {"TIME",     "HOUR",   "START", "BEGIN",
                                          "INTERVAL", "PERIOD", "FROM"};
        return std::ranges::any_of(
            kNames, [&](const char* name) { return field.name.find(name) != std::string::npos; });
    };
    for (bool (*mayHoldIt)(const TTextField&) : {+holdsClock, +isNamed})
        for (int k = 1; k <= nFlds; ++k)
            if (!flds[k].known && mayHoldIt(flds[k]))
                return "no time of day, which the column " + Quoted(flds[k].name) + " may hold";
    return "no time of day";
}

// Spreadsheets name a day once, in the first of its rows, and may put it in front of the time.
void CountFile::TakeDay(const std::string& date, const std::string& clock) {
    const bool isWithTime = date.empty() && MayBeginWithDay(clock);
    const std::string& text = isWithTime ? clock : date;
    if (text != lastDate) {
        lastDate = text;
        const auto found = ReadDateText(WithoutClock(text));
        dayOfLastDate = found ? static_cast<int>(std::floor(*found)) : -1;
    }
    day = text.empty() ? -1 : dayOfLastDate;
    if (day < 0 && !date.empty()) whyLeftOut = Quoted(date) + " is no date";
    if (day >= 0)
        dayAbove = day;
    else
        day = dayAbove >= 0 ? dayAbove : titles.day;
}

void CountFile::TakeTime(const std::string& clock) {
    hasOwnDuration = false;
    duration = tableDuration;
    if (clock.empty()) {
        time = titles.time;
        // sums have none
        if (columnOf[faTime] > 0 && (timeAbove || time < 0)) whyLeftOut = "no time of day";
        return;
    }
    if (clock != lastClock) {
        lastClock = clock;
        lastSpan = ReadTimeSpan(clock);
    }
    if (!lastSpan) {
        whyLeftOut = Quoted(clock) + " is no time of day";
        return;
    }
    timeAbove = true;
    time = lastSpan->begin;
    hasOwnDuration = lastSpan->minutes > 0;
    if (hasOwnDuration) duration = lastSpan->minutes;
}

Count CountFile::CountIn(const Column& column) const {
    if (column.number == 0) return {0, cqNone};
    const std::string& text = flds[column.number].curData;
    return text.empty() ? Count{kEmptyCell, cqGood} : ReadCountWithMark(text);
}

Count ReadCountWithMark(std::string_view text) {
    CountQuality quality = cqGood;
    while (text.ends_with('?') || text.ends_with('*')) {
        quality = std::max(quality, text.ends_with('*') ? cqBad : cqQuestionable);
        text.remove_suffix(1);
    }
    if (text.size() < 9 && text.find_first_not_of("0123456789") == std::string_view::npos)
        return {StrToIntLoose(text), quality};
    constexpr double kMost = 1e8;
    double vehicles = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), vehicles);
    if (error != std::errc() || end != text.data() + text.size() || !(vehicles >= 0))
        return {0, cqNone};
    return {static_cast<int32_t>(std::lround(std::min(vehicles, kMost))), quality};
}
