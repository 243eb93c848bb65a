#pragma once
#include "PonMapFrm.h"
#include <QToolButton>

// A view port: the drawn network once more, in a window of its own with its own zoom. It follows
// every edit and selects nothing.
class TfrmViewport : public QWidget {
    Q_OBJECT
public:
    TfrmViewport(IMainWindow& main, TMapWnd& map);

    void AddToViewport(const LineInfo& corners); // shows what lies between them
    void Redraw();

    TMapPanel6* MapPanel;
    QToolButton *sbZoomAll, *sbZoomIn, *sbZoomOut, *sbHand, *sbZoomWin, *sbZoomScale, *sbPin;

protected:
    void wheelEvent(QWheelEvent* event) override;

private:
    QToolButton* AddTool(const char* picture, const QString& hint,
                         const std::function<void()>& action);
    void ShowMode();

    TMapWnd& map;
    TSNetwork& _net;
    int shown = 0; // the map's TimesDrawn
    Subscription mapPainted;
};
