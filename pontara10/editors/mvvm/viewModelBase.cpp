#include "viewModelBase.h"

void TViewModelBase::AddModel(std::unique_ptr<TModelBase> model) {
    FModels.push_back(model.get());
    ownedModels.push_back(std::move(model));
}

void TViewModelBase::UpdateView() const {
    if (UpdateViewCallback) UpdateViewCallback();
}

void TViewModelBase::ChangeNodeIDRequest(const ViewParameter& aNodeID) {
    const int32_t* node = std::get_if<int32_t>(&aNodeID);
    if (!node || *node == fNodeID) return;
    fNodeID = *node;
    NodeIDChanged();
}
