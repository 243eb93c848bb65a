#pragma once
#include "KeyCodes.h"
#include "MVVMDefinitions.h"
#include <vector>

class QWidget;

// Makes an overlay view with its view-model and models, keeps one view to a place, and carries word
// of changed models from the views to the main window. Each library registers its classes; a later
// entry of an id replaces the earlier one.
class TMVVMController {
public:
    static TMVVMController& GetInstance();

    void RegisterModels(std::initializer_list<TModelDef> models);
    void RegisterViewModels(std::initializer_list<TViewModelDef> viewModels);
    void RegisterViews(std::initializer_list<TViewDef> views);

    // The parent owns the view. Null when a model could not start, which that model has told the
    // user.
    TViewFormBase* CreateFormView(eViewId aViewID, QWidget* aParent, ViewParameter aParam1,
                                  ViewParameter aParam2);
    void FreeViews();
    void RemoveForm(const TViewFormBase* aFormBase);

    TViewFormBase* GetFormAtPosition(eViewPosition aViewPosition) const;
    bool IsFormOccupyingPosition(eViewPosition aViewPosition) const {
        return GetFormAtPosition(aViewPosition) != nullptr;
    }
    bool FormIsControllingWidth(eViewPosition aViewPosition) const;
    void DoFormKeyDownAtPosition(eViewPosition aViewPosition, uint16_t& key, Shift shift) const;

    void SetUpdateUICallback(TUpdateUICallback aCallback) {
        FUpdateUICallback = std::move(aCallback);
    }
    void AddToUpdateUIChanges(eModelID aModel);
    void RemoveFromUpdateUIChanges(eModelID aModel);

    TUIChanges FUIChangeSet;            // models whose changes the main window has not yet acted on
    int32_t FFailedToLoadID = -1;       // the model that refused the last CreateFormView
    std::function<void()> OnViewDocked; // a new view has its parent and needs its size

private:
    TMVVMController() = default;
    std::unique_ptr<TModelBase> CreateModel(const TModelDef& definition) const;
    bool CreateModels(const TViewModelDef& definition, TViewModelBase& viewModel);

    std::vector<TModelDef> ModelDefs;
    std::vector<TViewModelDef> ViewModelDefs;
    std::vector<TViewDef> ViewDefs;
    std::vector<TViewFormBase*> olViews;
    TUpdateUICallback FUpdateUICallback;
};
