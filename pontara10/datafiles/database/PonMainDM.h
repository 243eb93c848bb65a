#pragma once
#include "SqlConnection.h"

enum class OptTable { MOENetInfo, MOESummary, RawMOESummary };
const char* TableName(OptTable table);

// The main program's one database. It lives in memory, with the tables of DBSchema.h, for as long
// as this object: the main window makes it before and frees it after everybody who works on it. For
// the thread of the windows only.
class TdmMain {
public:
    TdmMain();

    void TruncateSqliteTable(OptTable table); // its keys go on counting
    int32_t GetLastID() const;                // the key of the row that was inserted last

    SqlConnection conSqlite;
};
