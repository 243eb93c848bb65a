#include "VantorWindow.h"
#include "PonCustMessageUnit.h"
#include <QKeyEvent>
#include <QPushButton>
#include <QTabWidget>
#include <QVBoxLayout>

namespace vantor {

VantorWindow::VantorWindow()
    : SuiteDialog(nullptr, Qt::Window), ioPage(new IoMapPage), cardPage(new CardPage) {
    setWindowTitle("Vantor");
    auto* rows = new QVBoxLayout(this);
    auto* tabs = new QTabWidget;
    tabs->addTab(ioPage, "IO Vantor");
    tabs->addTab(cardPage, "MMU Vantor");
    rows->addWidget(tabs);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(CommandButton("Save", "Write all maps, and the card of the intersection",
                                     [this] { Save(); }));
    buttons->addWidget(CommandButton("Exit", "Close the program", [this] { reject(); }));
    rows->addLayout(buttons);
}

void VantorWindow::Save() {
    ioPage->Save();
    cardPage->Save();
}

bool VantorWindow::MayExit() {
    return (!ioPage->IsModified() || MayDiscard("Discard IO Map changes and exit?", "IO Map")) &&
           (!cardPage->IsModified() ||
            MayDiscard("Discard MMU card changes and exit?", "MMU Card Map"));
}

void VantorWindow::reject() {
    if (MayExit()) SuiteDialog::reject();
}

void VantorWindow::keyPressEvent(QKeyEvent* event) {
    event->ignore(); // these two keys are all that a dialog answers
}

bool VantorWindow::MayDiscard(const char* question, const char* caption) {
    TMessageForm form({question, mtWarning, mbYes | mbNo, caption}, this);
    form.SetDefaultResult(mrNo);
    return form.exec() == mrYes;
}

} // namespace vantor
