#include "ViewRate.h"
#include "NumberInput.h"
#include <QtWidgets>

namespace harbek {
namespace {

struct Property {
    const char *key, *field;
    std::optional<int> decimals{}; // none: a text
};

constexpr Property kProperties[] = {{"Title", "TitleName"},
                                    {"Category", "CategoryName"},
                                    {"Version Name", "VersionName"},
                                    {"Version Source", "VersionSource"},
                                    {"Day of Week", "DOWName"},
                                    {"Period", "PeriodName"},
                                    {"Units", "UnitName"},
                                    {"Average Rate", "AvgRate", 2},
                                    {"Minimum Rate", "RateMin", 2},
                                    {"Maximum Rate", "RateMax", 2},
                                    {"Average Size", "AvgSize", 0},
                                    {"Std. Deviation", "StdDev", 2},
                                    {"Distribution In", "DistIn", 0},
                                    {"Distribution Out", "DistOut", 0},
                                    {"Range Min.", "Xmin", 2},
                                    {"Range Max.", "Xmax", 2},
                                    {"Domain Min.", "Tmin", 0},
                                    {"Domain Max.", "Tmax", 0},
                                    {"Equation", "Equation"},
                                    {"Coefficient", "Coefficient", 3},
                                    {"Y-Intercept", "Intercept", 3},
                                    {"R2", "R2", 2}};

} // namespace

TfrmViewRate::TfrmViewRate(QWidget* owner, TdmData& module, Id rate)
    : TBaseForm(owner, module, "frmViewRate", "View Rate") {
    std::vector<std::vector<SqlValue>> values;
    for (const SqlRow& row : dmData.DoCreateRateList(rate))
        for (const auto& [key, field, decimals] : kProperties)
            values.push_back({key, decimals ? ShownNumber(row.Real(field), *decimals).toStdString()
                                            : row.Text(field)});
    vleMain->SetColumns({Words("Property", "Property", 35), Words("Value", "Value", 65)});
    vleMain->SetRows(MakeSqlRows({"Property", "Value"}, values));
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(vleMain);
    rows->addWidget(OkCancelButtons("OK", ""));
    setMinimumSize(300, 520);
    resize(480, vleMain->HeightFor(std::size(kProperties)) + 70);
}

} // namespace harbek
