#include "PonTimeTrackerFrm.h"
#include "ActivityLog.h"
#include "Dates.h"
#include "Folders.h"
#include "StoredText.h"
#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fstream>
#include <memory>
#include <QComboBox>
#include <QDateTime>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPushButton>
#include <QRegularExpression>
#include <QVBoxLayout>

namespace fs = std::filesystem;

namespace {

constexpr char kSeparator[] = "\t\t";
constexpr const char* kOperations[] = {"opened", "closed", "paused", "resumed"};
constexpr int kLongestName = 30, kShownNames = 6;

fs::path JournalOf(fs::path network) {
    return network.replace_extension(".txt");
}

SIM_TimeTrackerUser ParseLine(std::string line) {
    while (!line.empty() && (line.back() == '\r' || line.back() == '\n')) line.pop_back();
    SIM_TimeTrackerUser fields;
    for (std::string* field : {&fields.mUserName, &fields.mOperation, &fields.mDateTime}) {
        const std::size_t end = line.find(kSeparator);
        *field = line.substr(0, end);
        line.erase(0, end == std::string::npos ? end : end + 2);
    }
    bool isNumber = false;
    const int seconds = QString::fromStdString(line).toInt(&isNumber);
    fields.mSessionSeconds = isNumber ? seconds : 0;
    return fields;
}

bool IsJournalLine(const SIM_TimeTrackerUser& line) {
    return !line.mUserName.empty() && std::ranges::count(kOperations, line.mOperation) > 0;
}

void ReportFailure(const char* category, int error) {
    struct Reason {
        int error;
        const char* text;
    };
    constexpr Reason kReasons[] = {
        {ENOENT, "Time tracker file not found, time tracker is disabled"},
        {ENOTDIR, "Time tracker invalid file name, time tracker is disabled"},
        {ENAMETOOLONG, "Time tracker invalid file name, time tracker is disabled"},
        {EMFILE, "Time tracker too many open files, time tracker is disabled"},
        {ENFILE, "Time tracker too many open files, time tracker is disabled"},
        {EACCES, "Time tracker file access denied, time tracker is disabled"},
        {EPERM, "Time tracker file access denied, time tracker is disabled"},
        {EROFS, "Time tracker file access denied, time tracker is disabled"},
        {ENOSPC, "Disk is full, time tracker is disabled"},
        {EDQUOT, "Disk is full, time tracker is disabled"},
    };
    const auto* reason = std::ranges::find(kReasons, error, &Reason::error);
    AddToActivityLog(category, reason != std::end(kReasons)
                                   ? reason->text
                                   : "Time tracker open error, time tracker is disabled");
}

// The user's short date and long time, without the zone. Some regions have a narrow blank before
// "PM", for which text editors and fonts show a box.
std::string Timestamp() {
    const QLocale locale = QLocale::system();
    const QString time =
        locale.timeFormat(QLocale::LongFormat).remove(QRegularExpression("\\s*\\(?t+\\)?"));
    return DateToDisplayText(true, Now()) + ' ' +
           StoredText(locale.toString(QTime::currentTime(), time).simplified());
}

std::string ClockText(int seconds, const char* format) {
    char text[40];
    std::snprintf(text, sizeof text, format, seconds / 3600, seconds / 60 % 60, seconds % 60);
    return text;
}

} // namespace

TfrmTimeTracker::TfrmTimeTracker(QWidget* owner, std::function<Time()> now)
    : SuiteDialog(owner, Qt::Dialog | Qt::WindowStaysOnTopHint), clock(std::move(now)),
      userName(new QComboBox) {
    setWindowTitle("Time Tracker");
    auto* rows = new QVBoxLayout(this);
    rows->setSizeConstraint(QLayout::SetFixedSize);
    auto* label = new QLabel("Enter your name:");
    label->setBuddy(userName);
    userName->setEditable(true);
    userName->setInsertPolicy(QComboBox::NoInsert);
    userName->setCompleter(nullptr); // it would take the first Enter for itself
    userName->setMaxVisibleItems(kShownNames);
    userName->setMinimumWidth(250);
    userName->lineEdit()->setMaxLength(kLongestName);
    auto* buttons = new QDialogButtonBox;
    auto* disable = buttons->addButton("Disable", QDialogButtonBox::RejectRole);
    disable->setToolTip("Keep no journal for this network");
    disable->setAutoDefault(false);
    buttons->addButton("OK", QDialogButtonBox::AcceptRole)->setDefault(true);
    rows->addWidget(label);
    rows->addWidget(userName);
    rows->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

TfrmTimeTracker::~TfrmTimeTracker() {
    DoCloseTimeTracker();
}

// ---- the journal ----

// Nothing for a file that can't be read or is somebody's own text; an empty journal for one that is
// not there yet.
std::optional<TfrmTimeTracker::Journal> TfrmTimeTracker::ReadJournal(const fs::path& file) {
    std::error_code ignored;
    Journal journal;
    if (!fs::exists(file, ignored)) return journal;
    const auto foreign = [&file] {
        AddToActivityLog("TTRead", FromDisplay(file.string()) +
                                       " is no time tracker journal, time tracker is disabled");
        return std::nullopt;
    };
    if (!fs::is_regular_file(file, ignored)) return foreign();
    std::ifstream text(file, std::ios::binary);
    if (!text) {
        ReportFailure("TTRead", errno);
        return std::nullopt;
    }
    for (std::string line; std::getline(text, line);) {
        const SIM_TimeTrackerUser fields = ParseLine(line);
        if (journal.lines.empty() && !IsJournalLine(fields)) return foreign();
        journal.lines.push_back(fields);
        if (fields.mUserName.empty()) continue;
        auto user =
            std::ranges::find(journal.users, fields.mUserName, &SIM_TimeTrackerUser::mUserName);
        if (user == journal.users.end()) user = journal.users.insert(user, {fields.mUserName});
        user->mDateTime = fields.mDateTime;
        if (fields.mOperation == "closed") user->mTotalSeconds += fields.mSessionSeconds;
    }
    return journal;
}

bool TfrmTimeTracker::WriteLine(const char* operation) {
    if (FTimeTrackerFileName.empty() || FTimeTrackerUserName.empty()) return false;
    const std::string line = FTimeTrackerUserName + kSeparator + operation + kSeparator +
                             Timestamp() + kSeparator + std::to_string(SessionSeconds()) + "\r\n";
    std::FILE* journal = std::fopen(FTimeTrackerFileName.c_str(), "ab");
    bool written = journal && std::fwrite(line.data(), 1, line.size(), journal) == line.size();
    if (journal) written = std::fclose(journal) == 0 && written;
    if (written) return true;
    ReportFailure("TTWrite", errno);
    FTimeTrackerFileName.clear();
    return false;
}

// ---- the session ----

bool TfrmTimeTracker::DoOpenTimeTracker(const fs::path& ProjFileName) {
    DoCloseTimeTracker();
    if (ProjFileName.empty()) return false;
    const std::optional<Journal> journal = ReadJournal(JournalOf(ProjFileName));
    if (!journal) return false;
    userName->clear();
    for (const SIM_TimeTrackerUser& user : journal->users)
        userName->addItem(ShownText(user.mUserName));
    userName->setEditText(journal->lines.empty() ? "" : ShownText(journal->lines.back().mUserName));
    userName->lineEdit()->selectAll();
    userName->setFocus();
    if (exec() != QDialog::Accepted) return false;
    return StartSession(JournalOf(ProjFileName), *journal,
                        StoredText(userName->currentText().simplified()));
}

bool TfrmTimeTracker::DoRenameTimeTracker(const fs::path& ProjFileName) {
    const std::string user = FTimeTrackerUserName;
    const bool wasTracking = IsTracking();
    DoCloseTimeTracker();
    if (!wasTracking || ProjFileName.empty()) return false;
    const std::optional<Journal> journal = ReadJournal(JournalOf(ProjFileName));
    return journal && StartSession(JournalOf(ProjFileName), *journal, user);
}

bool TfrmTimeTracker::StartSession(const fs::path& file, const Journal& journal,
                                   const std::string& user) {
    if (user.empty()) return false;
    const auto known = std::ranges::find(journal.users, user, &SIM_TimeTrackerUser::mUserName);
    FPreviousTimeCounterSeconds = known != journal.users.end() ? known->mTotalSeconds : 0;
    FTimeTrackerFileName = file;
    FTimeTrackerUserName = user;
    FStartDateTime = clock();
    return WriteLine("opened");
}

void TfrmTimeTracker::StopClock() {
    // the clock may have been set back
    if (FStartDateTime) FCurrentTimeCounter += std::max(clock() - *FStartDateTime, {});
    FStartDateTime.reset();
}

void TfrmTimeTracker::DoPauseTimeTracker() {
    if (!IsTracking() || IsPaused()) return;
    StopClock();
    WriteLine("paused");
}

void TfrmTimeTracker::DoResumeTimeTracker() {
    if (!IsPaused()) return;
    FStartDateTime = clock();
    WriteLine("resumed");
}

void TfrmTimeTracker::DoCloseTimeTracker() {
    StopClock();
    WriteLine("closed");
    FCurrentTimeCounter = {};
    FPreviousTimeCounterSeconds = 0;
    FTimeTrackerUserName.clear();
    FTimeTrackerFileName.clear();
}

int TfrmTimeTracker::SessionSeconds() const {
    auto time = FCurrentTimeCounter;
    if (FStartDateTime) time += std::max(clock() - *FStartDateTime, {});
    return static_cast<int>(std::chrono::floor<std::chrono::seconds>(time).count());
}

std::string TfrmTimeTracker::DoSessionTimeToStr() const {
    return ClockText(SessionSeconds(), "%3d:%2d:%2d");
}

std::string TfrmTimeTracker::DoTotalTimeToStr() const {
    return ClockText(FPreviousTimeCounterSeconds + SessionSeconds(), "%3d:%2d:%2d");
}

// ---- the report ----

void TfrmTimeTracker::DoReportTimeTracker(SIM_ReportRows& Report, const fs::path& network) {
    Report.Clear();
    Report.NoColumnHeader();
    const fs::path file = network.empty() ? fs::path() : JournalOf(network);
    const std::optional<Journal> journal = ReadJournal(file);
    if (!journal || journal->lines.empty()) {
        Report.title = "No Time Tracker file!";
        return;
    }
    Report.title = "Time Tracker for \"" + FromDisplay(file.stem().string()) + '"';
    const auto section = [&Report](const char* row) {
        Report.StartNewSection();
        Report.AddRowString(row);
    };
    const auto length = [](int seconds) { return ClockText(seconds, "%3dh %2dm %2ds"); };

    // A long journal shows its latest lines.
    constexpr std::size_t kHeadings = 4;
    const std::size_t users = std::min(journal->users.size(), SIM_ReportRows::kRows - kHeadings);
    const std::size_t lines =
        std::min(journal->lines.size(), SIM_ReportRows::kRows - kHeadings - users);
    section("Journal");
    section("Name\t\tOperation\t\tDate/Time\t\t\t\tSession work length");
    for (auto line = journal->lines.end() - static_cast<std::ptrdiff_t>(lines);
         line != journal->lines.end(); ++line)
        Report.AddRowString(line->mUserName + "\t\t" + line->mOperation + "\t\t" + line->mDateTime +
                            "\t\t\t\t" + length(line->mSessionSeconds));
    section("Users statistics");
    section("Name\t\tLast Date/Time\t\t\t\tTotal work length");
    for (std::size_t i = 0; i < users; ++i) {
        const SIM_TimeTrackerUser& user = journal->users[i];
        Report.AddRowString(user.mUserName + "\t\t" + user.mDateTime + "\t\t\t\t" +
                            length(user.mTotalSeconds));
    }
}

// ---- the switch for all networks ----

namespace {
// true turns the tracker off, whatever its name says
constexpr const char *kSection = "NetTS6", *kDisabled = "IsTrackerActive";
} // namespace

bool TfrmTimeTracker::GetIsGlobalDisabled() const {
    return Settings().ReadBool(kSection, kDisabled);
}

void TfrmTimeTracker::SetIsGlobalDisabled(bool Value) {
    Settings().WriteBool(kSection, kDisabled, Value);
}
