#include "PonModelBase.h"
#include <algorithm>

TModelBase::~TModelBase() {
    FreeRequiredModels();
}

bool TModelBase::Init(bool showErrors) {
    FShowErrors = showErrors;
    return true;
}

void TModelBase::RemoveObserver(IModelObserver* observer) {
    const auto found = std::find(FObserverList.begin(), FObserverList.end(), observer);
    if (found != FObserverList.end()) FObserverList.erase(found);
}

void TModelBase::NotifyObservers() {
    // Each of those who stood in the list at the start hears it once, unless it has left by then.
    const std::vector<IModelObserver*> atStart = FObserverList;
    for (IModelObserver* observer : atStart)
        if (observer &&
            std::find(FObserverList.begin(), FObserverList.end(), observer) != FObserverList.end())
            observer->ModelChanged();
}

void TModelBase::AddRequiredModel(std::unique_ptr<TModelBase> owned) {
    FRequiredModels.push_back(owned.get());
    ownedModels.push_back(std::move(owned));
}

void TModelBase::FreeRequiredModels() {
    FRequiredModels.clear();
    for (auto& model : ownedModels) model.reset(); // in the order in which they came
    ownedModels.clear();
}
