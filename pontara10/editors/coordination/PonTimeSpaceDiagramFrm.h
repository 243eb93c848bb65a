#pragma once
#include "PonChildForm.h"
#include "PonModelTypes.h"
#include "TimeSpaceRows.h"

class QBoxLayout;
class QComboBox;
class QPushButton;
class TimeSpaceView;

// The time-space diagram of a street: its signals as rows, at their distances, with time running to
// the right; between them the ways of vehicles or the green bands. How it looks is set in the
// network; the window keeps nothing of that.
class TTimeSpaceWnd : public TChildForm {
public:
    explicit TTimeSpaceWnd(IMainWindow& main);
    ~TTimeSpaceWnd() override;

    void UpdateUI() override;
    void FormPrepare(IMainWindow& main) override;
    std::string SetNodeApproachNetwork(int node, int approach, TSNetwork* network) override;
    void FormKeyDown(uint16_t& key, Shift shift) override;

    void SetShowOptions(sTSSetOpts options);
    void SetPercentile(eTSPercent percent);
    void PrintTimeSpaceWindow();

    const TimeSpaceRows& Rows() const { return rows; }
    TimeSpaceView& View() const { return *TimeSpaceBox; }

private:
    QWidget* BuildTools();
    QPushButton* AddButton(QBoxLayout& column, const QString& caption, const QString& hint,
                           std::function<void()> command);
    QComboBox* AddCombo(QBoxLayout& column, const QStringList& items, const QString& hint,
                        std::function<void(int)> chosen);
    void RebuildDiagram();
    void ShowSettings();
    void ShowFlows();
    void ShowBands();
    void ShowPercentile(eTSPercent percent);
    void Toggle(eTSSetOpt option);
    sTSSetOpts Options() const;
    bool CommandKey(uint16_t key);

    TSNetwork& net;
    TimeSpaceRows rows;
    TimeSpaceView* TimeSpaceBox;
    QComboBox *StyleCombo = nullptr, *PercentCombo = nullptr;
    QPushButton *DelayBut = nullptr, *SuperBut = nullptr, *BlockBtn = nullptr, *LegendBtn = nullptr;
};
