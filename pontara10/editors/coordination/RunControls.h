#pragma once
#include "PonErrorMemoFrm.h"
#include "PonProgressWindow.h"
#include <filesystem>
#include <optional>
#include <QGroupBox>

class QComboBox;
class QGridLayout;
class QLineEdit;
class QRadioButton;
class TCNetwork;
class TdmOpt;

// What the dialogs of the optimisations have in common.

// A zone or the entire network. The first row of its grid is free for a narrower choice.
class ScopeBox : public QGroupBox {
public:
    ScopeBox();

    void Fill(const TCNetwork& net);         // with its zones, and the one that was chosen last
    std::string Zone() const;                // "%any%" for all
    std::string Store(TCNetwork& net) const; // the same, and the network remembers it
    // false: there is no such zone; the user has been told, and is in its box
    bool Stands(const TCNetwork& net);

    QGridLayout* grid;
    QRadioButton *ZoneRad, *NetRad;
    QComboBox* ZoneList;
};

// The window of a run, shown while it lives. Nothing else takes input meanwhile: the network holds
// trial timings.
class RunProgress : public TProgressWindow {
public:
    explicit RunProgress(QWidget* owner);
};

// Tips on phase orders. The window of findings is only taken over when there are any.
class TipsWindow : public TErrorCheckBase {
public:
    void SetFocus();

protected:
    void AddFinding(const std::string& type, int id, int node, const std::string& text) override;

private:
    std::optional<TWindowErrorCheck> window;
};

std::filesystem::path FileIn(const QLineEdit& edit);
void ShowFile(QLineEdit& edit, const std::filesystem::path& file);
// Asks about an output file that exists (see AskDeleteExisting); false leaves the user in its box.
bool ConfirmOutputFile(QLineEdit& edit, const std::string& kind);
// The list of summaries. It sets the kind in dmOpt and the prefix of the name in the box, both of
// which must outlive it.
QComboBox* SummaryKindList(TdmOpt& dmOpt, QLineEdit& file);
