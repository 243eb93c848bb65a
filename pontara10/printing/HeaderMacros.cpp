#include "HeaderMacros.h"
#include "Dates.h"
#include "PonGrapHelpUnit.h"
#include "StoredText.h"

HeaderMacros NetworkMacros(const HeaderVariables& network) {
    return {{"%date%", ShownText(DateToDisplayText(false, Now()))},
            {"%filename%", QString::fromStdString(network.filename.string())},
            {"%description%", network.description},
            {"%alternative%", network.alternative},
            {"%analyst%", network.analyst},
            {"%data_time%",
             network.dataTime < 0 ? QString() : ShownText(MinutesToTimeStr(network.dataTime))},
            {"%data_date%", network.dataDate <= 0
                                ? QString()
                                : ShownText(DateToDisplayText(false, network.dataDate))},
            {"%planid%", network.planId},
            {"%short_filename%", QString::fromStdString(network.filename.filename().string())}};
}

QString ExpandMacros(QString text, const HeaderMacros& macros, Qt::CaseSensitivity letters,
                     MacroPlaces places) {
    for (const auto& [name, value] : macros) {
        const QLatin1String macro(name);
        if (places == MacroPlaces::All)
            text.replace(macro, value, letters);
        else if (const qsizetype at = text.indexOf(macro, 0, letters); at >= 0)
            text.replace(at, macro.size(), value);
    }
    return text;
}
