#include "MVVMControllerUnit.h"
#include "ActivityLog.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "viewBase.h"
#include "WaitCursor.h"

namespace {

constexpr eModelID kModelIDs[] = {mdlATMSIntegration, mdlHCM6th, mdlNetwork};
constexpr int kLastChangeBit = 7;

template <typename Definition, typename Id>
void Register(std::vector<Definition>& registry, std::initializer_list<Definition> added,
              Id Definition::*id) {
    for (const Definition& definition : added) {
        std::erase_if(registry,
                      [&](const Definition& known) { return known.*id == definition.*id; });
        registry.push_back(definition);
    }
}

template <typename Definition, typename Id>
Definition Lookup(const std::vector<Definition>& registry, Id Definition::*id, Id wanted) {
    const auto found = std::ranges::find(registry, wanted, id);
    if (found == registry.end()) ThrowRangeError("class of a view");
    return *found;
}

template <typename Make> auto Constructed(const char* objectMethod, Make make) {
    try {
        return make();
    } catch (std::exception& error) {
        AddToActivityLog("ATMSIntegration", "Problems encountered while initializing the module.");
        RaisePreparedException(error, objectMethod, elLogOnly);
    }
}

} // namespace

TMVVMController& TMVVMController::GetInstance() {
    static TMVVMController controller;
    return controller;
}

void TMVVMController::RegisterModels(std::initializer_list<TModelDef> models) {
    Register(ModelDefs, models, &TModelDef::ModelID);
}

void TMVVMController::RegisterViewModels(std::initializer_list<TViewModelDef> viewModels) {
    Register(ViewModelDefs, viewModels, &TViewModelDef::ViewModelID);
}

void TMVVMController::RegisterViews(std::initializer_list<TViewDef> views) {
    Register(ViewDefs, views, &TViewDef::ViewID);
}

// ---- making a view ----

TViewFormBase* TMVVMController::CreateFormView(eViewId aViewID, QWidget* aParent,
                                               ViewParameter aParam1, ViewParameter aParam2) {
    const WaitCursor wait;
    FFailedToLoadID = -1;
    std::unique_ptr<TViewFormBase> view =
        Constructed("TMVVMController.CreateFormView (oView Create)",
                    [&] { return Lookup(ViewDefs, &TViewDef::ViewID, aViewID).ViewClass(); });
    view->UpdateUICallback = FUpdateUICallback;
    if (TViewFormBase* former = GetFormAtPosition(view->GetPosition())) former->Release();
    olViews.push_back(view.get());

    const TViewModelDef definition =
        Lookup(ViewModelDefs, &TViewModelDef::ViewModelID,
               Lookup(ViewDefs, &TViewDef::ViewID, aViewID).ViewModelID);
    std::unique_ptr<TViewModelBase> viewModel = Constructed(
        "MVVMController.CreateFormView (oViewModel Create/Setup)", definition.ViewModelClass);
    viewModel->SetUpdateViewCallback([shown = view.get()] { shown->NotifyEvent(); });
    viewModel->fViewParent = aParent;
    viewModel->FParam1 = std::move(aParam1);
    viewModel->FParam2 = std::move(aParam2);
    if (!CreateModels(definition, *viewModel)) return nullptr;

    view->SetViewModel(std::move(viewModel));
    view->setParent(aParent);
    if (OnViewDocked) OnViewDocked();
    view->GetViewModel()->Init();
    return view.release();
}

bool TMVVMController::CreateModels(const TViewModelDef& definition, TViewModelBase& viewModel) {
    for (const eModelID id : kModelIDs) {
        if (!definition.ModelIDs.Has(id)) continue;
        const TModelDef model = Lookup(ModelDefs, &TModelDef::ModelID, id);
        if (model.IsSingleton())
            viewModel.AddModel(model.GetSingletonObject());
        else
            viewModel.AddModel(CreateModel(model));
        FFailedToLoadID = id;
        if (!viewModel.GetModels().back()->Init(true)) return false;
        FFailedToLoadID = -1;
    }
    return true;
}

std::unique_ptr<TModelBase> TMVVMController::CreateModel(const TModelDef& definition) const {
    std::unique_ptr<TModelBase> model = definition.ModelClass();
    for (const eModelID id : kModelIDs) {
        if (!definition.ModelIDs.Has(id)) continue;
        const TModelDef required = Lookup(ModelDefs, &TModelDef::ModelID, id);
        if (required.IsSingleton())
            model->AddRequiredModel(required.GetSingletonObject());
        else
            model->AddRequiredModel(CreateModel(required));
    }
    return model;
}

// ---- the views on show ----

void TMVVMController::FreeViews() {
    while (!olViews.empty()) delete olViews.front();
}

void TMVVMController::RemoveForm(const TViewFormBase* aFormBase) {
    std::erase(olViews, aFormBase);
}

TViewFormBase* TMVVMController::GetFormAtPosition(eViewPosition aViewPosition) const {
    const auto found = std::ranges::find(olViews, aViewPosition, &TViewFormBase::GetPosition);
    return found == olViews.end() ? nullptr : *found;
}

bool TMVVMController::FormIsControllingWidth(eViewPosition aViewPosition) const {
    TViewFormBase* view = GetFormAtPosition(aViewPosition);
    return view && view->IsControllingWidth();
}

void TMVVMController::DoFormKeyDownAtPosition(eViewPosition aViewPosition, uint16_t& key,
                                              Shift shift) const {
    if (TViewFormBase* view = GetFormAtPosition(aViewPosition)) view->FormKeyDown(key, shift);
}

void TMVVMController::AddToUpdateUIChanges(eModelID aModel) {
    if (aModel <= kLastChangeBit) FUIChangeSet += aModel;
}

void TMVVMController::RemoveFromUpdateUIChanges(eModelID aModel) {
    if (aModel <= kLastChangeBit) FUIChangeSet -= aModel;
}
