#pragma once
#include "RibbonItem.h"
#include "RibbonScheme.h"
#include <optional>
#include <QAbstractButton>
#include <QPointer>

// A popup keeps from the button that opened it that the mouse leaves. Called before the popup
// opens, this tells the button as soon as it closes.
void TellAfterPopup(QWidget& button, QWidget& popup);

// A button of a ribbon group: the item's picture, with its caption below or beside it, or alone.
class RibbonButton : public QAbstractButton {
    Q_OBJECT
public:
    enum Look : uint8_t { Large, Small, PictureOnly };

    RibbonButton(RibbonItem* item, Look look, const RibbonScheme& scheme,
                 QWidget* parent = nullptr);

    RibbonItem* Item() const { return item; }
    Look CurrentLook() const { return look; }
    void SetLook(Look value);
    void SetScheme(const RibbonScheme& value);
    int WidthAs(Look value) const;
    QSize sizeHint() const override;
    void OpenMenu();
    void Press(); // what a click does: opens the menu of a drop-down button, triggers any other

    static constexpr int kLargeHeight = 72, kSmallHeight = 24;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    bool event(QEvent* event) override;

private:
    void Follow();
    QRect ArrowPart() const;
    // the caption of a large button, broken where both lines are shortest
    QStringList Lines() const;
    void PaintBack(QPainter& painter) const;
    void PaintArrow(QPainter& painter, QPoint centre) const;

    QPointer<RibbonItem> item;
    QString caption;
    Look look;
    RibbonScheme scheme;
    std::optional<bool> itemVisible;
    bool menuOpen = false;
};
