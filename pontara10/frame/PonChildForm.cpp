#include "PonChildForm.h"
#include "PonMainWindow.h"
#include <QEvent>

TChildForm::TChildForm(IMainWindow& main) : QWidget(main.ChildFormPanel), Main(main) {
    hide();
    if (QWidget* panel = parentWidget()) {
        panel->installEventFilter(this);
        setGeometry(panel->rect());
    }
}

void TChildForm::FormKeyDown(uint16_t&, Shift) {}
void TChildForm::FormKeyUp(uint16_t&, Shift) {}
void TChildForm::FormKeyPress(char&) {}
void TChildForm::SaveData() {}

void TChildForm::SetAlign(TAlign value) {
    align = value;
    if (align == alClient && parentWidget()) setGeometry(parentWidget()->rect());
}

bool TChildForm::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::Resize && watched == parentWidget() && align == alClient &&
        !isWindow())
        setGeometry(parentWidget()->rect());
    return QWidget::eventFilter(watched, event);
}
