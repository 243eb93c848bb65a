#include "InfoBoxList.h"
#include "CommonExceptionsUnit.h"
#include <QKeyEvent>
#include <QPainter>
#include <QStyledItemDelegate>

namespace quillon {

namespace {

class BoxPainter : public QStyledItemDelegate {
public:
    explicit BoxPainter(InfoBoxList& owner) : QStyledItemDelegate(&owner), list(owner) {}

    void paint(QPainter* canvas, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override {
        constexpr int kBar = 12;
        const QRect& place = option.rect;
        const bool selected = option.state & QStyle::State_Selected;
        canvas->save();
        canvas->setClipRect(place);
        canvas->fillRect(place.left() + 1, place.top() + 1, kBar - 5, place.height() - 2,
                         selected ? option.palette.color(QPalette::Active, QPalette::Highlight)
                                  : QColor(Qt::darkRed));
        QFont font = option.font;
        font.setPixelSize(11);
        canvas->setFont(font);
        canvas->setPen(option.palette.color(QPalette::Midlight));
        canvas->drawLine(place.bottomLeft() + QPoint(kBar, 0), place.bottomRight());
        canvas->setPen(option.palette.color(QPalette::Text));
        list.Box(index.row()).DrawBox(*canvas, place.adjusted(kBar, 0, -2, 0));
        canvas->restore();
    }

private:
    const InfoBoxList& list;
};

} // namespace

InfoBoxList::InfoBoxList() {
    setItemDelegate(new BoxPainter(*this));
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    setToolTip("Delete closes a box, as does another click on its vehicle or signal");
}

void InfoBoxList::Add(std::unique_ptr<TInfoBoxRow> frm) {
    const int height = frm->GetHeight(kDefaultHeight);
    boxes.push_back(std::move(frm));
    auto* item = new QListWidgetItem(this);
    item->setSizeHint({0, height});
    onChange();
    setCurrentItem(item);
    setFocus();
}

int InfoBoxList::Find(eObType ot, int id) const {
    for (int index = 0; index < std::ssize(boxes); ++index)
        if (Box(index).IsChild(ot, id)) return index;
    return -1;
}

bool InfoBoxList::Close(eObType ot, int id) {
    const int index = Find(ot, id);
    if (index >= 0) CloseAt(index);
    return index >= 0;
}

void InfoBoxList::CloseAt(int index) {
    delete takeItem(index);
    boxes.erase(boxes.begin() + index);
    onChange();
}

void InfoBoxList::CloseAll() {
    clear();
    boxes.clear();
    onChange();
}

int InfoBoxList::NeededHeight() const {
    int needed = 4;
    for (int index = 0; index < count(); ++index) needed += item(index)->sizeHint().height();
    return needed;
}

void InfoBoxList::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Delete && currentRow() >= 0)
        Guarded([this] { CloseAt(currentRow()); });
}

} // namespace quillon
