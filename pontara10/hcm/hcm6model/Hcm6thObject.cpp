#include "Hcm6thObject.h"
#include "ValueJson.h"

namespace {

#define DESCRIBED(type, name, dimensions)                                                          \
    DescribeField<T_HCM6th_SIGNAL_IN, &T_HCM6th_SIGNAL_IN::name>(#name),
constexpr FieldDescription kFields[] = {
    HCM_SIGNAL_KEYS(DESCRIBED, DESCRIBED, DESCRIBED, DESCRIBED)};
#undef DESCRIBED
static_assert(std::size(kFields) == 184);

JsonTypeCode TypeCodeOf(const FieldDescription& field) {
    if (field.elementKind == tkFloat) return jtSingle;
    return field.elementKind == tkInteger ? jtInt32 : jtString;
}

std::string DimensionsOf(const FieldDescription& field) {
    std::string text;
    for (const int length :
         std::span(field.lengths.data(), static_cast<std::size_t>(field.dimensions)))
        text += (text.empty() ? "" : ",") + std::to_string(length);
    return text;
}

} // namespace

const ClassDescription& T_HCM6th_SIGNAL_IN::Description() {
    static constexpr ClassDescription description{"T_HCM6th_SIGNAL_IN", kFields};
    return description;
}

std::string THCM6thParameters::ToJSON() const {
    T_HCM6th_SIGNAL_IN* const object = const_cast<THCM6thParameters*>(this); // only read
    std::string json = "{";
    for (const FieldDescription& field : kFields) {
        json.append("\"").append(field.name).append("\": ");
        json.append(ValueToJSON(field.address(object), DimensionsOf(field), TypeCodeOf(field)))
            .append(",\r\n");
    }
    return json += '}';
}

bool THCM6thParameters::FromJSON(std::string_view JSonString) {
    T_HCM6th_SIGNAL_IN* const object = this;
    const JsonDocument document = ParseJsonObject(JSonString);
    for (const FieldDescription& field : kFields)
        JSONToValue(field.address(object), field.name, DimensionsOf(field), document.object,
                    TypeCodeOf(field));
    return document.complete;
}
