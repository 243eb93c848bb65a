#pragma once
#include "FieldDescription.h"
#include <memory>
#include <string_view>
#include <vector>

struct JsonValue;

// One field of an object as it was when the serializer took it.
class TJSField {
public:
    explicit TJSField(const FieldDescription& field) : fRTTIField(field) {}
    virtual ~TJSField() = default;

    std::string_view FieldName() const { return fRTTIField.name; }
    virtual void ToJSON(std::string& json) const = 0;
    virtual void FromJSON(const JsonValue& value) = 0; // a text that is no number gives 0
    virtual void WriteTo(void* address) const = 0;

    const FieldDescription& fRTTIField;
};

struct TJSFieldList : std::vector<std::unique_ptr<TJSField>> {
    int IndexOfFieldByName(std::string_view Name) const; // -1 for none
};

// Writes an object as JSON and reads it back by the description of its class: signed integers,
// reals, texts and arrays of them. Pointers are passed over. A field of another kind is reported in
// a message box and ends the list of fields.
//
// What is written is the object as it was attached, with what has been read since. The object and
// the description of its fields must outlive the serializer.
class TJSONSerializer {
public:
    TJSONSerializer() = default;
    TJSONSerializer(void* aObject, const ClassDescription& type) { SetMainObject(aObject, type); }

    void SetMainObject(void* object, const ClassDescription& type);

    std::string DoSerializeObject() const { return DoGetJSONFromFieldList(); }
    // Members that are missing or null leave their fields alone. False for a text that is not one
    // whole object: the members before the fault have been taken. An array with too many values
    // throws TPonError and stays as it was.
    bool DoDeSerializeObject(std::string_view aJSON);

    TJSFieldList fJSFieldList;

private:
    void DoGetFieldListFromRTTI(const ClassDescription& type);
    std::string DoGetJSONFromFieldList() const;

    void* fObject = nullptr;
};
