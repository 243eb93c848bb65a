#pragma once
#include "DocView.h"

// The views that the shell holds, made by name. Their parent owns them.
namespace ostrel {

DocView* MakeWarrantPage(std::string_view stem, COstrelDoc& document, QWidget* parent);         // by its report's stem
std::vector<std::pair<QString, DocView*>> MakeDataViews(COstrelDoc& document, QWidget* parent); // with their tabs' labels
DocView* MakeIntersectionView(COstrelDoc& document, QWidget* parent);

void OnAddIntersection(COstrelDoc& document, QWidget* owner);
void OnEditIntersection(COstrelDoc& document, QWidget* owner);
void OnDeleteIntersection(COstrelDoc& document, QWidget* owner);
void OnImportLayout(COstrelDoc& document, QWidget* owner);
void OnImportVolumes(COstrelDoc& document, QWidget* owner);
void OnImportCombined(COstrelDoc& document, QWidget* owner);
void OnImportVolFiles(COstrelDoc& document, QWidget* owner);
void OnExportCombined(COstrelDoc& document, QWidget* owner);

} // namespace ostrel
