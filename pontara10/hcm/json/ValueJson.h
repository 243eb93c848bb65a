#pragma once
#include "Errors.h"
#include "JsonText.h"

// The values of a document that its class puts together itself, key by key. A value is its address,
// the type of its elements and its dimensions, outermost first: "2,19" for a float[2][19], empty
// for a single value.

// jtString: a std::string
enum JsonTypeCode { jtInt32 = 0, jtInt16 = 1, jtString = 2, jtDouble = 3, jtSingle = 4 };

PON_ERROR_CLASS(JsonConversionError, TPonError);

// Reals get one or two decimals. The rows of an array are joined by "],[". An unknown type gives no
// text.
std::string ValueToJSON(const void* address, std::string_view dimensions, JsonTypeCode type);

// A missing member, a single value that is null and an array that is none leave the memory alone.
// An array is filled in the order of the text, however that is nested, as far as both reach; a null
// element is 0 or empty. A text that is no value of the type throws JsonConversionError, and what
// was read before it stays.
void JSONToValue(void* address, std::string_view key, std::string_view dimensions,
                 const JsonValue& object, JsonTypeCode type);
