#include "AddDrive.h"
#include "ConfigAlt.h"
#include "ConfigPhase.h"
#include "CustReport.h"
#include "DriveEdit.h"
#include "Driveway.h"
#include "ICConfig.h"
#include "LandUse.h"
#include "Note.h"
#include "PassBy.h"
#include "RateCharts.h"
#include "TypedFields.h"
#include "VerSource.h"
#include "WindowFixture.h"

using namespace harbek;
using testing::HasSubstr;
using TripEditors = TripTest;

constexpr int kSelected = 0, kFactor = 7, kUseEquation = 16;

TEST_F(TripEditors, ALandUseWithoutCatalogueRatesGetsTheUsersOwn) {
    NewProject();
    TfrmLandUse form(nullptr, dm, 0);
    Pick(form.cbITE, "710");
    EXPECT_EQ(form.cbCategory->currentText() + "/" + form.edLUName->text(), "Office/OFFICE 1");
    Pick(form.cbUnits, "1000 Sq. Ft. Floor Area");
    form.edSize->SetValue(12.7);
    for (const char* unit : {"Employees", "1000 Sq. Ft. Floor Area"}) Pick(form.cbUnits, unit);
    EXPECT_EQ(form.edSize->GetValue(), 12.7);
    Answer({mrOk, mrYes, mrOk});
    form.accept();
    EXPECT_THAT(prompts.asked.back(), HasSubstr("At least one of the listed rates"));
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        Pick(editor.cbPeriod, "PM Peak Hour of Adjacent Street Traffic");
        editor.edAvgRate->SetValue(1);
        editor.edCoeff->SetValue(3.845); // and no intercept
        editor.rgType->button(kLinear)->click();
        editor.edDistIn->setFocus(); // and never left
        editor.edDistIn->SetValue(37);
        editor.reject();
    });
    form.btnCreate->click(); // it is ticked then
    Edit(form.dbGrid, 0, kUseEquation);
    Edit(form.dbGrid, 0, kFactor, "1.25");
    form.accept();
    // 3.845 x 12.7 x 1.25 = 61.04
    EXPECT_EQ(dm.DoCalcTrips(LandUse("OFFICE 1"), kEvening), (TripCount{61, 23, 38}));
    EXPECT_EQ(dm.Text("SELECT ICGroupName || DistOut FROM vw_ProjectRate"), "Office63");

    TfrmLandUse next(nullptr, dm, 0); // whose evening is known
    Pick(next.cbITE, "710");
    Pick(next.cbUnits, "1000 Sq. Ft. Floor Area");
    next.edSize->SetValue(100);
    next.btnRates->click();
    Answer({mrOk});
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        Pick(editor.cbPeriod, "AM Peak Hour of Adjacent Street Traffic");
        editor.btnCreate->click();
    });
    next.btnCreate->click();
    next.accept();
    EXPECT_EQ(dm.DoCalcTrips(next.FLandUseID, kEvening).total, 100);
}

class TripRates : public TripTest {
protected:
    struct Typed {
        Id period;
        std::optional<double> average; // none: what stands in the box
        const char* source;
        std::optional<double> coefficient{};
        Id equationType = kLinear; // 0: none is chosen
    };

    static void ChooseOffices(TfrmLandUse& form) {
        Pick(form.cbITE, "710");
        Pick(form.cbUnits, "1000 Sq. Ft. Floor Area");
        form.edSize->SetValue(100);
        form.btnRates->click();
    }
    void Type(TfrmLandUse& form, const std::vector<Typed>& inOneVisit) {
        InNext<TfrmEditRate>([this, inOneVisit](TfrmEditRate& editor) {
            for (const Typed& rate : inOneVisit) {
                editor.cbPeriod->Select(rate.period);
                Pick(editor.cbVersion, rate.source);
                if (rate.average) {
                    editor.edAvgRate->selectAll();
                    QTest::keyClicks(editor.edAvgRate, QString::number(*rate.average));
                }
                if (rate.coefficient) {
                    if (rate.equationType) editor.rgType->button(kLinear)->click();
                    editor.edCoeff->SetValue(*rate.coefficient);
                }
                Answer({mrOk});
                editor.btnCreate->click();
            }
        });
        form.btnCreate->click();
    }
    // of the day, the morning and the evening
    std::string Accepted(TfrmLandUse& form) {
        form.accept();
        std::string trips;
        for (const Id period : {kWholeDay, kAmStreet, kPmStreet})
            trips +=
                " " + std::to_string(dm.DoCalcTrips(form.FLandUseID, {kWeekday, period}).total);
        return trips.substr(1);
    }
};

TEST_F(TripRates, WhatIsTypedCountsAndNotWhatAnEarlierProjectLeft) {
    for (const char* source : {"Ours", "Trial"}) dm.DoCreateNewVersionSource(source);
    NewProject();
    TfrmLandUse former(nullptr, dm, 0);
    ChooseOffices(former);
    Type(former, {{kWholeDay, 6.05, "USER"}, {kAmStreet, 0.7, "USER"}, {kPmStreet, 0.6, "USER"}});
    EXPECT_EQ(Accepted(former), "605 70 60");

    NewProject();
    TfrmLandUse typed(nullptr, dm, 0);
    ChooseOffices(typed);
    Type(typed, {{kWholeDay, 6.75, "Ours"}});
    Type(typed, {{kAmStreet, 0.8, "Ours"}});
    EXPECT_EQ(Accepted(typed), "675 80 60");

    TfrmLandUse cancelled(nullptr, dm, 0); // whose rate stays
    ChooseOffices(cancelled);
    Type(cancelled, {{kWholeDay, 9, "Trial"}});
    TfrmLandUse next(nullptr, dm, 0);
    ChooseOffices(next);
    EXPECT_EQ(Accepted(next), "675 80 60") << "the newest of those that the project uses";

    TfrmLandUse corrected(nullptr, dm, next.FLandUseID);
    Type(corrected, {{kAmStreet, 0.9, "USER"}}); // which it didn't use
    EXPECT_EQ(Accepted(corrected), "675 90 60");

    for (const auto& [landUse, trips] :
         {std::pair{next.FLandUseID, "675 90 0"}, {Id{0}, "675 80 0"}}) {
        TfrmLandUse form(nullptr, dm, landUse);
        if (landUse == 0) ChooseOffices(form);
        Type(form, {{kPmStreet, 2, "Trial"}});
        Edit(form.dbGrid, form.dbGrid->currentIndex().row(), kSelected);
        Type(form, {{kAmStreet, 3, "Trial"}});
        Answer({mrYes});
        form.btnDelete->click();
        EXPECT_EQ(form.focusWidget(), form.dbGrid) << "Enter doesn't go to \"Cancel\"";
        EXPECT_EQ(Accepted(form), trips) << "only the deleted rate's time has its former one again";
    }
}

TEST_F(TripRates, OfAverageAndEquationCountsWhatWasTypedLast) {
    for (const char* source : {"Ours", "Trial"}) dm.DoCreateNewVersionSource(source);
    NewProject();
    TfrmLandUse form(nullptr, dm, 0);
    ChooseOffices(form);
    Type(form, {{kPmStreet, 6, "USER", 3}});
    Edit(form.dbGrid, 0, kUseEquation);
    Type(form, {{kAmStreet, 5, "Ours", 3.5}, {kPmStreet, 8, "Ours"}, {kPmStreet, 8, "Ours"}});
    EXPECT_EQ(Accepted(form), "0 500 800");

    TfrmLandUse both(nullptr, dm, form.FLandUseID);
    for (const int row : {0, 1, 2}) Edit(both.dbGrid, row, kUseEquation);
    Type(both, {{kWholeDay, 0, "Trial", 7}, {kPmStreet, 4, "Trial"}, {kAmStreet, 4, "Trial"}});
    EXPECT_EQ(Accepted(both), "700 400 400") << "by the equation where there is no average";

    TfrmLandUse equation(nullptr, dm, both.FLandUseID);
    Type(equation, {{kAmStreet, 0, "USER", 6}});
    EXPECT_EQ(Accepted(equation), "700 600 400");

    TfrmLandUse emptied(nullptr, dm, both.FLandUseID);
    Type(emptied, {{kPmStreet, 0, "Trial", 2}});
    EXPECT_EQ(Accepted(emptied), "700 600 200") << "where its average counted";
}

TEST_F(TripRates, AnEquationThatIsTypedAloneForAnotherTimeCounts) {
    dm.DoCreateNewVersionSource("Ours");
    NewProject();
    TfrmLandUse form(nullptr, dm, 0);
    ChooseOffices(form);
    Type(form, {{kAmStreet, 0.6, "USER"},
                {kPmStreet, {}, "USER", 4.36, 0}, // is asked for its type
                {kPmStreet, {}, "USER", 4.36},
                {kWholeDay, {}, "USER"},
                {kAmStreet, {}, "USER"}});
    EXPECT_THAT(prompts.asked.at(1), HasSubstr("LIN or LOG"));
    EXPECT_EQ(Accepted(form), "436 60 436");

    NewProject();
    TfrmLandUse next(nullptr, dm, 0);
    ChooseOffices(next);
    EXPECT_EQ(Accepted(next), "436 60 436");

    TfrmLandUse both(nullptr, dm, next.FLandUseID);
    Type(both, {{kPmStreet, 0.8, "Ours", 5}, {kWholeDay, 0.8, "Ours", 7}});
    EXPECT_EQ(Accepted(both), "80 60 80") << "the same average is typed again";

    TfrmLandUse average(nullptr, dm, next.FLandUseID);
    Type(average, {{kPmStreet, 0.9, "USER"}, {kWholeDay, {}, "USER", 0}});
    EXPECT_EQ(Accepted(average), "90 60 90") << "in place of an equation";

    dm.conSqlite.Execute("UPDATE Rate SET EqTypeID = NULL, HasEquation = 0, Coefficient = 5");
    TfrmLandUse older(nullptr, dm, next.FLandUseID);
    Type(older, {{kPmStreet, 0.7, "USER"}});
    EXPECT_EQ(Accepted(older), "90 60 70") << "whose equation was stored without a type";
}

TEST_F(TripEditors, ALandUseKeepsOneRateForEachTime) {
    NewProject();
    TfrmLandUse form(nullptr, dm, 0);
    Pick(form.cbCategory, "Retail");
    Pick(form.cbTitle, "Shopping Center");
    Pick(form.cbUnits, "1000 Sq. Ft. Leasable Area");
    form.btnRates->click();
    const auto marks = [&](const char* field) {
        std::string text;
        for (const SqlRow& row : form.dbGrid->Rows()) text += row.Text(field);
        return text;
    };
    EXPECT_EQ(marks("Selected"), "110");
    Edit(form.dbGrid, 2, kSelected);
    form.btnCheck->click();
    for (const int row : {0, 1}) Edit(form.dbGrid, row, kUseEquation);
    EXPECT_EQ(marks("Selected") + " " + marks("UseEquation"), "101 010");
    Answer({mrOk});
    form.btnDelete->click();
    EXPECT_EQ(prompts.asked.back(), "ITE rates cannot be deleted.");
    form.accept();
    EXPECT_EQ(dm.Text("SELECT group_concat(RateID) FROM (SELECT RateID FROM rlRate ORDER BY 1)"),
              "1,3");
    EXPECT_EQ(dm.DoGetPassByAmount(form.FLandUseID, kEvening), 0.25);

    TfrmLandUse own(nullptr, dm, form.FLandUseID);
    own.edSize->SetValue(10);
    Edit(own.dbGrid, 2, kFactor, "1.5"); // of the published rate alone
    Answer({mrOk});
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        editor.edAvgRate->SetValue(4);
        editor.btnCreate->click();
    });
    own.btnCreate->click();
    own.accept();
    EXPECT_EQ(dm.DoCalcTrips(form.FLandUseID, kEvening).total, 40);
}

TEST_F(TripEditors, EditingALandUseKeepsItsNameFactorAndPassBy) {
    OpenSample();
    TfrmLandUse form(nullptr, dm, LandUse("Market Hall"));
    Pick(form.cbTitle, "Shopping Center");
    form.btnRates->click();
    EXPECT_FALSE(dm.FHasChanged);
    form.dbGrid->setCurrentIndex(form.dbGrid->model()->index(2, 1));
    InNext<TfrmChart>([](TfrmChart& graph) { // from half the size to its double
        EXPECT_EQ(graph.Chart1->series[0].points.front(), QPointF(32.125, 4.4 * 32.125));
        EXPECT_NEAR(graph.Chart1->series[1].points.back().y(), 600.5, 0.1);
    });
    form.btnChart->click();
    form.accept();
    EXPECT_NE(LandUse("Market Hall"), 0);
    EXPECT_EQ(dm.DoResultPhaseQuery(MixedUse(), kEvening).PhaseTotDataSet.added.total, 554);
}

TEST_F(TripEditors, ARateGraphDrawsAllTripsFromNoneOn) {
    NewProject();
    const TfrmChart graph(
        nullptr, dm, {.EqTypeID = kLinear, .AvgRate = 0.2, .Coefficient = 1, .Intercept = -100},
        100);
    const auto &rate = graph.Chart1->series[0].points, &equation = graph.Chart1->series[1].points;
    ASSERT_EQ(rate.size(), 21u); // from 50 to 200 flats
    EXPECT_EQ(rate.front(), QPointF(50, 10));
    EXPECT_EQ(equation.front(), QPointF(101, 1)); // every 3 flats
}

TEST_F(TripEditors, PassByRatesStayWithTheirSourceAndOneCountsForATime) {
    OpenSample();
    const Id market = LandUse("Market Hall");
    TfrmPassBy form(nullptr, dm, market);
    form.dbgPass->setCurrentIndex(form.dbgPass->model()->index(0, 2));
    Answer({mrOk, mrOk});
    InNext<TfrmEditPassBy>([](TfrmEditPassBy& editor) {
        EXPECT_EQ(editor.cbVersion->currentText(), "Example");
        editor.edRate->SetValue(0);
        EXPECT_FALSE(editor.btnCreate->isEnabled());
        editor.edRate->SetValue(30); // meant as percent
        editor.btnCreate->click();
        editor.edRate->SetValue(0.4);
        Pick(editor.cbVersion, "USER");
        editor.btnCreate->click();
    });
    form.btnCreate->click(); // which is used then
    EXPECT_EQ(dm.DoGetPassByAmount(market, kEvening), 0.31);
    form.accept();
    EXPECT_EQ(dm.DoGetPassByAmount(market, kEvening), 0.4);
    EXPECT_EQ(dm.DoSelectLandUsePassBy(market).size(), 1u);

    TfrmVerSource sources(nullptr, dm);
    Answer({mrOk, mrOk});
    for (const int row : {0, 1}) {
        sources.lbSource->setCurrentRow(row);
        sources.btnDelete->click();
    }
    EXPECT_THAT(prompts.asked,
                testing::ElementsAre(HasSubstr("0.30 stands for 30"), "Custom rate created!",
                                     HasSubstr("[USER] is the default"), HasSubstr("is in use")));
}

TEST_F(TripEditors, ARateOfOtherLandUsesChangesOnlyAfterAQuestion) {
    OpenSample();
    const auto question = HasSubstr("Other land uses with this rate: 1. Their trips change");
    const Id office = LandUse("Harbor House"), market = LandUse("Market Hall"),
             office2 = dm.DoCopyLandUse(office), market2 = dm.DoCopyLandUse(market);
    const TimeSlot daily{kWeekday, kWholeDay};
    Rate evening = RateOfRow(
        dm.Query("SELECT * FROM Rate WHERE TitleID = 710 AND PeriodID = ?", kEvening.period).at(0));
    evening.AvgRate += 1;
    EXPECT_EQ(dm.OthersChangedBy(evening, office2), 0) << "they use its equation";
    evening.Intercept += 1;
    EXPECT_EQ(dm.OthersChangedBy(evening, office2), 1);

    TfrmLandUse landUse(nullptr, dm, office2);
    landUse.dbGrid->setCurrentIndex(landUse.dbGrid->model()->index(0, 1));
    prompts.answers = {{mrOk}, {mrNone}, {mrOk}};
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        editor.edStudies->SetValue(9); // changes nobody's trips
        editor.btnCreate->click();
        editor.edAvgRate->SetValue(12.1);
        editor.btnCreate->click();
        InNext<TfrmVerSource>([](TfrmVerSource& sources) {
            sources.edName->setText("Ours");
            sources.btnCreate->click(); // which is chosen then
        });
        editor.btnVerSource->click();
        editor.btnCreate->click();
    });
    landUse.btnCreate->click();
    landUse.accept();
    EXPECT_THAT(prompts.asked, testing::ElementsAre(HasSubstr("has been created"), question,
                                                    HasSubstr("has been created")));
    EXPECT_EQ(dm.DoCalcTrips(office, daily).total, 1340);
    EXPECT_EQ(dm.DoCalcTrips(office2, daily).total, 1724); // 12.1 x 142.5

    Rate known = RateOfRow(
        dm.Query("SELECT * FROM Rate WHERE TitleID = 820 AND PeriodID = ?", kEvening.period).at(0));
    known.VersionID = kUserVersion;
    dm.StoreCustomRate(known);
    TfrmLandUse shops(nullptr, dm, market2);
    shops.dbGrid->setCurrentIndex(shops.dbGrid->model()->index(2, 1));
    prompts.answers = {{mrNone}, {mrOk}};
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        editor.edInter->SetValue(3);
        editor.btnCreate->click();
        Pick(editor.cbVersion, "USER");
        editor.btnCreate->click();
    });
    shops.btnCreate->click();
    shops.accept();
    EXPECT_EQ(dm.DoCalcTrips(market2, kEvening).total, 482); // 1.25 x exp(0.71 ln(64.25) + 3)

    // An average in place of the equation, which has more decimals than the editor's boxes.
    dm.conSqlite.Execute("UPDATE Rate SET Coefficient = 0.7104 WHERE Coefficient = 0.71");
    TfrmLandUse stalls(nullptr, dm, market2);
    stalls.dbGrid->setCurrentIndex(stalls.dbGrid->model()->index(2, 1));
    prompts.answers = {{mrOk}};
    InNext<TfrmEditRate>([](TfrmEditRate& editor) {
        Pick(editor.cbVersion, "Ours");
        editor.edAvgRate->SetValue(2);
        editor.btnCreate->click();
    });
    stalls.btnCreate->click();
    stalls.accept();
    EXPECT_EQ(dm.DoCalcTrips(market2, kEvening).total, 161); // 1.25 x 2 x 64.25

    evening.AvgRate = 0;
    dm.StoreCustomRate(evening);
    dm.conSqlite.Execute("UPDATE rlRate SET UseEquation = 0");
    evening.Intercept += 1;
    EXPECT_EQ(dm.OthersChangedBy(evening, office2), 1) << "it has no average";

    TfrmPassBy passBy(nullptr, dm, market2);
    passBy.dbgPass->setCurrentIndex(passBy.dbgPass->model()->index(0, 1));
    prompts.answers = {{mrNone}, {mrYes}};
    InNext<TfrmEditPassBy>([&](TfrmEditPassBy& editor) {
        editor.edRate->SetValue(0.6);
        editor.btnCreate->click();
        EXPECT_EQ(dm.DoGetPassByAmount(market, kEvening), 0.31);
        for (int twice = 0; twice < 2; ++twice) editor.btnCreate->click();
    });
    passBy.btnCreate->click();
    EXPECT_THAT(prompts.asked.back(), question);
    EXPECT_EQ(dm.DoGetPassByAmount(market, kEvening), 0.6);
}

TEST_F(TripEditors, ARedatedPhaseStaysTheEditedOne) {
    OpenSample();
    dm.FProject.CurrentAlt = MixedUse().alt;
    TfrmConfigPhase form(nullptr, dm);
    form.dtpComplete->setDate({2033, 1, 1});
    form.dtpComplete->setDate({2033, 2, 1});
    QTest::keyClicks(form.edName, "'s");
    EXPECT_EQ(RowText(form.dbgPhase, 0) + " " + RowText(form.dbgPhase, 1),
              "Shops|06/01/2032 Offices`s|02/01/2033");
}

TEST_F(TripEditors, EachBeginsWithTheChosenAlternativeAndPhase) {
    OpenSample();
    dm.FProject.CurrentAlt = MixedUse().alt;
    dm.FProject.CurrentPhase = Phase("Shops");
    EXPECT_EQ(TfrmConfigPhase(nullptr, dm).edName->text(), "Shops");

    dm.FProject.CurrentAlt = Alternative("Homes Only");
    dm.FProject.CurrentPhase = Phase("All Blocks");
    TfrmCustReport report(nullptr, dm, ResultLevel::Phase);
    EXPECT_EQ(report.cbAlternative->currentText(), "Homes Only");
    EXPECT_EQ(report.scopes->checkedButton()->text(), "Phase Report");
    report.scopes->button(0)->click();
    report.lbStd->setCurrentRow(1); // changes the times, not the scope
    EXPECT_EQ(report.scopes->checkedButton()->text(), "Alternative Report");
    TfrmConfigAlt(nullptr, dm).btnCopy->click();
    EXPECT_EQ(dm.DoGetNumberofPhases(Alternative("Alternative 3")), 1);
}

TEST_F(TripEditors, AClickThatEndsADateReachesItsPhase) {
    OpenSample();
    dm.FProject.CurrentAlt = MixedUse().alt;
    TfrmConfigPhase form(nullptr, dm);
    form.show();
    form.activateWindow();
    QApplication::processEvents();
    form.dtpComplete->setFocus();
    QTest::keyClicks(form.dtpComplete, "12/31/2050"); // "Offices" is now the last one
    const SqlGrid& phases = *form.dbgPhase;
    const QPoint shops = phases.visualRect(phases.model()->index(1, 0)).center();
    QTest::mousePress(phases.viewport(), Qt::LeftButton, {}, shops);
    QTest::mouseRelease(phases.viewport(), Qt::LeftButton, {}, shops);
    EXPECT_EQ(form.edName->text(), "Shops");
    QTest::keyClicks(form.edName, "!");
    EXPECT_EQ(RowText(&phases, 0) + " " + RowText(&phases, 2),
              "Shops!|06/01/2032 Offices|12/31/2050");
}

TEST_F(TripEditors, AnOwnPassByRateLeavesWhatWasTicked) {
    OpenSample();
    TfrmPassBy form(nullptr, dm, LandUse("Market Hall"));
    ASSERT_TRUE(form.dbgPass->Rows().at(0).Int("Selected"));
    Edit(form.dbgPass, 0, 0);
    InNext<TfrmEditPassBy>([](TfrmEditPassBy&) {});
    form.btnCreate->click();
    EXPECT_FALSE(form.dbgPass->Rows().at(0).Int("Selected"));

    dm.DoInsertPassByRecord({820, kUserVersion, kEvening, 0.2}); // in an earlier project
    InNext<TfrmEditPassBy>([](TfrmEditPassBy& editor) {
        Pick(editor.cbDOW, "Weekday");
        Pick(editor.cbPeriod, "PM Peak Hour of Adjacent Street Traffic");
        editor.edRate->SetValue(0.4);
        editor.btnCreate->click();
    });
    form.btnCreate->click();
    EXPECT_TRUE(form.dbgPass->Rows().at(1).Int("Selected"));
}

TEST_F(TripEditors, ADateIsTakenAsItIsTyped) {
    SuiteDialog window;
    DateBox box(EncodeDateTime({2026, 12, 31}));
    box.setParent(&window);
    window.show();
    window.activateWindow();
    QApplication::processEvents();
    const char* const kRefused = "2026-12-31";
    for (const auto& [typed, taken] : {std::pair{"06/01/2028", "2028-06-01"},
                                       {"6/1/28", "2028-06-01"},
                                       {"06012028", "2028-06-01"},
                                       {"6.1.2028", "2028-06-01"},
                                       {"2028-06-01", "2028-06-01"},
                                       {"31/12/2028", "2028-12-31"},
                                       {"2/30/2028", kRefused},
                                       {"30/2/28", kRefused},
                                       {"6/1", kRefused},
                                       {"soon", kRefused}}) {
        box.SetDay(EncodeDateTime({2026, 12, 31}));
        box.setFocus();
        QTest::keyClicks(&box, typed);
        box.clearFocus();
        EXPECT_EQ(IsoDate(box.Day()), taken) << typed;
        EXPECT_EQ(box.text(), box.date().toString("MM/dd/yyyy")) << typed;
    }
}

TEST_F(TripEditors, NumbersAreTakenAsTheyAreMeantInEveryLanguage) {
    OpenSample();
    const Scope offices{ResultLevel::Phase, MixedUse().alt, Phase("Offices")};
    for (const QLocale::Language language : kTypingLanguages) {
        const SpokenLanguage spoken(language, DecimalSign::OfTheRegion);
        TfrmLandUse landUse(nullptr, dm, LandUse("Market Hall"));
        TfrmEditRate rate(nullptr, dm, 0, {});
        TfrmEditPassBy passBy(nullptr, dm, 0, {});
        TfrmICConfig capture(nullptr, dm, offices.alt);
        TfrmChart chart(nullptr, dm, {}, 10);
        TfrmDriveEdit driveways(nullptr, dm, offices.alt, offices.phs, kEvening);
        for (QDialog* form : std::initializer_list<QDialog*>{&landUse, &rate, &passBy, &capture,
                                                             &chart, &driveways}) {
            SCOPED_TRACE(form->windowTitle().toStdString());
            form->show();
            form->activateWindow();
            QApplication::processEvents();
            TypedFields(*form).HoldToTheLaw({"12,5", {12.5}});
            form->hide();
        }
    }
}

TEST_F(TripEditors, EnterGoesThroughADialogInTheOrderOfItsLayout) {
    OpenSample();
    dm.FProject.CurrentAlt = MixedUse().alt;
    TfrmConfigAlt form(nullptr, dm);
    form.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&form));
    for (QWidget* control : QWidgetList{form.dbgAlt, form.edtName, form.dtpComp}) {
        ASSERT_EQ(form.focusWidget(), control);
        QTest::keyClick(control, Qt::Key_Return);
    }
}

TEST_F(TripEditors, ADialogThatWasResizedComesBackOverItsOwner) {
    NewProject();
    QWidget owner;
    owner.setGeometry(100, 200, 600, 400);
    owner.show();
    for (const int wider : {30, 0}) {
        TfrmConfigAlt form(&owner, dm);
        form.show();
        const QPoint away = form.geometry().center() - owner.geometry().center();
        EXPECT_LE(away.manhattanLength(), 60);
        form.resize(form.size() + QSize(wider, 0));
    }
}

TEST_F(TripEditors, AlternativesKeepDistinctNamesAndOneRemains) {
    NewProject();
    TfrmConfigAlt form(nullptr, dm);
    Answer({mrOk, mrOk, mrYes});
    form.btnRemove->click();
    form.btnAdd->click();
    form.edtName->selectAll();
    QTest::keyClicks(form.edtName, "ALTERNATIVE 1");
    Q_EMIT form.edtName->editingFinished();
    EXPECT_EQ(form.edtName->text(), "Alternative 2");
    form.btnRemove->click();
    EXPECT_THAT(prompts.asked,
                testing::ElementsAre(HasSubstr("is not allowed"), HasSubstr("UNIQUE"),
                                     HasSubstr("[ Alternative 2 ]?")));
    EXPECT_EQ(dm.FProject.CurrentAlt, Alternative("Alternative 1"));
}

TEST_F(TripEditors, OnlyCustomCaptureRatesAreEditedAndEachKeepsItsTwin) {
    OpenSample();
    TfrmICConfig form(nullptr, dm, MixedUse().alt);
    for (const auto& [tab, names] : {std::pair{0, 0}, {1, 1}, {2, 1}}) {
        const QList<QLabel*> labels = form.pages->widget(tab)->findChildren<QLabel*>();
        EXPECT_EQ(std::ranges::count(labels, "Current Alternative : Mixed Use", &QLabel::text),
                  names);
    }
    Pick(form.cbTime, "PM Peak");
    EXPECT_EQ(RowText(form.sgFrom, 2), "Office|0.00|0.00|0.00|0.03|0.00|0.17");
    EXPECT_EQ(RowText(form.sgTo, 2), "Office|0.00|0.00|0.00|0.33|0.00|0.27");
    Answer({mrOk});
    Edit(form.sgTo, 2, 6, "1.5");
    const CaptureRates fromShops = dm.DoGetICRates(kCustomSource, 4, {5, 4});
    EXPECT_EQ(std::pair(fromShops.enter, fromShops.exit), std::pair(0.99, 0.04));
    Edit(form.dbgProx, 0, 1, "1000");
    EXPECT_EQ(RowText(form.dbgProx, 0), "Cinema to Residential|1000|0.93");

    Pick(form.cbICS, "NCHRP (no data)");
    EXPECT_EQ(form.cbTime->count(), 2);
    EXPECT_EQ(form.cbTime->currentText(), "PM Peak");
    EXPECT_EQ(RowText(form.sgFrom, 2), "Office||||||");
    EXPECT_FALSE(form.sgFrom->model()->index(2, 6).flags() & Qt::ItemIsEditable);
    EXPECT_EQ(dm.DoGetICSourceFromProjID(dm.FProject.ProjectID), kNchrpSource);
}

TEST_F(TripEditors, DrivewaysShareTheAddedVolume) {
    OpenSample();
    dm.FProject.CurrentAlt = MixedUse().alt;
    dm.FProject.CurrentPhase = Phase("Offices");
    TfrmDriveway form(nullptr, dm);
    EXPECT_FALSE(dm.FHasChanged);
    Pick(form.cbTime, "Weekday PM Peak Hour of Adjacent Street Traffic");
    Answer({mrOk, mrNo, mrYes});
    InNext<TfrmAddDrive>([](TfrmAddDrive& dialog) {
        dialog.edName->setText(" dock road");
        dialog.accept();
        dialog.edName->setText("Alley");
        Pick(dialog.cbPhase, "Homes");
        dialog.accept();
    });
    form.btnAdd->click();
    EXPECT_EQ(form.cbPhase->currentText(), "Homes");
    // of 221 and 333; the other driveway has 139 and 183
    EXPECT_EQ(RowText(form.dbgDriveway, 1), "Dock Road|Right in, right out|37|45|82|150");
    InNext<TfrmDriveEdit>([](TfrmDriveEdit& editor) {
        editor.btnDefault->click();
        EXPECT_EQ(editor.dbgDrive->Sum(1) + editor.dbgDrive->Sum(2), 200);
        Edit(editor.dbgDrive, 2, 1, "30");
        editor.accept();
        EXPECT_TRUE(editor.isVisible());
        editor.accept();
    });
    form.btnPercent->click();
    EXPECT_EQ(RowText(form.dbgDriveway, 2), "Alley||30|34|67|114");
}

TEST_F(TripEditors, ADrivewayTakesNoTripsBeforeItIsThere) {
    OpenSample();
    dm.DoUpdatePhase("Shops", EncodeDateTime({2036, 6, 1}), Phase("Shops")); // behind the homes
    dm.FProject.CurrentAlt = MixedUse().alt;
    dm.FProject.CurrentPhase = Phase("Homes");
    TfrmDriveway form(nullptr, dm);
    Pick(form.cbTime, "Weekday PM Peak Hour of Adjacent Street Traffic");
    ASSERT_EQ(form.dbgDriveway->Rows().size(), 1u);
    EXPECT_THAT(RowText(form.dbgDriveway, 0), testing::StartsWith("Quay Street|"));
    EXPECT_EQ(form.lblShare->text(),
              "The driveways take 63 % of the entering and 55 % of the exiting trips.");
}

TEST_F(TripEditors, DrivewaysHaveNoSharesBeforeThereAreTrips) {
    NewProject();
    dm.DoAddDriveway(dm.FProject.CurrentAlt, dm.FProject.CurrentPhase, "Alley", "");
    const TfrmDriveway form(nullptr, dm);
    EXPECT_THAT(form.dbgDriveway->Rows(), testing::IsEmpty());
    EXPECT_FALSE(form.btnPercent->isEnabled());
}

TEST_F(TripEditors, ADrivewaysNameIsTakenOnlyInItsAlternative) {
    OpenSample();
    const Id homes = Alternative("Homes Only"), blocks = Phase("All Blocks");
    TfrmAddDrive dialog(nullptr, dm, homes, blocks, 0);
    dialog.edName->setText("Dock Road"); // one of the other alternative's
    dialog.accept();
    EXPECT_EQ(dm.DoGetDrivewayList(homes, blocks).size(), 1u);
}

TEST_F(TripEditors, NotesTakeTheirKindFromTheirPlace) {
    OpenSample();
    TfrmNote form(nullptr, dm, {MixedUse().alt, Phase("Shops")});
    EXPECT_EQ(form.dbgNote->Rows().size(), 1u);
    Pick(form.cbAlt, "Homes Only");
    form.btnAdd->click();
    form.MemoNoteText->setPlainText("one\ntwo");
    form.edAuthor->setText("Me");
    form.btnPost->click();
    form.btnEdit->click();
    Pick(form.cbPhase, "All Blocks");
    form.btnPost->click();
    const SqlRow note = dm.qryNote().back();
    EXPECT_EQ(note.Text("RecType") + note.Text("Author") + note.Text("NoteText"),
              "PhaseMeone\ntwo\n");
    Answer({mrYes});
    form.btnDelete->click();
    EXPECT_EQ(Count("Note"), 2);

    Pick(form.cbAlt, "Mixed Use");
    form.dbgNote->CellClicked.Fire(form.dbgNote->Current().value(), 0);
    form.btnAdd->click();
    Pick(form.cbAlt, "Homes Only");
    form.btnCancel->click();
    EXPECT_FALSE(form.btnDelete->isEnabled()); // the note that was selected is out of sight
}
