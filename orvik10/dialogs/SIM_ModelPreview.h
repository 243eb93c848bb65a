#pragma once
#include "ModelStrip.h"
#include "RenderLoop.h"
#include "SuiteDialog.h"
#include <QComboBox>
#include <QLabel>
#include <QScrollBar>

namespace orvik {

// The window from which models are put into the scene. It stays open beside the main window.
class SIM_ModelPreview : public SuiteDialog, private IFrameSource {
public:
    using AddToScene = std::function<void(const std::string& modelName, bool isModelFile)>;

    SIM_ModelPreview(QWidget* owner, AddToScene add);
    ~SIM_ModelPreview() override { panel->Stop(); }

    void ShowPreview();
    void HidePreview() { hide(); } // category, selection and turns stay
    void FollowDocument();         // its custom models may have changed
    void AddSelectedToScene();
    void ImportModel();
    void accept() override { AddSelectedToScene(); }

    QComboBox* const categories;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    static constexpr int kLabels = 21, kScrollRange = 10000;

    void PrepareContext() override;
    Rest RenderFrame(QSize size) override;
    void DrawingFailed() override {} // the main window says so

    void Change(const std::function<void()>& change); // of the strip; the controls follow
    void FillCategories();
    void LayoutLabels();
    void MouseMoved(const QMouseEvent& mouse);

    AddToScene addToScene;
    ModelStrip strip;
    bool listed = false;
    RenderLoop* const panel;
    QWidget* const labelBand;
    QLabel* const notice;
    QScrollBar* const scrollBar;
    std::array<QLabel*, kLabels> labels;
    QPoint lastMouse;

    // Of the render thread
    struct Click {
        QPoint point;
        bool adds;
    };
    std::optional<Click> click;
    FrameBuffer smooth, evened;
};

} // namespace orvik
