#include "IntersectionView.h"
#include "IntersectionTypes.h"
#include "PictureStore.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QHeaderView>
#include <QTreeWidget>
#include <QVBoxLayout>

namespace ostrel {

namespace {

class Row : public QTreeWidgetItem {
public:
    explicit Row(const Intersection& shown)
        : intersection(shown.weak_from_this()), id(shown.id.value), name(shown.GetName()) {
        for (const int column : {0, 1, 2}) setBackground(column, Qt::white);
        setText(0, QString::number(id));
        setText(1, ShownText(name));
        setToolTip(1, "<p>" + text(1).toHtmlEscaped() + "</p>");
        for (const auto& [type, text, picture] : kIntersectionTypes) {
            if (shown.type.Differs(type)) continue;
            typeOrder = type;
            setIcon(2, Picture(picture));
            setToolTip(2, text);
        }
    }

    bool operator<(const QTreeWidgetItem& other) const override {
        return CompareRows(static_cast<const Row&>(other)) < 0;
    }

    const std::weak_ptr<const DomainObject> intersection;

private:
    std::strong_ordering CompareRows(const Row& other) const {
        switch (treeWidget()->sortColumn()) {
        case 0: return id <=> other.id;
        case 1: return name <=> other.name;
        default: return typeOrder <=> other.typeOrder;
        }
    }

    const int32_t id;
    const std::string name;
    int typeOrder = -1;
};

} // namespace

IntersectionView::IntersectionView(COstrelDoc& doc, QWidget* parent)
    : DocView(doc, parent), list(new QTreeWidget) {
    list->setHeaderLabels({"ID", "Intersection", "Type"});
    list->setRootIsDecorated(false);
    list->setFrameShape(QFrame::NoFrame);
    list->setAllColumnsShowFocus(true);
    list->setStyleSheet("QTreeView{background:#f1f1f1} QTreeView::item{padding:2px 0}");
    QHeaderView& titles = *list->header();
    titles.setStretchLastSection(false);
    titles.setSectionsMovable(false);
    titles.setSectionResizeMode(QHeaderView::ResizeToContents);
    titles.setSectionResizeMode(1, QHeaderView::Stretch);
    titles.setSortIndicator(-1, Qt::AscendingOrder); // the study's order until a title is clicked
    list->setSortingEnabled(true);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(list);
    setFocusProxy(list);
    connect(list, &QTreeWidget::currentItemChanged, this, [this] { OnGridSelChanged(); });
}

void IntersectionView::FillList() {
    const QSignalBlocker quiet(list);
    list->clear();
    for (const Intersection& intersection : document.GetStudy()->intersections) {
        auto* row = new Row(intersection);
        list->addTopLevelItem(row);
        if (&intersection == document.GetCurrentIntersection()) list->setCurrentItem(row);
    }
}

void IntersectionView::OnGridSelChanged() {
    const auto* row = static_cast<const Row*>(list->currentItem());
    if (!row) return;
    Intersection* chosen = document.GetStudy()->intersections.FindIf(
        [row](const Intersection& each) { return &each == row->intersection.lock().get(); });
    if (!chosen || chosen == document.GetCurrentIntersection()) return;
    const WaitCursor wait;
    document.SetCurrentIntersection(this, chosen);
}

} // namespace ostrel
