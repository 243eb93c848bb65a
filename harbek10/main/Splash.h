#pragma once
#include <QWidget>

namespace harbek {

// Greets for two seconds, then closes itself. It gives way to the first message, which it would
// cover.
class TfrmSplash : public QWidget {
public:
    TfrmSplash();

protected:
    void paintEvent(QPaintEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
};

} // namespace harbek
