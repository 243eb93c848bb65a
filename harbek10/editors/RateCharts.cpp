#include "RateCharts.h"
#include <QtWidgets>

namespace harbek {
namespace {

std::vector<QPointF> Curve(double lower, double upper, int steps,
                           const std::function<double(double)>& trips) {
    std::vector<QPointF> points;
    for (int i = 0; i <= steps && lower <= upper; ++i) {
        const double size = lower + i * (upper - lower) / steps, y = trips(size);
        if (y >= 0 && std::isfinite(y)) points.emplace_back(size, y);
    }
    return points;
}

double TripsByEquation(const Rate& rate, double size) {
    if (rate.EqTypeID == kLinear) return rate.Coefficient * size + rate.Intercept;
    return rate.EqTypeID == kLogarithmic && size > 0
               ? std::exp(rate.Coefficient * std::log(size) + rate.Intercept)
               : 0;
}

QString TitleText(TdmData& data, Id title, const std::string& between) {
    return Shown(std::to_string(data.DoGetITEfromTitleID(title)) + between +
                 data.DoGetTitleName(title));
}

} // namespace

TfrmChart::TfrmChart(QWidget* owner, TdmData& module, const Rate& shown, double size)
    : TBaseForm(owner, module, "frmChart", "Rate / Equation Graph"), rate(shown) {
    Chart1->titles = {TitleText(dmData, rate.TitleID, " : "),
                      Shown("Period : " + dmData.NameOf({rate.DOWID, rate.PeriodID}))};
    Chart1->vertical.title = "Driveway Volumes";
    Chart1->horizontal.title = Shown(dmData.DoGetUnitName(rate.UnitID));
    Chart1->Add({.name = "Rate",
                 .colour = Qt::blue,
                 .penWidth = 2,
                 .mark = ChartSeries::Mark::Square,
                 .markSize = 5});
    Chart1->Add({.name = "Equation",
                 .colour = Qt::red,
                 .penWidth = 2,
                 .mark = ChartSeries::Mark::Square,
                 .markSize = 5});
    btnReDraw = Button("Redraw Graph", "Draw the sizes from the minimum to the maximum.",
                       [this] { Draw(edMin->GetValue(), edMax->GetValue()); });
    for (TFloatEdit* bound : {edMin, edMax}) bound->setMaximumWidth(100);
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Chart1, 1);
    rows->addLayout(InRow({new QLabel("Minimum"), edMin, new QLabel("Maximum"), edMax, btnReDraw,
                           nullptr, OkCancelButtons("", "&Close")}));
    setMinimumSize(650, 500);
    resize(760, 540);

    const double lower = rate.XMin >= size || rate.XMin == 0 ? size / 2 : rate.XMin,
                 upper = std::max(rate.Xmax, 2 * size);
    edMin->SetValue(lower);
    edMax->SetValue(upper);
    Draw(lower, upper);
}

void TfrmChart::Draw(double lower, double upper) {
    Chart1->series[0].points =
        Curve(lower, upper, 20, [this](double size) { return rate.AvgRate * size; });
    if (rate.HasEquation())
        Chart1->series[1].points =
            Curve(lower, upper, 50, [this](double size) { return TripsByEquation(rate, size); });
    Chart1->update();
}

TfrmStudyChart::TfrmStudyChart(QWidget* owner, TdmData& module, Id title)
    : TBaseForm(owner, module, "frmStudyChart", "Number of Studies Comparison") {
    Chart1->titles = {TitleText(dmData, title, " - "), "Number of Studies / Available Units"};
    Chart1->legendTitle = Chart1->vertical.title = "Number of Studies";
    Chart1->horizontal = {.title = "Available Units", .labels = false};
    ChartSeries& bars = Chart1->Add({.kind = ChartSeries::Kind::Bars});
    for (const SqlRow& unit : dmData.DoBuildStudyChartFields(title, dmData.FProject.DataVersion)) {
        bars.points.emplace_back(0, unit.Real("Sum"));
        bars.labels << Shown(unit.Text("Name"));
    }
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(Chart1, 1);
    rows->addWidget(OkCancelButtons("OK", ""));
    setMinimumSize(600, 350);
    resize(760, 440);
}

} // namespace harbek
