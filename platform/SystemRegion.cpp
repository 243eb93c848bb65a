#include "SystemRegion.h"
#include "CodePageText.h"
#include <QLocale>
#include <QRegularExpression>

namespace {

// "d.MM.yy" for "d.MM.yy 'г'."
std::string DateFormatOf(const QLocale& region) {
    static const QRegularExpression kWords("'[^']*'|[^\\x20-\\x7E]"), kEnd("\\s+\\W*$");
    return region.dateFormat(QLocale::ShortFormat).remove(kWords).remove(kEnd).toStdString();
}

// The usual "am" and "pm" stand where the region's own words have other letters.
std::string HalfDayText(const QString& text) {
    const std::string stored = LowerCase(FromDisplay(text.toStdString()));
    return stored.find('?') == stored.npos ? stored : std::string();
}

} // namespace

RegionalFormats FormatsOf(const QLocale& region) {
    static const QRegularExpression kSeparator("[hH]+(\\W)m");
    const auto separator = kSeparator.match(region.timeFormat(QLocale::ShortFormat));
    return {.shortDate = DateFormatOf(region),
            .timeSeparator = FromDisplay(separator.captured(1).toStdString()),
            .amText = HalfDayText(region.amText()),
            .pmText = HalfDayText(region.pmText()),
            .metric = region.language() != QLocale::C &&
                      region.measurementSystem() == QLocale::MetricSystem};
}

void AdoptSystemRegion() {
    SetRegional(FormatsOf(QLocale::system()));
}
