#pragma once
#include "CycleChoice.h"
#include "SuiteDialog.h"

class QComboBox;
class QLabel;
class TdmOpt;
class TStringGrid2;

// "Select Cycle Lengths": what each cycle that was tried gives, for one zone or all. It opens on
// the program's own choice; "OK" applies the user's. The candidates must outlive it.
class TCycleSelectWnd : public SuiteDialog {
public:
    TCycleSelectWnd(QWidget* owner, TSNetwork& network, TdmOpt& dmOpt, const CycleCandidates& tried,
                    std::string zone);

    void accept() override;

    TStringGrid2* Grd;
    QComboBox* ZoneCmb;
    QLabel* Label1;

private:
    void BuildGrid();
    QLayout* BuildZoneChoice();
    void SelectZone();
    void UpdateSelection();
    void FillMOERow(int row, const TZoneMOEInfo& moe, const std::string& cycle);
    const TZoneMOEInfo& MeasuresOf(int candidate) const; // of the zone shown
    QString SignalsWithoutDelay() const;
    int NumCycs() const { return static_cast<int>(candidates.size()); }

    TSNetwork& net;
    const CycleCandidates& candidates;
    const std::string curZone;
    ZoneChoices curCycs, mixedCycs;
    int selZone = -1; // "(all)"
    bool filling = false;
};
