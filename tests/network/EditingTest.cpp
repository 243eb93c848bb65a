#include "EditorNetwork.h"
#include <gtest/gtest.h>

TEST(Editing, StreetsThatCrossMakeAnIntersectionInOneStep) {
    EditorNetwork editor;
    editor.Line(-200, 0, 200, 0);
    ASSERT_EQ(editor.Nodes(), 2);
    editor.Line(0, -200, 0, 200);
    EXPECT_EQ(editor.Nodes(), 5);
    EXPECT_EQ(editor.Links(), 4);
    editor.net.undoMang.PerformUndo();
    EXPECT_EQ(editor.Nodes(), 2);
    EXPECT_EQ(editor.Links(), 1);
    editor.net.undoMang.PerformRedo();
    EXPECT_EQ(editor.Nodes(), 5);
    EXPECT_EQ(editor.Links(), 4);
    EXPECT_FALSE(editor.net.undoMang.CanRedo());
}

TEST(Editing, LookingKeepsWhatCanBeRedone) {
    EditorNetwork editor;
    editor.Line(-200, 0, 200, 0);
    editor.net.undoMang.PerformUndo();
    NetTrans trans(editor.net); // a window that opens and closes without an edit
    trans.end();
    EXPECT_TRUE(editor.net.undoMang.CanRedo());
}
