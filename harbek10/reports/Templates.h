#pragma once
#include "ReportLayout.h"

// The layouts of the program's reports, in the language of docs/report-templates.md.
namespace harbek {

ReportLayout frxDetLU();
ReportLayout frxNote();
ReportLayout frxIntCapture();
ReportLayout frxICReport();
ReportLayout frxDrive1();
ReportLayout frxProxOccReport();
// the summary of one to four times; it reads the source "frxCustDataSet"
ReportLayout frxCustom(int columns);

} // namespace harbek
