#pragma once
#include "Connectors.h"
#include "FileStamp.h"
#include <QWidget>

class QComboBox;
class QLabel;
class QLineEdit;
class QListWidget;
class QPushButton;

namespace vantor {

// Edits the I/O map file: which function each pin of a controller carries.
class IoMapPage : public QWidget {
public:
    IoMapPage();

    void Load(); // both tell the user of a failure
    void Save(); // over what another window has saved only for changes, and on request
    bool IsModified() const { return modified; }

    QComboBox *const mapType, *const mapNumber;
    QLabel* const note;
    QLineEdit* const description;
    struct Lists {
        Side side;
        QListWidget *pins, *functions;
        QPushButton *assign, *remove;
    } inputs, outputs;

private:
    QLayout* ChoiceRows();
    QLayout* ListColumns(const Lists& lists, const QString& pinsCaption,
                         const QString& functionsCaption);
    IoMap& CurrentMap();
    void ShowMap();
    void FillPins(const Lists& lists);
    void Assign(const Lists& lists);
    void Remove(const Lists& lists);
    bool SetFunction(const Lists& lists, int function); // of the selected pin, if there is one

    IoMapFile maps{};
    FileStamp stamp; // of the file as it was loaded or saved
    bool modified = false;
};

} // namespace vantor
