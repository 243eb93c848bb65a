#pragma once
#include "ReportRun.h"

namespace brindle {

// Cells in code page 1252, parted by tabs; the first line names the columns. ReportLayoutError when
// there is no such file.
ReportSource ReadDataFile(const std::filesystem::path& file);

// All pages of a template with the data files of its folder; docs/report-templates.md has the
// language. ReportLayoutError.
ReportRun PrepareReport(const std::filesystem::path& file);

} // namespace brindle
