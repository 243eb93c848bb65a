#pragma once
#include "data.h"
#include "XmlTree.h"
#include <set>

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
// The same, of a file that was read. Answers which of its rates, by their places in it, differ from
// those of the user that were kept.
enum class OwnRates { Replaced, Kept };
std::set<int> MergeCustomRates(TdmData& data, const XmlElement& root,
                               OwnRates ownRates = OwnRates::Replaced);

trips::TripResults CollectTripResults(TdmData& data);

// "2031-03-25"; else in the region's order, else with day and month swapped, else today. A time
// behind it is passed over.
TDateTime DoGetDate(const std::string& text);

} // namespace harbek
