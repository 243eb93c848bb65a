#pragma once
#include "BaseForm.h"

namespace harbek {

// "View Rate": all that the catalogue says of one rate.
class TfrmViewRate : public TBaseForm {
public:
    TfrmViewRate(QWidget* owner, TdmData& module, Id rate);

    SqlGrid* vleMain = new SqlGrid;
};

} // namespace harbek
