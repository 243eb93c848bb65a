#pragma once
#include "BaseForm.h"
#include "Chart.h"
#include "FloatEdit.h"

namespace harbek {

// "Rate / Equation Graph": the trips of a rate and of its equation over sizes around that of the
// land use.
class TfrmChart : public TBaseForm {
public:
    TfrmChart(QWidget* owner, TdmData& module, const Rate& shown, double size);

    Chart* Chart1 = new Chart;
    TFloatEdit *edMin = new TFloatEdit(0, 0, 99999999.9), *edMax = new TFloatEdit(0, 0, 99999999.9);
    QPushButton* btnReDraw;

private:
    void Draw(double lower, double upper);

    const Rate rate;
};

// "Number of Studies Comparison": how many studies stand behind a title's rates in each unit, in
// the project's version.
class TfrmStudyChart : public TBaseForm {
public:
    TfrmStudyChart(QWidget* owner, TdmData& module, Id title);

    Chart* Chart1 = new Chart;
};

} // namespace harbek
