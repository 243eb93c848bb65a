#pragma once
#include "Event.h"
#include <QAbstractButton>
#include <QLabel>
#include <QLineEdit>
#include <QSlider>

// The panels of the ribbon and their controls. They tell their listeners by events, on the main
// thread, and only of what the user does.
namespace orvik {

using Event0 = Event<>;
template <typename T> using Event1 = Event<T>;
template <typename T, typename U> using Event2 = Event<T, U>;

// Keeps its subscriptions as long as it lives.
class Listener {
public:
    template <typename... Args, typename Handler>
    void Listen(Event<Args...>& event, Handler handler) {
        subscriptions.push_back(event.Subscribe(std::move(handler)));
    }

private:
    std::vector<Subscription> subscriptions;
};

constexpr QRect Edges(int left, int top, int right, int bottom) {
    return {left, top, right - left, bottom - top};
}

constexpr QRgb kPanelColour = qRgb(240, 240, 240);

// Its controls stand at fixed places. It begins disabled.
class SIM_Panel : public QWidget, protected Listener {
public:
    SIM_Panel(QSize size, QWidget* parent);
    QSize sizeHint() const override { return designedSize; }

protected:
    QLabel* AddLabel(const QRect& place, Qt::Alignment alignment = Qt::AlignLeft,
                     const QString& text = "");
    void mouseReleaseEvent(QMouseEvent* event) override; // on a caption it presses its button

private:
    QSize designedSize;
};

// A picture to press. Every click flips its state; with a second picture, that one shows state 1.
class BitmapButton : public QAbstractButton {
public:
    BitmapButton(QWidget* panel, const QRect& place, const QString& tip, QString picture,
                 QString pictureOfState1 = "");

    int State() const { return state; }
    void SetState(int value);
    void SetTooltipText(const QString& text);

    Event0 MouseDown, MouseUp, Clicked;
    Event1<int> Toggled;

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    QString pictures[2];
    int state = 0;
};

// For a number of at most six typed characters; what the program shows may be longer.
class SIM_Edit : public QLineEdit {
public:
    SIM_Edit(QWidget* panel, const QRect& place, const QString& tip);

    double Number() const; // the one that was set, while what is typed is none
    void SetNumber(double value);

    Event0 Committed; // by Enter, and on leaving it

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;

private:
    bool Commit(); // false for what is no number

    double given = 0;
};

class Slider : public QSlider {
public:
    Slider(QWidget* panel, const QRect& place, const QString& tip);
    Event1<int> PositionChanged;
};

} // namespace orvik
