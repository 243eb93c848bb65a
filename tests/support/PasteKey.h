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

// As LibreOffice Calc does: the text holds no more than the filled part of the marked cells,
// `places` names where each filled one stands among them.
inline void CopyInCalc(const QString& text, const QByteArray& places,
                       const QByteArray& marked = "Sheet1.A1:M9") {
    auto* copied = new QMimeData;
    copied->setText(text);
    copied->setData("application/x-libreoffice-tsvc", text.toUtf8());
    copied->setData("application/x-openoffice-sylk;windows_formatname=\"Sylk\"",
                    "ID;PCALCOOO32\n" + places + "E\n");
    copied->setData("application/x-openoffice-link;windows_formatname=\"Link\"",
                    QByteArray("soffice\0/counts.ods\0", 20) + marked + '\0');
    QApplication::clipboard()->setMimeData(copied);
}
