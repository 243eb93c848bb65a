#include "PagePreview.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "FormPosition.h"
#include "Printer.h"
#include "Prompts.h"
#include "WheelNotch.h"
#include <cmath>
#include <QApplication>
#include <QComboBox>
#include <QHBoxLayout>
#include <QKeyEvent>
#include <QLabel>
#include <QPushButton>
#include <QScreen>

namespace {

constexpr const char* kPlace = "Preview60"; // the window's, in the settings
// as SIM_PrintPreviewZoom
constexpr const char* kZooms[] = {"To height", "To width", "50%", "100%", "150%", "200%", "400%"};
constexpr double kFactors[] = {0, 0, 0.5, 1, 1.5, 2, 4};
constexpr double kLargestImage = 1.2e8; // pixels: half a gigabyte for a plotter's sheet

} // namespace

class TReportPreview::PageView : public QWidget {
public:
    PageView(QWidget* parent, const QImage& image) : QWidget(parent), image(image) {
        setCursor(Qt::OpenHandCursor);
        setAttribute(Qt::WA_OpaquePaintEvent);
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).drawImage(rect(), image); }

private:
    const QImage& image;
};

TReportPreview::TReportPreview(QWidget* owner)
    : SuiteDialog(owner), topPanel(new QWidget(this)),
      view(new PageView(this, mReportPreviewImage)), pageLabel(new QLabel), zoomBox(new QComboBox) {
    setWindowTitle("Report Preview");
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    const QRect desktop = screen()->availableGeometry();
    resize(desktop.size().boundedTo({1400, 1000}) * 0.9);
    move(desktop.center() - rect().center());

    topPanel->setAutoFillBackground(true);
    auto* row = new QHBoxLayout(topPanel);
    row->setContentsMargins(8, 6, 8, 6);
    first = AddButton(*row, "|<", "First page", [this] { ShowPage(1); });
    previous =
        AddButton(*row, "<<", "Previous page", [this] { ShowPage(std::max(mCurShowPage - 1, 1)); });
    next = AddButton(*row, ">>", "Next page", [this] { ShowPage(mCurShowPage + 1); });
    last = AddButton(*row, ">|", "Last page", [this] { ShowPage(mPreviewMaxShowPage); });
    for (QPushButton* button : {first, previous, next, last}) button->setFixedWidth(38);
    row->addSpacing(12);
    row->addWidget(new QLabel("Zoom:"));
    row->addWidget(zoomBox);
    row->addWidget(pageLabel);
    row->addStretch();
    const auto print = [this] {
        PrintReport();
        done(mrOk);
    };
    ReplaceCommands({{"&Print", "Print all pages", print},
                     {"&Cancel", "Close without printing", [this] { done(mrCancel); }},
                     {"&Back", "Back to the settings [Esc]", [this] { done(mrRetry); }}});

    for (const char* text : kZooms) zoomBox->addItem(text);
    zoomBox->setCurrentIndex(mPreviewZoom);
    connect(zoomBox, &QComboBox::activated, this, [this](int index) {
        Guarded([&] { SetZoom(static_cast<SIM_PrintPreviewZoom>(index)); });
    });
    for (QWidget* child : findChildren<QWidget*>()) child->installEventFilter(this);
    LoadFormPosition(*this, kPlace);
}

TReportPreview::~TReportPreview() {
    SaveFormPosition(*this, kPlace);
}

QPushButton* TReportPreview::AddButton(QHBoxLayout& row, const char* caption, const QString& hint,
                                       std::function<void()> command) {
    auto* button = new QPushButton(caption);
    button->setAutoDefault(false);
    button->setToolTip(hint);
    connect(button, &QPushButton::clicked, this,
            [command = std::move(command)] { Guarded(command); });
    row.addWidget(button);
    return button;
}

void TReportPreview::ReplaceCommands(const std::vector<Command>& commands) {
    for (QPushButton* button : std::exchange(commandButtons, {})) delete button;
    for (const auto& [caption, hint, run] : commands) {
        commandButtons.push_back(
            AddButton(static_cast<QHBoxLayout&>(*topPanel->layout()), caption, hint, run));
        commandButtons.back()->installEventFilter(this);
    }
    commandButtons.front()->setDefault(true);
}

void TReportPreview::showEvent(QShowEvent* event) {
    QDialog::showEvent(event);
    if (event->spontaneous()) return; // it was only minimised
    topPanel->setGeometry(0, 0, width(), topPanel->sizeHint().height());
    SizeImage();
    Place(0, topPanel->height());
    Guarded([this] { ShowPage(1); });
}

// ---- the page's image ----

QRect TReportPreview::PageGeometry() const {
    return view->geometry();
}

void TReportPreview::SetZoom(SIM_PrintPreviewZoom zoom) {
    mPreviewZoom = zoom;
    zoomBox->setCurrentIndex(zoom);
    SizeImage();
    ShowPage(mCurShowPage);
}

QSize TReportPreview::Sheet() const {
    return ChosenPrinter().Dots();
}

void TReportPreview::SizeImage() {
    const QSize sheet = Sheet();
    const QScreen& shownOn = *screen();
    const double pageWidth =
        std::round(sheet.width() * shownOn.physicalDotsPerInchX() / PrinterChoice::dotsPerInch);
    const double pageHeight =
        std::round(sheet.height() * shownOn.physicalDotsPerInchY() / PrinterChoice::dotsPerInch);
    double factor = kFactors[mPreviewZoom];
    if (mPreviewZoom == ZOOM_TO_HEIGHT)
        factor = (height() - topPanel->height()) / std::max(pageHeight, 1.0);
    if (mPreviewZoom == ZOOM_TO_WIDTH) factor = width() / std::max(pageWidth, 1.0);
    const double density = devicePixelRatioF(); // of a scaled screen
    factor = std::min(factor,
                      std::sqrt(kLargestImage / std::max(pageWidth * pageHeight, 1.0)) / density);
    const auto length = [factor](double unscaled) {
        return std::max(static_cast<int>(std::round(unscaled * factor)), 1);
    };
    view->resize(length(pageWidth), length(pageHeight));
    mReportPreviewImage = QImage(view->size() * density, QImage::Format_RGB32);
    mReportPreviewImage.fill(Qt::white);
}

// Centred where there is room, else without a gap at any side.
static int KeepInside(int wanted, int length, int from, int to) {
    return to - from >= length ? from + (to - from - length) / 2
                               : std::clamp(wanted, to - length, from);
}

void TReportPreview::Place(int left, int top) {
    view->move(KeepInside(left, view->width(), 0, width()),
               KeepInside(top, view->height(), topPanel->height(), height()));
}

void TReportPreview::PageShown() {
    QPainter painter(&mReportPreviewImage);
    painter.drawRect(mReportPreviewImage.rect().adjusted(0, 0, -1, -1));
    view->update();
    Place(view->x(), view->y());
    const QString page = QString("Page %1").arg(mCurShowPage);
    pageLabel->setText(mPreviewMaxShowPage < kUnknownLength
                           ? page + QString(" of %1").arg(mPreviewMaxShowPage)
                           : page);
    const bool before = mCurShowPage > 1, after = mCurShowPage < mPreviewMaxShowPage;
    for (QPushButton* button : {first, previous}) button->setEnabled(before);
    for (QPushButton* button : {next, last}) button->setEnabled(after);
}

void TReportPreview::resizeEvent(QResizeEvent* event) {
    QDialog::resizeEvent(event);
    topPanel->setGeometry(0, 0, width(), topPanel->sizeHint().height());
    topPanel->raise();
    Place(view->x(), view->y());
}

// ---- keys and mouse ----

void TReportPreview::ShowEnd(int page, bool bottom) {
    if (page != mCurShowPage) ShowPage(page);
    bottom ? Place(view->x(), height() - view->height()) : Place(0, topPanel->height());
}

void TReportPreview::ScrollUp(double part) {
    if (view->y() < topPanel->height())
        Place(view->x(), view->y() + Round(part * height()));
    else if (mCurShowPage > 1)
        ShowEnd(mCurShowPage - 1, true);
}

void TReportPreview::ScrollDown(double part) {
    if (view->geometry().bottom() >= height())
        Place(view->x(), view->y() - Round(part * height()));
    else if (mCurShowPage < mPreviewMaxShowPage)
        ShowEnd(mCurShowPage + 1, false);
}

bool TReportPreview::FormKeyDown(int key) {
    const int sideways = Round(0.4 * width());
    switch (key) {
    case Qt::Key_PageUp: ScrollUp(0.8); return true;
    case Qt::Key_PageDown: ScrollDown(0.8); return true;
    case Qt::Key_Up: ScrollUp(0.4); return true;
    case Qt::Key_Down: ScrollDown(0.3); return true;
    case Qt::Key_Left: Place(view->x() + sideways, view->y()); return true;
    case Qt::Key_Right: Place(view->x() - sideways, view->y()); return true;
    case Qt::Key_End: ShowEnd(mPreviewMaxShowPage, true); return true;
    case Qt::Key_Home: ShowEnd(1, false); return true;
    case Qt::Key_Escape: done(mrRetry); return true;
    default: return false;
    }
}

void TReportPreview::wheelEvent(QWheelEvent* event) {
    event->accept();
    const int notch = WheelNotch(*event, *this);
    if (notch != 0) Guarded([&] { FormKeyDown(notch < 0 ? Qt::Key_PageDown : Qt::Key_PageUp); });
}

void TReportPreview::keyPressEvent(QKeyEvent* event) {
    bool used = false;
    Guarded([&] { used = FormKeyDown(event->key()); });
    if (!used) QDialog::keyPressEvent(event);
}

// The window sees keys before its buttons do, and before its list but for those that choose there.
bool TReportPreview::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent*>(event)->key();
        const bool chooses = QApplication::activePopupWidget() ||
                             (watched == zoomBox && (key == Qt::Key_Up || key == Qt::Key_Down));
        bool used = false;
        if (!chooses) Guarded([&] { used = FormKeyDown(key); });
        return used;
    }
    if (watched != view) return QDialog::eventFilter(watched, event);
    const auto follow = [&] {
        const QPoint to =
            view->mapToParent(static_cast<QMouseEvent*>(event)->position().toPoint()) - grabbed;
        Place(to.x(), to.y());
    };
    switch (event->type()) {
    case QEvent::MouseButtonPress:
        bDragging = true;
        grabbed = static_cast<QMouseEvent*>(event)->position().toPoint();
        return true;
    case QEvent::MouseMove:
        if (bDragging) follow();
        return true;
    case QEvent::MouseButtonRelease:
        if (std::exchange(bDragging, false)) follow();
        return true;
    default: return QDialog::eventFilter(watched, event);
    }
}
