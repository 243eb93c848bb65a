#pragma once
#include "CommandBook.h"
#include "Ribbon.h"
#include "StatusPanel.h"
#include <QWidget>

// The editor's main window: the ribbon, the panel that holds the working windows, the status bar.
class TfrmPontaraMain : public QWidget {
    Q_OBJECT
public:
    explicit TfrmPontaraMain(QWidget* parent = nullptr);

private:
    void BuildRibbon();

    CommandBook commands;
    Ribbon* ribbon;
    QWidget* ChildFormPanel;
    StatusPanel* BottomPanel;
};
