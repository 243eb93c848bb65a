#pragma once
#include "PonPoints.h"
#include "SuiteDialog.h"

class PickingMap;
class QGroupBox;
class TRangeEdit;
class TSNetwork;
struct TBackObj;

// Ties a picture to the network by one point and one distance, each known in both.
class TBitmapScale : public SuiteDialog {
public:
    TBitmapScale(QWidget* owner, TSNetwork& aNet);

    bool Show(TBackObj& aBackObj); // false leaves it as it was
    void accept() override;

    PickingMap* const map;
    // tenths of the network's unit
    TRangeEdit *const mWorldXEdit, *const mWorldYEdit, *const mScaleFeetEdit;
    TRangeEdit *const mBitmapXEdit, *const mBitmapYEdit, *const mScalePixelsEdit;

private:
    // what the next click means
    enum eMode { mtNone, mtWBase, mtBBase, mtWLength1, mtWLength2, mtBLength1, mtBLength2 };

    QGroupBox* BuildBasePoint();
    QGroupBox* BuildScale();
    QPushButton* ModeButton(const char* caption, const char* tip, eMode next, const char* prompt);
    void SetMode(eMode next, const char* prompt);
    void MapPanel1MouseDown(const PointInfo& point);

    TSNetwork& net;
    eMode mode = mtNone;
    PointInfo pnt1; // of the distance that is being measured
};
