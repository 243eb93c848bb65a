#pragma once
#include "EditRate.h"

namespace harbek {

// "Selected Pass-By Values": at most one for a day and period. OK replaces the land use's choice as
// a whole.
class TfrmPassBy : public TBaseForm {
public:
    TfrmPassBy(QWidget* owner, TdmData& module, Id landUse);
    void accept() override;

    SqlGrid* dbgPass = new SqlGrid;
    QPushButton* btnCreate;

private:
    void Fill(const Rows& ticked);
    void EditRate();
    void Use(const SqlRow& row, bool used); // in place of the others of its time

    const Id FLandUseID, FTitleID;
    const std::unique_ptr<WorkingTable> table = dmData.MakePassByTable();
};

// "Create / Modify Custom Pass By Rate", for the title of the rate that it starts from.
class TfrmEditPassBy : public CustomRateForm {
public:
    TfrmEditPassBy(QWidget* owner, TdmData& module, Id landUse, const PassByRate& start);

    TFloatEdit *edRate, *edStudies;

private:
    bool CanSave() override;
    bool SaveRate() override;

    const Id FTitleID;
};

} // namespace harbek
