#include "PonApproachIds.h"
#include <gtest/gtest.h>

TEST(ApproachIds, TurnsAreNumberedFromTheLegOfEntry) {
    const struct {
        int from, to, movement, picture;
    } cases[] = {{4, 8, 54, 54},  {4, 6, 4, 4}, {4, 2, 94, 24}, {4, 4, 74, 74},
                 {2, 9, 102, 12}, {5, 5, 5, 5}, {5, 4, 0, 0},   {0, 4, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(TurnMovementId(c.from, c.to), c.movement) << c.from << " to " << c.to;
        EXPECT_EQ(TurnPictureId(c.from, c.to), c.picture) << c.from << " to " << c.to;
    }
}

TEST(ApproachIds, RotateAroundTheCompass) {
    EXPECT_EQ(RotateApproach(4, 2), 8);
    EXPECT_EQ(RotateApproach(6, 1), 3);
    EXPECT_EQ(RotateApproach(5, 3), 5);
    EXPECT_EQ(RotateApproach(0, 3), 0);
    EXPECT_EQ(ApproachStepsBetween(6, 3), 1);
    for (int id = 1; id <= 9; ++id) EXPECT_EQ(RotateApproach(id, 4), OppositeApproach(id));
}

TEST(ApproachIds, MovementsHaveNames) {
    EXPECT_EQ(MovementName(4, LN_LEFT_TURN), "EBL");
    EXPECT_EQ(MovementName(7, LN_RIGHT_TURN_2), "SER2");
    EXPECT_EQ(MovementName(5, 3), "PED");
}
