#pragma once
#include "RibbonButton.h"

// A captioned group of a ribbon page. It gives way in steps when the window gets narrow; a small
// item takes a third of the height, so three stand in a column.
class RibbonGroup : public QWidget {
    Q_OBJECT
public:
    enum Level : uint8_t {
        Full,         // as designed
        Compact,      // the small buttons without their captions
        Brief,        // only the first large button stays large
        PicturesOnly, // all buttons small, without captions
        Collapsed     // one button that opens the group
    };

    RibbonGroup(const QString& caption, const RibbonScheme& scheme, QWidget* parent);

    RibbonButton* Add(RibbonItem* item, RibbonButton::Look look = RibbonButton::Small);
    void AddWidget(QWidget* widget, bool fullHeight = false); // anything that shows itself
    void SetLauncher(RibbonItem* item);                       // the small button beside the caption
    void SetScheme(const RibbonScheme& value);

    // seldom used: its buttons lose their captions before those of the others
    void SetRare(bool value) { rare = value; }
    bool IsRare() const { return rare; }

    const QString& Caption() const { return caption; }
    int WidthAt(Level level) const;
    void SetLevel(Level value);
    Level CurrentLevel() const { return level; }
    std::vector<RibbonButton*> Buttons() const; // those that can be clicked now
    bool Empty() const;                         // nothing in it is visible

    static constexpr int kCaptionHeight = 18,
                         kHeight = 4 + RibbonButton::kLargeHeight + kCaptionHeight + 2;

protected:
    void paintEvent(QPaintEvent* event) override;
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    struct Entry {
        QWidget* widget;
        RibbonButton* button; // null for a foreign widget
        RibbonButton::Look look;
    };
    struct Place {
        const Entry* entry;
        RibbonButton::Look look;
        QRect rect;
    };

    std::vector<Place> LayOut(Level level, int& width) const;
    void Arrange(Level level);
    void OpenCollapsed();
    int CaptionWidth() const;

    QString caption;
    RibbonScheme scheme;
    Level level = Full;
    bool rare = false;
    std::vector<Entry> entries;
    QWidget* body;             // moves into a popup while the group is collapsed
    RibbonItem* collapsedItem; // stands for the whole group
    RibbonButton* collapsedButton;
    QAbstractButton* launcher = nullptr;
    QPointer<QWidget> popup;
};
