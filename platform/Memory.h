#pragma once
#include <cstdint>

// Bytes: what programs can still take before the system is short of it, and what this one holds
int64_t FreeMemory();
int64_t UsedMemory();
