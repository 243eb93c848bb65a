#pragma once
#include "BaseForm.h"

class QCheckBox;

namespace harbek {

std::vector<SqlColumn> RateGridColumns(); // hidden as the user's settings say

// Lets the user choose the columns of the land-use editor's rate grid.
class TfrmLuGridValues : public TBaseForm {
public:
    TfrmLuGridValues(QWidget* owner, TdmData& module);
    void accept() override;

    std::map<std::size_t, QCheckBox*> boxes; // by column, from 1
};

} // namespace harbek
