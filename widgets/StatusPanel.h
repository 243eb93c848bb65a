#pragma once
#include "RibbonScheme.h"
#include <QFrame>
#include <QLabel>

// The strip at the foot of a main window: a message on the left, a warning, two coordinates on the
// right.
class StatusPanel : public QFrame {
    Q_OBJECT
public:
    explicit StatusPanel(const RibbonScheme& scheme, QWidget* parent = nullptr);

    static void Show(QLabel& label, const QString& text, const QColor& colour);

    QLabel *Status, *pnlWarning, *XCoord, *YCoord;

Q_SIGNALS:
    void WarningDoubleClicked();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
};
