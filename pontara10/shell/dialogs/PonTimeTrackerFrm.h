#pragma once
#include "PonReportRows.h"
#include "SuiteDialog.h"
#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class QComboBox;

// A user of a journal, or one line of it: texts in the files' code page.
struct SIM_TimeTrackerUser {
    std::string mUserName, mOperation, mDateTime;
    int mSessionSeconds = 0, mTotalSeconds = 0;
};

// Keeps a journal of who worked how long on a network: a text file of the network's name beside it,
// one line for each opening, pause and end. As a dialog it asks who works. A journal that can't be
// written ends the tracking.
class TfrmTimeTracker : public SuiteDialog {
    Q_OBJECT
public:
    using Time = std::chrono::system_clock::time_point;
    explicit TfrmTimeTracker(QWidget* owner = nullptr,
                             std::function<Time()> clock = std::chrono::system_clock::now);
    ~TfrmTimeTracker() override;

    bool DoOpenTimeTracker(const std::filesystem::path& ProjFileName); // asks for the user's name
    // Tracking goes on beside the network's new file; false when there was none.
    bool DoRenameTimeTracker(const std::filesystem::path& ProjFileName);
    void DoCloseTimeTracker();
    void DoPauseTimeTracker();
    void DoResumeTimeTracker();

    bool IsTracking() const { return !FTimeTrackerFileName.empty(); }
    bool IsPaused() const { return IsTracking() && !FStartDateTime; }
    std::string DoSessionTimeToStr() const; // "  1: 5:30"
    std::string DoTotalTimeToStr() const;   // with the user's former sessions

    // The network's journal, whether it goes on or not
    static void DoReportTimeTracker(SIM_ReportRows& Report, const std::filesystem::path& network);

    // Turned off for all networks
    bool GetIsGlobalDisabled() const;
    void SetIsGlobalDisabled(bool Value);

private:
    struct Journal {
        std::vector<SIM_TimeTrackerUser> lines, users; // users in the order of their first line
    };
    static std::optional<Journal> ReadJournal(const std::filesystem::path& file);
    bool StartSession(const std::filesystem::path& file, const Journal& journal,
                      const std::string& user);
    bool WriteLine(const char* operation);
    void StopClock();
    int SessionSeconds() const;

    std::function<Time()> clock;
    QComboBox* userName;
    std::filesystem::path FTimeTrackerFileName; // empty while tracking is off
    std::string FTimeTrackerUserName;
    std::optional<Time> FStartDateTime; // of the stretch that runs; none while paused
    std::chrono::system_clock::duration FCurrentTimeCounter{}; // of the session's earlier stretches
    int FPreviousTimeCounterSeconds = 0;                       // of the user's earlier sessions
};
