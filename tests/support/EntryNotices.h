#pragma once
#include <memory>
#include <QApplication>
#include <QLabel>

// What a box of the suite has said of what was typed into it, once.
inline std::string Told() {
    QApplication::processEvents();
    for (QWidget* widget : QApplication::allWidgets())
        if (widget->objectName() == "EntryNotice" && widget->isVisible())
            return std::unique_ptr<QLabel>(static_cast<QLabel*>(widget))->text().toStdString();
    return {};
}
