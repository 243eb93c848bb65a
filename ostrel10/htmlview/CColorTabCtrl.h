#pragma once
#include <QTabWidget>

namespace ostrel {

// Tabs whose drawing a subclass may take over: in draw mode 0 the style draws all, in 1 the
// subclass draws the tabs' faces, in 2 their borders and that of the pages too.
class COwnerTabCtrl : public QTabWidget {
public:
    explicit COwnerTabCtrl(QWidget* parent = nullptr, int drawMode = 0);

    bool SetDrawMode(int mode); // false for a mode that there isn't
    // of the band behind the tabs; invalid: the buttons' face
    void SetBkgndColor(const QColor& colour);
    virtual QColor TabBackColor(bool selected) const;
    virtual QColor TabTextColor(bool selected) const;

protected:
    virtual bool DrawsItsTabs() const { return drawMode != 0; }
    virtual void DrawItem(QPainter&, int /*tab*/, const QRect&) {}
    virtual void PaintTabBorder(QPainter&, int /*tab*/, const QRect&) {}
    virtual void PaintDisplayBorder(QPainter&, const QRect&) {}
    QColor Face() const { return palette().color(QPalette::Button); }
    QColor Background() const { return bkgndColor.isValid() ? bkgndColor : Face(); }
    void paintEvent(QPaintEvent* event) override;

private:
    class Strip;
    QColor bkgndColor;
    int drawMode;
};

enum TabLook : unsigned {
    LOOK_FLAT = 1,
    LOOK_COLOR = 2,
    LOOK_SELECTION = 4,
    LOOK_GRADIENT = 8,
    LOOK_BACKTABS = 16
};

// Tabs in shades of their background colour.
class CColorTabCtrl : public COwnerTabCtrl {
public:
    explicit CColorTabCtrl(QWidget* parent = nullptr) : COwnerTabCtrl(parent) {}

    void SetLookFlags(bool enable, unsigned flags);
    QColor TabBackColor(bool selected) const override;
    QColor TabTextColor(bool selected) const override;

protected:
    bool DrawsItsTabs() const override { return lookFlags != 0 || COwnerTabCtrl::DrawsItsTabs(); }
    void DrawItem(QPainter& painter, int tab, const QRect& box) override;
    void PaintTabBorder(QPainter& painter, int tab, const QRect& box) override;
    void PaintDisplayBorder(QPainter& painter, const QRect& box) override;

private:
    QColor Shade() const { return lookFlags & LOOK_COLOR ? Background() : Face(); }
    unsigned lookFlags = 0;
};

} // namespace ostrel
