#pragma once
#include <algorithm>
#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace ostrel {

uint64_t NameKey(std::string_view name); // the first eight bytes of its MD5 digest, the first the
                                         // most significant

// Values by name, in the order of their addition. Case counts. A name that is added again is listed
// again and keeps only its new value.
template <typename T> class NameMap {
public:
    void Add(std::string name, T value) {
        values.insert_or_assign(NameKey(name), std::move(value));
        names.push_back(std::move(name));
    }
    void Remove(std::string_view name) {
        values.erase(NameKey(name));
        if (const auto listed = std::ranges::find(names, name); listed != names.end())
            names.erase(listed);
    }
    bool Contains(std::string_view name) const { return values.contains(NameKey(name)); }
    const T* Find(std::string_view name) const {
        const auto found = values.find(NameKey(name));
        return found == values.end() ? nullptr : &found->second;
    }
    const T* GetAt(int index) const { return index < GetCount() ? Find(names.at(index)) : nullptr; }
    std::string GetName(int index) const { return index < GetCount() ? names.at(index) : ""; }
    int GetCount() const { return static_cast<int>(names.size()); }

private:
    std::vector<std::string> names;
    std::unordered_map<uint64_t, T> values;
};

} // namespace ostrel
