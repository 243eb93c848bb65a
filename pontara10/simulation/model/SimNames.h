#pragma once
#include "EnumSet.h"
#include <cstdint>

// The names that the simulation shares with the editor. Every file of the simulation sees this
// header, so that inside `quillon` such a name always means the simulation's own class, and a
// forgotten include fails to compile instead of picking the editor's. The editor's is written
// `::TLink`.
namespace quillon {

class TSNetwork;
class TDataAcc;

// With traffic; each stands beside the drawn one of its name
class TLink;
class TNode;
class TBend;
class TIntersection;
class TUnsig;
class TCircle;
class TSignalized;

class TSignalController;
class TPretimedController;
class TActuatedController;
class TActuatedCI;
class TVirtualController;

// How the links adjust their volumes in an interval; the numbers are in settings files.
enum eVolAdjust : uint8_t { vaPHF, vaGrowth, vaAntiPHF, vaPercentile, va5, va6, va7, va8, va9 };
using sVolAdjusts = EnumSet<eVolAdjust, uint16_t>;

} // namespace quillon
