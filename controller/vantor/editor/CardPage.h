#pragma once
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

    void Load();
    void Save(); // leaves alone an existing card that was neither loaded nor edited; tells the user
                 // of a failure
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
};

} // namespace vantor
