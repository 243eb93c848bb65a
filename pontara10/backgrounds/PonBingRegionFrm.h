#pragma once
#include "BackgroundPlacing.h"
#include "SuiteDialog.h"
#include "TileMapView.h"

class QLabel;
class QLineEdit;
class QStackedWidget;
class QToolButton;
class TSNetwork;

// The finest zoom at which a region needs no more than some 500 tiles.
int ZoomForRegion(const SIM_LatLon& corner1, const SIM_LatLon& corner2);

// "Create Bing Region": find a place on the world map, draw a rectangle, pin the point that ties it
// to the network. Accepted, the region is stored and its tiles are fetched.
class TBingRegionForm : public SuiteDialog {
public:
    TBingRegionForm(QWidget* aOwner, TSNetwork& net);

    TileMapView* const MapControl;

protected:
    void showEvent(QShowEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    enum eMapMode { mmDrag, mmDrawBox, mmDropPin };
    enum Page { ts1RegionName, ts2ReferencePoint, ts3SetPontaraAnchor };

    QLayout* BuildTools();
    QWidget* BuildSteps();
    void StatusText(const std::string& text);
    void SetMapMode(eMapMode mode);
    void StartFromIPLocation();
    void SearchLocation(const QString& text, int zoom);
    void MouseDown(const QMouseEvent& event);
    void MouseUp(Qt::MouseButton button);
    bool IsRegionBoxValid() const;
    void NextClick();
    void BackClick();
    void ShowReferencePage();
    bool SaveSelectedRegion(); // false: the user wants another rectangle

    TSNetwork& net;
    MapService places;
    GeoReference reference; // as it will be stored
    int tmp_region_id;      // the slot that the region takes
    eMapMode FMapMode = mmDrag;
    bool FDrawingBox = false, FNewPin = false;
    QString FSearchText;

    QToolButton *cxbPan, *cxbDrawBox;
    QLineEdit *edSearch, *edtRegionName;
    QWidget* pnlNext;
    QStackedWidget* PageControl;
    QPushButton *Back, *Next;
    QLabel *lblStatus1, *lblStatus2, *StatusBar;
};
