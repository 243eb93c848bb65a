#include "VideoParametersBox.h"
#include <QButtonGroup>
#include <QFormLayout>
#include <QGroupBox>
#include <QRadioButton>
#include <QSlider>

LabelledSlider::LabelledSlider(int least, int most) : slider(new QSlider(Qt::Horizontal)) {
    auto* value = new QLabel(QString::number(least));
    value->setFixedWidth(fontMetrics().horizontalAdvance("0000"));
    slider->setRange(least, most);
    slider->setMinimumWidth(140);
    connect(slider, &QSlider::valueChanged, value, qOverload<int>(&QLabel::setNum));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(slider, 1);
    row->addWidget(value);
}

int LabelledSlider::Value() const {
    return slider->value();
}

void LabelledSlider::SetValue(int value) {
    slider->setValue(value);
}

VideoParametersBox::VideoParametersBox(const Texts& texts, QWidget* size)
    : presets(new QButtonGroup(this)), frames(new LabelledSlider(20, 40)),
      quality(new LabelledSlider(1, 100)), forWeb(new QRadioButton("Generate video for Web")),
      forLocalMachine(new QRadioButton("Generate video for local machine")) {
    auto* predefined = new QGroupBox(texts.presets);
    auto* choices = new QVBoxLayout(predefined);
    for (const char* name : texts.presetNames) {
        auto* choice = new QRadioButton(name);
        presets->addButton(choice, choices->count());
        choices->addWidget(choice);
    }
    choices->addStretch();
    auto* parameters = new QGroupBox("Parameters");
    auto* fields = new QFormLayout(parameters);
    fields->addRow(texts.size, size);
    fields->addRow(texts.frames, frames);
    fields->addRow(forWeb);
    fields->addRow(forLocalMachine);
    fields->addRow(texts.quality, quality);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins({});
    row->addWidget(predefined);
    row->addWidget(parameters, 1);

    connect(presets, &QButtonGroup::idClicked, this, &VideoParametersBox::ChoosePreset);
    connect(forLocalMachine, &QRadioButton::toggled, quality, &QWidget::setEnabled);
    quality->SetValue(100);
    ChoosePreset(0);
}

int VideoParametersBox::Preset() const {
    return presets->checkedId();
}

void VideoParametersBox::ChoosePreset(int preset) {
    presets->button(preset)->setChecked(true);
    frames->SetValue(40 - 10 * preset);
    (preset == 0 ? forLocalMachine : forWeb)->setChecked(true);
}

int VideoParametersBox::Quality() const {
    return forWeb->isChecked() ? 0 : quality->Value();
}
