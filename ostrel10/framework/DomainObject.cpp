#include "DomainObject.h"
#include "Session.h"

namespace ostrel {

DomainObject::DomainObject(const char* className) : PropertyBase(ObjectKind, className, "") {
    constexpr int kPropertiesOfACount = 7; // by far the commonest object
    properties.reserve(kPropertiesOfACount);
    AddProperty("name", nameProperty);
}

void DomainObject::AddProperty(const char* propertyName, PropertyBase& property) {
    property.name = propertyName;
    property.owner = this;
    properties.push_back(&property);
}

void DomainObject::Register(const char* keyName, IntProperty& key,
                            std::initializer_list<Named> others) {
    key.isKey = true;
    key.value = NextUniqueId();
    AddProperty(keyName, key);
    for (const Named& other : others) AddProperty(other.name, other.property);
}

PropertyBase* DomainObject::GetProperty(std::string_view propertyName) const {
    const auto found = std::ranges::find_if(
        properties, [&](const PropertyBase* each) { return each->name == propertyName; });
    return found == properties.end() ? nullptr : *found;
}

PropertyBase* DomainObject::GetPropertyAt(int index) const {
    return index >= 0 && index < GetPropertyCount() ? properties[index] : nullptr;
}

PropertyBase* DomainObject::GetKeyProperty() const {
    const auto found = std::ranges::find_if(properties, &PropertyBase::isKey);
    return found == properties.end() ? nullptr : *found;
}

std::string DomainObject::GetKeyPropertyName() const {
    const PropertyBase* key = GetKeyProperty();
    return key ? key->name : "";
}

std::string DomainObject::ToString() const {
    std::string listing;
    for (const PropertyBase* property : properties)
        listing += std::string("<prop name=\"") + property->name + "\">" + property->ToString() +
                   "</prop>\n";
    return listing;
}

DomainObjectCollection::~DomainObjectCollection() {
    // the undo log may hold it a little longer
    for (const auto& object : objects) object->owner = nullptr;
}

void DomainObjectCollection::Add(std::shared_ptr<DomainObject> object, bool notify) {
    if (auto* key = static_cast<IntProperty*>(object->GetKeyProperty()); key && key->value == 0)
        key->value = GetCount() + 1;
    object->owner = this;
    objects.push_back(object);
    RecordChange(std::move(object), CollectionAddChange);
    if (notify) Announce();
}

std::shared_ptr<DomainObject> DomainObjectCollection::TakeOut(const PropertyBase& object) {
    const auto found =
        std::ranges::find_if(objects, [&](const auto& each) { return each.get() == &object; });
    if (found == objects.end()) return nullptr;
    std::shared_ptr<DomainObject> taken = std::move(*found);
    taken->formerPlace = static_cast<int32_t>(found - objects.begin());
    objects.erase(found);
    taken->owner = nullptr;
    return taken;
}

void DomainObjectCollection::Remove(const DomainObject& object, bool notify) {
    const std::shared_ptr<DomainObject> removed = TakeOut(object);
    if (!removed) return;
    RecordChange(removed, CollectionRemoveChange);
    if (notify) Announce();
}

void DomainObjectCollection::Restore(PropertyBase& saved, ChangeKind change, bool notify) {
    if (change == CollectionAddChange) TakeOut(saved);
    if (change == CollectionRemoveChange) {
        auto& returning = static_cast<DomainObject&>(saved);
        returning.owner = this;
        objects.insert(objects.begin() + std::min(returning.formerPlace, GetCount()),
                       returning.shared_from_this());
    }
    if (notify) Announce();
}

std::string DomainObjectCollection::ToString() const {
    std::string listing;
    for (const auto& object : objects)
        listing += "<row type=\"" + object->GetName() + "\">\n" + object->ToString() + "</row>\n";
    return listing;
}

} // namespace ostrel
