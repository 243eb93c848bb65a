#include "HTMLViewer.h"
#include "CommonExceptionsUnit.h"
#include "HTMLText.h"
#include "WaitCursor.h"
#include <QClipboard>
#include <QContextMenuEvent>
#include <QDir>
#include <QGuiApplication>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>
#include <QStandardPaths>
#include <QTimer>

namespace ostrel {

constexpr const char* kFontFace = "Arial";
constexpr int kFontSize = 15, kLineStep = 10, kMostRedirections = 10;

HTMLViewer::HTMLViewer(QWidget* parent, IPageControls* controls, const QString& pages)
    : QAbstractScrollArea(parent), pageControls(controls),
      document(*this, {[this](const std::string& url, auto done) {
                           fetcher.Start({url, currentUrl}, std::move(done));
                       },
                       [this](int loaded, int total) { OnImageProgress(loaded, total); }}),
      fetcher(pages) {
    setFrameShape(NoFrame);
    viewport()->setMouseTracking(true);
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()})
        bar->setSingleStep(kLineStep);
}

HTMLViewer::~HTMLViewer() {
    inputEvents.clear();
    for (const Control& control : controlTable) delete control.window;
}

// ---- loading ----

static void KeepCopy(const QByteArray& page) {
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::CacheLocation));
    QFile copy(folder.filePath(
        QFileInfo(QCoreApplication::applicationFilePath()).completeBaseName() + ".txt"));
    if (folder.mkpath(".") && copy.open(QIODevice::WriteOnly)) copy.write(page);
}

void HTMLViewer::Navigate(const std::string& wanted) {
    std::string url = wanted; // a link's text ends with its page
    const QString address = QString::fromStdString(url);
    if (address.startsWith("Submit(", Qt::CaseInsensitive))
        return SubmitForm(std::atoi(url.c_str() + 7));
    if (!history.empty()) history.back().offset = Offset().y();

    if (QStringList{"jpg", "gif", "png"}.contains(address.section('.', -1), Qt::CaseInsensitive))
        return Show(url,
                    "<body bgcolor=ffff00><img src=\"" +
                        QByteArray::fromStdString(url).toPercentEncoding("%:/?&=+,;@") +
                        "\"></body>",
                    "");
    if (const std::size_t custom = url.find("custom://"); custom != std::string::npos) {
        if (custom + 9 < url.size()) customLink.Fire(url.substr(custom + 9));
        return;
    }
    const WaitCursor wait;
    ShowStatus("From Internet");
    const auto page = Fetch(url);
    if (!page) return;
    KeepCopy(*page);
    Show(url, *page, url);
}

std::optional<QByteArray> HTMLViewer::Fetch(std::string& url) {
    const auto ShowReadProgress = [this](qint64 read, qint64 total) {
        ShowStatus(total > 0 ? QString::asprintf("Reading %d of %d", static_cast<int>(read),
                                                 static_cast<int>(total))
                             : QString::asprintf("Reading %d", static_cast<int>(read)));
    };
    std::string referer = currentUrl;
    for (int redirections = 0; redirections <= kMostRedirections; ++redirections) {
        PageFetcher::Reply reply = fetcher.Wait({url, referer, {}, ShowReadProgress});
        if (reply.location.empty())
            return reply.body ? std::optional(reply.body->replace('\0', ' ')) : std::nullopt;
        referer = std::exchange(url, ResolveUrl(reply.location, url));
    }
    return std::nullopt;
}

void HTMLViewer::Show(const std::string& address, const QByteArray& page,
                      const std::string& baseUrl) {
    if (!baseUrl.empty()) currentUrl = baseUrl;
    history.push_back({address, page});
    LoadText({page.constData(), static_cast<std::size_t>(page.size())}, baseUrl);
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) bar->setValue(0);
    if (addressWindow) addressWindow->setText(QString::fromStdString(address));
    if (backButton) backButton->setEnabled(history.size() > 1);
}

void HTMLViewer::LoadText(std::string_view html, const std::string& baseUrl) {
    DestroyControls();
    document.Load(html, kFontFace, kFontSize, Qt::black, baseUrl);
    UpdateExtent();
}

void HTMLViewer::ShowStatus(const QString& text) {
    if (statusWindow) statusWindow->setText(text);
}

void HTMLViewer::ShowParseProgress(int done, int total) {
    ShowStatus(QString("Parsing %1 of %2").arg(done).arg(total));
}

// Of many pictures only about every tenth lays the page out anew.
void HTMLViewer::OnImageProgress(int loaded, int total) {
    int step = 1;
    while (step * 10 < total) step *= 10;
    QTimer::singleShot(0, this, [=, this] { // a resource arrives in the middle of a load
        loaded == total || loaded % step == 0 ? UpdateExtent() : viewport()->update();
        if (loaded != total)
            return ShowStatus(QString::asprintf("Loaded Image %d of %d", loaded, total));
        const auto [items, images, links, level] = document.GetCounts();
        readyText = QString::asprintf("Ready, items:%d, images:%d, links:%d, level:%d", items,
                                      images, links, level);
        ShowStatus(readyText);
    });
}

// ---- the window ----

QPoint HTMLViewer::Offset() const {
    return {horizontalScrollBar()->value(), verticalScrollBar()->value()};
}

void HTMLViewer::UpdateExtent() {
    const QSize shown = viewport()->size(),
                overflow = (document.Layout(shown.width()) - shown).expandedTo({0, 0});
    horizontalScrollBar()->setPageStep(shown.width());
    verticalScrollBar()->setPageStep(shown.height());
    horizontalScrollBar()->setMaximum(overflow.width());
    verticalScrollBar()->setMaximum(overflow.height());
    PlaceControls();
    viewport()->update();
}

void HTMLViewer::resizeEvent(QResizeEvent*) {
    UpdateExtent();
}

void HTMLViewer::scrollContentsBy(int dx, int dy) {
    viewport()->scroll(dx, dy);
}

void HTMLViewer::paintEvent(QPaintEvent* event) {
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.translate(-Offset());
    document.Paint(painter, event->rect().translated(Offset()));
}

// ---- the mouse ----

void HTMLViewer::SetHoverLink(const std::optional<std::string>& url) {
    if (std::exchange(hoverUrl, url) == url) return;
    viewport()->setCursor(url ? Qt::PointingHandCursor : Qt::ArrowCursor);
    for (const Control& control : controlTable) // they would take on the hand
        if (control.window && !control.window->testAttribute(Qt::WA_SetCursor))
            control.window->setCursor(Qt::ArrowCursor);
    viewport()->update();
    ShowStatus(url ? QString::fromStdString(*url) : readyText);
}

void HTMLViewer::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    const QPoint point = event->pos() + Offset();
    const auto link = document.HoverTest(point);
    dragAnchor = link ? std::nullopt : std::optional(point);
    document.Select({});
    viewport()->update();
    if (link) Guarded([&] { Navigate(*link); });
}

void HTMLViewer::mouseMoveEvent(QMouseEvent* event) {
    const QPoint mouse = event->pos();
    if (!(event->buttons() & Qt::LeftButton) || !dragAnchor)
        return SetHoverLink(document.HoverTest(mouse + Offset()));
    const auto follow = [](QScrollBar& bar, int at, int length) {
        bar.setValue(bar.value() + at - std::clamp(at, 0, length));
    };
    follow(*horizontalScrollBar(), mouse.x(), viewport()->width());
    follow(*verticalScrollBar(), mouse.y(), viewport()->height());
    document.Select(QRect::span(*dragAnchor, mouse + Offset()));
    viewport()->update();
}

void HTMLViewer::contextMenuEvent(QContextMenuEvent* event) {
    const QString text = document.SelectedText();
    QMenu menu;
    menu.addAction("Copy Selection")->setEnabled(!text.isEmpty());
    if (menu.exec(event->globalPos())) QGuiApplication::clipboard()->setText(text);
}

} // namespace ostrel
