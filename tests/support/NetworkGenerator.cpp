#include "NetworkGenerator.h"
#include "NetworkBuilder.h"

void MakeGridNetwork(TCNetwork& net, int rows, int columns) {
    constexpr int kBlock = 500;
    NetTrans trans(net, false); // calculated once, in the end
    NetworkBuilder builder(net);
    int nextId = 1;
    std::vector<std::vector<int>> avenues(columns), streets(rows);
    const auto end = [&](int x, int y) {
        builder.External(nextId, x * kBlock, y * kBlock);
        return nextId++;
    };
    for (int x = 0; x < columns; ++x) avenues[x].push_back(end(x, -1));
    for (int y = 0; y < rows; ++y) {
        streets[y].push_back(end(-1, y));
        for (int x = 0; x < columns; ++x) {
            builder.Signal(nextId, x * kBlock, y * kBlock);
            streets[y].push_back(nextId);
            avenues[x].push_back(nextId++);
        }
        streets[y].push_back(end(columns, y));
    }
    for (int x = 0; x < columns; ++x) avenues[x].push_back(end(x, rows));

    for (int y = 0; y < rows; ++y)
        builder.Street(std::to_string(y + 1) + "th Street", 30, streets[y]);
    for (int x = 0; x < columns; ++x)
        builder.Street(std::to_string(x + 1) + "th Avenue", 35, avenues[x]);
    builder.Connect();
    for (TCNode* node : net.Nodes()) {
        if (!node->IsSignal()) continue;
        for (const char* leg : {"NB", "SB", "EB", "WB"})
            builder.Leg(node->mNodeId, leg, {1, 90}, {2, 480}, {0, 60, true});
        builder.Timing(node->mNodeId, ACT_COORDINATED_CONTROLLER_TYPE, node->mNodeId % 90,
                       {{1, 12}, {2, 33}, {3, 12}, {4, 33}, {5, 12}, {6, 33}, {7, 12}, {8, 33}});
    }
    trans.end();
}
