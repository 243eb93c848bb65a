#include "PonPartitionFrm.h"
#include "Folders.h"
#include "MapLabels.h"
#include "NetworkPartition.h"
#include "PictureStore.h"
#include "PonMainWindow.h"
#include "RunControls.h"
#include <QBoxLayout>
#include <QDialogButtonBox>
#include <QListWidget>

namespace {

struct Strategy {
    const char* name;
    int threshold;
};
constexpr Strategy kStrategies[] = {{"One System (0)", 0},
                                    {"Divide Rarely (30)", 30},
                                    {"Divide Sometimes (50)", 50},
                                    {"Divide Often (70)", 70}};
constexpr const char *kSection = "Optimize60", *kKey = "Partition";

} // namespace

TfrmPartitionNetwork::TfrmPartitionNetwork(QWidget* owner)
    : SuiteDialog(owner, "Partition Network"), ListBox1(new QListWidget) {
    for (const Strategy& strategy : kStrategies) ListBox1->addItem(strategy.name);
    ListBox1->setCurrentRow(
        std::clamp(Settings().ReadInteger(kSection, kKey, 2), 0, ListBox1->count() - 1));
    ListBox1->setToolTip("Signals stay together where the coordinatability factor of their link "
                         "reaches this number");
    ListBox1->setSpacing(2);
    ListBox1->setSizeAdjustPolicy(QAbstractScrollArea::AdjustToContents);
    auto* title = new QLabel("Partitioning Strategy:");
    title->setBuddy(ListBox1);
    auto* sign = new QLabel;
    sign->setPixmap(Picture("message-warning").pixmap(24, 24));
    auto* warning = new QHBoxLayout;
    warning->addWidget(sign);
    warning->addWidget(new QLabel("This operation will change Zone settings!"), 1);

    auto* page = new QVBoxLayout(this);
    page->addWidget(title);
    page->addWidget(ListBox1);
    page->addLayout(warning);
    page->addWidget(OkCancelButtons());
}

void TfrmPartitionNetwork::Show(IMainWindow& main) {
    if (exec() != Accepted) return;
    Settings().WriteInteger(kSection, kKey, ListBox1->currentRow());
    {
        RunProgress progress(parentWidget());
        PartitionNet(*main.FLoadedNetwork, kStrategies[ListBox1->currentRow()].threshold, progress);
    }
    main.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
    main.GridInfoBtn(giZones);
}
