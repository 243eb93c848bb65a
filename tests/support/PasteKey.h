#pragma once
#include <QtTest>

// Ctrl+V as a keyboard sends it, with a control character. QTest::keyClick would send the letter
// "v", which a field for numbers refuses.
inline void PressPaste(QWidget& target) {
    QTest::sendKeyEvent(QTest::Click, &target, Qt::Key_V, QString(QChar(0x16)),
                        Qt::ControlModifier);
}
