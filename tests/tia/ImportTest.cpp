#include "PonTIAHarbekFrm.h"
#include "ScriptedPrompts.h"
#include "StudyFixture.h"
#include "TemporaryFolder.h"
#include "XmlTree.h"

namespace {

using trips::TripResults;
const std::string kMorning = "Weekday AM Peak", kEvening = "Weekday PM Peak";

// Of each trip that enters, a tenth stays within and two tenths pass by; half as many exit.
TripResults::Volume Volume(const std::string& period, int entering) {
    const auto count = [](int in) { return trips::TripCount{in + in / 2, in, in / 2}; };
    return {period,
            {count(entering), count(entering / 10), count(entering / 5), count(entering * 7 / 10)}};
}

// Three phases; the evening occurs in the last one only, and the first has a misleading name.
TripResults Project() {
    const TripResults::LandUse shop{7, 820, "Shop", 12.5, "1000 sq ft"},
        homes{8, 210, "Homes", 40, "Units"}, bar{9, 0, "Bar", 2, "Seats"};
    TripResults::Alternative plan;
    plan.name = "Plan A";
    plan.date = 46000;
    plan.periods = {"Weekday Average Daily Trips", kMorning};
    plan.volumes = {Volume(kMorning, 700), Volume(kEvening, 60)};
    plan.phases = {{1, "Through Road", 46000, {kMorning}, {shop}, {Volume(kMorning, 100)}},
                   {2, "Second", 46100, {kMorning}, {homes}, {Volume(kMorning, 200)}},
                   {3,
                    "Third",
                    46200,
                    {kMorning, kEvening},
                    {bar},
                    {Volume(kMorning, 400), Volume(kEvening, 60)}}};
    plan.throughPhases = {
        {0, "Through Phase: Second", 46100, {kMorning}, {shop, homes}, {Volume(kMorning, 300)}}};
    plan.landUseTrips = {
        {kMorning, {{7, {150, 100, 50}}, {8, {300, 200, 100}}, {9, {600, 400, 200}}}},
        {kEvening, {{7, {}}, {8, {}}, {9, {90, 60, 30}}}}};
    return {"Project", "", {plan}};
}

struct Import : StudyFixture {
    static std::string Written(const TripResults& results) {
        XmlElement root("HARBEK9.0");
        trips::WriteTripResults(results, root);
        return WriteXml(root);
    }
    void Write(const TripResults& results) { PutFile(file, Written(results)); }
    static void Choose(QComboBox& list, const std::string& text) {
        list.setCurrentIndex(list.findText(QString::fromStdString(text)));
        Q_EMIT list.activated(list.currentIndex());
    }
    std::string LandUses() const {
        std::string names;
        for (const SqlRow& row : window.dbgLandUse->Rows())
            names += row.Text("LandUse") + " " + row.Text("Entering") + ";";
        return names;
    }

    TemporaryFolder folder;
    std::filesystem::path file = folder / "my project.hbf";
    int development = Develop("Mall", {}, {}, {});
    TfrmHarbek window{nullptr, dm, development, file};
};

TEST_F(Import, EachChoiceShowsItsLandUsesAndHandsOverItsTrips) {
    Write(Project());
    window.DoLoadProject();
    window.DoLoadProject(); // in place of the first
    EXPECT_EQ(window.cbAlternative->count(), 1);
    const struct {
        std::string phase, period, landUses;
        int added;
    } cases[] = {{"All Phases", kEvening, "Shop 0;Homes 0;Bar 60;", 42},
                 {"Through Road", kMorning, "Shop 100;", 70},
                 {"Third", kMorning, "Bar 400;", 280},
                 {"Through Phase: Second", kMorning, "Shop 100;Homes 200;", 210}};
    for (const auto& c : cases) {
        Choose(*window.cbPhase, c.phase);
        Choose(*window.cbTimeFrame, c.period);
        EXPECT_EQ(LandUses(), c.landUses);
        ASSERT_EQ(window.dbgTotals->Rows().size(), 4u) << c.phase;
        EXPECT_EQ(window.dbgTotals->Rows().back().Int("Entering"), c.added);
    }
    window.networkFolder = folder.path;
    window.accept();
    EXPECT_EQ(window.Totals(), (TripGeneration{270, 135, 405, 60, 30, 90, 210, 105, 315}));
    EXPECT_EQ(dm.dmTIADevelopment.GetDev(development).TGFileName,
              folder.path.string() + "/./my project.hbf");
    // with all that it imported
    dm.dmTIADevelopment.DoDevelopmentDelete(dm.dmTIADevelopment.GetDev(development));
}

TEST_F(Import, ThroughAPhaseThereAreItsTimesAndNoLaterOnes) {
    TripResults project = Project();
    auto& plan = project.alternatives.front();
    plan.phases.push_back(plan.phases.back());
    plan.phases.back().name = "Fourth";
    auto third = plan.throughPhases.front();
    third.name = "Through Phase: Third";
    third.periods.push_back(kEvening);
    third.landUses.push_back(plan.phases[2].landUses.front());
    plan.throughPhases.push_back(third);
    Write(project);
    window.DoLoadProject();
    for (const auto& [phase, times] : {std::pair("Second", 1), {"Third", 2}}) {
        Choose(*window.cbPhase, std::string("Through Phase: ") + phase);
        EXPECT_EQ(window.cbTimeFrame->count(), times) << phase;
    }
}

TEST_F(Import, ReadingTheFileAgainKeepsTheChoice) {
    TripResults project = Project();
    project.alternatives.push_back(project.alternatives.front());
    project.alternatives.back().name = "Plan B";
    Write(project);
    window.DoLoadProject();
    const auto choice = [this] {
        return (window.cbAlternative->currentText() + ", " + window.cbPhase->currentText() + ", " +
                window.cbTimeFrame->currentText())
            .toStdString();
    };
    Choose(*window.cbPhase, "Third");
    Choose(*window.cbTimeFrame, kEvening);
    Choose(*window.cbAlternative, "Plan B");
    EXPECT_EQ(choice(), "Plan B, All Phases, " + kEvening);
    Choose(*window.cbPhase, "Third");
    window.btnReload->click();
    EXPECT_EQ(choice(), "Plan B, Third, " + kEvening);

    project.alternatives.pop_back();
    Write(project);
    ScriptedPrompts prompts{{mrOk}};
    window.btnReload->click();
    EXPECT_EQ(choice(), "Plan A, Third, " + kEvening);
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("no longer in the file")));

    window.accept(); // is what the next import begins with, in the study's file, too
    Save();
    study.ReadStudy(net.mTIALines);
    TfrmHarbek next(nullptr, dm, dm.dmTIADevelopment.Developments().at(0).ID, file);
    next.DoLoadProject();
    EXPECT_EQ(next.cbPhase->currentText() + ", " + next.cbTimeFrame->currentText(),
              "Third, Weekday PM Peak");
}

TEST_F(Import, WhatHasBeenSavedMeanwhileIsShownBeforeItIsAccepted) {
    TripResults project = Project();
    Write(project);
    window.DoLoadProject();
    project.alternatives.front().volumes.front() = Volume(kMorning, 1100);
    Write(project);
    ScriptedPrompts prompts{{mrOk}};
    window.accept();
    EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr("has been saved")));
    EXPECT_EQ(window.dbgTotals->Rows().back().Int("Entering"), 770);
    EXPECT_NE(window.result(), QDialog::Accepted);
    window.accept();
    EXPECT_EQ(window.Totals().TotIn, 770);
}

TEST_F(Import, AFileThatIsOfNoUseCannotBeAcceptedAndKeepsTheFormerImport) {
    Write(Project());
    window.DoLoadProject();
    TripResults former = Project(); // counts the third phase, of the same day, in the second
    auto& plan = former.alternatives.front();
    plan.throughPhases.front().landUses.push_back(plan.phases.back().landUses.front());
    for (const auto& [content, message] :
         {std::pair(Written(former), "saved with a prior version"),
          {"<HARBEK8.0/>", "saved with a prior version"},
          {"<H><TIA><Project NumberAlternatives='2'/></TIA></H>", "An error has occurred"},
          {"no XML", "An error has occurred"}}) {
        PutFile(file, content);
        ScriptedPrompts prompts{{mrOk}};
        window.DoLoadProject();
        EXPECT_THAT(prompts.asked, ElementsAre(HasSubstr(message)));
        EXPECT_FALSE(window.btnAccept->isEnabled());
        EXPECT_TRUE(window.sbHarbek->text().endsWith(" <Invalid File>"));
        EXPECT_EQ(dm.Number("SELECT COUNT(*) FROM TIAData_LandUse"), 3);
    }
    Write({});
    window.DoLoadProject();
    EXPECT_EQ(window.cbPhase->count(), 0);
    EXPECT_FALSE(window.btnAccept->isEnabled());
}

} // namespace
