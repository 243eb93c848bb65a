#include "PonMainFrm.h"
#include <QVBoxLayout>

TfrmPontaraMain::TfrmPontaraMain(QWidget* parent)
    : QWidget(parent), commands(this), ribbon(new Ribbon(RibbonScheme::Green(), this)), ChildFormPanel(new QWidget(this)),
      BottomPanel(new StatusPanel(ribbon->Scheme(), this)) {
    setWindowTitle("Pontara 10");
    setMinimumSize(805, 500);
    resize(1403, 779);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(0);
    rows->addWidget(ribbon);
    rows->addWidget(ChildFormPanel, 1);
    rows->addWidget(BottomPanel);
    BuildRibbon();
}

void TfrmPontaraMain::BuildRibbon() {
    ribbon->SetFileButton("File", [] {});
    RibbonPage* page = nullptr;
    for (const GroupInfo& info : RibbonGroups()) {
        if (!page || page->Caption() != info.tab) page = ribbon->AddTab(info.tab);
        RibbonGroup* group = page->AddGroup(info.caption);
        for (const GroupEntry& entry : info.entries) group->Add(commands.Item(entry.item), entry.look);
        if (info.launcher) group->SetLauncher(commands.Item(info.launcher));
    }
    for (const QuickItem& quick : QuickItems()) ribbon->QuickBar().Add(commands.Item(quick.item), quick.shown);
}
