#include "Ribbon.h"
#include <numeric>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QVBoxLayout>

namespace {

constexpr int kBandHeight = 32;

class BandButton : public QAbstractButton {
public:
    BandButton(const QString& caption, const RibbonScheme& scheme, bool file, QWidget* parent)
        : QAbstractButton(parent), scheme(scheme), file(file) {
        setText(caption);
        setAccessibleName(caption);
        setFocusPolicy(Qt::NoFocus);
        setCheckable(!file);
        setFixedHeight(kBandHeight);
    }
    QSize sizeHint() const override {
        return {fontMetrics().horizontalAdvance(text()) + (file ? 28 : 22), kBandHeight};
    }
    QSize minimumSizeHint() const override { return sizeHint(); }
    std::function<void()> doubleClicked;

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        if (isChecked()) {
            painter.setPen(Qt::NoPen);
            painter.setBrush(scheme.page);
            painter.drawRoundedRect(rect().adjusted(0, 4, 0, 8), 4, 4);
        } else if (file || underMouse()) {
            painter.fillRect(rect(), file && !underMouse() ? scheme.accent.darker(118)
                                                           : scheme.accentHover);
        }
        painter.setPen(isChecked() ? scheme.accent : scheme.onAccent);
        painter.drawText(rect().adjusted(0, isChecked() ? 2 : 1, 0, 0), Qt::AlignCenter, text());
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        if (doubleClicked) doubleClicked();
        event->accept();
    }

private:
    const RibbonScheme& scheme;
    bool file;
};

} // namespace

RibbonPage::RibbonPage(const QString& text, const RibbonScheme& colours, QWidget* parent)
    : QWidget(parent), caption(text), scheme(colours) {}

RibbonGroup* RibbonPage::AddGroup(const QString& text) {
    auto* group = new RibbonGroup(text, scheme, this);
    group->show();
    groups.push_back(group);
    return group;
}

void RibbonPage::SetScheme(const RibbonScheme& value) {
    scheme = value;
    for (RibbonGroup* group : groups) group->SetScheme(scheme);
    update();
}

void RibbonPage::Fit() {
    std::vector<RibbonGroup::Level> levels(groups.size(), RibbonGroup::Full);
    std::vector<int> widths;
    int total = 0;
    for (const RibbonGroup* group : groups) {
        widths.push_back(group->Empty() ? 0 : group->WidthAt(RibbonGroup::Full));
        total += widths.back();
    }
    using enum RibbonGroup::Level;
    constexpr bool kRare = true, kAll = false;
    constexpr std::pair<RibbonGroup::Level, bool> kSteps[] = {
        {Compact, kRare}, {Compact, kAll},      {Brief, kRare},     {PicturesOnly, kRare},
        {Brief, kAll},    {PicturesOnly, kAll}, {Collapsed, kRare}, {Collapsed, kAll}};
    for (const auto& [next, onlyRare] : kSteps) {
        // Those give way first that gain most by it: few groups change, and short captions stay.
        std::vector<std::pair<int, std::size_t>> gains;
        for (std::size_t i = 0; i < groups.size(); ++i)
            if (widths[i] > 0 && (!onlyRare || groups[i]->IsRare()))
                gains.push_back({widths[i] - groups[i]->WidthAt(next), i});
        std::stable_sort(gains.begin(), gains.end(),
                         [](const auto& a, const auto& b) { return a.first > b.first; });
        for (const auto& [gain, i] : gains) {
            if (total <= width() || gain <= 0) break;
            total -= gain;
            widths[i] -= gain;
            levels[i] = next;
        }
    }
    // The last step may have freed more than was needed: the first groups take it back, the rare
    // ones last.
    std::vector<std::size_t> order(groups.size());
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_partition(order, [this](std::size_t i) { return !groups[i]->IsRare(); });
    for (const std::size_t i : order)
        for (int wider = RibbonGroup::Full; wider < levels[i]; ++wider) {
            const int width = groups[i]->WidthAt(static_cast<RibbonGroup::Level>(wider));
            if (total + width - widths[i] > this->width()) continue;
            total += width - widths[i];
            widths[i] = width;
            levels[i] = static_cast<RibbonGroup::Level>(wider);
        }
    int left = 0;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        if (widths[i] > 0) groups[i]->SetLevel(levels[i]);
        groups[i]->move(left, 0);
        if (widths[i] == 0) groups[i]->setFixedWidth(0);
        left += widths[i];
    }
}

void RibbonPage::resizeEvent(QResizeEvent*) {
    Fit();
}

bool RibbonPage::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Polish) Fit();
    return QWidget::event(event);
}

void RibbonPage::paintEvent(QPaintEvent*) {
    QPainter(this).fillRect(rect(), scheme.page);
}

Ribbon::Ribbon(const RibbonScheme& colours, QWidget* parent)
    : QWidget(parent), scheme(colours), stack(new QStackedWidget),
      quickBar(new QuickAccessBar(scheme, this)) {
    band = new QHBoxLayout;
    band->setContentsMargins(0, 0, 4, 0);
    band->setSpacing(0);
    tabRow = new QHBoxLayout;
    tabRow->setSpacing(0);
    beside = new QHBoxLayout;
    beside->setSpacing(2);
    band->addLayout(tabRow);
    band->addStretch(1);
    band->addLayout(beside);
    band->addSpacing(10);
    band->addWidget(quickBar, 0, Qt::AlignVCenter);

    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 1);
    rows->setSpacing(0);
    rows->addLayout(band);
    rows->addWidget(stack);
    stack->setFixedHeight(RibbonGroup::kHeight);
    setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
    connect(quickBar, &QuickAccessBar::ShownItemsChanged, this, &Ribbon::LayoutChanged);
}

RibbonPage* Ribbon::AddTab(const QString& caption, int position) {
    if (position < 0 || position > static_cast<int>(pages.size()))
        position = static_cast<int>(pages.size());
    auto* page = new RibbonPage(caption, scheme, stack);
    auto* tab = new BandButton(caption, scheme, false, this);
    connect(tab, &QAbstractButton::clicked, this, [this, page] {
        SetMinimized(false);
        SetActiveTab(page);
    });
    tab->doubleClicked = [this] { SetMinimized(!minimized); };
    pages.insert(pages.begin() + position, page);
    tabs.insert(tabs.begin() + position, tab);
    tabRow->insertWidget(position + (fileButton ? 1 : 0), tab);
    stack->addWidget(page);
    if (pages.size() == 1) SetActiveTab(page);
    return page;
}

void Ribbon::RemoveTab(RibbonPage* page) {
    const auto found = std::find(pages.begin(), pages.end(), page);
    if (found == pages.end()) return;
    const auto at = found - pages.begin();
    const bool active = page == ActiveTab();
    delete tabs[static_cast<std::size_t>(at)];
    tabs.erase(tabs.begin() + at);
    pages.erase(found);
    delete page;
    if (active && !pages.empty()) SetActiveTab(pages.front());
}

RibbonPage* Ribbon::ActiveTab() const {
    return static_cast<RibbonPage*>(stack->currentWidget());
}

void Ribbon::SetActiveTab(RibbonPage* page) {
    stack->setCurrentWidget(page);
    for (std::size_t i = 0; i < pages.size(); ++i) tabs[i]->setChecked(pages[i] == page);
}

void Ribbon::SetFileButton(const QString& caption, std::function<void()> open) {
    delete fileButton;
    fileButton = new BandButton(caption, scheme, true, this);
    tabRow->insertWidget(0, fileButton);
    connect(fileButton, &QAbstractButton::clicked, this, [open = std::move(open)] { open(); });
}

void Ribbon::SetFileButton(const QString& caption, QMenu* menu) {
    SetFileButton(caption, [this, menu] {
        TellAfterPopup(*fileButton, *menu);
        menu->exec(fileButton->mapToGlobal(QPoint(0, fileButton->height())));
    });
}

void Ribbon::AddBesideTabs(QWidget* widget) {
    beside->addWidget(widget, 0, Qt::AlignVCenter);
}

void Ribbon::SetScheme(const RibbonScheme& value) {
    scheme = value;
    for (RibbonPage* page : pages) page->SetScheme(scheme);
    quickBar->SetScheme(scheme);
    update();
}

void Ribbon::SetMinimized(bool value) {
    if (minimized == value) return;
    minimized = value;
    stack->setVisible(!minimized);
    Q_EMIT LayoutChanged();
}

QString Ribbon::Layout() const {
    return QString(minimized ? "1" : "0") + ';' + quickBar->ShownItems().join(',');
}

void Ribbon::SetLayout(const QString& layout) {
    const qsizetype cut = layout.indexOf(';');
    if (cut < 0) return;
    SetMinimized(layout.left(cut) == "1");
    quickBar->SetShownItems(layout.mid(cut + 1).split(',', Qt::SkipEmptyParts));
}

std::vector<QAbstractButton*> Ribbon::BandButtons() const {
    std::vector<QAbstractButton*> buttons;
    if (fileButton) buttons.push_back(fileButton);
    buttons.insert(buttons.end(), tabs.begin(), tabs.end());
    for (RibbonButton* button : quickBar->Buttons()) buttons.push_back(button);
    return buttons;
}

std::vector<QAbstractButton*> Ribbon::PageButtons() const {
    std::vector<QAbstractButton*> buttons;
    if (const RibbonPage* page = ActiveTab())
        for (const RibbonGroup* group : page->Groups())
            for (RibbonButton* button : group->Buttons()) buttons.push_back(button);
    return buttons;
}

void Ribbon::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), scheme.line); // shows as the line below the page
    painter.fillRect(0, 0, width(), kBandHeight, scheme.accent);
}
