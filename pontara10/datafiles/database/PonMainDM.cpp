#include "PonMainDM.h"
#include "Arithmetic.h"
#include "CommonExceptionsUnit.h"
#include "DBSchema.h"

const char* TableName(OptTable table) {
    constexpr const char* kNames[] = {"MOENetInfo", "MOESummary", "RawMOESummary"};
    return kNames[static_cast<int>(table)];
}

TdmMain::TdmMain() {
    CreateDBSchema(conSqlite);
}

void TdmMain::TruncateSqliteTable(OptTable table) {
    try {
        conSqlite.Execute(std::string("DELETE FROM ") + TableName(table));
    } catch (std::exception& e) { RaisePreparedException(e, "TdmMain.TruncateSqliteTable"); }
}

int32_t TdmMain::GetLastID() const {
    return Narrow<int32_t>(conSqlite.LastInsertId());
}
