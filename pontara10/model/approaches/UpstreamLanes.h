#pragma once

class TCLaneGroup;
class TCNode;

// What the first intersection upstream sends into a leg, through any bends between.
struct UpstreamLanes {
    int lanes = 0; // of its widest movement, without those that a channelised right turn adds
    int added = 0; // those
    const TCLaneGroup* group = nullptr;   // the widest movement
    const TCLaneGroup* channel = nullptr; // the channelised one
};
UpstreamLanes ScanUpstreamLanes(const TCNode& node, int slot);
// The same as a demand on the leg's lanes: where the added ones outnumber all others, they are the
// widest movement.
UpstreamLanes GetUpstreamLanesEx(const TCNode& node, int slot);
