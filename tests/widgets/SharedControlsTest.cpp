#include "BandedPreview.h"
#include "Chart.h"
#include "ClockTimes.h"
#include "DateEdit.h"
#include "Dates.h"
#include "EntryNotices.h"
#include "FloatEdit.h"
#include "Folders.h"
#include "ScriptedPrompts.h"
#include "SingleDocument.h"
#include "SqlGrid.h"
#include "SuiteApplication.h"
#include "SystemRegion.h"
#include "TemporaryFolder.h"
#include "TypingPlace.h"
#include <gtest/gtest.h>
#include <QApplication>
#include <QCalendarWidget>
#include <QClipboard>
#include <QLineEdit>
#include <QScrollBar>
#include <QTest>

TEST(FloatEdit, TakesOnlyKeysThatKeepItsTextANumber) {
    const struct {
        int digits;
        double min;
        const char *keys, *text;
    } cases[] = {{2, 0, "12.345", "12.345"}, {2, 0, ".5", "0.5"},   {0, 0, "1.5", "1.5"},
                 {1, -9, "-3", "-3"},        {1, -9, "3-", "3"},    {1, 1, "-3", "3"},
                 {2, 0, "1a.2.3", "1.2.3"},  {2, 0, "12,5", "12,5"}};
    for (const auto& [digits, min, keys, text] : cases) {
        TFloatEdit edit(digits, min, 99);
        edit.clear();
        QTest::keyClicks(&edit, keys);
        EXPECT_EQ(edit.text().toStdString(), text) << keys;
    }
}

TEST(FloatEdit, LeavingRoundsOrRestores) {
    TFloatEdit edit(2, 0, 50);
    double seenOnExit = 0;
    const auto listening = edit.OnExit.Subscribe([&] { seenOnExit = edit.GetValue(); });
    for (const auto& [typed, left] : {std::pair{"abc", "7.00"},
                                      {"51", "7.00"},
                                      {"2.5.5", "7.00"},
                                      {"12,5", "12.50"},
                                      {"0.375", "0.38"},
                                      {"0.125", "0.12"}}) {
        edit.SetValue(7);
        QFocusEvent in(QEvent::FocusIn, Qt::TabFocusReason),
            out(QEvent::FocusOut, Qt::TabFocusReason);
        QCoreApplication::sendEvent(&edit, &in);
        edit.setText(typed);
        QCoreApplication::sendEvent(&edit, &out);
        EXPECT_EQ(edit.text().toStdString(), left);
    }
    EXPECT_EQ(seenOnExit, 0.125);
}

TEST(FloatEdit, ReadsBothPointsInEveryRegion) {
    const QLocale former;
    for (const QLocale::Language language : {QLocale::English, QLocale::German}) {
        QLocale::setDefault(language);
        TFloatEdit share(1, 0, 99), whole(0, 0, 99);
        for (const char* typed : {"12.5", "12,5"}) {
            for (TFloatEdit* edit : {&share, &whole}) {
                edit->clear();
                QTest::keyClicks(edit, typed);
                EXPECT_EQ(edit->GetValue(), 12.5) << typed;
            }
        }
    }
    QLocale::setDefault(former);
}

// Files and windows hold what somebody sees in them, wherever that is.
TEST(EveryRegion, ReadsWhatItShows) {
    const QLocale former;
    const RegionalFormats formerFormats = Regional();
    const ProgramIdentity formerProgram = ThisProgram();
    SetThisProgram({.decimals = DecimalSign::OfTheRegion});
    const double march = EncodeDateTime({2026, 3, 15}), june = EncodeDateTime({2026, 6, 9});
    for (const QLocale& region : QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript,
                                                          QLocale::AnyTerritory)) {
        SCOPED_TRACE(region.name().toStdString());
        QLocale::setDefault(region);
        SetRegional(FormatsOf(region));
        for (const double day : {march, june}) {
            const std::string shown = DateToDisplayText(true, day);
            EXPECT_EQ(ReadShownDate(shown), day) << shown;
            EXPECT_EQ(shown.find('?'), shown.npos) << shown;
        }
        for (const int minutes : {0, 312, 720, 1020}) {
            const std::string shown = MinutesToTimeStr(minutes);
            EXPECT_EQ(StrToMinutes(shown), minutes) << shown;
            EXPECT_EQ(TypedTime(shown), minutes) << shown;
            EXPECT_EQ(StrToMinutes(MinutesToHHMMStr(minutes)), minutes);
        }
        TFloatEdit trips(1, 0, 999);
        trips.SetValue(142.5);
        EXPECT_EQ(trips.GetValue(), 142.5) << trips.text().toStdString();
    }
    QLocale::setDefault(former);
    SetRegional(formerFormats);
    SetThisProgram(formerProgram);
}

TEST(DateEdit, ReadsTheLongDatesOfEveryRegion) {
    const QDate shown(2026, 12, 15);
    for (const QLocale::Language language : {QLocale::English, QLocale::German, QLocale::Turkish,
                                             QLocale::Spanish, QLocale::Chinese}) {
        const QLocale region(language);
        DateEdit box(shown);
        box.setLocale(region);
        box.setDisplayFormat(region.dateFormat(QLocale::LongFormat));
        for (int days = 1; days < 400; days += 31) { // in every month
            const QDate day = shown.addDays(days);
            box.findChild<QLineEdit*>()->setText(region.toString(day, QLocale::LongFormat));
            QTest::keyClick(&box, Qt::Key_Return);
            EXPECT_EQ(box.date(), day) << region.toString(day, QLocale::LongFormat).toStdString();
        }
    }
}

TEST(DateEdit, TheNameOfAMonthIsTheMonthWhereverItStands) {
    DateEdit box;
    box.setLocale(QLocale::English);
    for (const char* format : {"MM/dd/yyyy", "dd.MM.yyyy", "yyyy-MM-dd"})
        for (const char* typed : {"7 Jan 2030", "January 7, 2030", "2030 jan 7", "Mon 7-JAN-30"}) {
            box.setDisplayFormat(format);
            box.setDate({2026, 12, 31});
            box.findChild<QLineEdit*>()->setText(typed);
            QTest::keyClick(&box, Qt::Key_Return);
            EXPECT_EQ(box.date(), QDate(2030, 1, 7)) << typed << " shown as " << format;
        }
}

TEST(DateEdit, ArrowKeysTurnTheFieldUnderTheCursor) {
    DateEdit box;
    box.setLocale(QLocale::Spanish);
    for (const auto& [format, cursor, later] : {std::tuple{"dd.MM.yyyy", 1, QDate(2027, 1, 1)},
                                                {"dd.MM.yyyy", 4, QDate(2027, 1, 31)},
                                                {"dd.MM.yyyy", 9, QDate(2027, 12, 31)},
                                                {"d 'de' MMMM 'de' yyyy", 9, QDate(2027, 1, 31)}}) {
        box.setDisplayFormat(format);
        box.setDate({2026, 12, 31});
        box.findChild<QLineEdit*>()->setCursorPosition(cursor);
        QTest::keyClick(&box, Qt::Key_Up);
        EXPECT_EQ(box.date().toString("yyyy-MM-dd"), later.toString("yyyy-MM-dd"))
            << "from place " << cursor;
        QTest::keyClick(&box, Qt::Key_Down);
        EXPECT_EQ(box.date(), QDate(2026, 12, 31)) << "back from place " << cursor;
    }
}

TEST(DateEdit, ItsCalendarOpensWithWhatWasTyped) {
    DateEdit box({2026, 12, 31});
    box.setDisplayFormat("dd.MM.yyyy");
    box.setCalendarPopup(true);
    box.show();
    box.findChild<QLineEdit*>()->setText("5.6.2026");
    QTest::mouseClick(&box, Qt::LeftButton, {}, {box.width() - 5, box.height() / 2});
    EXPECT_EQ(box.calendarWidget()->selectedDate(), QDate(2026, 6, 5));
    QTest::keyClick(box.calendarWidget(), Qt::Key_Escape);
    EXPECT_EQ(box.date(), QDate(2026, 6, 5));

    box.setDisplayFormat("dddd, d MMMM yyyy");
    box.selectAll();
    QTest::mouseClick(&box, Qt::LeftButton, {}, {box.width() - 5, box.height() / 2});
    box.calendarWidget()->activated(QDate(2026, 9, 30)); // a longer text
    QTest::keyClicks(&box, "5.6.2030\r");
    EXPECT_EQ(box.date(), QDate(2030, 6, 5)) << "it was selected as a whole";
}

TEST(SqlGrid, ScrollBarsComeToRestAtEveryHeight) {
    SqlGrid grid;
    grid.SetColumns({{"Name", "Name", 3}, {"Share", "Share", 1}});
    grid.SetRows(MakeSqlRows({"Name", "Share"},
                             {{"North", 1.0}, {"East", 2.0}, {"South", 3.0}, {"West", 4.0}}));
    grid.ShowFooter(true);
    grid.show();
    for (int spare = 0; spare < 20; spare += 3) {
        for (const QSize size :
             {QSize(400, grid.HeightFor(2)), QSize(380, grid.HeightFor(4) + spare)}) {
            grid.resize(size);
            for (int round = 0; round < 4; ++round) QCoreApplication::sendPostedEvents();
        }
        EXPECT_FALSE(grid.verticalScrollBar()->isVisible() ||
                     grid.horizontalScrollBar()->isVisible())
            << spare;
    }
}

TEST(SqlGrid, CopyingFromNoRowsKeepsTheClipboard) {
    SqlGrid grid;
    grid.SetColumns({{"Note", "Note"}});
    QApplication::clipboard()->setText("kept");
    QTest::keySequence(&grid, QKeySequence::Copy);
    EXPECT_EQ(QApplication::clipboard()->text(), "kept");
}

TEST(SqlGrid, EditsReachTheDatabaseAndTheCurrentRowFollowsItsId) {
    SqlConnection db;
    db.Execute("CREATE TABLE Way(ID, Name, Share, Omit); INSERT INTO Way VALUES "
               "(5,'North',12.345,0),(7,'East',30,1),(9,'West',2.5,0)");
    SqlGrid grid;
    grid.SetColumns(
        {{.field = "Name", .title = "Driveway", .share = 3, .editable = true},
         {.field = "Share",
          .title = "Share",
          .share = 1,
          .alignment = Qt::AlignRight,
          .kind = SqlColumn::Kind::Real,
          .editable = true,
          .max = 100,
          .suffix = "%",
          .summed = true},
         {.field = "Omit", .title = "Omit", .kind = SqlColumn::Kind::Check, .editable = true}});
    grid.SetQuery([&] { return db.Query("SELECT * FROM Way ORDER BY Share"); }, "ID");
    grid.OnPost = [&](const SqlRow& row, const SqlColumn& column, const SqlValue& value) {
        db.Run("UPDATE Way SET " + SqlName(column.field) + " = ?1 WHERE ID = ?2", value, row["ID"]);
    };
    EXPECT_FALSE(grid.model()->headerData(-1, Qt::Horizontal).isValid()); // as screen readers ask
    KeepTypingInPlace(*qApp);
    grid.ShowFooter(true);
    grid.resize(400, grid.HeightFor(4));
    grid.show();
    ASSERT_TRUE(grid.Locate(int64_t{5}));
    grid.setCurrentIndex(grid.currentIndex().siblingAtColumn(1));
    QTest::keyClick(&grid, Qt::Key_F2);
    grid.PostEdit();
    EXPECT_EQ(grid.Current()->Real("Share"), 12.345) << "only looked at";

    const auto type = [&](const char* share) { // a click into the open cell changes nothing
        QTest::keyClick(&grid, Qt::Key_F2);
        QWidget* cell = grid.indexWidget(grid.currentIndex());
        QTest::mouseClick(cell, Qt::LeftButton, {}, cell->rect().center());
        QTest::keyClicks(cell, share);
        grid.PostEdit();
    };
    type("250");
    EXPECT_EQ(grid.Current()->Real("Share"), 12.345) << "beyond the limit";
    EXPECT_TRUE(Told().ends_with("to 100.00."));
    type("100");
    EXPECT_EQ(grid.Current()->Int("ID"), 5);
    EXPECT_EQ(grid.CellText(2, 1), "100.00%");
    EXPECT_EQ(grid.Sum(1), 132.5);
    QApplication::clipboard()->setText("42.5\n"); // a spreadsheet's cell
    QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(grid.Current()->Real("Share"), 42.5);
    QApplication::clipboard()->setImage(QImage(2, 2, QImage::Format_RGB32));
    grid.setCurrentIndex(grid.currentIndex().siblingAtColumn(0));
    QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(grid.Current()->Text("Name"), "North");
    const auto click = [&grid](int row, int column) {
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {},
                          grid.visualRect(grid.model()->index(row, column)).center());
    };
    const auto rename = [&](const char* typed) { // a second click still selects all of it
        click(2, 0);
        QWidget* name = grid.indexWidget(grid.currentIndex());
        ASSERT_TRUE(name);
        QTest::mouseClick(name, Qt::LeftButton, {}, name->rect().bottomRight() - QPoint(2, 2));
        QTest::keyClicks(name, typed);
        grid.PostEdit();
    };
    rename("Norther");
    EXPECT_EQ(grid.Current()->Text("Name"), "Norther");
    grid.setCurrentIndex(grid.model()->index(1, 0));
    grid.setEditTriggers(grid.editTriggers() | QAbstractItemView::CurrentChanged);
    rename("Northern");
    EXPECT_EQ(grid.Current()->Text("Name"), "Northern");
    grid.setCurrentIndex(grid.currentIndex().siblingAtColumn(1));

    click(1, 2);
    EXPECT_EQ(db.Query("SELECT Omit FROM Way WHERE ID = 7").front().Int(0), 0);
    db.Execute("DELETE FROM Way WHERE ID = 7");
    grid.Reload();
    EXPECT_EQ(grid.Current()->Int("ID"), 5) << "the row that took its place";
}

TEST(Chart, DrawsItsSeriesWithoutAWindowWhateverTheirValues) {
    ChartContent chart{.titles = {"Four-Hour Volume", "Two lanes"},
                       .horizontal = {"Major street", {{300, 1400}}, 100, 0},
                       .vertical = {"Minor street"}};
    chart.Add({.name = "Curve",
               .colour = Qt::blue,
               .penWidth = 2,
               .points = {{300, 480}, {800, 210}, {1400, 80}}});
    ChartSeries& hours = chart.Add(
        {ChartSeries::Kind::Points, "Warranted", Qt::green, 1, ChartSeries::Mark::Square, 8});
    const auto green = [&] {
        const QImage image = chart.ToImage(800, 300);
        return std::count(reinterpret_cast<const QRgb*>(image.bits()),
                          reinterpret_cast<const QRgb*>(image.bits()) + 800 * 300, qRgb(0, 255, 0));
    };
    const auto inLegend = green();
    EXPECT_GT(inLegend, 20);
    hours.points = {{900, 300}, {5000, 300}, {NAN, INFINITY}};
    EXPECT_NEAR(green(), 2 * inLegend, 16) << "one point lies within the axes";
    hours.points = {{-1e308, 1e308}, {1e308, -1e308}};
    chart.horizontal = {};
    chart.ToImage(800, 300);
    chart.ToImage(5, 5);
}

namespace {

const char* const kLayout = R"(
title
  row bold center size=12 | Driveways of [Project]
pagefooter
  rule
  row right | Page [Page#] of [TotalPages#]
master Ways
  gap 6
  row bold | [name]
  row frame if=Note | [Note]
header
  columns 40l 30c 30r
  row bold frame fill=#e6e6e6 | Period | {span=2} Trips
detail Trips link=ID repeat
  row frame | [Period] | [In] | [Out] of [Name]
)";

QString WholeText(const ReportRun& run) {
    QString text;
    for (int page = 1; page <= run.PageCount(); ++page) text += run.PageText(page);
    return text;
}

} // namespace

TEST(BandedReport, PrintsEveryDetailUnderItsMasterAndRepeatsTheHeader) {
    ReportData data{{{"Project", "Al's [Page#]"}},
                    {{"Ways", {{"ID", "Name"}, {{"1", "North"}, {"2", "Unused"}, {"3", "East"}}}}}};
    ReportSource& trips =
        data.sources["Trips"] = {{"ID", "Period", "In", "Out"}, {{"3", "AM", "12"}}};
    for (int i = 0; i < 60; ++i) trips.rows.push_back({"1", "P" + QString::number(i), "4", "5"});
    ReportRun run;
    run.Prepare(ReportLayout::Parse(kLayout), data);
    ASSERT_EQ(run.PageCount(), 2);
    EXPECT_TRUE(run.PageText(1).startsWith(
        "Driveways of Al's [Page#]\nNorth\nPeriod\tTrips\nP0\t4\t5 of North\n"));
    EXPECT_TRUE(run.PageText(2).startsWith("Period\tTrips\nP"));
    EXPECT_TRUE(run.PageText(2).endsWith(
        "P59\t4\t5 of North\nUnused\nEast\nPeriod\tTrips\nAM\t12\t of East\nPage 2 of 2\n"));
    EXPECT_EQ(WholeText(run).count("of North"), 60);

    const TemporaryFolder folder;
    ScriptedPrompts user{{.files = {folder / "ways.pdf"}}};
    EXPECT_TRUE(PrintBandedReport(nullptr, run, ReportTarget::PdfFile, "Driveways", {}));
    EXPECT_GT(std::filesystem::file_size(folder / "ways.pdf"), 3000u);
    BandedPreview preview(nullptr, run, "Driveways");
    preview.show();
    EXPECT_LT(preview.PageGeometry().width(), preview.PageGeometry().height());
}

TEST(BandedReport, ATextLongerThanAPageLosesNoWord) {
    ReportRun run;
    run.Prepare(ReportLayout::Parse(kLayout),
                {{}, {{"Ways", {{"Name", "Note"}, {{"North", QString("word ").repeated(4000)}}}}}});
    EXPECT_GE(run.PageCount(), 3);
    EXPECT_EQ(WholeText(run).count("word"), 4000);
}

TEST(BandedReport, AFaultyTemplateIsRefusedWithItsLine) {
    for (const char* text : {"title\nrow blod | a", "title\ndetail X", "title\ncolumns 0 x",
                             "\nrow | a", "title\npicture | a"})
        try {
            ReportLayout::Parse(text);
            ADD_FAILURE() << text;
        } catch (const ReportLayoutError& e) {
            EXPECT_TRUE(e.Message.starts_with("Line 2: ")) << e.Message;
        }
}

namespace {

struct Note : IDocument {
    bool NewDocument() override { return ++replaced, true; }
    bool OpenDocument(const std::filesystem::path& file) override {
        return file.stem() != "damaged";
    }
    bool SaveDocument(const std::filesystem::path& file) override {
        return file.stem() != "full" && !(changed = false);
    }
    bool IsChanged() const override { return changed; }
    bool changed = true;
    int replaced = 0;
};

} // namespace

TEST(SingleDocument, AFileThatSomebodyElseHasReplacedIsOverwrittenOnlyOnRequest) {
    const TemporaryFolder folder;
    const std::filesystem::path file = folder / "shared.n";
    PutFile(file, "mine");
    Note note;
    note.changed = false;
    IniFile settings;
    SingleDocument document(note, {}, {settings, "MRU", "MRU", 2});
    ASSERT_TRUE(document.Open(file));
    EXPECT_TRUE(document.Save());
    PutFile(file, "a colleague's");
    ScriptedPrompts user{{mrNo}, {mrYes}};
    EXPECT_FALSE(document.Save());
    EXPECT_NE(user.asked.at(0).find("shared.n' has been changed"), std::string::npos);
    EXPECT_TRUE(document.Save());
    EXPECT_TRUE(document.Save()); // which is the document's own again
    EXPECT_EQ(user.asked.size(), 2u);
}

TEST(SingleDocument, AShippedSampleIsSavedUnderAnotherName) {
    const TemporaryFolder folder;
    const std::filesystem::path samples = ProgramFolder() / "Sample Files", own = folder / "own.n";
    std::filesystem::create_directories(samples);
    PutFile(samples / "shipped.n", "");
    Note note;
    note.changed = false;
    IniFile settings;
    SingleDocument document(note, {}, {settings, "MRU", "MRU", 2});
    ASSERT_TRUE(document.Open(samples / "shipped.n"));
    const ScriptedPrompts user{{mrOk, "", {own}}};
    EXPECT_TRUE(document.Save());
    EXPECT_EQ(document.Path(), own);
}

TEST(SingleDocument, ACancelledOrFailedSaveKeepsTheDocumentAndItsName) {
    Note note;
    IniFile settings;
    SingleDocument document(note, {}, {settings, "MRU", "MRU", 2});
    ScriptedPrompts user{{mrCancel},
                         {mrYes},
                         {},
                         {mrYes},
                         {.files = {"/a/full.n"}},
                         {.files = {"/a/good.n"}},
                         {.files = {"/a/damaged.n"}}};
    for (int attempt = 0; attempt < 3; ++attempt) EXPECT_FALSE(document.New());
    EXPECT_EQ(user.asked.front(), "Save changes to Untitled?");
    EXPECT_EQ(note.replaced, 0);
    EXPECT_TRUE(document.Save());
    EXPECT_FALSE(document.Open());
    EXPECT_EQ(document.Title(), "good.n");
    for (const char* file : {"/a/b.n", "/A/GOOD.n", "/a/c.n"}) document.Recent().PutOnTop(file);
    EXPECT_EQ(document.Recent().Files(), (std::vector<std::string>{"/a/c.n", "/A/GOOD.n"}));
}
