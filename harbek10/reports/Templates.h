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
ReportLayout
frxCustom(int columns); // the summary of one to four times; it reads the source "frxCustDataSet"

} // namespace harbek
