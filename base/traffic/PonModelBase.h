#pragma once
#include <memory>
#include <vector>

// Told after a model has changed.
class IModelObserver {
public:
    virtual ~IModelObserver() = default;
    virtual void ModelChanged() = 0;
};

// A model that others watch and that may need other models. Observers are not owned and may come
// and go while they are being notified; a required model is owned unless it was added by reference
// (the one network of the editor, say).
class TModelBase {
public:
    TModelBase() = default;
    virtual ~TModelBase();
    TModelBase(const TModelBase&) = delete;
    TModelBase& operator=(const TModelBase&) = delete;

    virtual bool Init(bool showErrors);

    void AddObserver(IModelObserver* observer) { FObserverList.push_back(observer); }
    void RemoveObserver(IModelObserver* observer);
    void NotifyObservers();

    void AddRequiredModel(TModelBase& shared) { FRequiredModels.push_back(&shared); }
    void AddRequiredModel(std::unique_ptr<TModelBase> owned);
    const std::vector<TModelBase*>& GetRequiredModels() const { return FRequiredModels; }
    void FreeRequiredModels();

    bool FShowErrors = false; // errors are shown to the user

private:
    std::vector<IModelObserver*> FObserverList;
    std::vector<TModelBase*> FRequiredModels;
    std::vector<std::unique_ptr<TModelBase>> ownedModels;
};
