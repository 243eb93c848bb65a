#include "Errors.h"
#include "PonReportRows.h"
#include <gtest/gtest.h>

TEST(ReportRows, AreFilledColumnByColumn) {
    SIM_ReportRows rows;
    rows.AddRowString("Node");
    rows.SetSectionBottom();
    rows.StartNewSection();
    rows.AddRowString("Volume");
    rows.AddRowString("v/c");
    rows.SkipRows(1);
    rows.SetSectionBottom();
    rows.StartColumn();
    rows.ToSectionTopRow();
    rows.AddRowInteger(1250, 0);
    rows.AddRowFloatErr(1, 9999);
    rows.AddRowFloat1Decimal(125);
    EXPECT_EQ(rows.UsedRows(), 4);
    EXPECT_EQ(rows.Row(0), "Node");
    EXPECT_EQ(rows.Row(1), "Volume\x06"
                           "1250");
    EXPECT_EQ(rows.Row(2), "v/c\x06"
                           "Err");
    EXPECT_EQ(rows.Row(3), "\x06"
                           "12.5");

    rows.Clear();
    rows.NoColumnHeader();
    rows.StartNewSection();
    rows.AddRowFloatErr(1, 9998.96);
    EXPECT_EQ(rows.SectionTop(1), 0);
    EXPECT_EQ(rows.Row(0), "9999.0");
    rows.SkipRows(199);
    EXPECT_THROW(rows.AddRowString("beyond"), RangeError);
}
