#pragma once
#include "ISimWindow.h"
#include <functional>
#include <QListWidget>

namespace quillon {

// Tells of one thing on the map as it is at the time that is shown. It knows that thing by its
// number, and outlives it.
class TInfoBoxRow {
public:
    virtual ~TInfoBoxRow() = default;
    virtual void DrawBox(QPainter& canv, const QRect& rect) const = 0;
    virtual bool IsChild(eObType ot, int id) const = 0;
    virtual int GetHeight(int def) const { return def; }
};

// The information boxes, one below the other. Delete closes the one that is selected.
class InfoBoxList : public QListWidget {
public:
    static constexpr int kWidth = 287, kDefaultHeight = 76;

    InfoBoxList();

    void Add(std::unique_ptr<TInfoBoxRow> frm);
    bool Shows(eObType ot, int id) const { return Find(ot, id) >= 0; }
    bool Close(eObType ot, int id); // false when there is none
    void CloseAll();
    const TInfoBoxRow& Box(int index) const { return *boxes.at(static_cast<std::size_t>(index)); }
    int NeededHeight() const;

    std::function<void()> onChange = [] {}; // a box has come or gone

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    int Find(eObType ot, int id) const;
    void CloseAt(int index);

    std::vector<std::unique_ptr<TInfoBoxRow>> boxes;
};

} // namespace quillon
