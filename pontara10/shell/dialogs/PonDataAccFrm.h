#pragma once
#include "DataExchange.h"
#include "DataFileScan.h"
#include "PonModelBase.h"
#include "SuiteDialog.h"
#include <QTimer>
#include <QVariant>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QRadioButton;
class QTabWidget;
class TfrmPontaraMain;

// "KTDF Database Access": reads and writes volumes, timings, phasings, lanes and layout as data
// files. It keeps the places of the files in the network's side settings and its choices in the
// network. While it is idle it scans the chosen volume or timing file, so that its lists offer what
// the file holds. Closing hides it; the editor can be used beside it, whose network it follows.
class TDataAcc : public SuiteDialog, private IModelObserver {
public:
    // the numbers are stored
    enum Page { ReadVolume, WriteVolume, Timing, Phasing, Lane, Layout, Pages };

    explicit TDataAcc(QWidget* owner);

    // node 0: the network's zone, or all of it
    void CallUp(TSNetwork& network, Page page, int node);
    void SelectFile(); // of the page in front, as the next two
    void Read();
    void Write();
    bool InScan() const { return scan.InScan(); }
    void ContinueScan();

    QTabWidget* TabbedNotebook1;
    QLabel* Panel1; // what the last action did
    QRadioButton *IntRad, *ZoneRad, *NetRad;
    QComboBox *IntList, *ZoneList;
    IndexedArray<QLineEdit*, ReadVolume, Layout> ActiveFile{};
    QComboBox *StyleRd, *ReadVolMethod, *TimeFrom, *TimeTo, *DateFrom, *DateTo, *DayofWeekCmb;
    QCheckBox* PHFSet;
    QComboBox *TimeWr, *DateWr;
    QLabel* DowWr;
    QComboBox* TimePlanCombo;

protected:
    void hideEvent(QHideEvent* event) override;

private:
    // PonDataAccFrm_Layout.cpp
    void AddPage(Page page, const std::vector<QWidget*>& groups);
    QGroupBox* FileGroup(Page page);
    QGroupBox* ReadOptionsGroup();
    QGroupBox* LimitsGroup();
    QGroupBox* WriteTimeGroup();
    QWidget* PlanNameRow();
    QGroupBox* ScopeGroup();

    // the network's plan, or its date, follows the one plan or day that was typed
    enum class Sync { No, ScenarioFollows };
    void ModelChanged() override;
    void ShowScope(int node);
    void FillLists();
    bool ScopeIsChosen();
    void ChangePage(Page next);
    void ReadScenario();
    bool MayReplace(const DataExchange& exchange) const;
    void LoadPageSettings();
    void LoadVolumeSettings();
    void StorePageSettings(Sync sync);
    bool IsOfProjection(double date) const;
    void StoreReadVolumeSettings(Sync sync);
    void StoreWriteVolumeSettings();
    void ShowDayOfWeek();
    void ShowStatus(const std::string& text);
    std::string ChosenFile() const; // as the settings tell it
    std::filesystem::path ChosenPath() const;
    // plan, day and hour of what the network holds: an undo or another dialog may change them
    using Scenario = std::tuple<std::string, double, int16_t>;
    Scenario ScenarioNow() const;
    void FollowScenario();
    void StartScan();
    void StopScan();
    void RefreshCombos();

    TSNetwork* net = nullptr;
    std::filesystem::path shownFile; // of the network, as of its last change
    Scenario shownScenario;
    QVariant chosenPlace; // of the intersection
    int countedDay = -1;  // of the counts that were read last
    Page shownPage = ReadVolume;
    int curI = 0;
    std::string curZone;
    TVolumeStyle volStyle = vsCSV;
    bool bSettingUp = false;
    DataFileScan scan;
    QTimer idle;
};

void OpenDataFiles(TfrmPontaraMain& main, TDataAcc::Page page);
