#pragma once
#include "ControllerTable.h"
#include <filesystem>

// The list of a host's devices as a file; see docs/controller-host.md. Complaints go to standard
// output and error.
namespace tolvar {

void XMP_Parse(const std::filesystem::path& file, ControllerTable& table); // up to the first error
// a failure leaves the old file
void ExportConfiguration(const std::filesystem::path& file, const ControllerTable& table);

} // namespace tolvar
