#include "GeneralNumber.h"
#include <charconv>

std::string General(double value) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), value == 0 ? 0.0 : value,
                                std::chars_format::general, 15)
                      .ptr};
}
