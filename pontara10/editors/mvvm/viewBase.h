#pragma once
#include "KeyCodes.h"
#include "viewModelBase.h"
#include <QWidget>

// A view that lies over the working windows. The controller makes and places it; it shows itself at
// the end of NotifyEvent, and closes by Release.
class TViewFormBase : public QWidget {
public:
    TViewFormBase();
    ~TViewFormBase() override;

    virtual void NotifyEvent() = 0; // the view-model wants to be shown anew
    // else the main window gives it the usual width
    virtual bool IsControllingWidth() { return false; }
    virtual void SetViewModel(std::unique_ptr<TViewModelBase> aViewModel) {
        FViewModelBase = std::move(aViewModel);
    }
    TViewModelBase* GetViewModel() const { return FViewModelBase.get(); }

    eViewPosition GetPosition() const { return FPosition; }
    void SetPosition(eViewPosition aViewPosition) { FPosition = aViewPosition; }
    void Release(); // leaves its place at once, and ends when its own handlers have returned

    // Keys of its controls reach no working window.
    void FormKeyDown(uint16_t& /*key*/, Shift /*shift*/) {}
    void FormKeyPress(char& character);

    // the main window's, to be called after AddToUpdateUIChanges
    TUpdateUICallback UpdateUICallback;

private:
    std::unique_ptr<TViewModelBase> FViewModelBase;
    eViewPosition FPosition = vpRight;
};
