#include "ApproachToolBar.h"
#include "PictureStore.h"
#include "PonApproachIds.h"
#include <QHBoxLayout>
#include <QToolButton>

namespace {
constexpr int kBarHeight = 33, kButtonSize = 25;
}

ApproachToolBar::ApproachToolBar(QWidget* parent) : QWidget(parent) {
    setObjectName(kName);
    setFixedHeight(kBarHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(4, 0, 4, 0);
    row->setSpacing(1);
    QToolButton* close = AddButton("CloseBox", "Close (ctrl + f4)");
    close->setIcon(Picture("close"));
    connect(close, &QToolButton::clicked, this, [this] {
        if (OnClose) OnClose();
    });
    const auto add = [&](int number, const QString& hint) {
        buttons[number] = AddButton(QString("SB%1").arg(number), hint);
        connect(buttons[number], &QToolButton::clicked, this, [this, number] {
            if (OnGoto) OnGoto(number);
        });
    };
    add(0, "Full Screen");
    buttons[0]->setIcon(Picture("full-screen"));
    add(5, "Edit Node Settings");
    buttons[5]->setIcon(Picture("node-settings"));
    row->addSpacing(6);
    for (int column = 1; column <= 8; ++column) {
        const int approach = ApproachIdAtColumn(column);
        add(approach, QString("Edit %1 (Ctrl+Num%2)").arg(kApproachNames[approach]).arg(approach));
        buttons[approach]->setText(kApproachNames[approach]);
    }
    row->addStretch();
}

QToolButton* ApproachToolBar::AddButton(const QString& name, const QString& hint) {
    auto* button = new QToolButton(this);
    button->setObjectName(name);
    button->setToolTip(hint);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    button->setFixedSize(kButtonSize, kButtonSize);
    layout()->addWidget(button);
    return button;
}

void ApproachToolBar::ShowApproaches(const std::function<bool(int approach)>& exists, int current) {
    for (int column = 1; column <= 8; ++column) {
        const int approach = ApproachIdAtColumn(column);
        buttons[approach]->setVisible(exists(approach));
        buttons[approach]->setDown(approach == current);
    }
}
