#include "NumberTexts.h"
#include "PonBackgroundFrm.h"
#include "PonBingInteractionFrm.h"
#include "PonBingRegionFrm.h"
#include "PonNetworkSUnit.h"
#include "StoredText.h"
#include <QtWidgets>

namespace {

enum RegionColumn { kHideColumn = 5, kRefreshColumn, kRemoveColumn };
constexpr int kLongestName = 20;

} // namespace

QWidget* TBackgroundWnd::BuildRegionsPage() {
    const auto setAll = [this](uint8_t BingRegion::*flag, bool value) {
        ChangeRegions([&] {
            for (BingRegion& region : mBackgroundWndNet.BingRegions) region.*flag = value;
        });
    };
    auto* buttons = new QVBoxLayout;
    buttons->addWidget(CommandButton("Create Bing Region",
                                     "Select map points that define a Bing area.",
                                     [this] { GetMapButtonClick(); }));
    buttons->addWidget(
        CommandButton("Show All", "Draw all regions", [=] { setAll(&BingRegion::hidden, false); }));
    buttons->addWidget(CommandButton("Hide All", "Draw none of the regions",
                                     [=] { setAll(&BingRegion::hidden, true); }));
    buttons->addWidget(CommandButton("Remove All", "Take all regions off the list", [=] {
        if (Confirmed("Deleting all defined regions. Are you sure?"))
            setAll(&BingRegion::used, false);
    }));
    buttons->addWidget(CommandButton("Clear Cache",
                                     "Delete the tiles that are kept for all networks",
                                     [this] { btnClearClick(); }));
    buttons->addStretch();

    edName = new QLineEdit;
    edName->setMaxLength(kLongestName);
    edName->setToolTip("Change the user name given to the current Bing region.");
    buttons->addWidget(new QLabel("Bing Region Name"));
    buttons->addWidget(edName);
    connect(edName, &QLineEdit::textEdited, this, [this] { StoreRegionName(); });
    connect(qApp, &QApplication::focusChanged, this,
            [this](const QWidget* left, const QWidget* entered) {
                if (left == edName || entered == edName)
                    SetStatus(entered == edName ? "Edit region name. (Maximum characters is 20)"
                                                : "");
            });
    connect(mBingRegionGrid, &QTableWidget::currentCellChanged, this, [this] { ShowRegionName(); });

    auto* page = new QWidget;
    auto* sides = new QHBoxLayout(page);
    sides->addWidget(mBingRegionGrid, 1);
    sides->addLayout(buttons);
    return page;
}

void TBackgroundWnd::FillBingRegionGrid() {
    auto& regions = mBackgroundWndNet.BingRegions;
    const int current = mBingRegionGrid->currentRow();
    mBingRegionGrid->setRowCount(0);
    for (int slot = 0, row = 0; slot < std::ssize(regions.items); ++slot) {
        const BingRegion shown = regions[slot];
        if (!shown.used) continue;
        SetTexts(*mBingRegionGrid, row,
                 {shown.name, FloatToStrFixed(4, shown.corner1.Latitude),
                  FloatToStrFixed(4, shown.corner1.Longitude),
                  FloatToStrFixed(4, shown.corner2.Latitude),
                  FloatToStrFixed(4, shown.corner2.Longitude)});
        mBingRegionGrid->item(row, 0)->setData(Qt::UserRole, slot);

        BingRegion* region = &regions[slot];
        const auto refresh = [=, this] { ChangeRegions([&] { EraseTiles(AreaOf(*region)); }); };
        const auto remove = [=, this] {
            if (Confirmed("Are you sure you want to remove the Bing region named " +
                          region->name.str() + "?"))
                ChangeRegions([&] { region->used = false; });
        };
        SetCheckBox(*mBingRegionGrid, row, kHideColumn, shown.hidden,
                    [=, this] { ChangeRegions([&] { region->hidden = !region->hidden; }); });
        mBingRegionGrid->setCellWidget(row, kRefreshColumn,
                                       CommandButton("Refresh", "Fetch its tiles again", refresh));
        mBingRegionGrid->setCellWidget(row++, kRemoveColumn,
                                       CommandButton("Remove", "Take it off the list", remove));
    }
    mBingRegionGrid->setCurrentCell(current < mBingRegionGrid->rowCount() ? current : -1, 0);
    ShowRegionName();
    SetStatus("");
}

void TBackgroundWnd::ChangeRegions(const std::function<void()>& change) {
    ChangeFiles(change);
    FillBingRegionGrid();
}

int TBackgroundWnd::CurrentSlot() const {
    const QTableWidgetItem* first = mBingRegionGrid->item(mBingRegionGrid->currentRow(), 0);
    return first ? first->data(Qt::UserRole).toInt() : -1;
}

void TBackgroundWnd::ShowRegionName() {
    const int slot = CurrentSlot();
    edName->setEnabled(slot >= 0);
    edName->setText(slot >= 0 ? ShownText(mBackgroundWndNet.BingRegions[slot].name.str())
                              : QString());
}

void TBackgroundWnd::StoreRegionName() {
    if (CurrentSlot() < 0) return;
    mBackgroundWndNet.BingRegions[CurrentSlot()].name = StoredText(edName->text());
    mBingRegionGrid->item(mBingRegionGrid->currentRow(), 0)->setText(edName->text());
}

void TBackgroundWnd::GetMapButtonClick() {
    if (TBingRegionForm(this, mBackgroundWndNet).exec() == Accepted) accept();
}

void TBackgroundWnd::btnClearClick() {
    const char* question = "This will remove the cached Bing Aerials for all Pontara files. "
                           "Required images will be automatically "
                           "downloaded as needed.    Are you sure?";
    if (Confirmed(question, mtWarning)) ChangeRegions(ClearTileCache);
}
