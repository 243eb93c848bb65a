#pragma once
#include <QColor>
#include <QIcon>
#include <QString>

// The suite's icons are drawn in three tones, so that one drawing serves every colour scheme.
struct IconTones {
    QColor ink;    // outlines
    QColor accent; // what the icon is about
    QColor soft;   // areas

    bool operator==(const IconTones&) const = default;
};

constexpr IconTones kPlainTones{QColor(0x3f, 0x4d, 0x5a), QColor(0x17, 0x8f, 0x58),
                                QColor(0xda, 0xe6, 0xe2)};

// The icon of that name (resources/icons/NAME.svg), sharp at every size; an empty icon when there
// is none.
QIcon Picture(const QString& name, const IconTones& tones = kPlainTones);
bool HasPicture(const QString& name);
