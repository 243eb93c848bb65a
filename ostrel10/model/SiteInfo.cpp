#include "SiteInfo.h"

namespace ostrel {

SiteInfo::SiteInfo() : DomainObject("SiteInfo") {
    Register("siteInfoID", siteInfoID,
             {{"lowPopulation", lowPopulation},
              {"pedSpeed", pedSpeed},
              {"schoolBegin", schoolBegin},
              {"schoolEnd", schoolEnd},
              {"accidents", accidents},
              {"majorRoutes", majorRoutes},
              {"remMeasConsidered", remMeasConsidered},
              {"failReduceCrashes", failReduceCrashes},
              {"newSignalRestrictTraffic", newSignalRestrictTraffic},
              {"yearlyTotalGrowthFactor", yearlyTotalGrowthFactor},
              {"projectedTimeInYears", projectedTimeInYears},
              {"x", x},
              {"y", y},
              {"z", z},
              {"nid", nid},
              {"sid", sid},
              {"eid", eid},
              {"wid", wid},
              {"neid", neid},
              {"nwid", nwid},
              {"seid", seid},
              {"swid", swid},
              {"bicycleCollusion", bicycleCollusion},
              {"bicyclePath", bicyclePath}});
}

StudentInfo::StudentInfo() : DomainObject("StudentInfo") {
    Register("studentInfoID", studentInfoID,
             {{"studentXingInterval", studentXingInterval},
              {"studentPeds", studentPeds},
              {"intervalGaps", intervalGaps}});
}

GISInfo::GISInfo() : DomainObject("GISInfo") {
    Register("gisInfoID", gisInfoID,
             {{"x1", x1},
              {"y1", y1},
              {"x2", x2},
              {"y2", y2},
              {"lat", lat},
              {"lon", lon},
              {"zone", zone}});
}

} // namespace ostrel
