#pragma once
#include "PonTIADM.h"

class TCNetwork;
class TSNetwork;

// A TIA rests on the network as it was when its routes were found. These are the ways in which
// edits can outdate it.
struct TIAFinding {
    enum Kind {
        LostPoint,    // the node of an origin or a driveway is gone
        TakenPoint,   // it is no end of a street any more: another node may have got its number
        BrokenRoute,  // it has no path, or makes a movement that the lanes no longer allow
        BareRoute,    // it passes through no node
        MovedTrips,   // a turn has got another name, and its trips now lie on another one
        ChangedVolume // one that the distribution follows
    };
    Kind kind;
    std::string line; // for the user
    SiteKind site = SiteKind::Origin;
    int DevID = 0, pointID = 0; // of a lost point
};

std::vector<TIAFinding> CheckTIA(TdmTIA& dmTIA, const TCNetwork& net); // with a current `PossMove`

// The main window's warning after an edit, empty while all is well. Without developments it ends at
// once.
std::string CheckTIAIntegrity(TdmTIA& dmTIA, TSNetwork& net);

// Before the TIA is edited: drops lost points with their routes, and answers a line for them and
// for all else that is amiss.
std::vector<std::string> CheckIntegrity(TdmTIA& dmTIA, const TCNetwork& net);
