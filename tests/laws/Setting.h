#pragma once
#include <cstdlib>

// A number from the environment: how much is tried when somebody asks for more.
inline unsigned Setting(const char* name, unsigned otherwise) {
    const char* const text = std::getenv(name);
    return text ? static_cast<unsigned>(std::atoi(text)) : otherwise;
}
