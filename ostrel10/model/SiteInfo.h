#pragma once
#include "DomainObject.h"

// What is known of an intersection's site beyond its approaches.
namespace ostrel {

class SiteInfo : public DomainObject {
public:
    SiteInfo();

    IntProperty siteInfoID;
    BoolProperty lowPopulation{0}; // a community of fewer than 10,000
    DoubleProperty pedSpeed{3.5};  // feet per second
    DateTimeProperty schoolBegin{0}, schoolEnd{0};
    IntProperty accidents; // within twelve months, of the kind that a signal corrects
    IntProperty majorRoutes;
    BoolProperty remMeasConsidered{0}, failReduceCrashes{0}, newSignalRestrictTraffic{0};
    DoubleProperty yearlyTotalGrowthFactor; // percent a year
    DoubleProperty projectedTimeInYears;
    IntProperty x, y, z;
    IntProperty nid, sid, eid, wid, neid, nwid, seid, swid; // the neighbours' numbers
    IntProperty bicycleCollusion;                           // crashes with bicycles
    BoolProperty bicyclePath{0};
};

class StudentInfo : public DomainObject {
public:
    StudentInfo();

    IntProperty studentInfoID;
    IntProperty studentXingInterval;       // minutes
    IntProperty studentPeds, intervalGaps; // within that interval
};

class GISInfo : public DomainObject {
public:
    GISInfo();

    IntProperty gisInfoID;
    DoubleProperty x1, y1, x2, y2;
    StringProperty lat, lon;
    IntProperty zone;
};

} // namespace ostrel
