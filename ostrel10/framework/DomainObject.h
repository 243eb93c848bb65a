#pragma once
#include "Properties.h"
#include <initializer_list>
#include <vector>

namespace ostrel {

// An object with named properties. The order of their registration is the order of the study file;
// "name" comes first.
class DomainObject : public PropertyBase, public std::enable_shared_from_this<DomainObject> {
public:
    void AddProperty(const char* propertyName, PropertyBase& property); // a member of this object
    PropertyBase* GetProperty(std::string_view propertyName) const;     // null when there is none
    int GetPropertyCount() const { return static_cast<int>(properties.size()); }
    PropertyBase* GetPropertyAt(int index) const; // null past the end
    PropertyBase* GetKeyProperty() const;
    std::string GetKeyPropertyName() const;

    [[nodiscard]] Subscription Subscribe(std::function<void()> handler) {
        return changed.Subscribe(std::move(handler));
    }
    void FireChanged() override { Announce(); }
    std::string ToString() const override; // a listing for people

    const std::string& GetName() const { return nameProperty.value; }
    StringProperty nameProperty;
    int32_t formerPlace = 0; // in the collection that it was removed from

protected:
    explicit DomainObject(const char* className);

    struct Named {
        const char* name;
        PropertyBase& property;
    };
    // The key takes the next unique number.
    void Register(const char* keyName, IntProperty& key, std::initializer_list<Named> others);

private:
    std::vector<PropertyBase*> properties;
};

// Objects in the order of their addition. It owns them; one that is removed lives on in the undo
// log.
class DomainObjectCollection : public PropertyBase {
public:
    ~DomainObjectCollection() override;

    int GetCount() const { return static_cast<int>(objects.size()); }
    DomainObject* GetAt(int index) const {
        return index >= 0 && index < GetCount() ? objects[index].get() : nullptr;
    }
    virtual bool Accepts(const DomainObject& object) const = 0; // it is of the collection's class
    void Add(std::shared_ptr<DomainObject> object, bool notify);
    void Remove(const DomainObject& object, bool notify);

    // what was removed comes back to its place
    void Restore(PropertyBase& saved, ChangeKind change, bool notify) override;
    void FireChanged() override { Announce(); }
    std::string ToString() const override;

protected:
    DomainObjectCollection() : PropertyBase(CollectionKind, "", "") {}
    std::vector<std::shared_ptr<DomainObject>> objects;

private:
    std::shared_ptr<DomainObject> TakeOut(const PropertyBase& object);
};

// A collection of one class:   for (Approach& approach : intersection.approaches) ...
// Fill a new object first and add it last: that is one change to undo.
template <typename T> class CollectionOf : public DomainObjectCollection {
public:
    T* GetAt(int index) const { return static_cast<T*>(DomainObjectCollection::GetAt(index)); }
    bool Accepts(const DomainObject& object) const override {
        return dynamic_cast<const T*>(&object) != nullptr;
    }
    T& Add(std::shared_ptr<T> object, bool notify) {
        T& added = *object;
        DomainObjectCollection::Add(std::move(object), notify);
        return added;
    }
    template <typename Test> T* FindIf(Test test) const {
        for (T& object : *this)
            if (test(object)) return &object;
        return nullptr;
    }

    struct Iterator {
        const std::shared_ptr<DomainObject>* at;
        T& operator*() const { return static_cast<T&>(**at); }
        void operator++() { ++at; }
        bool operator==(const Iterator&) const = default;
    };
    Iterator begin() const { return {objects.data()}; }
    Iterator end() const { return {objects.data() + objects.size()}; }
};

} // namespace ostrel
