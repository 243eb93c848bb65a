#pragma once
#include "MVVMDefinitions.h"
#include "PonModelBase.h"

class QWidget;

// The state of one screen. The controller makes it, gives it its models and calls Init; the view
// owns it.
class TViewModelBase : public IModelObserver {
public:
    // the models are there; an overlay view appears once this reaches UpdateView
    virtual void Init() {}
    virtual void NotifyEvent() {}   // a model that it observes has changed
    virtual void NodeIDChanged() {} // fNodeID is new
    void ModelChanged() final { NotifyEvent(); }

    const std::vector<TModelBase*>& GetModels() const { return FModels; }
    void AddModel(TModelBase& singleton) { FModels.push_back(&singleton); }
    void AddModel(std::unique_ptr<TModelBase> model);

    void SetUpdateViewCallback(TUpdateView aupdateView) {
        UpdateViewCallback = std::move(aupdateView);
    }
    void UpdateView() const;
    // for the map's OnNodeID; only another whole number counts
    void ChangeNodeIDRequest(const ViewParameter& aNodeID);

    QWidget* fViewParent = nullptr;
    ViewParameter FParam1, FParam2; // who asked for the view, and a key for it
    int32_t fNodeID = 0;

private:
    std::vector<TModelBase*> FModels;
    std::vector<std::unique_ptr<TModelBase>> ownedModels;
    TUpdateView UpdateViewCallback;
};
