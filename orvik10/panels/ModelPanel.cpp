#include "ModelPanel.h"

namespace orvik {

static QRect BoxPlace(int column, int row) {
    return {160 + 87 * column, 6 + 25 * row, 56, 21};
}

ModelPanel::ModelPanel(QWidget* parent)
    : SIM_Panel({580, 72}, parent), objectNavigation(new ObjectNavPanel(this)),
      length(new SIM_Edit(this, BoxPlace(0, 0), "Length")),
      width(new SIM_Edit(this, BoxPlace(0, 1), "Width")),
      height(new SIM_Edit(this, BoxPlace(1, 0), "Height")),
      altitude(new SIM_Edit(this, BoxPlace(1, 1), "Altitude")),
      remove(CreateWithCaption(324, "Remove Model", "model-remove", RemoveModelClicked)),
      add(CreateWithCaption(380, "Add Model", "model-add", AddModelClicked)),
      import(CreateWithCaption(436, "Import Models", "model-import", ImportModelsClicked)),
      haze(AddCheckBox(6, "Haze", "What is far away fades into the sky", HazeToggled)),
      shadows(
          AddCheckBox(31, "Shadows", "Vehicles, people and scenery cast shadows", ShadowsToggled)) {
    objectNavigation->setGeometry(Edges(5, 5, 132, 65));
    for (const auto& [box, caption] :
         {std::pair{length, "L:"}, {width, "W:"}, {height, "H:"}, {altitude, "Alt:"}}) {
        AddLabel({box->x() - 26, box->y(), 23, box->height()}, Qt::AlignRight, caption);
        Listen(box->Committed,
               [this, isSize = box != altitude] { (isSize ? SizeEdited : AltitudeEdited).Fire(); });
    }
    EnableObjectControls(false);
}

BitmapButton* ModelPanel::CreateWithCaption(int left, const char* caption, const char* picture,
                                            Event0& clicked) {
    auto* button = new BitmapButton(this, Edges(left, 5, left + 32, 37), caption, picture);
    AddLabel(Edges(left - 8, 40, left + 40, 72), Qt::AlignHCenter | Qt::AlignTop,
             QString(caption).replace(' ', '\n'))
        ->setBuddy(button);
    Listen(button->Clicked, [&clicked] { clicked.Fire(); });
    return button;
}

QCheckBox* ModelPanel::AddCheckBox(int top, const char* caption, const char* tip, Event0& toggled) {
    auto* box = new QCheckBox(caption, this);
    box->setGeometry(Edges(492, top, 578, top + 21));
    box->setToolTip(tip);
    box->setChecked(true);
    box->setFocusPolicy(Qt::TabFocus);
    connect(box, &QCheckBox::toggled, [&toggled] { toggled.Fire(); });
    return box;
}

void ModelPanel::SetObjectSize(const GLVector& size) {
    length->SetNumber(size.x);
    height->SetNumber(size.y);
    width->SetNumber(size.z);
}

void ModelPanel::EnableObjectControls(bool enable) {
    for (QWidget* control :
         std::initializer_list<QWidget*>{remove, length, width, height, altitude})
        control->setEnabled(enable);
}

} // namespace orvik
