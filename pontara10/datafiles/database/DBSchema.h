#pragma once
#include <string>

class SqlConnection;

// Builds the main program's tables, their seed rows, the triggers of their foreign keys and the
// views in an empty database. A row that breaks a foreign key is refused with its trigger's
// message, and the open transaction is rolled back.
void CreateDBSchema(SqlConnection& database);

// The statements of its three families of tables.
namespace schema {
std::string ResultTables();
std::string ResultViews();
std::string NetworkModelTables();
std::string PropertyCatalogueRows();
std::string NetworkModelViews();
std::string TrafficImpactTables();
std::string TrafficImpactViews();
} // namespace schema
