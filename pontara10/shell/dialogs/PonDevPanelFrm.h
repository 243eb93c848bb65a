#pragma once
#include "modelATMSIntegration.h"
#include "SuiteDialog.h"

class QLabel;
class QListWidget;
class QTableWidget;
class SqlConnection;
class TfrmPontaraMain;

// A look behind the calculation, the database and the exchange, for those who know its access code:
// "AccessCode" in the section "TestPanel" of the settings. An empty one shuts it.
void OpenTestPanel(TfrmPontaraMain& main);

class TDevPanelFrm : public SuiteDialog {
public:
    TDevPanelFrm(QWidget* owner, TCNetwork& network, SqlConnection& database);
    void InitData(int NodeID);

protected:
    void mousePressEvent(QMouseEvent*) override { InitData(iNodeID); }

private:
    void StepNode(int step);
    QWidget* BuildVolumesTab();
    QWidget* BuildApproachTab();
    QWidget* BuildSqlTab(SqlConnection& database);
    QWidget* BuildExchangeTab();
    void FillBuckets();
    std::string SelectedBucket() const;

    TCNetwork& oNetwork;
    int iNodeID = 0;
    QLabel *currentNode, *lastRefresh;
    QTableWidget *memTblVolumePercentile, *memTblSatFlowBreakout;
    std::unique_ptr<TATMSIntegration> exchange;
    QListWidget* buckets;
};
