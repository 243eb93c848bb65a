#pragma once

// The report viewer: shows a template (".rpt") with the data files that lie beside it, to read,
// print or save as PDF. There is one window at a time; while it is open, another call does nothing.
// No error leaves these functions: the window tells of it.
extern "C" {
void CreateBrindle(char* path); // shows "Error_Report.rpt" for a template that can't be read
// the same whether the report is about one intersection or several
void OpenBrindle(char* path, bool several);
// Where the windows that are opened from now on offer to save their pages as a PDF file, and under
// which name; both UTF-8. Else it is the template's name, among the user's documents.
void OfferPdf(char* folder, char* name);
void CloseBrindle();
}
