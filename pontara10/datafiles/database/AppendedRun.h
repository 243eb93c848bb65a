#pragma once
#include <filesystem>
#include <string>

class TCalcNetwork;
class TdmOpt;

// The present state of the network, added to files in which the user collects runs to compare them.
// False when the file could not be written; the user has been told why.

struct RunScope {
    int node = 0; // one signal; 0 for those of the zone
    std::string zone = "%any%";
};

// A row for each lane group with traffic, in the layout that dmOpt names. Delay and stops a
// vehicle, and the speed, are the group's own. Dilemma vehicles are a percentage of the whole
// network's volume, whatever the scope: the layouts add them up.
bool AppendMeasures(TCalcNetwork& net, TdmOpt& dmOpt, const RunScope& scope,
                    const std::filesystem::path& file);

bool AppendTimings(TCalcNetwork& net, TdmOpt& dmOpt, const RunScope& scope, const std::string& plan,
                   const std::filesystem::path& file);
