#include "PonTIAIntegrationDM.h"
#include "PonLaneGroupUnit.h"
#include "PonNodeUnit.h"
#include "PonTIAXmlUnit.h"
#include "TIAStatements.h"
#include <charconv>

bool TrafficImpactStudy::ReadStudy(const std::optional<std::vector<std::string>>& lines) {
    hasText = lines.has_value();
    scenario = {};
    volumes.clear();
    dmTIA.DoInitializeTIATables();
    if (!lines || lines->empty()) return false;
    ReadProjectFromXML(dmTIA, *lines);
    TakeResults();
    return true;
}

void TrafficImpactStudy::SaveTIAFile(TSNetwork& net) {
    TakeResults();
    net.mTIALines = WriteProjectToXML(dmTIA);
    net.mNetworkIsChanged = hasText = true;
}

void TrafficImpactStudy::TakeResults() {
    constexpr int64_t kMost = 1'000'000'000; // the network's own volume can still be added
    // no pane could end its growth any more
    if (dmTIA.dmTIADevelopment.DevelopmentRecordCount() == 0) dmTIA.SelectNoFutureScenario();
    scenario = dmTIA.GetFutureScenario();
    volumes.clear();
    for (const SqlRow& row : dmTIA.Rows(qryGetTIAVolume))
        for (int column = 2; int& volume : volumes[{IntOf(row, "NodeID"), IntOf(row, "ApprID")}])
            volume = static_cast<int>(std::clamp(row.Int(column++), -kMost, kMost));
}

bool TrafficImpactStudy::HasVolumes(int node) const {
    const auto first = volumes.lower_bound({node, 0});
    return first != volumes.end() && first->first.first == node;
}

int TrafficImpactStudy::GetDevelopmentVolumeFromDatabase(const TCLaneGroup& group) const {
    const auto found = volumes.find({int{group.mLaneGroupNodeId}, int{group.mLaneGroupApproachId}});
    const int movement = group.mLaneGroupDirection;
    return found == volumes.end() || movement < LN_U_TURN || movement > LN_RIGHT_TURN_2
               ? 0
               : found->second[movement - LN_U_TURN];
}

// The fields of a node all end in "NodeID"; a description may name it too.
static void ExchangeNodesIn(std::string& line, int one, int other) {
    for (const std::string_view mark : {"NodeID>", "(Node "})
        for (std::size_t at = 0; (at = line.find(mark, at)) != std::string::npos;) {
            at += mark.size();
            int id = 0;
            const char *begin = line.data() + at, *end = line.data() + line.size();
            end = std::from_chars(begin, end, id).ptr;
            if (id == one || id == other)
                line.replace(at, end - begin, std::to_string(id == one ? other : one));
        }
}

void TrafficImpactStudy::ExchangeNodes(TCNetwork& net, int one, int other) {
    if (!net.mTIALines) return;
    for (std::string& line : *net.mTIALines) ExchangeNodesIn(line, one, other);
    ReadStudy(net.mTIALines);
}

bool TrafficImpactStudy::DiffersFrom(const TCNetwork& net) const {
    if (net.FTIAFutureYears != static_cast<float>(GetFutureYears()) ||
        net.FTIAGrowthRate != static_cast<float>(GetGrowthRate()))
        return true;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        for (int approach = 1; net.NetNode(id) && approach <= 9; ++approach)
            for (int movement = LN_U_TURN; movement <= LN_RIGHT_TURN_2; ++movement)
                if (const TCLaneGroup* group = net.NetNode(id)->GetLG(approach, movement))
                    if (group->iTIADevelopmentVolume != GetDevelopmentVolumeFromDatabase(*group))
                        return true;
    return false;
}
