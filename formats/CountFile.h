#pragma once
#include "CountedQuarters.h"
#include "DataFields.h"
#include "MovementCounts.h"
#include "PonTextFileUnit.h"
#include <map>
#include <set>

// What was not taken from a file, and why, for its user.
class LeftOutLines {
public:
    enum Loss {
        OfALeg,      // in every line of a table
        OfCounts,    // in the line itself
        OfAColumn,   // that counts no movement, as "TOTAL"
        OfEmptyRows, // which matter to averages alone
    };
    void Add(int line, const std::string& reason, Loss loss = OfCounts);

    // What costs most stands first: the loss, the lines but negative, and the first line.
    using Texts = std::multimap<std::tuple<Loss, int, int>, std::string>;
    Texts Sorted() const; // "lines 9, 14-17: "Total" is no time of day"

private:
    struct Reason {
        std::set<int> lines;
        Loss loss = OfEmptyRows;
    };
    std::map<std::string, Reason> reasons;
};

struct Count { // a year has millions
    int32_t vehicles : 29;
    CountQuality quality : 3;
};
// "120", "12.3", "120?" or, for 0, nothing; cqNone for any other text
Count ReadCountWithMark(std::string_view text);

// Turning-movement counts as the program and others write them: docs/data-files.md. What a record
// says of itself holds over the titles in front of its table.
class CountFile : public TTextFile {
public:
    // What the file's name says of its records; 0 and -1 for nothing.
    explicit CountFile(int nodeOfName = 0, int dayOfName = -1);
    int ReadLine() override;

    int onlyNode = 0; // of a file that names none, neither in a column nor elsewhere
    // Opens a file that is meant for one, and answers why it isn't: a column that isn't known, as
    // "Site", tells several intersections apart. Empty for most.
    std::string SeveralPlacesText(const std::filesystem::path& file);

    // Of the record last read. Days are counted from 30 December 1899, times are minutes after
    // midnight; -1 where the file doesn't say.
    int node = 0, day = -1, time = -1;
    int duration = 0; // minutes
    const std::string& Comment() const;
    std::string whyLeftOut; // empty for a record that counts
    // an hour of volumes that this program has written, or another in its words
    bool IsStoredHour() const { return holdsStoredHours && !hasOwnDuration; }

    struct Column {
        int number; // 0: none has the movement's name, but one that isn't known may be it
        int approach, movement;
    };
    static constexpr int32_t kEmptyCell = -1; // 0 vehicles, if no other row counts them
    Count CountIn(const Column& column) const;
    // Why the record counts nothing, where others do with it. Which column holds the time, only its
    // user can tell: "Start" may be a day, "From" a street.
    std::string NoTimeText() const;

    struct Table {
        std::vector<Column> movements;
        int line = 0;      // of the names of its columns
        std::string title; // in front of it, as "Heavy Vehicles"
        bool isOfAllVehicles = false;
        bool isBelowOthers = false; // perhaps of a table that nobody knows
    };
    // that was begun last
    const std::shared_ptr<const Table>& CurrentTable() const { return table; }
    void LeaveOutUnknownColumns(LeftOutLines& leftOut) const;
    bool HoldsStoredHours() const { return holdsStoredHours; }

    bool VFindFieldInfo(const std::string& name, int k) override;
    bool VHoldsCounts() const override { return true; }
    bool VNamesTable() const override;
    bool VGoesOn() override;

private:
    // What the lines in front of a table say of all its records
    struct Titles {
        int node = 0, day = -1, time = -1, duration = 0;
        int lasted = 0; // as long somebody has counted, or a count is
        std::string comment, last;
        bool nameHours = false; // as "AM Peak Hour" does
        bool areOwn = true;     // nothing else stands there than what the program writes itself
        bool areBelowOthers = false; // the program's own, below rows that it may not know

        void Take(const std::string& line);
    };
    bool FirstCellBegins(std::string_view tag) const;
    void TakeTitle();
    void TakeColumns();
    void TakeRecord();
    int NodeOfRecord() const;
    bool MayNamePlaces(int k) const;
    void TakeDay(const std::string& date, const std::string& clock);
    void TakeTime(const std::string& clock);
    int UsualStep();
    bool Repeats(int k) const; // the column's name stands further on the left as well
    const std::string& Cell(SIM_FieldEnum field) const;

    const Titles ofName;
    Titles titles;
    std::optional<Titles> nextTitles; // behind a table: they hold alone if names of columns follow
    std::shared_ptr<const Table> table;
    IndexedArray<int, faComment, faIntID> columnOf{}; // 0 for none
    int tableDuration = kQuarterHour;
    bool hasOwnDuration = false;
    bool holdsStoredHours = false;
    bool isBelowBlank = false;   // the line
    bool isBelowOthers = false;  // rows that stand below a title, also with blank ones between
    bool areSingleHours = false; // where a table has one count; by the last title that tells
    std::map<std::pair<int, int>, std::set<int>> singleTimes; // of such tables, by place and day
    // of the records above in the same table
    int dayAbove = -1;
    bool timeAbove = false;
    std::string lastDate, lastClock; // most records have those of the one before
    int dayOfLastDate = -1;
    std::optional<TimeSpan> lastSpan;
};
