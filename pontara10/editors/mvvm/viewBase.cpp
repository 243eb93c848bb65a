#include "viewBase.h"
#include "MVVMControllerUnit.h"

TViewFormBase::TViewFormBase() {
    setAutoFillBackground(true);
}

TViewFormBase::~TViewFormBase() {
    TMVVMController::GetInstance().RemoveForm(this);
}

void TViewFormBase::Release() {
    TMVVMController::GetInstance().RemoveForm(this);
    if (FViewModelBase) FViewModelBase->SetUpdateViewCallback({}); // it would show itself again
    hide();
    deleteLater();
}

void TViewFormBase::FormKeyPress(char& character) {
    constexpr char kCtrlU = 21;
    if (character == kCtrlU) character = 0;
}
