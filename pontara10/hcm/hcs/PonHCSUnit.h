#pragma once
#include "IntegerValuesList.h"
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>

class TCNetwork;
class TCNode;
class TErrorCheckBase;

// The export of intersections to the data files of HCS 3, one file each. The network is a
// calculation network.
class THCS {
public:
    using OpenErrorList = std::function<std::unique_ptr<TErrorCheckBase>(const std::string& title)>;
    THCS(TCNetwork& network, OpenErrorList errorList)
        : net(network), openErrorList(std::move(errorList)) {}

    // Asks for a name, lists what HCS can't take, and writes all the same: the node, or each
    // intersection of a selection of several. A file that fails goes to the activity log and leaves
    // the one that stood in its place.
    void DoHCS(int nodeId, const TIntegerValuesList& selection) const;
    void CheckHCS(const TIntegerValuesList& nodes) const;

private:
    std::optional<std::filesystem::path> AskForFile(const TCNode& node, bool several) const;
    void Export(TCNode& node, const std::filesystem::path& file) const;

    TCNetwork& net;
    OpenErrorList openErrorList;
};
