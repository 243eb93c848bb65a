#pragma once
#include "SuiteDialog.h"

class IMainWindow;
class QListWidget;

// "Partition Network": how readily the signals are divided into zones.
class TfrmPartitionNetwork : public SuiteDialog {
public:
    explicit TfrmPartitionNetwork(QWidget* owner);

    // after "OK" it divides the network and shows the zones on the map
    void Show(IMainWindow& main);

    QListWidget* ListBox1;
};
