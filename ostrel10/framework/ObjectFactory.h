#pragma once
#include "DomainObject.h"
#include "NameMap.h"

namespace ostrel {

PON_ERROR_CLASS(FactoryCreateError, TPonError);

// Makes the objects that a study file names by their class.
class ObjectFactory {
public:
    using Creator = std::shared_ptr<DomainObject> (*)();
    void Register(std::string className, Creator create) {
        classes.Add(std::move(className), create);
    }
    bool Knows(std::string_view className) const { return classes.Contains(className); }
    std::shared_ptr<DomainObject> Create(const std::string& className) const {
        if (const Creator* create = classes.Find(className)) return (*create)();
        throw FactoryCreateError(className + " not in factory create list");
    }

private:
    NameMap<Creator> classes;
};

ObjectFactory& GetObjectFactory();

} // namespace ostrel
