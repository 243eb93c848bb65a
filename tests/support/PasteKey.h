#pragma once
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QtTest>

// Ctrl+V as a keyboard sends it, with a control character. QTest::keyClick would send the letter
// "v", which a field for numbers refuses.
inline void PressPaste(QWidget& target) {
    QTest::sendKeyEvent(QTest::Click, &target, Qt::Key_V, QString(QChar(0x16)),
                        Qt::ControlModifier);
}

// As LibreOffice Calc does: the text leaves out the empty cells in front, the table has all.
inline void CopyInCalc(const QString& text, const QString& table) {
    auto* copied = new QMimeData;
    copied->setText(text);
    copied->setData("application/x-libreoffice-tsvc", text.toUtf8());
    copied->setHtml("<table border=\"0\">" + table + "</table>");
    QApplication::clipboard()->setMimeData(copied);
}
