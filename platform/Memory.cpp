#include "Memory.h"
#include <fstream>
#include <limits>
#include <string>
#include <unistd.h>

int64_t FreeMemory() {
    std::ifstream file("/proc/meminfo");
    int64_t kilobytes = 0;
    for (std::string name, unit; file >> name >> kilobytes && std::getline(file, unit);)
        if (name == "MemAvailable:") return kilobytes * 1024;
    return std::numeric_limits<int64_t>::max(); // nobody knows
}

int64_t UsedMemory() {
    std::ifstream file("/proc/self/statm");
    int64_t all = 0, inMemory = 0;
    file >> all >> inMemory;
    return inMemory * ::sysconf(_SC_PAGESIZE);
}
