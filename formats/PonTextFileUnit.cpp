#include "PonTextFileUnit.h"
#include "ClockTimes.h"
#include "CodePageText.h"
#include "Dates.h"
#include "Errors.h"
#include "SafeFileWriter.h"
#include "SpreadsheetCells.h"
#include <algorithm>
#include <bitset>
#include <fstream>
#include <functional>

namespace fs = std::filesystem;

TTextFile::TTextFile() = default;
TTextFile::~TTextFile() = default;

// ---- opening and closing ----

namespace {

bool IsCSV(const fs::path& name) {
    return SameText(name.extension().string(), ".csv");
}

bool IsUtf16(std::string_view content) { // or the beginning is no text at all
    return content.starts_with("\xFF\xFE") || content.starts_with("\xFE\xFF") ||
           content.substr(0, 2).find('\0') != std::string_view::npos;
}

bool ReadWhole(const fs::path& name, std::string& content) {
    std::error_code ignored;
    if (!fs::is_regular_file(name, ignored)) return false; // a pipe or a device may never end
    std::ifstream file(name, std::ios::binary);
    if (!file) return false;
    if (const auto size = fs::file_size(name, ignored); !ignored) content.reserve(size);
    char part[1 << 16];
    do {
        file.read(part, sizeof part);
        content.append(part, static_cast<std::size_t>(file.gcount()));
    } while (file);
    return file.eof() && !file.bad();
}

// Two short numbers in front of a year, as in "25/03/2026"; "16-08-0123" is a project's number.
struct DayAndMonth {
    std::size_t begin, mark, end; // the first number, what divides them, behind the second one
};

std::optional<DayAndMonth> FindDate(std::string_view text, std::size_t from = 0) {
    const auto isDigit = [text](std::size_t at) {
        return at < text.size() && text[at] >= '0' && text[at] <= '9';
    };
    const auto isShort = [](std::size_t digits) { return digits == 1 || digits == 2; };
    for (std::size_t mark = text.find_first_of("/-", from); mark != std::string_view::npos;
         mark = text.find_first_of("/-", mark + 1)) {
        std::size_t begin = mark, end = mark + 1;
        while (begin > 0 && isDigit(begin - 1)) --begin;
        while (isDigit(end)) ++end;
        if (!isShort(mark - begin) || !isShort(end - mark - 1) || end == text.size() ||
            text[end] != text[mark])
            continue;
        std::size_t behind = end + 1;
        while (isDigit(behind)) ++behind;
        const std::string_view year = text.substr(end + 1, behind - end - 1);
        if (year.size() == 4 ? year.starts_with("19") || year.starts_with("20")
                             : year.size() == 2 && text[mark] == '/')
            return DayAndMonth{begin, mark, end};
    }
    return std::nullopt;
}

// All dates of a file are written alike. One that has no other meaning, as "25/03/2026", tells how;
// nothing where each can be read both ways.
std::optional<bool> ShowsDayFirst(const std::string& content) {
    constexpr int kMonths = 12;
    std::optional<bool> dayFirst;
    for (auto date = FindDate(content); date; date = FindDate(content, date->end + 1)) {
        const auto number = [&](std::size_t at) { return std::atoi(content.c_str() + at); };
        if (number(date->mark + 1) > kMonths) return false;
        if (number(date->begin) > kMonths) dayFirst = true;
    }
    return dayFirst;
}

} // namespace

bool TTextFile::OpenRead(const fs::path& name) {
    Close();
    filename = name;
    trouble = "Could not open file \"" + FromDisplay(name.string()) + "\"";
    auto stream = std::make_shared<Stream>();
    if (!ReadWhole(name, stream->content)) return false;
    if (IsUtf16(stream->content)) {
        trouble += ". It is in UTF-16: save it as \"CSV\" or in UTF-8.";
        return false;
    }
    trouble.clear();
    stream->content = InCodePage(std::move(stream->content));
    stream->hasDayFirst = ShowsDayFirst(stream->content);
    strm = std::move(stream);
    bCSV = IsCSV(name);
    posStat = psHeader;
    mode = tmOpenRead;
    return true;
}

bool TTextFile::OpenRenewed(const fs::path& name) {
    return OpenRead(name) && IsText(strm->content);
}

bool TTextFile::IsText(std::string_view content) {
    if (content.find('\0') == std::string_view::npos) return true;
    trouble = "\"" + FromDisplay(filename.string()) +
              "\" holds more than text, as a workbook does, and stays as it is.";
    return false;
}

std::string TTextFile::NoTableText() const {
    return "No line of \"" + FromDisplay(filename.string()) +
           "\" names the columns of a table that is known here.";
}

bool TTextFile::Open(const fs::path& finalName, bool append) {
    Close();
    filename = finalName;
    auto stream = std::make_shared<Stream>();
    std::error_code ignored;
    trouble.clear();
    if (append && fs::exists(finalName, ignored) &&
        (!ReadWhole(finalName, stream->content) || !IsText(stream->content)))
        return false;
    if (stream->content.find_last_of("\r\n") + 1 != stream->content.size())
        stream->content += "\r\n"; // some editors leave the last line without its end
    stream->target = std::make_unique<SafeFileWriter>(finalName);
    if (stream->target->Failed()) return false;
    strm = std::move(stream);
    bCSV = IsCSV(finalName);
    posStat = psHeader;
    mode = tmOpenWrite;
    return true;
}

bool TTextFile::Close() {
    const auto closed = std::exchange(strm, nullptr);
    mode = tmClosed;
    return !closed || !closed->target ||
           (closed->target->Write(closed->content) && closed->target->Commit());
}

void TTextFile::AdoptFile(const TTextFile& other) {
    filename = other.filename;
    mode = other.mode;
    bCSV = other.bCSV;
    strm = other.strm;
    posStat = psHeader;
}

bool TTextFile::Eof() const {
    return !strm || strm->position >= strm->content.size();
}

int TTextFile::LineNumber() const {
    return strm ? strm->line : 0;
}

// ---- reading ----

namespace {

bool EndsInsideCell(std::string_view line, char separator) {
    while (!line.empty())
        if (TakeCell(line, separator).open) return true;
    return false;
}

std::string_view TakeLine(std::string_view content, std::size_t& position) {
    const std::size_t end = std::min(content.find_first_of("\r\n", position), content.size());
    const std::string_view line = content.substr(position, end - position);
    const std::size_t ending = content.substr(end, 2) == "\r\n" ? 2 : 1;
    position = std::min(end + ending, content.size());
    return line;
}

} // namespace

std::string TTextFile::ReadRawLine() {
    if (Eof()) return "";
    std::string line(TakeLine(strm->content, strm->position));
    ++strm->line;
    if (!bCSV || line.find('"') == std::string::npos || !EndsInsideCell(line, strm->separator))
        return line;

    // A text in quotes may have several lines. Where no quote closes it soon, the one in front is a
    // character.
    constexpr std::size_t kLongestText = 4096;
    std::string whole = line;
    std::size_t position = strm->position;
    for (int lines = 1;
         position < strm->content.size() && whole.size() < line.size() + kLongestText; ++lines) {
        whole.append("\r\n").append(TakeLine(strm->content, position));
        if (EndsInsideCell(whole, strm->separator)) continue;
        strm->position = position;
        strm->line += lines;
        return whole;
    }
    return line;
}

int TTextFile::ReadLine() {
    curLine = ReadRawLine();
    cellsBehind.clear();
    if (curLine.empty()) {
        posStat = psHeader;
        return lkBlank;
    }
    if (posStat == psHeader) {
        if (ReadColumnNames()) return lkHeader;
        if (!VGoesOn()) return ReadText();
        posStat = psData;
    }
    return curLine.starts_with("=====") ? lkSeparator : ReadRecord();
}

bool TTextFile::ReadColumnNames() {
    const auto columns = flds;
    const int count = nFlds;
    const char separator = strm->separator;
    const bool hadCells = bCSV;
    // Where nothing separates them, each column may have its place.
    for (const char candidate : std::string_view(IsCSV(filename) ? ";\t," : ";\t, ")) {
        bCSV = candidate != ' ';
        strm->separator = bCSV ? candidate : ',';
        nFlds = 0;
        bCSV ? TakeCells() : TakeWords();
        if (!VNamesTable()) continue;
        posStat = psData;
        return true;
    }
    flds = columns;
    nFlds = count;
    strm->separator = separator;
    bCSV = hadCells;
    return false;
}

bool TTextFile::VNamesTable() const {
    return std::count_if(flds.begin(), flds.begin() + nFlds, std::mem_fn(&TTextField::known)) >=
           (bCSV ? 2 : 3);
}

int TTextFile::ReadText() {
    // in front of counts stands when they were made
    if (VHoldsCounts() && strm->hasDayFirst.value_or(curLine.ends_with(';')))
        for (auto date = FindDate(curLine); date; date = FindDate(curLine, date->end + 1)) {
            const std::string day = curLine.substr(date->begin, date->mark - date->begin),
                              month = curLine.substr(date->mark, date->end - date->mark);
            curLine.replace(date->begin, date->end - date->begin,
                            month.substr(1) + month.front() + day);
        }
    if (bCSV) curLine = TitleInCells(curLine);
    return lkText;
}

void TTextFile::TakeCells() {
    std::string_view rest = curLine;
    while (!rest.empty() && nFlds < kMostFields) {
        TTextField& field = flds[++nFlds];
        field.name = UpperCase(TakeCell(rest, strm->separator).text);
        field.curData.clear();
        field.known = FindField(field.name) == nFlds && VFindFieldInfo(field.name, nFlds);
    }
    // Spreadsheets fill up their width.
    while (nFlds > 0 && flds[nFlds].name.empty()) --nFlds;
}

void TTextFile::TakeWords() {
    int next = 1;
    for (std::size_t end = 0; nFlds < kMostFields;) {
        const std::size_t begin = curLine.find_first_not_of(' ', end);
        if (begin == std::string::npos) break;
        end = std::min(curLine.find(' ', begin), curLine.size());
        TTextField& field = flds[++nFlds];
        field = {UpperCase(std::string_view(curLine).substr(begin, end - begin)), 1,
                 static_cast<int>(end - begin), true, ""};
        field.known = FindField(field.name) == nFlds && VFindFieldInfo(field.name, nFlds);
        // A number ends below its name's end, a text begins below its begin.
        field.start = field.bRightAlign ? next : static_cast<int>(begin) + 1;
        if (field.bRightAlign) field.length = static_cast<int>(end) + 1 - next;
        next = field.start + field.length;
    }
}

namespace {

bool IsAllDigits(const std::string& text) { // spares most counts the longer way
    return std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; });
}

// between commas, with one in front; without the empty ones at the end
std::string PlainCells(std::string_view rest, char separator) {
    std::string cells;
    while (!rest.empty()) cells.append(",").append(QuotedIfItHolds(TakeCell(rest, separator).text));
    cells.resize(cells.find_last_not_of(',') + 1);
    return cells;
}

void PutMonthFirst(std::string& text) { // behind the date a time may follow
    const std::string_view date = WithoutClock(text);
    if (const auto day = ReadShownDate(date, "dd/MM/yyyy"))
        text.replace(0, date.size(), DateToDisplayText(false, *day));
}

} // namespace

int TTextFile::ReadRecord() {
    std::string_view rest = curLine;
    const bool hasQuotes = rest.find('"') != std::string_view::npos;
    bool filled = false;
    for (int k = 1; k <= nFlds; ++k) {
        TTextField& field = flds[k];
        if (bCSV && hasQuotes) {
            field.curData = TakeCell(rest, strm->separator).text;
        } else if (bCSV) {
            field.curData = TakePlainCell(rest, strm->separator);
        } else {
            const auto start = std::min(static_cast<std::size_t>(field.start - 1), curLine.size());
            field.curData = Trim(std::string_view(curLine).substr(
                start, static_cast<std::size_t>(std::max(field.length, 0))));
        }
        filled = filled || !field.curData.empty();
    }
    cellsBehind = bCSV ? PlainCells(rest, strm->separator) : "";
    if (!filled) {
        posStat = psHeader;
        return lkBlank;
    }
    MakePlain();
    return lkRecord;
}

// Values in the form of the program's own files.
void TTextFile::MakePlain() {
    const bool holdsCounts = VHoldsCounts(), semicolons = strm->separator == ';';
    for (int k = 1; k <= nFlds; ++k) {
        TTextField& field = flds[k];
        if (!field.known || IsAllDigits(field.curData)) continue;
        if (field.name == "DATE" ||
            (holdsCounts && field.name == "TIME" && MayBeginWithDay(field.curData))) {
            if (strm->hasDayFirst.value_or(semicolons)) PutMonthFirst(field.curData);
        } else if (holdsCounts && field.bRightAlign) {
            field.curData = CountInCell(field.curData, strm->separator);
        } else {
            field.curData = NumberInCell(field.curData, strm->separator);
        }
    }
}

// ---- columns ----

int TTextFile::FindField(std::string_view name) const {
    for (int k = 1; k <= nFlds; ++k)
        if (flds[k].name == name) return k;
    return 0;
}

void TTextFile::CopyFieldsTo(TTextFile& other) const {
    std::bitset<kMostFields + 1> taken;
    for (int k = 1; k <= nFlds; ++k)
        for (int there = 1; there <= other.nFlds; ++there) {
            if (taken[static_cast<std::size_t>(there)] || other.flds[there].name != flds[k].name)
                continue;
            other.flds[there].curData = flds[k].curData;
            taken.set(static_cast<std::size_t>(there));
            break;
        }
    other.cellsBehind = cellsBehind;
}

void TTextFile::ClearFields() {
    for (int k = 1; k <= nFlds; ++k) flds[k].curData.clear();
    cellsBehind.clear();
}

bool TTextFile::VFindFieldInfo(const std::string& /*name*/, int /*k*/) {
    throw TPonError("TTextFile.VFindFieldInfo should never be called directly.");
}

// ---- writing ----

void TTextFile::WriteString(std::string_view text) {
    if (mode == tmOpenWrite) strm->content.append(text).append("\r\n");
}

void TTextFile::WriteHeaderLine() {
    WriteFields(&TTextField::name);
}
void TTextFile::WriteLine() {
    WriteFields(&TTextField::curData, cellsBehind);
}

void TTextFile::WriteFields(std::string TTextField::*text, std::string_view behind) {
    curLine.clear();
    for (int k = 1; k <= nFlds; ++k) {
        const TTextField& field = flds[k];
        std::string value = field.*text;
        if (bCSV) {
            curLine.append(k > 1 ? "," : "").append(QuotedIfItHolds(value));
            continue;
        }
        const auto length = static_cast<std::size_t>(std::max(field.length, 0));
        const auto before = static_cast<std::size_t>(std::max(field.start - 1, 0));
        if (curLine.size() < before) curLine.resize(before, ' ');
        if (!field.bRightAlign)
            value.resize(length, ' ');
        else if (value.size() > length)
            value.insert(0, " XXX "); // too long for its column, but no digit is lost
        else
            value.insert(0, length - value.size(), ' ');
        curLine += value;
    }
    WriteString(curLine.append(behind));
}
