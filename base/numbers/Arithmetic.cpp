#include "Arithmetic.h"

void ThrowRangeError(const char* what) {
    throw RangeError(std::string("Range check error: ") + what);
}
void ThrowOverflowError() {
    throw OverflowError("Integer overflow");
}
void ThrowFloatError(const char* what) {
    throw FloatError(std::string("Floating point error: ") + what);
}
