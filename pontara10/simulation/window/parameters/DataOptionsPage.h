#pragma once
#include "SimInterval.h"
#include <functional>
#include <QWidget>

class QCheckBox;
class QComboBox;
class QGroupBox;
class QLabel;
class TCNetwork;

namespace quillon {

// Which data files take the place of the network's own volumes and timings.
class DataOptionsPage : public QWidget {
public:
    DataOptionsPage(const TCNetwork& network, const SimDataSettings& settings);

    SimDataSettings Chosen() const; // a group that is switched off keeps what it was given
    void OfferPlans(const QStringList& plans);
    void OfferDates(const QStringList& dates);

    std::function<void()> onChange = [] {}; // other files are to be read, or none

    QCheckBox *const VolDataChk, *const TimeDataChk;
    QLabel *const volDataFile, *const TimingFile;
    QComboBox *const VolStyle, *const VolDate, *const TimePlanCombo;

private:
    void AddGroup(QCheckBox* use, const char* caption, QLabel* file,
                  void (DataOptionsPage::*select)(),
                  std::initializer_list<std::pair<const char*, QComboBox*>> fields);
    void wrVolClickClick();
    void SelTimeFileClick();
    void VolStyleChange();
    void ShowFiles();

    const TCNetwork& net;
    const SimDataSettings given;
    std::string volumes, timings; // the chosen files, as settings tell them
};

} // namespace quillon
