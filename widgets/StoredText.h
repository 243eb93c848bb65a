#pragma once
#include "CodePageText.h"
#include <QString>

// Stored texts (code page 1252) as a window shows them, and back.
inline QString ShownText(std::string_view stored) {
    for (const char c : stored)
        if (static_cast<signed char>(c) < 0) return QString::fromStdString(ToDisplay(stored));
    return QString::fromLatin1(stored.data(), static_cast<qsizetype>(stored.size()));
}
inline std::string StoredText(const QString& shown) {
    return FromDisplay(shown.toStdString());
}
