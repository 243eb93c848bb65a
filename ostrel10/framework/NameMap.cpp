#include "NameMap.h"
#include "MD5.h"

namespace ostrel {

uint64_t NameKey(std::string_view name) {
    return MD5(name).GetKey64();
}

} // namespace ostrel
