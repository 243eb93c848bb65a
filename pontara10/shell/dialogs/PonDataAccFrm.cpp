// The data access window: its settings, its actions and its scan.
#include "PonDataAccFrm.h"
#include "ClockTimes.h"
#include "CommonExceptionsUnit.h"
#include "Dates.h"
#include "IniFile.h"
#include "PonErrorMemoFrm.h"
#include "PonMainFrm.h"
#include "Prompts.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QCheckBox>
#include <QComboBox>
#include <QDate>
#include <QLabel>
#include <QLineEdit>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QTabWidget>

namespace {

constexpr const char* kSection = "DataFile70";

// The pages with one file that is read and written
struct FilePage {
    const char *key, *usualFile, *dialogTitle;
    std::string (DataExchange::*read)(const DataExchange::Path&);
    std::string (DataExchange::*write)(const DataExchange::Path&);
};
constexpr IndexedArray<FilePage, TDataAcc::Timing, TDataAcc::Layout> kFilePages{{{
    {"TimeFile", "TIMING.CSV", "Select File for Timing Data", &DataExchange::ReadTimings,
     &DataExchange::WriteTimings},
    {"PhaseFile", "PHASING.CSV", "Select File for Phasing Data", &DataExchange::ReadPhasings,
     &DataExchange::WritePhasings},
    {"LaneFile", "LANES.CSV", "Select File for Lane Data", &DataExchange::ReadLanes,
     &DataExchange::WriteLanes},
    {"LayoutFile", "LAYOUT.CSV", "Select File for Layout Data", &DataExchange::ReadLayout,
     &DataExchange::WriteLayout},
}}};

std::string TextOf(const QComboBox* box) {
    return Trim(StoredText(box->currentText()));
}

QString TimeText(int minutes) {
    return minutes >= 0 ? ShownText(MinutesToHHMMStr(minutes)) : "";
}
int16_t TimeOf(const QComboBox* box) {
    return static_cast<int16_t>(std::clamp(StrToMinutes(TextOf(box)), -1, 9999));
}
int16_t EndTimeOf(const QComboBox* box) {
    return static_cast<int16_t>(TypedEndTime(TextOf(box)).value_or(-1));
}

std::string ShownDate(double date) {
    return DateToDisplayText(true, date);
}
QString DateText(double date) {
    return date >= 0 && date < 2'958'466 ? ShownText(ShownDate(date)) : ""; // up to the year 9999
}
double DateOf(const QComboBox* box) {
    const auto date = ReadShownDate(TextOf(box));
    return date ? std::floor(*date) : -1;
}

void FillCombo(QComboBox* box, const QStringList& items) {
    const QSignalBlocker quiet(box);
    const QString text = box->currentText();
    const int cursor = box->lineEdit()->cursorPosition(); // the user may be typing
    box->clear();
    box->addItems(items);
    box->setCurrentIndex(box->findText(text));
    box->setEditText(text);
    box->lineEdit()->setCursorPosition(cursor);
}

template <typename Values, typename Format> QStringList Texts(const Values& values, Format format) {
    QStringList texts;
    for (const auto& value : values) texts += ShownText(format(value));
    return texts;
}

} // namespace

// ---- coming and going ----

void TDataAcc::CallUp(TSNetwork& network, Page page, int node) {
    if (isVisible()) StorePageSettings(Sync::No);
    if (!net) network.AddObserver(this); // it ends before this window does
    net = &network;
    shownFile = net->NetworkFileName;
    shownPage = page;
    {
        const QScopedValueRollback settingUp(bSettingUp, true);
        TabbedNotebook1->setCurrentIndex(page);
    }
    ShowScope(node);
    LoadPageSettings();
    show();
    raise();
    activateWindow();
    DontAskMessageDlg("Combined data file type is also available.\nUse Save As, Open and Merge "
                      "from the File page\n"
                      "to read and write CSV data files with all network data.",
                      mtInformation, mbOK, "Data 7");
    activateWindow(); // the note belonged to the main window
}

void TDataAcc::ShowScope(int node) {
    shownScenario = {};
    TimePlanCombo->setEditText("");
    FillLists();
    ZoneList->setEditText(ShownText(net->mNetworkCurZone.str()));
    const int listed = IntList->findData(node);
    IntList->setCurrentIndex(std::max(listed, 0));
    QRadioButton* wider = net->mNetworkCurZone.empty() ? NetRad : ZoneRad;
    (listed >= 0 ? IntRad : wider)->setChecked(true);
}

// The chosen intersection stays so under another number, by which it keeps its name and its place,
// and under another name. None is chosen while it is gone.
void TDataAcc::FillLists() {
    constexpr int kPlace = Qt::UserRole + 1;
    QStringList zones = Texts(net->ListZones(), std::identity());
    zones.sort();
    FillCombo(ZoneList, zones);
    const QVariant node = IntList->currentData();
    if (node.isValid()) chosenPlace = IntList->currentData(kPlace);
    IntList->clear();
    for (const NodeNameItem& item :
         net->NodeNamesList(false, {SIG_STAT_TYPE, UNSIG_STAT_TYPE, NODE_NUM_STAT_TYPE}, "%any%")) {
        const TCNode& listed = *net->NetNode(item.nodeId);
        const PointInfo& at = listed.mCNodePoint;
        IntList->addItem(ShownText(item.text), item.nodeId);
        IntList->setItemData(IntList->count() - 1,
                             QStringList{QString::number(at.x), QString::number(at.y),
                                         ShownText(listed.GetIntName(false))},
                             kPlace);
    }
    const int renumbered = IntList->findData(chosenPlace, kPlace);
    IntList->setCurrentIndex(renumbered >= 0 ? renumbered : IntList->findData(node));
    IntRad->setEnabled(IntList->count() > 0);
}

bool TDataAcc::ScopeIsChosen() {
    const bool chosen = !IntRad->isChecked() || IntList->currentIndex() >= 0;
    if (!chosen) ShowStatus("The chosen intersection is gone. Choose another one.");
    return chosen;
}

TDataAcc::Scenario TDataAcc::ScenarioNow() const {
    return {net->dataTiming.str(), double{net->dataDate}, int16_t{net->dataTime}};
}

void TDataAcc::hideEvent(QHideEvent* event) {
    StopScan();
    Guarded([this] { StorePageSettings(Sync::No); });
    SuiteDialog::hideEvent(event);
}

void TDataAcc::ModelChanged() {
    if (!isVisible()) return;
    Guarded([this] {
        const std::filesystem::path former = std::exchange(shownFile, net->NetworkFileName);
        const bool isReadAgain = !former.empty() && former == shownFile;
        if (net->mNetworkChangedFlags.Has(NET_CHANGED_NEW_OR_OLD) && !isReadAgain) {
            ShowScope(0);
            LoadPageSettings();
        } else {
            FillLists();
            FollowScenario();
        }
    });
}

// What has been typed since for the next read or write stays.
void TDataAcc::FollowScenario() {
    if (ScenarioNow() == shownScenario) return;
    const auto [plan, date, time] = std::exchange(shownScenario, ScenarioNow());
    if (SameText(TextOf(TimePlanCombo), plan))
        TimePlanCombo->setEditText(ShownText(net->dataTiming.str()));
    if (DateOf(DateWr) == date) DateWr->setEditText(DateText(net->dataDate));
    if (TimeOf(TimeWr) == time) TimeWr->setEditText(TimeText(net->dataTime));
}

// ---- settings ----

void TDataAcc::ChangePage(Page next) {
    if (bSettingUp || !net) return;
    StorePageSettings(Sync::No);
    shownPage = next;
    net->dataCurPage = static_cast<int16_t>(next);
    ShowStatus("");
    LoadPageSettings();
}

void TDataAcc::LoadPageSettings() {
    const QScopedValueRollback settingUp(bSettingUp, true);
    FollowScenario();
    if (!kFilePages.Holds(shownPage)) LoadVolumeSettings();
    ActiveFile[shownPage]->setText(QString::fromStdString(ShownDataFile(*net, ChosenFile())));
    StartScan();
}

void TDataAcc::LoadVolumeSettings() {
    const IniFile settings = net->CreateNetIniFileObject();
    volStyle =
        shownPage == ReadVolume ? VolumeStyleOf(settings.ReadInteger(kSection, "VolStyle")) : vsCSV;
    StyleRd->setCurrentIndex(volStyle);
    ReadVolMethod->setCurrentIndex(StoredReduction(*net).method);
    PHFSet->setChecked(StoredReduction(*net).setPHF);
    DayofWeekCmb->setEditText(ShownText(StoredDays(*net)));
    TimeFrom->setEditText(TimeText(net->dataTimeFrom));
    TimeTo->setEditText(TimeText(net->dataTimeTo));
    TimeWr->setEditText(TimeText(net->dataTime));
    DateFrom->setEditText(DateText(net->dataDateFrom));
    DateTo->setEditText(DateText(net->dataDateTo));
    DateWr->setEditText(DateText(net->dataDate));
    ShowDayOfWeek();
    ShowStatus("");
}

void TDataAcc::ShowDayOfWeek() {
    const double date = net ? DateOf(DateWr) : -1;
    const QDate day = QDate(1899, 12, 30).addDays(static_cast<qint64>(date));
    const char* withoutDate = TextOf(DateWr).empty() ? "" : "Err";
    DowWr->setText(date >= 0 ? QLocale().toString(day, "ddd") : withoutDate);
}

void TDataAcc::StorePageSettings(Sync sync) {
    if (!net) return;
    curZone = ZoneRad->isChecked() ? TextOf(ZoneList) : "%any%";
    curI = IntRad->isChecked() ? IntList->currentData().toInt() : 0;
    net->RememberZones(NetRad->isChecked() ? "" : TextOf(ZoneList));
    if (shownPage == ReadVolume) StoreReadVolumeSettings(sync);
    if (shownPage == WriteVolume) StoreWriteVolumeSettings();
    if (shownPage == Timing && sync == Sync::ScenarioFollows)
        net->dataTiming = UpperCase(TextOf(TimePlanCombo).substr(0, 16));
    shownScenario = ScenarioNow();
}

// A date in the future, unless it came with counts itself
bool TDataAcc::IsOfProjection(double date) const {
    return date > Now() && date != countedDay;
}

void TDataAcc::StoreReadVolumeSettings(Sync sync) {
    net->dataTimeFrom = TimeOf(TimeFrom);
    net->dataTimeTo = EndTimeOf(TimeTo);
    net->dataDateFrom = DateOf(DateFrom);
    net->dataDateTo = DateOf(DateTo);
    if (sync == Sync::ScenarioFollows && net->dataDateFrom >= 0 &&
        net->dataDateFrom == net->dataDateTo && !IsOfProjection(net->dataDate))
        net->dataDate = net->dataDateFrom;
    StoreDays(*net, TextOf(DayofWeekCmb));
    StoreReduction(*net,
                   {static_cast<VolumeMethod>(ReadVolMethod->currentIndex()), PHFSet->isChecked()});
    const TVolumeStyle chosen = VolumeStyleOf(StyleRd->currentIndex());
    if (std::exchange(volStyle, chosen) != chosen)
        net->CreateNetIniFileObject().WriteInteger(kSection, "VolStyle", chosen);
}

void TDataAcc::StoreWriteVolumeSettings() {
    net->dataDate = DateOf(DateWr);
    net->dataTime = TimeOf(TimeWr) >= kMinutesPerDay ? int16_t{0} : TimeOf(TimeWr);
    if (net->dataTime >= 0) net->dataTimeDisp = net->dataTime;
}

// ---- actions ----

void TDataAcc::ShowStatus(const std::string& text) {
    Panel1->setText(ShownText(text));
}

std::string TDataAcc::ChosenFile() const {
    const IniFile settings = net->CreateNetIniFileObject();
    if (!kFilePages.Holds(shownPage)) return ReadVolumeDataPath(settings, kSection, volStyle);
    return settings.ReadString(kSection, kFilePages[shownPage].key,
                               kFilePages[shownPage].usualFile);
}

std::filesystem::path TDataAcc::ChosenPath() const {
    return DataFilePath(*net, ChosenFile());
}

void TDataAcc::SelectFile() {
    StorePageSettings(Sync::No);
    IniFile settings = net->CreateNetIniFileObject();
    if (kFilePages.Holds(shownPage)) {
        FilePrompt prompt{.caption = kFilePages[shownPage].dialogTitle,
                          .folder = ChosenPath().parent_path(),
                          .name = ChosenPath().filename(),
                          .filters = {{"Comma Separated (*.csv)", {"*.csv"}}},
                          .defaultExtension = "dat",
                          .keepsContent = true,
                          .isPlainText = true};
        const auto file = Prompts().SaveFile(prompt);
        if (!file) return;
        settings.WriteString(kSection, kFilePages[shownPage].key, StoredDataFile(*net, *file));
    } else {
        std::string path = ChosenFile();
        if (!BrowseVolumeDataPath(*net, path, volStyle)) return;
        settings.WriteInteger(kSection, "VolStyle", volStyle);
        WriteVolumeDataPath(settings, kSection, volStyle, path);
    }
    if (!settings.Error().empty()) net->Host().Warn(settings.Error());
    LoadPageSettings();
}

void TDataAcc::Read() {
    if (!EntriesStand() || !ScopeIsChosen()) return;
    ShowStatus("");
    const WaitCursor busy;
    if (shownPage == ReadVolume || shownPage == Timing) return ReadScenario();
    StorePageSettings(Sync::ScenarioFollows);
    DataExchange exchange(*net, curI, curZone);
    ShowStatus((exchange.*kFilePages[shownPage].read)(ChosenPath()));
}

// Plan, day and hour come with what is read, and go with it when that is undone. The next write
// replaces what the file has under them: its date follows only a day that was typed.
void TDataAcc::ReadScenario() {
    std::optional<TWindowErrorCheck> messages;
    if (shownPage == ReadVolume) messages.emplace("Pontara Volume: Errors and Warnings", true, "");
    StorePageSettings(Sync::No); // which counts were wanted is no part of the step
    const NetworkBlock before = *net;
    const Scenario former = ScenarioNow();
    NetTrans step(*net);
    StorePageSettings(Sync::ScenarioFollows);
    DataExchange exchange(*net, curI, curZone);
    std::string outcome;
    try {
        outcome = messages ? exchange.ReadVolumes(ChosenPath(), volStyle, *messages)
                           : exchange.ReadTimings(ChosenPath());
    } catch (...) {
        step.end(); // what came before the bad record has to be worked out
        throw;
    }
    if (exchange.Records() == 0) static_cast<NetworkBlock&>(*net) = before;
    if (const int day = exchange.LastDay(); day >= 0) {
        if (!IsOfProjection(net->dataDateDisp)) net->dataDateDisp = day;
        countedDay = day;
    }
    if (exchange.Hour() >= 0)
        net->dataTimeDisp = net->dataTime = static_cast<int16_t>(exchange.Hour());
    if (ScenarioNow() != former || net->dataDateDisp != before.dataDateDisp)
        net->AddToNetworkCurChanges(NET_CHANGED_SCENARIO);
    shownScenario = ScenarioNow();
    step.end();
    ShowStatus(outcome);
}

// The page proposes the file that was read last, and a plan, or a day and an hour, but whose work
// it has there only its user knows.
bool TDataAcc::MayReplace(const DataExchange& exchange) const {
    const bool plans = shownPage == Timing;
    const std::optional<int> intersections = plans ? exchange.CountReplacedTimings(ChosenPath())
                                                   : exchange.CountReplacedVolumes(ChosenPath());
    if (intersections == 0) return true;
    std::string question = "\"" + FromDisplay(ChosenPath().filename().string()) + "\"";
    if (intersections)
        question +=
            std::string(" has other ") + (plans ? "timings" : "volumes") + " for " +
            std::to_string(*intersections) +
            (intersections == 1 ? " intersection" : " intersections") +
            (plans ? " in plan " + net->dataTiming.str()
                   : " on " + ShownDate(net->dataDate) + " at " + MinutesToHHMMStr(net->dataTime)) +
            ".\nReplace them?";
    else
        question += " holds counts, which will be read together with these volumes.\n"
                    "Add the volumes to it?";
    return Prompts().Message({.text = question,
                              .type = mtWarning,
                              .buttons = mbYes | mbNo,
                              .defaultResult = mrNo}) == mrYes;
}

void TDataAcc::Write() {
    if (!EntriesStand() || !ScopeIsChosen()) return;
    const NetworkBlock before = *net;
    StorePageSettings(Sync::ScenarioFollows);
    // The next write is proposed under the same name, day and hour, so the file must know them.
    const NetworkBlock& now = *net;
    if (std::memcmp(&now, &before, sizeof now) != 0) net->mNetworkIsChanged = true;
    ShowStatus("");
    DataExchange exchange(*net, curI, curZone);
    if (shownPage <= Timing && !MayReplace(exchange))
        return ShowStatus(shownPage == Timing ? "Write Timings, No Intersections Written."
                                              : "Write Volumes, No Intersections Written.");
    const WaitCursor busy;
    const std::string outcome =
        (exchange.*(shownPage == WriteVolume ? &DataExchange::WriteVolumes
                                             : kFilePages[shownPage].write))(ChosenPath());
    if (shownPage == Timing) // as it was written
        TimePlanCombo->setEditText(ShownText(net->dataTiming.str()));
    LoadPageSettings();
    ShowStatus(outcome);
}

// ---- the scan ----

void TDataAcc::StartScan() {
    StopScan();
    if (shownPage > Timing) return;
    if (shownPage == Timing ? scan.BeginTimings(*net, ChosenPath())
                            : scan.BeginVolumes(ChosenPath(), volStyle))
        idle.start(0);
    ContinueScan();
}

void TDataAcc::ContinueScan() {
    scan.ScanStep();
    RefreshCombos();
    if (!InScan()) StopScan();
}

void TDataAcc::StopScan() {
    idle.stop();
    scan.EndScan();
}

void TDataAcc::RefreshCombos() {
    if (!std::exchange(scan.bCombosDirty, false)) return;
    if (shownPage == Timing)
        return FillCombo(TimePlanCombo, Texts(scan.commentList, std::identity()));
    for (QComboBox* box : {TimeFrom, TimeWr})
        FillCombo(box, Texts(scan.timeList, MinutesToHHMMStr));
    FillCombo(TimeTo, Texts(scan.timeList2, MinutesToHHMMStr));
    for (QComboBox* box : {DateFrom, DateTo, DateWr})
        FillCombo(box, Texts(scan.dateList, ShownDate));
}

void OpenDataFiles(TfrmPontaraMain& main, TDataAcc::Page page) {
    if (!main.AskSaveChanges(false)) return;
    const int node = main.DoGetCurrentD() == 0 ? main.DoGetCurrentI() : 0;
    main.Kept<TDataAcc>().CallUp(*main.FLoadedNetwork, page, node);
}
