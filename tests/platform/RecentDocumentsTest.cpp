#include "RecentDocuments.h"
#include <gtest/gtest.h>

TEST(RecentDocuments, KeepEachFileAndFolderOnceWithTheNewestOnTop) {
    TRecentDocumentsController recent;
    for (const char* file : {"/a/one.pon", "/b/two.pon", "/a/three.pon", "/A/ONE.pon"})
        recent.Add(file);
    recent.RecentDocuments.SetPinned("/b/two.pon", true);
    recent.SetCurrentFileName("/a/one.pon");
    EXPECT_EQ(recent.CurrentFolder.Items().front().hint, "/a");
    recent.SetCurrentFileName("one.pon");
    EXPECT_TRUE(recent.CurrentFolder.Items().empty());

    IniFile file;
    EXPECT_TRUE(recent.SaveToIni(file));
    TRecentDocumentsController again;
    again.Add("/c/left over.pon");
    again.LoadFromIni(file);
    const auto& documents = again.RecentDocuments.Items();
    ASSERT_EQ(documents.size(), 3u);
    EXPECT_EQ(documents[0].hint, "/a/one.pon");
    EXPECT_EQ(documents[0].caption, "one.pon");
    EXPECT_EQ(documents[0].description, "a \u00BB one.pon");
    EXPECT_TRUE(documents[2].pinned);
    ASSERT_EQ(again.RecentPaths.Items().size(), 2u);
    EXPECT_EQ(again.RecentPaths.Items()[0].hint, "/a");
}
