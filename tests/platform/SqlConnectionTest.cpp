#include "SqlConnection.h"
#include "ForeignKeyTriggers.h"
#include <gtest/gtest.h>

namespace {

std::string ErrorOf(const std::function<void()>& action) {
    try {
        action();
    } catch (const SqlError& e) { return e.Message; }
    return "";
}

class Database : public testing::Test {
protected:
    Database() {
        db.Execute("CREATE TABLE Phase (PhaseID integer PRIMARY KEY AUTOINCREMENT NOT NULL, Name "
                   "nvarchar(50) COLLATE NOCASE);"
                   "CREATE TABLE Driveway (ID integer PRIMARY KEY, PhaseID integer, FOREIGN KEY "
                   "(PhaseID) REFERENCES Phase(PhaseID));"
                   "INSERT INTO Phase (Name) VALUES ('One'), ('Two')");
    }
    SqlConnection db;
};

} // namespace

TEST_F(Database, ValuesTravelAsParametersAndComeBackAsTheyAre) {
    const std::string nasty = "x'); DROP TABLE Phase; --";
    EXPECT_EQ(db.Run("INSERT INTO Phase (Name) VALUES (?)", nasty), 1);
    EXPECT_EQ(db.LastInsertId(), 3);
    const auto rows = db.Query(
        "SELECT PhaseID, Name, 1.5 AS Half, NULL AS Missing FROM Phase WHERE Name = ?", nasty);
    ASSERT_EQ(rows.size(), 1u);
    EXPECT_EQ(rows[0].Int("phaseid"), 3);
    EXPECT_EQ(rows[0].Text(1), nasty);
    EXPECT_EQ(rows[0].Real("Half"), 1.5);
    EXPECT_TRUE(rows[0].IsNull("Missing"));
    EXPECT_THROW(rows[0]["Other"], RangeError);
    EXPECT_NE(ErrorOf([&] { db.Query("SELECT * FROM Nowhere"); }).find("no such table: Nowhere"),
              std::string::npos);
    EXPECT_NE(ErrorOf([&] { db.Query("SELECT 1; DROP TABLE Phase"); }), "");
}

TEST_F(Database, OwnFunctionsMayAskTheSameConnection) {
    SqlStatement name = db.Prepare("SELECT Name FROM Phase WHERE PhaseID = :id");
    db.CreateFunction("ufn_Name", 1, [&](std::span<const SqlValue> arguments) -> SqlValue {
        name.Reset();
        if (!name.BindName(":id", arguments[0]).Next()) throw std::runtime_error("no such phase");
        return name.Row()[0];
    });
    const auto rows = db.Query("SELECT ufn_Name(PhaseID) FROM Phase ORDER BY PhaseID");
    ASSERT_EQ(rows.size(), 2u);
    EXPECT_EQ(rows[1].Text(0), "Two");
    EXPECT_EQ(ErrorOf([&] { db.Query("SELECT ufn_Name(99)"); }), "no such phase");
}

TEST_F(Database, TriggersOfAForeignKeyRefuseAndRollBack) {
    const ForeignKeyTriggers triggers({.child = "Driveway",
                                       .column = "PhaseID",
                                       .parent = "Phase",
                                       .parentColumn = "PhaseID",
                                       .nullable = true});
    db.Execute(triggers.onInsert + triggers.onUpdate + triggers.onDelete);
    db.Run("INSERT INTO Driveway VALUES (1, 1)");
    db.Run("INSERT INTO Driveway VALUES (2, ?)", nullptr);
    {
        SqlConnection::Transaction transaction(db);
        db.Run("INSERT INTO Driveway VALUES (3, 2)");
        EXPECT_EQ(ErrorOf([&] { db.Run("INSERT INTO Driveway VALUES (4, 77)"); }),
                  "insert on table Driveway violates foreign key constraint "
                  "fki_Driveway_PhaseID_Phase_PhaseID");
        EXPECT_FALSE(db.InTransaction());
        EXPECT_NE(ErrorOf([&] { transaction.Commit(); }), "") << "a lost transaction is no success";
    }
    EXPECT_EQ(db.Query("SELECT * FROM Driveway").size(), 2u);
    EXPECT_EQ(
        ErrorOf([&] { db.Run("DELETE FROM Phase WHERE PhaseID = 1"); }),
        "delete on table Phase violates foreign key constraint fkd_Driveway_PhaseID_Phase_PhaseID");
}

TEST_F(Database, ACascadeTakesTheChildrenAlong) {
    db.Execute(ForeignKeyTriggers({.child = "Driveway",
                                   .column = "PhaseID",
                                   .parent = "Phase",
                                   .parentColumn = "PhaseID",
                                   .cascade = true})
                   .onDelete);
    db.Run("INSERT INTO Driveway VALUES (1, 1)");
    EXPECT_EQ(db.Run("DELETE FROM Phase WHERE PhaseID = 1"), 1);
    EXPECT_TRUE(db.Query("SELECT * FROM Driveway").empty());
}

TEST_F(Database, DeclaredKeysCanBeSwitchedOff) {
    EXPECT_NE(ErrorOf([&] { db.Run("INSERT INTO Driveway VALUES (1, 77)"); }), "");
    db.EnforceForeignKeys(false);
    EXPECT_EQ(db.Run("INSERT INTO Driveway VALUES (1, 77)"), 1);
}
