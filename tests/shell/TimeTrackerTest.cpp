#include "PonTimeTrackerFrm.h"
#include "TemporaryFolder.h"
#include <gmock/gmock.h>
#include <QComboBox>
#include <QTimer>

namespace {

using namespace std::chrono_literals;

class TimeTracker : public testing::Test {
protected:
    bool Open(const char* name) { // empty: "Disable"
        QTimer::singleShot(0, &tracker, [this, name] {
            proposed = tracker.findChild<QComboBox*>()->currentText().toStdString();
            if (*name) tracker.findChild<QComboBox*>()->setEditText(name);
            *name ? tracker.accept() : tracker.reject();
        });
        return tracker.DoOpenTimeTracker(folder / "town.pon");
    }
    // Without the times of day: "Ann opened 0; Ann closed 60; "
    std::string Journal(const char* file = "town.txt") const {
        std::istringstream text(FileContent(folder / file));
        std::string result;
        for (std::string line; std::getline(text, line);) {
            EXPECT_TRUE(line.ends_with('\r'));
            const std::size_t time = line.find("\t\t", line.find("\t\t") + 1);
            line.erase(time, line.rfind("\t\t") - time);
            for (std::size_t at; (at = line.find("\t\t")) != std::string::npos;)
                line.replace(at, 2, " ");
            result += line.substr(0, line.size() - 1) + "; ";
        }
        return result;
    }

    TemporaryFolder folder;
    std::chrono::system_clock::time_point now = std::chrono::system_clock::now();
    TfrmTimeTracker tracker{nullptr, [this] { return now; }};
    std::string proposed;
};

TEST_F(TimeTracker, CountsWorkWithoutItsPauses) {
    ASSERT_TRUE(Open("Ann"));
    now += 90s;
    tracker.DoPauseTimeTracker();
    now += 2h;
    tracker.DoPauseTimeTracker();
    EXPECT_EQ(tracker.DoSessionTimeToStr(), "  0: 1:30");
    tracker.DoResumeTimeTracker();
    now += 30s;
    tracker.DoPauseTimeTracker();
    now += 1h;
    tracker.DoCloseTimeTracker();
    EXPECT_EQ(Journal(),
              "Ann opened 0; Ann paused 90; Ann resumed 90; Ann paused 120; Ann closed 120; ");

    Open("Bob");
    EXPECT_EQ(proposed, "Ann");
    EXPECT_EQ(tracker.DoTotalTimeToStr(), "  0: 0: 0");
    Open("Ann");
    now += 1h;
    EXPECT_EQ(tracker.DoSessionTimeToStr(), "  1: 0: 0");
    EXPECT_EQ(tracker.DoTotalTimeToStr(), "  1: 2: 0");
}

TEST_F(TimeTracker, FollowsTheNetworkToItsNewName) {
    Open("Ann");
    now += 60s;
    EXPECT_TRUE(tracker.DoRenameTimeTracker(folder / "city.pon"));
    EXPECT_EQ(Journal(), "Ann opened 0; Ann closed 60; ");
    EXPECT_EQ(Journal("city.txt"), "Ann opened 0; ");
}

TEST_F(TimeTracker, NeverWritesIntoSomebodysText) {
    const std::string notes = "Minutes of the meeting\nAnn\t\topened\t\t\t\t5\n";
    PutFile(folder / "town.txt", notes);
    EXPECT_FALSE(tracker.DoOpenTimeTracker(folder / "town.pon")); // without a question
    EXPECT_FALSE(tracker.IsTracking());
    EXPECT_EQ(FileContent(folder / "town.txt"), notes);
}

TEST_F(TimeTracker, WritesNothingWhenItIsDeclined) {
    EXPECT_FALSE(Open(""));
    tracker.DoCloseTimeTracker();
    EXPECT_FALSE(std::filesystem::exists(folder / "town.txt"));
}

TEST_F(TimeTracker, ReportsTheLatestLinesAndEveryUser) {
    std::string journal;
    for (int day = 0; day < 300; ++day)
        journal += "Ann\t\tclosed\t\tday " + std::to_string(day) + "\t\t60\r\n";
    PutFile(folder / "town.txt", journal + "Bob\t\tpaused\t\tlast day\t\tmany\r\n");
    SIM_ReportRows report; // of a network that only is looked at, too
    tracker.DoReportTimeTracker(report, folder / "town.pon");
    EXPECT_EQ(report.title, "Time Tracker for \"town\"");
    EXPECT_EQ(report.UsedRows(), 200);
    EXPECT_EQ(report.Row(195), "Bob\t\tpaused\t\tlast day\t\t\t\t  0h  0m  0s");
    EXPECT_THAT(report.Row(198), testing::EndsWith("\t\t\t\t  5h  0m  0s"));
}

} // namespace
