#include "ScreenPlace.h"
#include <QAbstractSpinBox>
#include <QComboBox>
#include <QGuiApplication>
#include <QPointer>
#include <QScreen>
#include <QScrollArea>
#include <QSlider>
#include <QStyle>
#include <QVBoxLayout>

namespace {

constexpr int kTitleBar = 32; // pixels; the real one is not known before the window shows

QRect RoomFor(const QWidget& window, const QRect& screen) {
    return window.windowType() == Qt::Popup ? screen : screen.adjusted(0, kTitleBar, 0, 0);
}

QRect MovedInto(const QRect& room, QRect place) {
    place.moveTo(std::max(std::min(place.x(), room.right() + 1 - place.width()), room.left()),
                 std::max(std::min(place.y(), room.bottom() + 1 - place.height()), room.top()));
    return place;
}

constexpr const char* kScrollsPage = "ScrollsPage";

// The wheel scrolls, and doesn't change the lists and numbers that pass below the pointer.
class WheelScrolls : public QObject {
public:
    explicit WheelScrolls(QWidget& page) : QObject(&page) {
        for (QWidget* input : page.findChildren<QWidget*>())
            if (qobject_cast<QComboBox*>(input) || qobject_cast<QAbstractSpinBox*>(input) ||
                qobject_cast<QSlider*>(input)) {
                if (input->focusPolicy() == Qt::WheelFocus) input->setFocusPolicy(Qt::StrongFocus);
                input->installEventFilter(this);
                input->setProperty(kScrollsPage, true);
            }
    }
    bool eventFilter(QObject*, QEvent* event) override {
        const bool isWheel = event->type() == QEvent::Wheel;
        if (isWheel) event->ignore(); // it goes on to the area
        return isWheel;
    }
};

} // namespace

bool ScrollsPage(const QWidget& input) {
    return input.property(kScrollsPage).toBool();
}

void MoveWithinScreen(QWidget& window, const QPoint& corner) {
    const QScreen* screen = QGuiApplication::screenAt(corner);
    const QRect room = RoomFor(window, (screen ? screen : window.screen())->availableGeometry());
    window.move(MovedInto(room, {corner, window.size()}).topLeft());
}

QWidget* Scrolling(QLayout* contents) {
    auto* area = new QScrollArea;
    auto* page = new QWidget;
    page->setLayout(contents);
    area->setWidget(page);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus);
    for (QWidget* ground : {page, area->viewport()}) ground->setAutoFillBackground(false);
    new WheelScrolls(*page);
    return area;
}

void ScrollWhatIsTooLarge(QWidget& dialog) {
    QLayout* contents = dialog.layout();
    if (!contents) return;
    dialog.ensurePolished();
    const QSize room = RoomFor(dialog, dialog.screen()->availableGeometry()).size();
    const QSize least = contents->totalMinimumSize();
    if (least == least.boundedTo(room)) return;

    const QPointer<QWidget> first = dialog.focusWidget(); // loses the focus as it moves
    QWidget* area = Scrolling(contents);
    auto* frame = new QVBoxLayout(&dialog);
    frame->setContentsMargins(0, 0, 0, 0);
    frame->addWidget(area);
    if (first) first->setFocus();
    dialog.setMinimumSize(0, 0); // where they had fixed it
    dialog.setMaximumSize(QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    constexpr int kRounding = 2; // of a screen that shows a pixel as one and a half
    const int scrollBar = dialog.style()->pixelMetric(QStyle::PM_ScrollBarExtent) + kRounding;
    dialog.resize((contents->totalSizeHint() + QSize(scrollBar, scrollBar)).boundedTo(room));
}

void KeepInSight(QWidget& window) {
    if (!window.isWindow() || window.isMaximized()) return;
    const QRect room = RoomFor(window, window.screen()->availableGeometry());
    const QSize fitting = window.size().boundedTo(room.size());
    if (fitting == window.size() && window.geometry().top() >= room.top()) return;
    window.setGeometry(MovedInto(room, {window.geometry().topLeft(), fitting}));
}

void SetLeastSize(QWidget& window, const QSize& size) {
    const QRect room = RoomFor(window, window.screen()->availableGeometry());
    window.setMinimumSize(size.boundedTo(room.size()));
}

void PlaceOnDesktop(QWidget& window, const QRect& place) {
    const QRect room = RoomFor(window, window.screen()->availableVirtualGeometry());
    window.setGeometry(MovedInto(room, {place.topLeft(), place.size().boundedTo(room.size())}));
}
