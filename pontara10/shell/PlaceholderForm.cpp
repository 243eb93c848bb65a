#include "PlaceholderForm.h"
#include "PonMainWindow.h"
#include <QLabel>
#include <QVBoxLayout>

static QString TitleOf(eChildWindow kind) {
    if (kind >= cwHCM2010AutoForm && kind <= cwHCM2010TWSCPedForm) return "HCM 2010 analysis";
    if (kind >= cwHCM6thAutoForm && kind <= cwDXHCM6thAuto) return "HCM 6th Edition analysis";
    switch (kind) {
    case cwMap: return "Map View";
    case cwLane: return "Lane Settings";
    case cwVolume: return "Volume Settings";
    case cwTiming: return "Timing Settings";
    case cwPhase: return "Phasing Settings";
    case cwSimulate: return "Simulation Settings";
    case cwDetector: return "Detection Settings";
    case cwTimeSpace: return "Time-Space Diagram";
    case cwNodeEdit: return "Node Settings";
    default: return "This window";
    }
}

PlaceholderForm::PlaceholderForm(IMainWindow& main, eChildWindow kind) : TChildForm(main), kind(kind), text(new QLabel) {
    setAutoFillBackground(true);
    setBackgroundRole(kind == cwMap ? QPalette::Base : QPalette::Window);
    auto* column = new QVBoxLayout(this);
    text->setAlignment(Qt::AlignCenter);
    text->setWordWrap(true);
    text->setEnabled(false);
    text->setText(TitleOf(kind) + " is not part of this version.");
    column->addWidget(text);
}

void PlaceholderForm::FormPrepare(IMainWindow& main) {
    SetNodeApproachNetwork(main.DoGetCurrentI(), main.DoGetCurrentD(), main.FLoadedNetwork);
    main.DoSetCurFormType(kind);
}

std::string PlaceholderForm::SetNodeApproachNetwork(int newNode, int approach, TSNetwork*) {
    if (newNode == 0 || kind == cwMap) return {};
    node = newNode;
    SetAlign(approach > 0 ? alNone : alClient);
    Main.FChildFormIsFullScreen = approach <= 0;
    if (Align() == alNone) setGeometry(0, 0, 360, parentWidget()->height());
    return {};
}

void PlaceholderForm::FormKeyDown(uint16_t& key, Shift) {
    if (key != Key::Escape || kind == cwMap) return;
    key = Key::None;
    Main.DoOpenPropertyForm(cwMap, -1, 0, true, fvSidePanel);
}
