#include "SheetDialog.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "IconStrip.h"
#include "PonNetworkSUnit.h"
#include "SheetGrid.h"
#include <QKeyEvent>
#include <QScreen>

SheetDialog::SheetDialog(QWidget* owner, const QString& title, TSNetwork& network)
    : SuiteDialog(owner, title), net(network), prop(new TPropSheet(this)) {
    prop->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored); // FillSheet says what it needs
    prop->SetPicHeight(kStripIconSize);
    prop->SetDefaultColWidth(MulDiv(48, logicalDpiX(), 96));
    prop->OnCopyPic = [](const QRect& place, QPainter& canvas, int picture) {
        DrawStripIcon(canvas, place, picture, true, QPainter::CompositionMode_SourceOver);
    };
    prop->OnPostChange = [this](int col, int row, int value, const std::string& text) {
        Guarded([&] { PostChange(col, row, {value, text}); });
        Guarded([&] { FillSheet(); });
    };
}

SheetCell SheetDialog::CellOf(int col) const {
    return {net,
            nullptr,
            col,
            prop->GetColApproachId(col),
            prop->GetColDirection(col),
            prop->GetColParameter(col)};
}

void SheetDialog::FillSheet() {
    {
        const TSheetSetUp setUp(*prop);
        SetColumns(*prop, Columns());
        rows = Rows();
        SetRows(*prop, rows, net.mIsMetric);
        FillCells(*prop, rows, [this](int col) { return CellOf(col); });
    }
    // The dialog grows with its sheet as far as a screen allows.
    const QSize room = screen()->availableSize() * 0.7;
    const int height = std::min(prop->ExternalHeight(), room.height());
    prop->setMinimumSize(std::min(prop->ExternalWidth(height), room.width()), height);
}

void SheetDialog::PostChange(int col, int row, const Entry& entry) {
    const SheetRow setting = rows.at(static_cast<size_t>(row - 1));
    const SheetCell cell = CellOf(col);
    if (setting.Applies(cell)) setting.store(cell, entry);
}

QPushButton* SheetDialog::SheetButton(const QString& caption, const QString& tip,
                                      std::function<void()> command) {
    return CommandButton(caption, tip, [this, command = std::move(command)] {
        prop->PostInput();
        command();
        FillSheet();
        prop->setFocus(); // which shows a cell ready for typing
    });
}

void SheetDialog::keyPressEvent(QKeyEvent* event) {
    const uint16_t key = KeyCodeOf(*event);
    if (key == Key::F10 || (key == Key::Enter && ShiftOf(*event) == Qt::ControlModifier))
        return prop->PostInput();
    SuiteDialog::keyPressEvent(event);
}

void SheetDialog::done(int result) {
    prop->PostInput();
    SuiteDialog::done(result);
}
