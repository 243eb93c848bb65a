#pragma once
#include <QApplication>

// Lets a benchmark open windows, without a screen. The application is never destroyed: static
// windows outlive `main`.
inline void StartWindows() {
    static int count = 1;
    static char name[] = "bench", *arguments[] = {name, nullptr};
    if (qApp) return;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    new QApplication(count, arguments);
}
