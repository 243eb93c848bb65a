#include "SIM_ModelPreview.h"
#include "Prompts.h"
#include "ViewerFiles.h"
#include <QDialogButtonBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QVBoxLayout>

namespace orvik {

SIM_ModelPreview::SIM_ModelPreview(QWidget* owner, AddToScene add)
    : SuiteDialog(owner, Qt::Tool), categories(new QComboBox), addToScene(std::move(add)),
      panel(new RenderLoop(*this)), labelBand(new QWidget),
      notice(new QLabel("Loading models ...")), scrollBar(new QScrollBar(Qt::Horizontal)) {
    setWindowTitle("Models Preview");
    setMinimumSize(250, 200);
    labelBand->setFixedHeight(fontMetrics().height() + 2);
    for (QLabel*& label : labels) {
        label = new QLabel(labelBand);
        label->setAlignment(Qt::AlignCenter);
    }
    auto* band = new QHBoxLayout(labelBand);
    band->setContentsMargins({});
    band->addWidget(notice, 0, Qt::AlignCenter);
    scrollBar->setRange(0, kScrollRange);
    auto* head = new QHBoxLayout;
    head->addWidget(new QLabel("Category:"));
    head->addWidget(categories, 1);
    head->addWidget(
        CommandButton("Import model", "Adds a model from a 3DS file", [this] { ImportModel(); }));
    auto* rows = new QVBoxLayout(this);
    rows->addLayout(head);
    rows->addWidget(createWindowContainer(panel), 1);
    rows->addWidget(labelBand);
    rows->addWidget(scrollBar);
    auto* foot = new QHBoxLayout;
    foot->addWidget(CommandButton("Close", "Hides this window", [this] { HidePreview(); }));
    foot->addWidget(OkCancelButtons("Add", ""), 1);
    rows->addLayout(foot);

    panel->installEventFilter(this);
    connect(categories, &QComboBox::textActivated, this, [this](const QString& name) {
        Change([&] { strip.ChooseCategory(name.toStdString()); });
    });
    connect(scrollBar, &QScrollBar::actionTriggered, this, [this] {
        Change([this] { strip.fraction = double(scrollBar->sliderPosition()) / kScrollRange; });
    });
}

void SIM_ModelPreview::ShowPreview() {
    if (!std::exchange(listed, true)) Change([this] { strip.ListModels(); });
    FollowDocument();
    show();
    raise();
    activateWindow();
    panel->Start();
}

void SIM_ModelPreview::FollowDocument() {
    if (!listed) return;
    Change([this] { strip.SyncCustomModels(); });
    FillCategories();
}

// The render thread only reads what these controls show, so they can be set after the hold.
void SIM_ModelPreview::Change(const std::function<void()>& change) {
    {
        const RenderLoop::Hold hold(*panel);
        change();
    }
    LayoutLabels();
}

void SIM_ModelPreview::FillCategories() {
    categories->clear();
    for (const std::string& name : strip.Categories())
        categories->addItem(QString::fromStdString(name));
    categories->setCurrentText(QString::fromStdString(strip.Category()));
}

void SIM_ModelPreview::LayoutLabels() {
    const int count = strip.Count(), cell = std::max(panel->height(), 1);
    if (listed) notice->setText(count == 0 ? "No models" : "");
    scrollBar->setSingleStep(kScrollRange / std::max(count, 1));
    scrollBar->setPageStep(scrollBar->singleStep() * std::max(panel->width() / cell, 1));
    if (!scrollBar->isSliderDown())
        scrollBar->setValue(int(std::lround(strip.fraction * kScrollRange)));

    const int firstLeft = int(panel->width() / 2 - cell / 2 - cell * strip.fraction * count);
    int index = std::max(-firstLeft / cell, 0);
    for (QLabel* label : labels) {
        label->setText(index < count ? QString::fromStdString(strip.Label(index)) : "");
        label->setGeometry(firstLeft + cell * index++, 0, cell, labelBand->height());
    }
}

void SIM_ModelPreview::AddSelectedToScene() {
    const Scenery* chosen = nullptr;
    Change([&] { chosen = strip.Selected(); });
    if (!chosen) return;
    addToScene(chosen->mModelName, chosen->mIsModelFile);
    parentWidget()->activateWindow();
}

void SIM_ModelPreview::ImportModel() {
    FilePrompt prompt{.caption = "Import model",
                      .folder = gModelManagerMap.GetDocumentFolder(),
                      .filters = {{"Autodesk 3DS", {"*.3DS", "*.3ds"}}}};
    const auto files = Prompts().OpenFiles(prompt);
    if (files.empty()) return;
    bool read = false;
    Change([&] { read = strip.AddCustomModel(files.front()); });
    if (!read) return Tell("Cannot read the model\n\n" + files.front().string());
    FillCategories();
    AddSelectedToScene();
}

bool SIM_ModelPreview::eventFilter(QObject* watched, QEvent* event) {
    if (watched != panel) return SuiteDialog::eventFilter(watched, event);
    switch (event->type()) {
    case QEvent::Resize: LayoutLabels(); break;
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonDblClick: {
        const auto& mouse = static_cast<const QMouseEvent&>(*event);
        const bool left = mouse.button() == Qt::LeftButton;
        lastMouse = mouse.pos();
        panel->setCursor(left ? Qt::ClosedHandCursor : Qt::SizeAllCursor);
        const Click wanted{lastMouse * panel->devicePixelRatio(),
                           left && event->type() == QEvent::MouseButtonDblClick};
        panel->Post([this, wanted] { click = wanted; });
        break;
    }
    case QEvent::MouseButtonRelease: panel->unsetCursor(); break;
    case QEvent::MouseMove: MouseMoved(static_cast<const QMouseEvent&>(*event)); break;
    default: break;
    }
    return false;
}

void SIM_ModelPreview::MouseMoved(const QMouseEvent& mouse) {
    const QPoint way = mouse.pos() - std::exchange(lastMouse, mouse.pos());
    if (mouse.buttons() & Qt::RightButton)
        Change([&] {
            if (Scenery* turned = strip.Selected())
                turned->mRotation += {double(way.y()), double(way.x()), 0};
        });
    else if (mouse.buttons() & Qt::LeftButton)
        Change([&] { strip.ScrollBy(-double(way.x()) / std::max(panel->height(), 1)); });
}

void SIM_ModelPreview::PrepareContext() {
    strip.scene.Create();
}

IFrameSource::Rest SIM_ModelPreview::RenderFrame(QSize size) {
    if (const auto wanted = std::exchange(click, std::nullopt);
        wanted && strip.Pick(size, wanted->point) && wanted->adds)
        QMetaObject::invokeMethod(
            this, [this] { AddSelectedToScene(); }, Qt::QueuedConnection);
    smooth.Bind(size, 4);
    strip.Draw(size);
    smooth.CopyTo(evened);
    evened.CopyToSurface(size);
    return std::nullopt;
}

} // namespace orvik
