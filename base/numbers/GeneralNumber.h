#pragma once
#include <string>

// A result as sheets and reports show it: up to 15 significant digits, no zeros at the end; 12.50
// is "12.5", 3.0 is "3".
std::string General(double value);
