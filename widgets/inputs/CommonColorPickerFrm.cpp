#include "CommonColorPickerFrm.h"
#include "HexagonPalette.h"
#include "QPainterDevice.h"
#include "ScreenPlace.h"
#include <QApplication>
#include <QColorDialog>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QSlider>
#include <QTabWidget>

namespace {

enum Page { tsStandard, tsCustom };

// As a page, it leaves Enter and Escape to the dialog around it.
class ColourEditor : public QColorDialog {
public:
    ColourEditor() {
        setWindowFlags(Qt::Widget);
        setOptions(NoButtons | DontUseNativeDialog);
    }

protected:
    void keyPressEvent(QKeyEvent* event) override { QWidget::keyPressEvent(event); }
};

} // namespace

TfrmColorPicker::TfrmColorPicker(const QColor& original)
    : SuiteDialog(QApplication::activeWindow(), "Color Picker"), pc(new QTabWidget),
      cpStandard(new HexagonPalette), cpCustom(new ColourEditor) {
    cpStandard->SetSelectedColor(original);
    cpCustom->setCurrentColor(original);
    pc->addTab(BuildStandardPage(), "Standard");
    pc->addTab(cpCustom, "Custom");
    connect(pc, &QTabWidget::currentChanged, this, [this] { pcChange(); });
    auto* page = new QVBoxLayout(this);
    page->addWidget(pc);
    page->addWidget(OkCancelButtons(" Ok  ", "Cancel"));
}

QWidget* TfrmColorPicker::BuildStandardPage() {
    auto* page = new QWidget;
    auto* intensity = new QSlider(Qt::Vertical);
    intensity->setRange(0, 255);
    intensity->setValue(255);
    connect(intensity, &QSlider::valueChanged, this,
            [this](int value) { cpStandard->SetIntensity(value); });
    auto* sample = new QLabel;
    sample->setFrameShape(QFrame::Box);
    sample->setFixedHeight(32);
    cpStandard->OnChange = [this, sample] {
        sample->setStyleSheet("background:" + cpStandard->SelectedColor().name());
    };
    cpStandard->OnChange();

    auto* grid = new QGridLayout(page);
    grid->addWidget(cpStandard, 0, 0, 3, 1);
    grid->addWidget(new QLabel("Intensity"), 0, 1);
    grid->addWidget(intensity, 1, 1, Qt::AlignHCenter);
    grid->addWidget(sample, 2, 1);
    grid->setColumnStretch(0, 1);
    return page;
}

void TfrmColorPicker::pcChange() {
    if (pc->currentIndex() == tsCustom)
        return cpCustom->setCurrentColor(cpStandard->SelectedColor());
    cpStandard->SetSelectedColor(cpCustom->currentColor());
    cpStandard->OnChange();
}

QColor TfrmColorPicker::Chosen() const {
    return pc->currentIndex() == tsStandard ? cpStandard->SelectedColor()
                                            : cpCustom->currentColor();
}

Colour TfrmColorPicker::PickColor(Colour original, const QPoint& windowOrigin) {
    TfrmColorPicker picker(QPainterDevice::ToColor(original));
    picker.adjustSize();
    MoveWithinScreen(picker, windowOrigin);
    if (picker.exec() != Accepted) return original;
    const QColor chosen = picker.Chosen();
    return chosen.red() | chosen.green() << 8 | chosen.blue() << 16;
}
