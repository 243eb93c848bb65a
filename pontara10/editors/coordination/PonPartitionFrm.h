#pragma once
#include "SuiteDialog.h"

class IMainWindow;
class QListWidget;

// "Partition Network": how readily the signals are divided into zones.
class TfrmPartitionNetwork : public SuiteDialog {
public:
    explicit TfrmPartitionNetwork(QWidget* owner);

    void
    Show(IMainWindow& main); // after "OK" it divides the network and shows the zones on the map

    QListWidget* ListBox1;
};
