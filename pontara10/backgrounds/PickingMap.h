#pragma once
#include "Backgrounds.h"
#include "PonBackObj.h"
#include "PonMapPanelUnit.h"

class QLabel;
class QToolButton;
class SIM_Scene;
class TRangeEdit;
class TSNetwork;

// A map in a dialog, with its zoom buttons and keys, on which points are picked. It shows the
// network, where a click on a node gives the node's own place; or a picture, a unit for each pixel,
// its upper left corner at 0, 0 and y growing upward.
class PickingMap : public QWidget {
public:
    // begins with the network, three times as far away as its map
    explicit PickingMap(TSNetwork& net);
    ~PickingMap() override;

    void SetPicture(const std::filesystem::path& file, QSize pixels);
    void ShowNetworkView() { ShowView(false); } // each view comes back as it was left
    void ShowBitmapView() { ShowView(true); }
    void SetPrompt(const QString& text);
    TRangeEdit* NewLengthEdit() const; // for tenths of the network's unit

    std::function<void(const PointInfo&)> onPick;
    TMapPanel6* const MapPanel1;

protected:
    void showEvent(QShowEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    struct View {
        PointInfo corner;
        int scale = 0; // 0: all of it
    };
    QLayout* BuildTools();
    void ShowView(bool bitmap);
    RectInfo Extents() const;
    void PaintBitmapScale();
    void Pick(PointInfo point) const;

    TSNetwork& net;
    std::unique_ptr<SIM_Scene> scene;
    SIM_BackObjList picture;
    Backgrounds pixels;
    bool bShowBitmap = false;
    std::array<View, 2> views; // of the network, of the picture
    QLabel* Panel1;
    QToolButton *zoomWindow = nullptr, *dragMap = nullptr;
};

TRangeEdit* NewCoordinateEdit(int decimals);
