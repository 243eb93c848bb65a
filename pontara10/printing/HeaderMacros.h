#pragma once
#include <filesystem>
#include <QString>
#include <vector>

// The texts above and below a page hold names such as %date%, which stand for values.

// What these texts can tell of a network.
struct HeaderVariables {
    std::filesystem::path filename;
    QString description, alternative, analyst, planId;
    int32_t dataDate = 0;  // day number; not positive: not set
    int32_t dataTime = -1; // minutes after midnight; negative: not set
};

struct HeaderMacro {
    const char* name; // "%date%"
    QString value;
    bool operator==(const HeaderMacro&) const = default;
};
using HeaderMacros = std::vector<HeaderMacro>;

HeaderMacros NetworkMacros(const HeaderVariables& network); // with today's %date%

enum class MacroPlaces { First, All };
QString ExpandMacros(QString text, const HeaderMacros& macros, Qt::CaseSensitivity letters,
                     MacroPlaces places = MacroPlaces::First);
