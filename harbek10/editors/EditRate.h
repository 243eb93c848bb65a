#pragma once
#include "BaseForm.h"
#include "FloatEdit.h"

class QButtonGroup;
class QFormLayout;

namespace harbek {

// What the editors of a custom trip rate and a custom pass-by rate share: the day, the period and
// the source under which it is filed, and the offer to save it on leaving.
class CustomRateForm : public TBaseForm {
public:
    void reject() override;

    NameBox *cbDOW = new NameBox, *cbPeriod = new NameBox, *cbVersion = new NameBox;
    QPushButton *btnVerSource, *btnCreate = nullptr;
    std::vector<Id> saved; // the rates that it has stored, in this order

protected:
    // for a land use, 0 for a new one
    CustomRateForm(QWidget* owner, TdmData& module, Id landUse, const std::string& name,
                   const QString& title);
    QFormLayout* FilingRows();
    QHBoxLayout* ClosingRow(const QString& saveCaption);
    // its changes count as modifications
    TFloatEdit* NumberBox(int decimals, double min, double max, double value);
    void Modified();
    bool MayChange(int64_t otherLandUses); // asks, if there are any

    virtual bool SaveRate() = 0; // false: it failed, and has said so, or the user declined
    virtual bool CanSave() { return true; }

    const Id FLandUseID;
    bool modified = false;
};

// "Create Custom Rate", for the title, category and unit of the rate that it starts from.
class TfrmEditRate : public CustomRateForm {
public:
    TfrmEditRate(QWidget* owner, TdmData& module, Id landUse, const Rate& start);

    TFloatEdit *edAvgRate, *edMinRate, *edMaxRate, *edStudies, *edStdDev, *edAvgSize, *edDistIn,
        *edDistOut, *edXmin, *edXmax, *edTmin, *edTmax, *edCoeff, *edInter, *edR2;
    QButtonGroup* rgType; // the buttons' ids are the equation types'

    // By saved rate: its average was typed after its equation, which came along from another one.
    std::map<Id, bool> onlyAverage;

private:
    Rate Entered() const; // with the boxes' decimals
    bool SaveRate() override;
    QLayout* FigureRows();
    QWidget* EquationTypes();

    Rate rate;
    bool averageTyped = false, equationTyped = false; // since a rate was saved
    bool averageLast = false;                         // it was typed after the last equation
};

} // namespace harbek
