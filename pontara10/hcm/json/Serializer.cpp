#include "Serializer.h"
#include "Errors.h"
#include "JsonText.h"
#include "Prompts.h"
#include <algorithm>
#include <cmath>
#include <limits>

namespace {

class TJSIntegerField : public TJSField {
public:
    TJSIntegerField(const FieldDescription& field, const void* address) : TJSField(field) {
        ByWidth([&]<typename Integer>(Integer) { fValue = *static_cast<const Integer*>(address); });
    }
    void ToJSON(std::string& json) const override { AppendJsonInteger(json, fValue); }
    void FromJSON(const JsonValue& value) override { fValue = JsonInteger(value.text).value_or(0); }
    void WriteTo(void* address) const override {
        ByWidth([&]<typename Integer>(Integer) {
            *static_cast<Integer*>(address) = static_cast<Integer>(fValue);
        });
    }

private:
    template <typename Action> void ByWidth(Action action) const {
        switch (fRTTIField.elementSize) {
        case 1: return action(int8_t{});
        case 2: return action(int16_t{});
        case 4: return action(int32_t{});
        default: return action(int64_t{});
        }
    }
    int64_t fValue = 0;
};

template <typename Real> class TJSExtendedField : public TJSField {
public:
    TJSExtendedField(const FieldDescription& field, const void* address)
        : TJSField(field), fValue(*static_cast<const Real*>(address)) {}
    void ToJSON(std::string& json) const override { AppendJsonDecimal(json, fValue); }
    void FromJSON(const JsonValue& value) override {
        const double read = JsonNumber(value.text).value_or(0);
        fValue = std::abs(read) <= std::numeric_limits<Real>::max() ? static_cast<Real>(read) : 0;
    }
    void WriteTo(void* address) const override { *static_cast<Real*>(address) = fValue; }

private:
    Real fValue;
};

class TJSStringField : public TJSField {
public:
    TJSStringField(const FieldDescription& field, const void* address)
        : TJSField(field), fValue(*static_cast<const std::string*>(address)) {}
    void ToJSON(std::string& json) const override { AppendJsonString(json, fValue); }
    void FromJSON(const JsonValue& value) override { fValue = value.text; }
    void WriteTo(void* address) const override { *static_cast<std::string*>(address) = fValue; }

private:
    std::string fValue;
};

// What is said of a kind that can't be written, as a field and as an array's element. Without the
// first the field is passed over.
struct Refusal {
    TTypeKind kind;
    const char *asField, *asElement;
};
constexpr Refusal kRefusals[] = {
    {tkUnknown, "Unknown RTTI Type in Object ", "Unknown TypeKind"},
    {tkChar, "Unsupported RTTI Type (char) in Object ", "Unsupported Type (char)"},
    {tkEnumeration, "Unsupported RTTI Type (char) in Object ", "Unsupported Type Enumeration"},
    {tkSet, "Unsupported RTTI Type (set) in Object ", "Unsupported Type (set)"},
    {tkClass, nullptr, "Unsupported Type (Class)"},
    {tkMethod, nullptr, "Unsupported Type (Method)"},
    {tkWChar, "Unsupported RTTI Type (WChar) in Object ", "Unsupported Type (WChar)"},
    {tkLString, "Unsupported RTTI Type (LString) in Object ", "Unsupported Type (LString)"},
    {tkWString, "Unsupported RTTI Type (WString) in Object ", "Unsupported Type (WString)"},
    {tkVariant, "Unsupported RTTI Type (Variant) in Object ", "Unsupported Type (Variant)"},
    {tkArray, "Unknown RTTI Type in Object ", "Unsupported Type (Array)"},
    {tkRecord, "Unsupported RTTI Type (Record) in Object ", "Unsupported Type (Record) in Object"},
    {tkInterface, "Unsupported RTTI Type (Interface) in Object ",
     "Unsupported Type (Interface) in Object"},
    {tkDynArray, "Unsupported RTTI Type (Dynamic Array) in Object ",
     "Unsupported Type (Dynamic Array) in Object"},
    {tkClassRef, nullptr, "Unsupported Type (Class Ref)"},
    {tkPointer, nullptr, "Unsupported Type (Pointer)"},
    {tkProcedure, nullptr, "Unsupported Type (Procedure)"},
};

const Refusal* RefusalOf(TTypeKind kind) {
    const Refusal* found = std::ranges::find(kRefusals, kind, &Refusal::kind);
    return found == std::end(kRefusals) ? nullptr : found;
}

std::unique_ptr<TJSField> DoCreateJSFieldForType(const FieldDescription& field,
                                                 const void* address) {
    switch (field.elementKind) {
    case tkInteger:
    case tkInt64: return std::make_unique<TJSIntegerField>(field, address);
    case tkFloat:
        if (field.elementSize == sizeof(float))
            return std::make_unique<TJSExtendedField<float>>(field, address);
        return std::make_unique<TJSExtendedField<double>>(field, address);
    case tkString:
    case tkUString: return std::make_unique<TJSStringField>(field, address);
    default:
        throw TPonError(std::string("DoCreateJSFieldForType: ") +
                        RefusalOf(field.elementKind)->asElement);
    }
}

class TJSArrayField : public TJSField {
public:
    TJSArrayField(const FieldDescription& field, const void* address) : TJSField(field) {
        if (field.elementKind == tkInteger && field.elementSize < sizeof(int32_t))
            throw TPonError(std::string("Exception: Assignment failed on field: ") + field.name);
        fFlatArray.resize(static_cast<std::size_t>(field.Count()));
        for (std::size_t i = 0; i < fFlatArray.size(); ++i)
            fFlatArray[i] = DoCreateJSFieldForType(field, static_cast<const char*>(address) +
                                                              i * field.elementSize);
    }
    void ToJSON(std::string& json) const override {
        AppendJsonArray(
            json, fRTTIField.lengths.data(), fRTTIField.dimensions, ",\r\n",
            [&](int index) { fFlatArray[static_cast<std::size_t>(index)]->ToJSON(json); });
    }
    void FromJSON(const JsonValue& value) override {
        elementsRead = 0;
        value.ForEachElement([&](const JsonValue& element) {
            if (elementsRead >= fFlatArray.size())
                throw TPonError(" Array Element out of Range : " + std::to_string(elementsRead));
            fFlatArray[elementsRead++]->FromJSON(element);
        });
    }
    void WriteTo(void* address) const override {
        for (std::size_t i = 0; i < elementsRead; ++i)
            fFlatArray[i]->WriteTo(static_cast<char*>(address) + i * fRTTIField.elementSize);
    }

private:
    std::vector<std::unique_ptr<TJSField>> fFlatArray; // the last index varies fastest
    std::size_t elementsRead = 0;
};

} // namespace

int TJSFieldList::IndexOfFieldByName(std::string_view Name) const {
    const auto found =
        std::find_if(begin(), end(), [&](const auto& field) { return field->FieldName() == Name; });
    return found == end() ? -1 : static_cast<int>(found - begin());
}

void TJSONSerializer::SetMainObject(void* object, const ClassDescription& type) {
    fObject = object;
    fJSFieldList.clear();
    if (!object) return;
    try {
        DoGetFieldListFromRTTI(type);
    } catch (const TPonError& error) {
        Prompts().Message(
            {.text = "Exception in DoGetFieldListFromRTTI: " + error.Message, .type = mtError});
    }
}

void TJSONSerializer::DoGetFieldListFromRTTI(const ClassDescription& type) {
    for (const FieldDescription& field : type.fields) {
        const void* address = field.address(fObject);
        if (field.Kind() == tkArray) {
            if (field.elementKind != tkUnknown)
                fJSFieldList.push_back(std::make_unique<TJSArrayField>(field, address));
        } else if (const Refusal* refusal = RefusalOf(field.Kind())) {
            if (refusal->asField)
                throw TPonError(std::string(refusal->asField) + type.name +
                                ", Field: " + field.name);
        } else {
            fJSFieldList.push_back(DoCreateJSFieldForType(field, address));
        }
    }
}

std::string TJSONSerializer::DoGetJSONFromFieldList() const {
    std::string json = "{\r\n";
    for (const auto& field : fJSFieldList) {
        if (field != fJSFieldList.front()) json += ",\r\n";
        json.append("  \"").append(field->FieldName()).append("\": ");
        field->ToJSON(json);
    }
    json += "\r\n}";
    return json;
}

bool TJSONSerializer::DoDeSerializeObject(std::string_view aJSON) {
    const JsonDocument document = ParseJsonObject(aJSON);
    for (const auto& field : fJSFieldList) {
        const JsonValue* member = document.object.Find(field->FieldName());
        if (!member || member->IsNull()) continue;
        field->FromJSON(*member);
        field->WriteTo(field->fRTTIField.address(fObject));
    }
    return document.complete;
}
