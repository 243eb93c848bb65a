#include "PonBitmapFrm.h"
#include "ActivityLog.h"
#include "BackgroundPlacing.h"
#include "PickingMap.h"
#include "PonNetworkSUnit.h"
#include "Prompts.h"
#include "RangeEdit.h"
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QGroupBox>
#include <QLabel>
#include <QPushButton>

namespace {

int InTenths(double length) {
    return Round(std::clamp(length * 10, -999'999'999.0, 999'999'999.0));
}

} // namespace

TBitmapScale::TBitmapScale(QWidget* owner, TSNetwork& aNet)
    : SuiteDialog(owner, "Set Bitmap Scale and Offset"), map(new PickingMap(aNet)),
      mWorldXEdit(map->NewLengthEdit()), mWorldYEdit(map->NewLengthEdit()),
      mScaleFeetEdit(map->NewLengthEdit()), mBitmapXEdit(NewCoordinateEdit(0)),
      mBitmapYEdit(NewCoordinateEdit(0)), mScalePixelsEdit(NewCoordinateEdit(0)), net(aNet) {
    map->onPick = [this](const PointInfo& point) { MapPanel1MouseDown(point); };
    auto* places = new QGridLayout(this);
    places->addWidget(map, 0, 0, 1, 2);
    places->addWidget(BuildBasePoint(), 1, 0);
    places->addWidget(BuildScale(), 1, 1);
    places->addWidget(OkCancelButtons(), 2, 0, 1, 2);
    places->setRowStretch(0, 1);
    resize(900, 720);
}

QPushButton* TBitmapScale::ModeButton(const char* caption, const char* tip, eMode next,
                                      const char* prompt) {
    return CommandButton(caption, tip, [=, this] {
        map->SetPrompt("");
        next == mtBBase || next == mtBLength1 ? map->ShowBitmapView() : map->ShowNetworkView();
        SetMode(next, prompt);
    });
}

QGroupBox* TBitmapScale::BuildBasePoint() {
    auto* group = new QGroupBox("&Base Point Offset");
    auto* places = new QGridLayout(group);
    places->addWidget(
        new QLabel(net.mIsMetric ? "World Coordinates (m)" : "World Coordinates (ft)"), 0, 0);
    places->addWidget(mWorldXEdit, 0, 1);
    places->addWidget(mWorldYEdit, 0, 2);
    places->addWidget(ModeButton("Find...", "Click the point in the network", mtWBase,
                                 "Select basepoint on Pontara network."),
                      0, 3);
    places->addWidget(new QLabel("Equals..."), 1, 1);
    places->addWidget(new QLabel("Bitmap Coordinates (pixels)"), 2, 0);
    places->addWidget(mBitmapXEdit, 2, 1);
    places->addWidget(mBitmapYEdit, 2, 2);
    places->addWidget(ModeButton("Find...", "Click the point in the picture", mtBBase,
                                 "Select basepoint on Bitmap."),
                      2, 3);
    return group;
}

QGroupBox* TBitmapScale::BuildScale() {
    auto* group = new QGroupBox("&Scale");
    auto* places = new QGridLayout(group);
    places->addWidget(new QLabel(net.mIsMetric ? "Meters:" : "Feet:"), 0, 0);
    places->addWidget(mScaleFeetEdit, 0, 1);
    places->addWidget(ModeButton("Measure...", "Click both ends in the network", mtWLength1,
                                 "Select point 1 of 2."),
                      0, 2);
    places->addWidget(new QLabel("Equals..."), 1, 1);
    places->addWidget(new QLabel("Pixels:"), 2, 0);
    places->addWidget(mScalePixelsEdit, 2, 1);
    places->addWidget(ModeButton("Measure...", "Click both ends in the picture", mtBLength1,
                                 "Select point 1 of 2."),
                      2, 2);
    return group;
}

bool TBitmapScale::Show(TBackObj& object) {
    const QSize pixels = PictureSize(object.mBackObjFilename);
    if (pixels.isEmpty()) {
        AddToActivityLog("Failure:", "Background was not loaded!");
        return false;
    }
    map->SetPicture(object.mBackObjFilename, pixels);
    map->ShowBitmapView();
    mWorldXEdit->SetValue(InTenths(object.mBackObjLeft));
    mWorldYEdit->SetValue(InTenths(object.mBackObjTop));
    mBitmapXEdit->SetValue(0);
    mBitmapYEdit->SetValue(0);
    mScalePixelsEdit->SetValue(pixels.width());
    mScaleFeetEdit->SetValue(InTenths(pixels.width() * object.mFeetPerPixelX));
    if (exec() != Accepted) return false;

    const double perPixel = std::abs(mScaleFeetEdit->OutputValue() /
                                     (std::max(mScalePixelsEdit->OutputValue(), 1) * 10.0));
    object.SetBackObjPosition(
        pixels.width(), pixels.height(),
        mWorldXEdit->OutputValue() / 10.0 - perPixel * mBitmapXEdit->OutputValue(),
        mWorldYEdit->OutputValue() / 10.0 - perPixel * mBitmapYEdit->OutputValue(), perPixel,
        perPixel);
    return true;
}

void TBitmapScale::accept() {
    if (mScaleFeetEdit->OutputValue() != 0) return SuiteDialog::accept();
    mScaleFeetEdit->setFocus();
    Prompts().Message({"Invalid or missing Value in Scale Feet ", mtError});
}

void TBitmapScale::SetMode(eMode next, const char* prompt) {
    mode = next;
    map->SetPrompt(prompt);
}

void TBitmapScale::MapPanel1MouseDown(const PointInfo& point) {
    const double distance = std::hypot(double(point.x) - pnt1.x, double(point.y) - pnt1.y);
    switch (mode) {
    case mtNone: break;
    case mtWBase:
        mWorldXEdit->SetValue(InTenths(point.x));
        mWorldYEdit->SetValue(InTenths(point.y));
        break;
    case mtBBase:
        mBitmapXEdit->SetValue(point.x);
        mBitmapYEdit->SetValue(point.y);
        break;
    case mtWLength1:
    case mtBLength1:
        pnt1 = point;
        SetMode(mode == mtWLength1 ? mtWLength2 : mtBLength2, "Select point 2 of 2.");
        break;
    case mtWLength2:
        mScaleFeetEdit->SetValue(InTenths(distance));
        SetMode(mtNone, "");
        break;
    case mtBLength2:
        mScalePixelsEdit->SetValue(Round(distance));
        SetMode(mtNone, "");
        break;
    }
}
