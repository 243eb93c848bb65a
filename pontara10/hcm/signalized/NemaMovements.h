#pragma once

// The signalised analyses number a signal's approaches and movements after the phases that serve
// them in standard phasing:
//
//      local approach     1    2    3    4         1 faces 3, 2 faces 4
//      left               5    7    1    3
//      through            2    4    6    8
//      right             12   14   16   18

constexpr int kLocalApproaches[] = {1, 2, 3, 4};
constexpr int kNemaPhases = 8, kLastMovement = 18;

constexpr int NemaPhase(int number) { // counted round: 9 is 1
    return (number - 1) % kNemaPhases + 1;
}
constexpr int GetCorrespondingLeft(int through) {
    return NemaPhase(through + 3);
}
constexpr int GetCorrespondingOppositeLocalApproachIndex(int k) {
    return (k + 1) % 4 + 1;
}

constexpr int ThruMovement(int k) {
    return 2 * k;
}
constexpr int LeftMovement(int k) {
    return GetCorrespondingLeft(ThruMovement(k));
}
constexpr int RightMovement(int k) {
    return ThruMovement(k) + 10;
}

// The through movement that leaves by the road which a turn enters, where local approaches follow
// one another clockwise
constexpr int ThruMovementInExitOf(int turn) {
    return NemaPhase(turn > 10 ? turn - 8 : turn + 3);
}

constexpr int LookupLocalApproachIndex(int movement) { // -1 for a number that is no movement
    for (const int k : kLocalApproaches)
        if (movement == LeftMovement(k) || movement == ThruMovement(k) ||
            movement == RightMovement(k))
            return k;
    return -1;
}

// Of the numbers that are movements
constexpr bool IsRightMovement(int movement) {
    return movement > 10;
}
constexpr bool IsLeftMovement(int movement) {
    return movement % 2 == 1;
}
constexpr bool IsThruMovement(int movement) {
    return !IsLeftMovement(movement) && !IsRightMovement(movement);
}
