#include "DBSchema.h"
#include "ForeignKeyTriggers.h"
#include "SqlConnection.h"

namespace {

struct ChildColumn {
    std::string_view table, column;
};
// Their rows go with their parent; all other rows keep it from being deleted.
constexpr ChildColumn kCascading[] = {{"UpToLU", "AlternativeID"},
                                      {"Unadjusted", "AlternativeID"},
                                      {"TotalVolume", "AlternativeID"},
                                      {"TFUp", "AlternativeID"},
                                      {"TFPhs", "PhaseID"},
                                      {"TFAlt", "AlternativeID"},
                                      {"TIAData_Phase", "AlternativeID"},
                                      {"TIAData_PassBy", "AlternativeID"},
                                      {"TIAData_LandUse", "AlternativeID"},
                                      {"LUVolume", "AlternativeID"},
                                      {"TIAData_InternalCapture", "AlternativeID"}};

// Triggers that are named after earlier names of their tables.
struct OlderStem {
    std::string_view table, column;
    const char *onInsert, *onUpdate = onInsert, *onDelete = onInsert;
};
constexpr OlderStem kOlderStems[] = {
    {"Intersection", "AltRecID", "Intersection_AltRecID_Alternative_AltRecID"},
    {"PontaraData_Alternative", "NetRecID", "Alternative_NetRecID_Network_NetRecID"},
    {"AlternativeProperty", "AltRecID", "AlternativeProperty_AltRecID_Alternative_AltRecID"},
    {"Unadjusted", "PhaseID", "Unadjusted_PhaseID_TIAData_Phase_PhaseID",
     "Unadjusted_PhaseID_Phase_PhaseID", "Unadjusted_PhaseID_TIAData_Phase_PhaseID"},
    {"TotalVolume", "PhaseID", "TotalVolume_PhaseID_TIAData_Phase_PhaseID",
     "TotalVolume_PhaseID_Phase_PhaseID", "TotalVolume_PhaseID_TIAData_Phase_PhaseID"},
    {"TFPhs", "PhaseID", "TFPhs_PhaseID_TIAData_Phase_PhaseID", "TFPhs_PhaseID_Phase_PhaseID",
     "TFPhs_PhaseID_TIAData_Phase_PhaseID"},
    {"TIAData_Phase", "TIA_ID", "Phase_TIA_ID_TIA_RecID"},
    {"TIAData_Phase", "DevID", "Phase_DevID_TIADev_DevID"},
    {"TIAData_Phase", "AlternativeID", "Phase_AlternativeID_TIAData_Alternative_AlternativeID",
     "Phase_AlternativeID_TIAData_TIAData_Alternative_AlternativeID",
     "Phase_AlternativeID_TIAData_Alternative_AlternativeID"},
    {"TIAData_PassBy", "TIA_ID", "PassBy_TIA_ID_TIA_RecID"},
    {"TIAData_PassBy", "PhaseID", "PassBy_PhaseID_TIAData_Phase_PhaseID",
     "PassBy_PhaseID_Phase_PhaseID", "PassBy_PhaseID_Phase_PhaseID"},
    {"TIAData_PassBy", "DevID", "PassBy_DevID_TIADev_DevID"},
    {"TIAData_PassBy", "AlternativeID", "PassBy_AlternativeID_TIAData_Alternative_AlternativeID"},
    {"TIAData_LandUse", "TIA_ID", "LandUse_TIA_ID_TIA_RecID"},
    {"TIAData_LandUse", "PhaseID", "LandUse_PhaseID_TIAData_Phase_PhaseID"},
    {"TIAData_LandUse", "DevID", "LandUse_DevID_TIADev_DevID"},
    {"TIAData_LandUse", "AlternativeID", "LandUse_AlternativeID_TIAData_Alternative_AlternativeID"},
    {"LUGrid", "LandUseID", "LUGrid_LandUseID_LandUse_LandUseID"},
    {"TIAData_InternalCapture", "TIA_ID", "InternalCapture_TIA_ID_TIA_RecID"},
    {"TIAData_InternalCapture", "PhaseID", "InternalCapture_PhaseID_TIAData_Phase_PhaseID",
     "InternalCapture_PhaseID_TIAData_Phase_PhaseID", "InternalCapture_PhaseID_Phase_PhaseID"},
    {"TIAData_InternalCapture", "DevID", "InternalCapture_DevID_TIADev_DevID"},
    {"TIAData_InternalCapture", "AlternativeID",
     "InternalCapture_AlternativeID_TIAData_Alternative_AlternativeID"},
    {"TIAData_Alternative", "TIA_ID", "Alternative_TIA_ID_TIA_RecID"},
    {"TIAData_Alternative", "DevID", "Alternative_DevID_TIADev_DevID"},
};

ForeignKey DeclaredKey(const SqlRow& declared) {
    ForeignKey key{declared.Text(0), declared.Text(1), declared.Text(2), declared.Text(3)};
    key.nullable = declared.Int(4) == 0;
    for (const ChildColumn& child : kCascading)
        key.cascade |= child.table == key.child && child.column == key.column;
    for (const OlderStem& stem : kOlderStems) {
        if (stem.table != key.child || stem.column != key.column) continue;
        key.insertName = stem.onInsert;
        key.updateName = stem.onUpdate;
        key.deleteName = stem.onDelete;
    }
    return key;
}

// Creates tables, then the three triggers of every foreign key that they declare.
void CreateGuardedTables(SqlConnection& database, const std::string& tables) {
    const int64_t before = database.Query("SELECT MAX(rowid) FROM sqlite_master").front().Int(0);
    database.Execute(tables);
    std::string updates, inserts, deletes;
    for (const SqlRow& declared : database.Query(
             "SELECT t.name, k.[from], k.[table], k.[to], c.[notnull] "
             "FROM sqlite_master t, pragma_foreign_key_list(t.name) k, pragma_table_info(t.name) c "
             "WHERE t.rowid > ?1 AND c.name = k.[from] ORDER BY t.rowid, c.cid",
             before)) {
        const ForeignKeyTriggers triggers(DeclaredKey(declared));
        updates += triggers.onUpdate;
        inserts += triggers.onInsert;
        deletes += triggers.onDelete;
    }
    database.Execute(updates + inserts + deletes);
}

} // namespace

void CreateDBSchema(SqlConnection& database) {
    using namespace schema;
    database.Execute(ResultTables());
    CreateGuardedTables(database, NetworkModelTables());
    CreateGuardedTables(database, TrafficImpactTables());
    database.Execute(TrafficImpactViews() + NetworkModelViews() + ResultViews());
}
