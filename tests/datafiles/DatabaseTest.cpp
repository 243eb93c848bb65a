#include "PonMainDM.h"
#include <gtest/gtest.h>

namespace {

class Database : public testing::Test {
protected:
    std::string Value(const std::string& query) { return sql.Query(query).at(0).Text(0); }
    std::string Refusal(const std::string& statement) {
        try {
            sql.Execute(statement);
        } catch (const SqlError& error) { return error.what(); }
        return "";
    }

    TdmMain main;
    SqlConnection& sql = main.conSqlite;
};

TEST_F(Database, StartsWithItsTablesTriggersAndSeedRows) {
    EXPECT_EQ(main.GetLastID(), 3);
    EXPECT_EQ(Value("SELECT COUNT(*) FROM sqlite_master WHERE type = 'table' AND name <> "
                    "'sqlite_sequence'"),
              "73");
    EXPECT_EQ(Value("SELECT COUNT(*) FROM sqlite_master WHERE type = 'trigger'"), "372");
    EXPECT_EQ(Value("SELECT COUNT(*) || ' ' || MAX(PropTypeID) FROM luPropertyType"), "602 619");
    EXPECT_EQ(Value("SELECT PropName || DefaultValue FROM luPropertyType WHERE PropTypeID = 596"),
              "PedProbOfBlockedLane0");
    for (const SqlRow& view : sql.Query("SELECT name FROM sqlite_master WHERE type = 'view'"))
        EXPECT_TRUE(sql.Query("SELECT * FROM " + view.Text(0)).empty()) << view.Text(0);
}

TEST_F(Database, ForeignKeysRefuseByNameOrCascade) {
    EXPECT_EQ(Refusal("INSERT INTO Lane (EntryPointID, ExitPointID) VALUES (1, 2)"), "");
    EXPECT_EQ(
        Refusal("INSERT INTO Lane (EntryPointID, ExitPointID, LGRecID) VALUES (1, 2, 7)"),
        "insert on table Lane violates foreign key constraint fki_Lane_LGRecID_LaneGroup_LGRecID");

    sql.Execute(
        "INSERT INTO TIA (FilePath) VALUES ('a'); INSERT INTO TIADev (TIA_ID) VALUES (1);"
        "INSERT INTO TIAData_Alternative (AlternativeName, DevID, TIA_ID, TGFileName) VALUES ('x', "
        "1, 1, '');"
        "INSERT INTO TIAData_Phase (AlternativeID, PhaseName, DevID, TIA_ID) VALUES (1, 'p', 1, 1);"
        "INSERT INTO TotalVolume VALUES (NULL, 1, 1, 1, 5, 6, 11, 1, 1)");
    EXPECT_EQ(Refusal("UPDATE TotalVolume SET PhaseID = 9"),
              "update on table TotalVolume violates foreign key constraint "
              "fku_TotalVolume_PhaseID_Phase_PhaseID");
    EXPECT_EQ(Refusal("DELETE FROM TIAData_Phase"),
              "delete on table TIAData_Phase violates foreign key constraint "
              "fkd_TotalVolume_PhaseID_TIAData_Phase_PhaseID");
    EXPECT_EQ(Refusal("DELETE FROM TotalVolume; DELETE FROM TIAData_Alternative"), "");
    EXPECT_EQ(Value("SELECT COUNT(*) FROM TIAData_Phase"), "0");
}

TEST_F(Database, TheCheckVolumeIsTheLargestRouteOfEachMovement) {
    sql.Execute("INSERT INTO TIA (FilePath) VALUES ('a'); INSERT INTO TIADev (TIA_ID) VALUES (1);"
                "INSERT INTO TIARouting VALUES (1, 1, 1, 1, 1, '', 0, 0, 0, 0, 0, 0, "
                "NULL), (2, 1, 1, 1, 1, '', 0, 0, 0, 0, 0, 0, NULL);"
                "INSERT INTO TIAVolume VALUES (NULL, 1, 1, 1, 5, 2, 0, 0, 30, 100, 0, 0), (NULL, "
                "1, 1, 1, 5, 2, 0, 0, 15, 1, 0, 0),"
                "(NULL, 1, 1, 2, 5, 2, 0, 0, 40, 200, 0, 0)");
    EXPECT_EQ(Value("SELECT LeftInitial || ' ' || ThruInitial FROM vw_CheckVolume"), "45 200");
}

} // namespace
