#pragma once
#include "FileStamp.h"
#include "IoMap.h"
#include <optional>
#include <QWidget>
#include <vector>

class QCheckBox;
class QLineEdit;
class QPushButton;

namespace vantor {

// Edits the card of one intersection's malfunction monitor.
class CardPage : public QWidget {
public:
    CardPage();

    void Load(); // asks before changes are discarded
    // Leaves alone an existing card that was neither loaded nor edited, and replaces what another
    // window has saved only for changes, and on request. Tells the user of a failure.
    void Save();
    bool IsModified() const { return Compose() != card; }

    QLineEdit* const intersection;
    QPushButton* const load;
    std::vector<QCheckBox*> boxes; // one for each bit of the card, in their order

private:
    // In the order of the bits
    QWidget* Compatibility();
    QWidget* MinimumYellow();
    QWidget* MinimumFlash();
    QLayout* Latches();
    QCheckBox* NextBox(const QString& caption, const QString& tip);

    MmuCard Compose() const;

    MmuCard card{};              // as last loaded or saved
    std::optional<int> cardNode; // whose that is
    FileStamp stamp;             // of its file
};

} // namespace vantor
