#pragma once
#include "GLVector.h"
#include "NavPanel.h"
#include <QCheckBox>

namespace orvik {

// Places and edits scenery. A size has the length in x, the height in y and the width in z.
class ModelPanel : public SIM_Panel {
public:
    explicit ModelPanel(QWidget* parent = nullptr);

    void SetObjectSize(const GLVector& size);
    GLVector GetObjectSize() const { return {length->Number(), height->Number(), width->Number()}; }
    void SetAltitude(double value) { altitude->SetNumber(value); }
    double GetAltitude() const { return altitude->Number(); }
    void EnableObjectControls(bool enable);
    void EnableAddModel(bool enable) { add->setEnabled(enable); }

    Event0 SizeEdited, AltitudeEdited, AddModelClicked, RemoveModelClicked, ImportModelsClicked,
        HazeToggled, ShadowsToggled;

    ObjectNavPanel* const objectNavigation;
    SIM_Edit *const length, *const width, *const height, *const altitude;
    BitmapButton *const remove, *const add, *const import;
    QCheckBox *const haze, *const shadows;

private:
    BitmapButton* CreateWithCaption(int left, const char* caption, const char* picture,
                                    Event0& clicked);
    QCheckBox* AddCheckBox(int top, const char* caption, const char* tip, Event0& toggled);
};

} // namespace orvik
