#include "SystemRegion.h"
#include "CodePageText.h"
#include "RegionalFormats.h"
#include <QLocale>
#include <QRegularExpression>

void AdoptSystemRegion() {
    const QLocale locale = QLocale::system();
    const auto separator =
        QRegularExpression("[hH]+(\\W)m").match(locale.timeFormat(QLocale::ShortFormat));
    SetRegional({.shortDate = FromDisplay(locale.dateFormat(QLocale::ShortFormat).toStdString()),
                 .timeSeparator = FromDisplay(separator.captured(1).toStdString()),
                 .amText = LowerCase(FromDisplay(locale.amText().toStdString())),
                 .pmText = LowerCase(FromDisplay(locale.pmText().toStdString())),
                 .metric = locale.language() != QLocale::C &&
                           locale.measurementSystem() == QLocale::MetricSystem});
}
