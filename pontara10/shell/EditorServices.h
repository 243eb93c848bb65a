#pragma once
#include "ShellServices.h"

class TfrmPontaraMain;

// The shell's answers to what working windows ask of the libraries above them.
class EditorServices : public IShellServices {
public:
    explicit EditorServices(TfrmPontaraMain& window) : main(window) {}

    bool ShowCoordinatability(LinkPlace link, bool naturalCycles) override;
    void ShowTimingExchange(TimingExchange way, const std::string& caller) override;

private:
    TfrmPontaraMain& main;
};
