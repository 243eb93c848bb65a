#pragma once
#include "Errors.h"
#include "Event.h"
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace ostrel {

using Event0 = Event<>;
template <typename T> using Event1 = Event<T>;

PON_ERROR_CLASS(PropertyException, TPonError);

enum PropertyKind { ValueKind, CollectionKind, ObjectKind };
enum ChangeKind { PropertySetChange = 1, CollectionAddChange = 2, CollectionRemoveChange = 4 };

// Whatever an object holds under a name: a value, another object or a collection of objects. A
// change travels up from owner to owner, so that one event on the study tells of every edit.
//
// Changes are recorded for undo only below a root that keeps a history (a study). What is still
// being put together, a working copy, and what has been removed record nothing.
class PropertyBase {
public:
    virtual ~PropertyBase() = default;
    PropertyBase(const PropertyBase&) = delete;
    PropertyBase& operator=(const PropertyBase&) = delete;

    // the value of a property of the same class; no event
    virtual void AssignFrom(const PropertyBase&) {}
    virtual void Restore(PropertyBase& /*saved*/, ChangeKind, bool /*notify*/) {}
    virtual void FireChanged() {} // of objects and collections: something in them has changed
    virtual void FromString(std::string_view) {}
    virtual std::string ToString() const = 0;

    // a property of this object has changed, with or without an event
    virtual void UpdateDerivedValues() {}
    void Announce(); // fires `changed`, here and in every owner above

    PropertyKind kind;
    bool isKey = false, keepsHistory = false;
    const char *typeName, *netTypeName, *name = "", *alias = ""; // literals
    Event0 changed;
    PropertyBase* owner = nullptr;

protected:
    PropertyBase(PropertyKind kind, const char* typeName, const char* netTypeName)
        : kind(kind), typeName(typeName), netTypeName(netTypeName) {}
    void RecordChange(std::shared_ptr<PropertyBase> saved, ChangeKind change);
};

// `value` may be read and stored directly: no undo record, no event. An edit goes through Set.
template <typename T, typename Self> class Property : public PropertyBase {
public:
    void Set(T newValue) { // also the same value is a change
        SetQuietly(std::move(newValue));
        Announce();
    }
    void SetQuietly(T newValue) { // recorded for undo, but without an event
        auto saved = std::make_shared<Self>();
        saved->AssignFrom(*this);
        value = std::move(newValue);
        RecordChange(std::move(saved), PropertySetChange);
        if (owner) owner->UpdateDerivedValues();
    }
    void AssignFrom(const PropertyBase& source) override {
        value = static_cast<const Property&>(source).value;
    }
    void Restore(PropertyBase& saved, ChangeKind, bool notify) override {
        AssignFrom(saved);
        if (owner) owner->UpdateDerivedValues();
        if (notify) Announce();
    }

    T value;

protected:
    Property(T initial, const char* type, const char* netType)
        : PropertyBase(ValueKind, type, netType), value(std::move(initial)) {}
};

class IntProperty : public Property<int32_t, IntProperty> {
public:
    explicit IntProperty(int32_t initial = 0) : Property(initial, "IntProperty", "System.Int32") {}
    int32_t Get() const { return value; }
    bool Equals(int32_t other) const { return value == other; }
    bool Differs(int32_t other) const { return value != other; }
    void FromString(std::string_view text) override;
    std::string ToString() const override { return std::to_string(value); }
};

// -1 unset, 0 false, 1 true.
class BoolProperty : public Property<int32_t, BoolProperty> {
public:
    static constexpr int32_t kUnset = -1;
    explicit BoolProperty(int32_t initial = kUnset)
        : Property(initial, "BoolProperty", "System.Boolean") {}
    bool Get() const { // PropertyException while unset, as from Equals and Differs
        if (value == kUnset) throw PropertyException("Unknown bool value");
        return value != 0;
    }
    bool IsSet() const { return value == 1; } // never throws: unset counts as no
    bool Equals(int32_t other) const { return Get() == (other != 0); }
    bool Differs(int32_t other) const { return !Equals(other); }
    void FromString(std::string_view text) override;
    std::string ToString() const override { return std::to_string(value); }
};

// Stored with two decimals.
class DoubleProperty : public Property<double, DoubleProperty> {
public:
    explicit DoubleProperty(double initial = 0)
        : Property(initial, "DoubleProperty", "System.Double") {}
    double Get() const { return value; }
    bool Differs(double other) const { return value != other; }
    void FromString(std::string_view text) override;
    std::string ToString() const override;
};

// In code page 1252.
class StringProperty : public Property<std::string, StringProperty> {
public:
    StringProperty() : Property({}, "StringProperty", "System.String") {}
    const std::string& Get() const { return value; }
    void FromString(std::string_view text) override { value = text; }
    std::string ToString() const override { return value; }
};

// Seconds since 1970; counts hold seconds after midnight. The display forms are dates in local
// time: a time of day is written by FormatTimeOfDay.
class DateTimeProperty : public Property<int64_t, DateTimeProperty> {
public:
    DateTimeProperty(); // the present moment
    explicit DateTimeProperty(int64_t initial)
        : Property(initial, "DateTimeProperty", "System.DateTime") {}
    int64_t Get() const { return value; }
    void FromString(std::string_view text) override;
    std::string ToString() const override { return std::to_string(static_cast<int32_t>(value)); }

    std::string ToDisplayString(int style) const; // 0 the date, 1 the time, 2 both
    std::string Format(const char* pattern) const;
    std::string ToRelativeString() const; // "3 days ago"
    // "07/04/2010 1:30:00 PM"; std::invalid_argument without a date
    void FromDisplayString(std::string_view text);
    static int To24Hour(int hour, std::string_view suffix);
    static bool IsBetween(int64_t time, int64_t begin, int64_t end) {
        return begin <= time && time < end;
    }
};

} // namespace ostrel
