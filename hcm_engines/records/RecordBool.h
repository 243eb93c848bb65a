#pragma once
#include <cstdint>

// One byte of a record: 0 is false, anything else true. Not bool, since a foreign program may have
// left any value in it.
using RecordBool = std::uint8_t;
