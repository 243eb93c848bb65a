#pragma once
#include <array>
#include <functional>
#include <QWidget>

class QToolButton;

// The buttons above a property sheet: close, full screen, the node, and one for each of its
// approaches.
class ApproachToolBar : public QWidget {
public:
    static constexpr char kName[] = "Panel1"; // as a child of its sheet

    explicit ApproachToolBar(QWidget* parent);

    // 0: all are on show
    void ShowApproaches(const std::function<bool(int approach)>& exists, int current);
    // 0 full screen, 5 the node, else an approach
    QToolButton& Button(int number) const { return *buttons[number]; }

    std::function<void(int number)> OnGoto;
    std::function<void()> OnClose;

private:
    QToolButton* AddButton(const QString& name, const QString& hint);
    std::array<QToolButton*, 10> buttons{};
};
