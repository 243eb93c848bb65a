#pragma once
#include "CardPage.h"
#include "IoMapPage.h"
#include "SuiteDialog.h"

namespace vantor {

// The editor of the test box's two kinds of file. Return and Escape do nothing in it.
class VantorWindow : public SuiteDialog {
public:
    VantorWindow();

    void Save();
    bool MayExit();         // asks before anything is discarded
    void reject() override; // "Exit" and the close box

    IoMapPage* const ioPage;
    CardPage* const cardPage;

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    bool MayDiscard(const char* question, const char* caption);
};

} // namespace vantor
