#pragma once
#include "PonErrorCheck.h"
#include "SimLog.h"

namespace quillon {

// Looks for coding errors that make a simulation fail or behave badly, and writes to the
// simulation's error list.
class TQuillonErrorCheck : public TErrorCheckBase {
public:
    // Begins the list anew; the end of the check closes it when it has stayed empty.
    TQuillonErrorCheck(ISimHost& host, const std::string& title, Sorting sorting,
                       const std::string& topLabel = "");
    ~TQuillonErrorCheck() override;
    TQuillonErrorCheck(const TQuillonErrorCheck&) = delete;
    TQuillonErrorCheck& operator=(const TQuillonErrorCheck&) = delete;

    // False after a fatal finding: such a network can't be simulated. The scope is one node, else
    // zones.
    bool CheckQuillonForErrors(const TCNetwork& network, int curI = 0,
                               const std::string& curZone = "%any%");
    bool CheckQuillonNodeForErrors(const TCNetwork& network, int node);

    void EnableSorting() { host.SetErrorSorting(Sorting::Enabled); }
    void DisableSorting() { host.SetErrorSorting(Sorting::Disabled); }
    void Abort() { host.CloseErrorList(); } // whatever it holds

protected:
    void AddFinding(const std::string& type, int id, int node, const std::string& text) override;

private:
    ISimHost& host;
    int fatalFindings = 0;
};

} // namespace quillon
