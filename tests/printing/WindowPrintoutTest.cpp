#include "Folders.h"
#include "PonPrintSetupFrm.h"
#include "PonReportPreviewFrm.h"
#include "PrintContext.h"
#include "Printer.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include <QApplication>
#include <QComboBox>
#include <QPushButton>
#include <QRadioButton>
#include <QTest>
#include <QTimer>

namespace {

// Does something in the dialog that opens next.
template <typename Dialog> void InDialog(std::function<void(Dialog&)> action) {
    QTimer::singleShot(0, [action = std::move(action)] {
        auto* dialog = dynamic_cast<Dialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(dialog);
        action(*dialog);
        if (dialog->isVisible()) dialog->reject();
    });
}

QAbstractButton* Button(QDialog& dialog, const char* caption) {
    for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>())
        if (button->text() == caption) return button;
    ADD_FAILURE() << "no button " << caption;
    return nullptr;
}

TEST(PrinterObject, KeepsHalfAnInchAtTheSidesAndAnInchAboveAndBelow) {
    struct Case {
        PrinterPage page;
        DeviceRect image;
        DevicePoint imageSize, screenSize;
    };
    const Case cases[] = {
        {{{600, 600}, {5100, 6600}, {0, 0}}, {300, 600, 4800, 6000}, {4500, 5400}, {720, 864}},
        {{{600, 600}, {5100, 6600}, {100, 50}}, {200, 550, 4700, 5950}, {4500, 5400}, {720, 864}},
        // 600 dots to the inch across, 300 down: both count 300 for pictures of the screen
        {{{600, 300}, {5100, 3300}, {0, 0}}, {300, 300, 4800, 3000}, {2250, 2700}, {720, 864}}};
    for (const Case& c : cases) {
        TPrinterObject printer;
        printer.SetPrintLayout({96, 96}, c.page);
        EXPECT_EQ(printer.mImagePrintRect, c.image);
        EXPECT_EQ(printer.mImagePrintPixelSize, c.imageSize);
        EXPECT_EQ(printer.mImagePrintScreenSize, c.screenSize);
        EXPECT_EQ(printer.XScreenToOutput(96), 600);
    }
}

TEST(PrinterObject, ReplacesEachNameOnceByItsValue) {
    TPrinterObject printer;
    printer.variables = {"/jobs/Main.pon", "Main Street", "Build", "A. Smith", "PM", 46204,
                         17 * 60 + 15};
    const std::pair<const char*, const char*> cases[] = {
        {"%title%: %view%", "Map: Phases"},
        {"%filename% %short_filename%", "/jobs/Main.pon Main.pon"},
        {"%description% %alternative% %analyst%", "Main Street Build A. Smith"},
        {"%data_time% %data_date%", "5:15 pm 07/01/2026"},
        {"Timing Plan: %planid%", "Timing Plan: PM"},
        {"%view% %view% %VIEW%", "Phases %view% %VIEW%"}};
    for (const auto& [text, expanded] : cases) {
        printer.mPrintInfo.Header[0] = text;
        EXPECT_EQ(printer.ExpandHeader(0, "Map", "Phases").toStdString(), expanded);
    }
    printer.variables = {};
    printer.mPrintInfo.Header[0] = "%data_time%|%data_date%";
    EXPECT_EQ(printer.ExpandHeader(0, "", ""), "|");
}

TEST(PrintInfo, ANetworksOwnSettingsComeBeforeThoseStoredLast) {
    const TemporaryFolder folder;
    IniFile first(folder / "first.sim"), second(folder / "second.sim");
    TPrintInfo stored;
    stored.Header[7] = "Draft %date%";
    stored.mMapScale = msFitHorz;
    stored.FontSize = 12;
    stored.WriteToIni(first);
    stored.Header[7] = "Final";
    stored.WriteToIni(second);

    TPrintInfo own, inherited;
    own.ReadFromIni(IniFile(folder / "first.sim"));
    EXPECT_EQ(own.Header[7], "Draft %date%");
    EXPECT_EQ(own.mMapScale, msFitHorz);
    EXPECT_EQ(own.FontSize, 12);
    inherited.ReadFromIni(IniFile(folder / "third.sim"));
    EXPECT_EQ(inherited.Header[7], "Final");

    own.mPageToShow = 3;
    own.Assign(inherited);
    EXPECT_EQ(own.Header[7], "Final");
    EXPECT_EQ(own.mPageToShow, 3);
}

TEST(PrintSetup, StoresWhatIsPrintedAndForgetsWhatIsCancelled) {
    const TemporaryFolder folder;
    IniFile network(folder / "town.sim");
    int unitsPerInch = 1000;
    const ShownMapScale scale{[&] { return unitsPerInch; }, [&] { unitsPerInch = 500; }};
    const auto edit = [](const char* end) {
        InDialog<TPrintingSetup>([end](TPrintingSetup& dialog) {
            dialog.findChildren<QComboBox*>().first()->setEditText("Our Town");
            Button(dialog, "Fit Height")->click();
            Button(dialog, end)->click();
        });
    };
    TPrintInfo info;
    edit("&Cancel");
    EXPECT_FALSE(TPrintingSetup(nullptr).ShowPrintingSetup(info, network, false, scale));
    EXPECT_EQ(info.Header[0], "%title%");
    EXPECT_FALSE(network.Exists());

    for (const char* end : {"&Print", "Preview"}) {
        edit(end);
        TPrintingSetup setup(nullptr);
        EXPECT_TRUE(setup.ShowPrintingSetup(info, network, false, scale));
        EXPECT_EQ(setup.mIsPrintPreview, end == std::string("Preview"));
        EXPECT_EQ(info.mMapScale, msFitVert);
        EXPECT_EQ(network.ReadString("Printing60", "Header0"), "Our Town");
    }
}

TEST(PrintSetup, KeepsTheOptionsOfATimeSpaceDiagram) {
    const TemporaryFolder folder;
    IniFile network(folder / "town.sim");
    TPrintInfo info;
    TimeSpacePrintOptions options{false, true, 1234};
    InDialog<TPrintingSetup>([](TPrintingSetup& dialog) {
        for (QLineEdit* edit : dialog.findChildren<QLineEdit*>())
            if (auto* number = dynamic_cast<TRangeEdit*>(edit); number && number->Maximum() == 10)
                number->SetValue(3);
        Button(dialog, "Fit on")->click();
        Button(dialog, "Color Printer")->click();
        Button(dialog, "&Print")->click();
    });
    EXPECT_TRUE(TPrintingSetup(nullptr).ShowPrintingSetup(info, network, true, options));
    EXPECT_EQ(info.mTimeSpaceMapScale, msFitVert);
    EXPECT_EQ(info.mPagesFitOn, 3);
    EXPECT_TRUE(options.tsPrintColor && options.tsSquashShort);
    EXPECT_EQ(options.mTimeSpaceVertScale, 1234);
}

TEST(Preview, AsksForEachPageOnceAndPrintsWithoutAnImage) {
    std::string calls;
    TPrintInfo info;
    info.mPagesFitOn = 3;
    const auto show = [&](std::function<void(SIM_PrintWindowPreview&)> action) {
        SIM_PrintWindowPreview preview(nullptr);
        preview.mShowPageCallback = [&](QImage* image, const TPrintInfo& settings) {
            calls += image ? std::to_string(settings.mPageToShow) : "print";
        };
        InDialog<SIM_PrintWindowPreview>(std::move(action));
        return preview.ShowPrintWindowPreview(info);
    };
    EXPECT_TRUE(show([&](SIM_PrintWindowPreview& preview) {
        EXPECT_FALSE(Button(preview, "<<")->isEnabled());
        Button(preview, ">|")->click();
        EXPECT_FALSE(Button(preview, ">>")->isEnabled());
        Button(preview, "<<")->click();
        preview.SetZoom(ZOOM_TO_HEIGHT);
        EXPECT_EQ(preview.PageGeometry().bottom() + 1, preview.height())
            << "the page fills the space";
        QTest::keyClick(&preview, Qt::Key_PageDown);
        QTest::keyClick(&preview, Qt::Key_Escape);
    }));
    EXPECT_EQ(calls, "13223");
    calls.clear();
    EXPECT_FALSE(show([](SIM_PrintWindowPreview& preview) { Button(preview, "&Print")->click(); }));
    EXPECT_EQ(calls, "1print");
}

TEST(Report, LettersStandInTheMiddleOfTheirShadedLine) {
    for (const char* name : {"Arial Narrow", "Arial", "Times New Roman"}) {
        for (const eRptAlign align : {eRptAlign::left, eRptAlign::tabbed}) {
            QImage corner(600, 800, QImage::Format_RGB32);
            corner.fill(Qt::white);
            QPainter canvas(&corner);
            TPrintContext report;
            report.SetPreview(canvas, 1);
            report.SetHeaderVars({}, 1, false); // no rules
            report.StartReport();
            report.SetCharFormat(name, -200, 0);
            report.ShadeLine(0xC9B380);
            report.PrintLine("8", align);
            report.FinishReport();

            std::string rows; // from above: white, shaded, or with a part of the letter
            for (int y = 0; y < corner.height(); ++y) {
                int darkest = 255;
                for (int x = 0; x < corner.width(); ++x)
                    darkest = std::min(darkest, corner.pixelColor(x, y).lightness());
                const char marked = darkest < 100 ? '8' : '-';
                rows += darkest == 255 ? ' ' : marked;
            }
            const auto above = rows.find('8') - rows.find('-'),
                       below = rows.rfind('-') - rows.rfind('8');
            EXPECT_NEAR(above, below, 10) << name << " at 600 dots an inch:" << rows;
        }
    }
}

TEST(PrintJob, ReplacesAFileOnlyWhenAllIsWritten) {
    const TemporaryFolder folder;
    const auto file = folder / "plan.pdf";
    PutFile(file, "former");
    ChosenPrinter().askedFor = true;
    const auto begin = [&] {
        ScriptedPrompts prompts{{.files = {file}}};
        return PrintJob::Begin("plan", folder.path);
    };
    begin()->Canvas().drawLine(0, 0, 100, 100);
    EXPECT_EQ(FileContent(file), "former");
    const auto job = begin();
    job->NewPage();
    job->Finish();
    EXPECT_TRUE(FileContent(file).starts_with("%PDF"));
    EXPECT_NE(FileContent(file).find("/Count 2"), std::string::npos)
        << "one document with both pages";
}

} // namespace
