#include "BackInfo.h"
#include "NumberTexts.h"

namespace BackInfo {

static bool IsNumber(std::string_view text) {
    return text.find_first_not_of("0123456789+-.,eE ") == std::string_view::npos;
}

std::vector<std::string> SplitEntry(std::string text) {
    std::vector<std::string> fields(1), numbers;
    NextToken(text, fields[Kind], ";");
    while (numbers.size() < FieldCount - Left) {
        text.erase(text.find_last_not_of(';') + 1);
        const auto separator = text.rfind(';');
        if (separator == std::string::npos) break;
        const bool enough = numbers.size() >= Lat1 - Left; // old entries have no corners in degrees
        if (enough && !IsNumber(text.substr(separator + 1))) break;
        numbers.push_back(text.substr(separator + 1));
        text.erase(separator);
    }
    fields.push_back(text);
    fields.insert(fields.end(), numbers.rbegin(), numbers.rend());
    fields.resize(FieldCount);
    return fields;
}

} // namespace BackInfo
