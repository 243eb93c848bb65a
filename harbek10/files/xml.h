#pragma once
#include "data.h"
#include "XmlTree.h"

// Project files (.hbf) and custom-rates files (.hbx); docs/trip-files.md describes both. A file is
// written beside its target and then put in its place, and it is read as a whole or not at all.
// Failures are TPonErrors that say why.
namespace harbek {

// Clears FHasChanged. Trips that can't be counted don't keep the work from being saved: the file
// then lacks its results, and the user is told.
void DoXMLWriteProject(TdmData& data, const std::filesystem::path& file);
// In the place of the open one. Tells which alternatives have other trips than they were saved
// with.
void DoXMLReadProject(TdmData& data, const std::filesystem::path& file);

void DoXMLExportCustomRates(TdmData& data, const std::filesystem::path& file);
// merged with those that there are
void DoXMLImportCustomRates(TdmData& data, const std::filesystem::path& file);
void MergeCustomRates(TdmData& data, const XmlElement& root); // the same, of a file that was read

trips::TripResults CollectTripResults(TdmData& data);

// "2031-03-25"; else in the region's order, else with day and month swapped, else today. A time
// behind it is passed over.
TDateTime DoGetDate(const std::string& text);

} // namespace harbek
