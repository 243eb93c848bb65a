#pragma once
#include "EnumSet.h"
#include "PonErrorCheck.h"

class TCNetwork;

enum eChkType : uint8_t {
    chPontara, // the whole network, for its editor
    chHCS      // before a file for the HCS program is written
};

// Which data are looked at; stored as bits.
enum eErrorOption { eoTiming, eoVolume, eoCapacity, eoBlocking };
using sErrorOptions = EnumSet<eErrorOption, uint8_t>;

// Looks for data that make the results of a network wrong, or that an export can't carry. What it
// finds goes to the given check, which shows or collects it.
class TPontaraErrorCheck : public TErrorCheckBase {
public:
    explicit TPontaraErrorCheck(TErrorCheckBase& receiver) : receiver(receiver) {}

    // Every node in scope: of these zones, or the one with this number when it is above 0.
    void CheckPontaraForErrors(const TCNetwork& Network, int CurI, const std::string& CurZone);
    void CheckPontaraNodeForErrors(eChkType ChkType, sErrorOptions ChkOpts,
                                   const TCNetwork& Network, int NodeId, int CurI,
                                   const std::string& CurZone);

protected:
    void AddFinding(const std::string& type, int id, int node, const std::string& text) override;

private:
    TErrorCheckBase& receiver;
    int found = 0;
};
