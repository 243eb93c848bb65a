#pragma once

class QPainter;
class QRect;
class TCApproach;

// Lanes of a movement, and whether its outermost ones also serve the movements beside it.
struct LanesAndSharing {
    int lanes = 0;
    bool right = false, left = false;
    bool operator==(const LanesAndSharing&) const = default;
};

// The movements with which one can share lanes.
struct ShareDirections {
    int right = 0, left = 0; // 0: none
};
ShareDirections ShareDirectionsOf(const TCApproach* approach, int movement);

// All choices of a movement in one list: no lanes, then for each number of lanes every way of
// sharing.
int CountLanesAndSharing(const ShareDirections& shares);
int EncodeLanesAndSharing(const ShareDirections& shares, const LanesAndSharing& choice);
LanesAndSharing DecodeLanesAndSharing(const ShareDirections& shares, int index);

// What a typed character makes of a choice: a digit sets the lanes; "L", "<" or "," and "R", ">" or
// "." share the outermost ones or keep them. Nothing for any other character.
std::optional<int> LanesAndSharingAfterKey(const ShareDirections& shares, int index,
                                           char character);
std::string LanesAndSharingText(const LanesAndSharing& choice); // those characters, as "2RL"

// The place in that list; for a street without movements, its number of lanes.
int LanesAndSharingOf(const TCApproach& approach, int movement);
void SetLanesAndSharing(TCApproach& approach, int movement, int index);

// As arrows, against the right edge of a cell.
void DrawLanesAndSharing(QPainter& canvas, const QRect& place, int movement,
                         const LanesAndSharing& choice, bool selected);
