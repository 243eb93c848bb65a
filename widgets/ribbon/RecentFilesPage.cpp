#include "RecentFilesPage.h"
#include <QHBoxLayout>
#include <QPainter>
#include <QShowEvent>
#include <QStyledItemDelegate>
#include <QTextDocument>

namespace {

enum Location { Recent, Computer, Browse };
constexpr int kPathRole = Qt::UserRole, kDescriptionRole = Qt::UserRole + 1;

class TwoLines : public QStyledItemDelegate {
public:
    TwoLines(const RibbonScheme& scheme, QObject* parent)
        : QStyledItemDelegate(parent), scheme(scheme) {}

    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override {
        return {240, 50};
    }

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        painter->save();
        if (option.state & (QStyle::State_MouseOver | QStyle::State_HasFocus))
            painter->fillRect(option.rect, scheme.hover);
        index.data(Qt::DecorationRole)
            .value<QIcon>()
            .paint(painter, QRect(option.rect.topLeft() + QPoint(8, 9), QSize(32, 32)));
        const QRect text = option.rect.adjusted(50, 6, -8, -6);
        painter->setPen(scheme.text);
        painter->drawText(text, Qt::AlignTop | Qt::AlignLeft,
                          Fit(*painter, text, index.data().toString(), Qt::ElideRight));
        painter->setPen(scheme.muted);
        const QString description = index.data(kDescriptionRole).toString();
        painter->drawText(text, Qt::AlignBottom | Qt::AlignLeft,
                          Fit(*painter, text, description, Qt::ElideMiddle));
        painter->restore();
    }

private:
    static QString Fit(const QPainter& painter, const QRect& place, const QString& text,
                       Qt::TextElideMode mode) {
        return painter.fontMetrics().elidedText(text, mode, place.width());
    }
    RibbonScheme scheme;
};

QLabel* Heading(const QString& text, const RibbonScheme& scheme, double size) {
    auto* label = new QLabel(text);
    QFont font = label->font();
    font.setPointSizeF(font.pointSizeF() * size);
    label->setFont(font);
    QPalette palette = label->palette();
    palette.setColor(QPalette::WindowText, size > 1.5 ? scheme.accent : scheme.text);
    label->setPalette(palette);
    return label;
}

} // namespace

RecentGallery::RecentGallery(RecentList& list, const QString& pictureName,
                             const RibbonScheme& scheme)
    : recent(list), picture(Picture(pictureName, scheme.icons)),
      changes(list.Changed.Subscribe([this] { Fill(); })) {
    setItemDelegate(new TwoLines(scheme, this));
    setFrameShape(QFrame::NoFrame);
    setMouseTracking(true);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    connect(this, &QListWidget::itemClicked, this,
            [this](QListWidgetItem* item) { Q_EMIT Chosen(item->data(kPathRole).toString()); });
    connect(this, &QListWidget::itemActivated, this,
            [this](QListWidgetItem* item) { Q_EMIT Chosen(item->data(kPathRole).toString()); });
    Fill();
}

void RecentGallery::Fill() {
    clear();
    for (const RecentItem& entry : recent.Items()) {
        auto* item = new QListWidgetItem(picture, QString::fromStdString(entry.caption), this);
        item->setToolTip(Qt::convertFromPlainText(QString::fromStdString(entry.hint)));
        item->setData(kPathRole, QString::fromStdString(entry.hint));
        item->setData(kDescriptionRole, QString::fromStdString(entry.description));
    }
}

RecentFilesPage::RecentFilesPage(TRecentDocumentsController& recent, const RibbonScheme& scheme)
    : bvgcLocations(new QListWidget),
      bvgcRecentDocuments(new RecentGallery(recent.RecentDocuments, "network-file", scheme)),
      bvgcRecentPaths(new RecentGallery(recent.RecentPaths, "folder", scheme)),
      bvgcCurrentFolder(new RecentGallery(recent.CurrentFolder, "folder", scheme)),
      btnBrowsePath(new QPushButton("Browse")), gbRecentDocumentsPane(new QWidget),
      gbRecentPathsPane(new QWidget) {
    setStyleSheet("RecentFilesPage,QListWidget{background:white}");
    setAttribute(Qt::WA_StyledBackground);
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins(36, 26, 28, 20);
    rows->setSpacing(18);
    rows->addWidget(Heading("Open", scheme, 2.4));
    auto* columns = new QHBoxLayout;
    columns->setSpacing(24);
    rows->addLayout(columns, 1);

    const std::pair<const char*, const char*> locations[] = {
        {"Recent", "recent"}, {"Computer", "computer"}, {"Browse", "open"}};
    for (const auto& [caption, picture] : locations) {
        auto* item = new QListWidgetItem(Picture(picture, scheme.icons), caption, bvgcLocations);
        item->setSizeHint({180, 46});
    }
    bvgcLocations->setIconSize({32, 32});
    bvgcLocations->setFrameShape(QFrame::NoFrame);
    bvgcLocations->setFixedWidth(200);
    bvgcLocations->setStyleSheet(
        QString("QListWidget::item{padding-left:8px;border:none;color:%1}QListWidget::item:hover{"
                "background:%2}"
                "QListWidget::item:selected{background:%3;color:%1}")
            .arg(scheme.text.name(), scheme.hover.name(), scheme.down.name()));
    columns->addWidget(bvgcLocations);
    auto* line = new QFrame;
    line->setFixedWidth(1);
    line->setStyleSheet("background:" + scheme.line.name());
    columns->addWidget(line);

    auto* documents = new QVBoxLayout(gbRecentDocumentsPane);
    documents->setContentsMargins(0, 0, 0, 0);
    documents->addWidget(Heading("Recent Documents", scheme, 1.3));
    documents->addWidget(bvgcRecentDocuments, 1);
    auto* paths = new QVBoxLayout(gbRecentPathsPane);
    paths->setContentsMargins(0, 0, 0, 0);
    paths->addWidget(Heading("Current Folder", scheme, 1.3));
    bvgcCurrentFolder->setFixedHeight(56);
    paths->addWidget(bvgcCurrentFolder);
    paths->addWidget(Heading("Recent Folders", scheme, 1.3));
    paths->addWidget(bvgcRecentPaths, 1);
    btnBrowsePath->setIcon(Picture("open", scheme.icons));
    btnBrowsePath->setFixedWidth(130);
    btnBrowsePath->setMinimumHeight(32);
    paths->addWidget(btnBrowsePath);
    columns->addWidget(gbRecentDocumentsPane, 1);
    columns->addWidget(gbRecentPathsPane, 1);

    connect(bvgcLocations, &QListWidget::currentRowChanged, this, &RecentFilesPage::ShowLocation);
    connect(bvgcLocations, &QListWidget::itemClicked, this, [this](QListWidgetItem* item) {
        if (bvgcLocations->row(item) == Browse) Q_EMIT BrowseFrom("");
    });
    connect(btnBrowsePath, &QPushButton::clicked, this, [this] { Q_EMIT BrowseFrom(""); });
    connect(bvgcRecentDocuments, &RecentGallery::Chosen, this, &RecentFilesPage::FileChosen);
    connect(bvgcRecentPaths, &RecentGallery::Chosen, this, &RecentFilesPage::BrowseFrom);
    connect(bvgcCurrentFolder, &RecentGallery::Chosen, this, &RecentFilesPage::BrowseFrom);
    bvgcLocations->setCurrentRow(Recent);
    setFocusProxy(bvgcRecentDocuments);
}

void RecentFilesPage::showEvent(QShowEvent* event) {
    if (!event->spontaneous()) bvgcLocations->setCurrentRow(Recent);
}

void RecentFilesPage::ShowLocation(int row) {
    gbRecentDocumentsPane->setVisible(row == Recent);
    gbRecentPathsPane->setVisible(row == Computer || row == Browse);
}
