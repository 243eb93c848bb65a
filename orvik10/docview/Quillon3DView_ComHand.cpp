#include "Quillon3DView.h"
#include "WheelNotch.h"
#include <QGuiApplication>
#include <QKeyEvent>

namespace orvik {

namespace {

constexpr int kFastest = 1000;

struct NavigationKey {
    Qt::Key key;
    NavigationStep camera;
    std::optional<NavigationStep> object; // with Shift, when one is selected
};
constexpr NavigationKey kNavigationKeys[] = {
    {Qt::Key_PageUp, kZoomOut, kZoomOut},
    {Qt::Key_PageDown, kZoomIn, kZoomIn},
    {Qt::Key_End, kTiltDown},
    {Qt::Key_Home, kTiltUp},
    {Qt::Key_Left, kPanLeft, kPanLeft},
    {Qt::Key_Up, kPanForward, kPanForward},
    {Qt::Key_Right, kPanRight, kPanRight},
    {Qt::Key_Down, kPanBackward, kPanBackward},
    {Qt::Key_Insert, kRotateCounterClockwise, kRotateCounterClockwise},
    {Qt::Key_Delete, kRotateClockwise, kRotateClockwise},
};

// Of the top row, whatever Shift makes of it on this keyboard; -1 for any other key
int DigitOf(const QKeyEvent& key) {
    constexpr int kScanCodeOf1 = 10, kScanCodeOf0 = 19;
    if (key.key() >= Qt::Key_0 && key.key() <= Qt::Key_9) return key.key() - Qt::Key_0;
    if (key.key() == Qt::Key_QuoteLeft) return 0;
    const int code = int(key.nativeScanCode());
    return code >= kScanCodeOf1 && code <= kScanCodeOf0 ? (code - kScanCodeOf1 + 1) % 10 : -1;
}

std::optional<NavigationStep> BySign(int way, NavigationStep negative, NavigationStep positive) {
    if (way == 0) return std::nullopt;
    return way < 0 ? negative : positive;
}

} // namespace

void Quillon3DView::ConnectPlayback() {
    VcrPanel& playback = mVcrPanel;
    Listen(playback.TimeSelected, [this](int time) { JumpToTime(time); });
    Listen(playback.SpeedChanged, [this](VcrPanel::PLAYMODE, int step) {
        mSpeed = speedShown = step;
        mScenePanel->Wake();
    });
    Listen(playback.PlayToggled, [this](int playing) {
        if (!playing) StopVideoRecording();
    });
    Listen(playback.SceneModeSelected, [this] { SetPlayMode(SceneMode); });
    Listen(playback.RideModeSelected, [this] { SetPlayMode(RideMode); });
    Listen(playback.TrackModeSelected, [this] { SetPlayMode(TrackMode); });
    Listen(playback.RepeatToggled, [this] { mRepeat = mVcrPanel.Repeats(); });

    TourPanel& tours = mTourPanel;
    Listen(tours.PlayToggled, [this](int on) { on ? OnPlayTour() : OnEndPlayTour(); });
    Listen(tours.RecordToggled, [this](int on) { on ? OnRecordTour() : OnEndRecordTour(); });
    Listen(tours.PauseToggled,
           [this](int on) { on ? ResumeTourRecording() : PauseTourRecording(); });
    Listen(tours.VideoRequested, [this](int) { OnGenerateVideo(); });
}

void Quillon3DView::ConnectNavigation(NavPanel& panel, Moved moved) {
    Listen(panel.ZoomAllRequested,
           [this] { mScenePanel->Post([this] { mSceneNavigator.ZoomAll(); }); });
    for (const auto& [event, step] :
         {std::pair{&panel.PanForwardRequested, kPanForward},
          {&panel.PanBackwardRequested, kPanBackward},
          {&panel.PanLeftRequested, kPanLeft},
          {&panel.PanRightRequested, kPanRight},
          {&panel.RotateClockwiseRequested, kRotateClockwise},
          {&panel.RotateCounterClockwiseRequested, kRotateCounterClockwise},
          {&panel.TiltUpRequested, kTiltUp},
          {&panel.TiltDownRequested, kTiltDown},
          {&panel.ZoomInRequested, kZoomIn},
          {&panel.ZoomOutRequested, kZoomOut}})
        Listen(*event, [this, moved, step] {
            modifiers = QGuiApplication::queryKeyboardModifiers();
            Navigate(moved, step, step);
        });
}

void Quillon3DView::ConnectModels() {
    ModelPanel& models = mModelPanel;
    Listen(models.SizeEdited, [this, &models] {
        const auto hold = PauseAndWait();
        const bool edited = models.length->isModified() || models.width->isModified() ||
                            models.height->isModified();
        if (edited && mObjectNavigator.SetSize(models.GetObjectSize())) mDocument.SetModifiedFlag();
    });
    Listen(models.AltitudeEdited, [this, &models] {
        const auto hold = PauseAndWait();
        if (models.altitude->isModified() && mObjectNavigator.SetAltitude(models.GetAltitude()))
            mDocument.SetModifiedFlag();
    });
    Listen(models.AddModelClicked, [this] {
        constexpr int kHeight = 300;
        if (!mModelPreview->testAttribute(Qt::WA_Resized))
            mModelPreview->setGeometry(
                {mapToGlobal(QPoint(0, std::max(0, height() - kHeight))), QSize(width(), kHeight)});
        mModelPreview->ShowPreview();
    });
    Listen(models.RemoveModelClicked, [this] {
        const auto hold = PauseAndWait();
        const Scenery* object = mScene.SelectedObject();
        mScene.SelectObject(nullptr);
        mDocument.RemoveScenery(object);
    });
    Listen(models.ImportModelsClicked, [this] { OnImportScenery(); });
    Listen(models.HazeToggled, [this, &models] {
        mScenePanel->Post([this, on = models.haze->isChecked()] { mScene.fogWanted = on; });
    });
    Listen(models.ShadowsToggled, [this, &models] {
        mScenePanel->Post([this, on = models.shadows->isChecked()] { painter.show.shadows = on; });
    });
}

// Only what has changed is touched: the user may be typing, or have a list open.
void Quillon3DView::UpdatePanels() {
    std::unique_lock guard(statusLock);
    const PlaybackStatus former = std::exchange(shown, *std::exchange(published, std::nullopt));
    guard.unlock();

    VcrPanel& playback = mVcrPanel;
    if (mDocument.IsOpen()) playback.SetCurrentTime(shown.time);
    if (speedShown != mSpeed) SetSpeed(mSpeed);
    if (shown.allowedModes != former.allowedModes || shown.mode != former.mode)
        playback.SetPlayModes(shown.allowedModes, shown.mode);
    mNavPanel.setEnabled(playback.isEnabled() && !shown.tourPlaying);

    mModelPanel.EnableAddModel(!shown.tourPlaying);
    mModelPanel.EnableObjectControls(shown.objectSelected);
    mModelPanel.objectNavigation->EnableControls(shown.objectSelected);
    UpdateObjectSizes(former);
    UpdateVehicleInfo(former);
    if (activity == Activity::MakingVideo)
        mProgressDialog->Advance(shown.videoMillis - former.videoMillis);
    if (!shown.text.isEmpty()) SetStatusText(shown.text);
    FrameShown.Fire();
}

void Quillon3DView::UpdateObjectSizes(const PlaybackStatus& former) {
    const bool selectionChanged = shown.objectSelected != former.objectSelected;
    if (selectionChanged || shown.objectSize != former.objectSize)
        mModelPanel.SetObjectSize(shown.objectSize);
    if (selectionChanged || shown.objectAltitude != former.objectAltitude)
        mModelPanel.SetAltitude(shown.objectAltitude);
}

void Quillon3DView::UpdateVehicleInfo(const PlaybackStatus& former) {
    if (shown.vehicle) mVehicleInfoPanel.SetVehicleInfo(*shown.vehicle);
    if (shown.vehicle.has_value() != former.vehicle.has_value())
        mVehicleInfoPanel.setVisible(shown.vehicle.has_value());
}

void Quillon3DView::Navigate(Moved moved, std::optional<NavigationStep> ofCamera,
                             std::optional<NavigationStep> ofObject) {
    mScenePanel->Post([=, this, fine = modifiers.testFlag(Qt::ControlModifier)] {
        const bool object =
            moved == Moved::Object || (moved == Moved::ObjectIfSelected && mScene.SelectedObject());
        const std::optional<NavigationStep> step = object ? ofObject : ofCamera;
        if (!step) return;
        NavigatorHelper& navigator =
            object ? static_cast<NavigatorHelper&>(mObjectNavigator) : mSceneNavigator;
        (navigator.*step->move)(fine ? 1 : step->units);
        if (object && mScene.SelectedObject()) mDocument.SetModifiedFlag();
    });
}

bool Quillon3DView::eventFilter(QObject* watched, QEvent* event) {
    if (watched != mScenePanel) return false;
    if (event->isInputEvent()) modifiers = static_cast<const QInputEvent*>(event)->modifiers();
    const Moved moved = modifiers & Qt::ShiftModifier ? Moved::ObjectIfSelected : Moved::Camera;
    switch (event->type()) {
    case QEvent::KeyPress: OnSceneKeyDown(static_cast<const QKeyEvent&>(*event)); break;
    case QEvent::MouseButtonPress: OnSceneMouseDown(static_cast<const QMouseEvent&>(*event)); break;
    case QEvent::MouseButtonRelease: OnSceneMouseUp(); break;
    case QEvent::MouseMove: OnSceneMouseMove(static_cast<const QMouseEvent&>(*event)); break;
    case QEvent::Wheel: {
        const auto step = BySign(WheelNotch(static_cast<const QWheelEvent&>(*event), *watched),
                                 kZoomIn, kZoomOut);
        if (CanRender()) Navigate(moved, step, step);
        break;
    }
    default: break;
    }
    return false;
}

void Quillon3DView::keyPressEvent(QKeyEvent* event) {
    modifiers = event->modifiers();
    OnSceneKeyDown(*event);
}

void Quillon3DView::OnSceneKeyDown(const QKeyEvent& key) {
    if (!CanRender()) return;
    if (activity == Activity::MakingVideo) {
        if (key.key() == Qt::Key_Escape || key.key() == Qt::Key_Return ||
            key.key() == Qt::Key_Enter)
            mProgressDialog->Cancel();
        return;
    }
    const bool control = modifiers & Qt::ControlModifier, shift = modifiers & Qt::ShiftModifier;
    for (const NavigationKey& row : kNavigationKeys)
        if (row.key == key.key())
            return Navigate(shift && row.object ? Moved::ObjectIfSelected : Moved::Camera,
                            row.camera, row.object);
    if (SetSpeedByKey(key)) return;
    switch (key.key()) {
    case Qt::Key_F: return OnPauseRecord();
    case Qt::Key_G: return control ? OnGenerateVideo() : void();
    case Qt::Key_R: return SetPlayMode(RideMode);
    case Qt::Key_S: return SetPlayMode(SceneMode);
    case Qt::Key_T: return control ? mVcrPanel.ToggleRepeat() : SetPlayMode(TrackMode);
    case Qt::Key_H:
    case Qt::Key_7: // of the number pad
        return mScenePanel->Post([this, control] {
            if (!mScene.SelectedObject())
                control ? mSceneNavigator.SaveView() : mSceneNavigator.RestoreView();
        });
    default: break;
    }
}

bool Quillon3DView::SetSpeedByKey(const QKeyEvent& key) {
    std::optional<int> speed;
    if (key.key() == Qt::Key_F2 || key.key() == Qt::Key_F5) {
        speed = key.key() == Qt::Key_F5;
    } else if (modifiers & Qt::KeypadModifier) {
        if (key.key() == Qt::Key_4) speed = mSpeed - 1;
        if (key.key() == Qt::Key_5) speed = 0;
        if (key.key() == Qt::Key_6) speed = mSpeed + 1;
    } else if (const int digit = DigitOf(key); digit >= 0) {
        speed = modifiers & Qt::ShiftModifier ? -digit : digit;
    }
    if (speed) SetSpeed(std::clamp(*speed, -kFastest, kFastest));
    return speed.has_value();
}

void Quillon3DView::OnSceneMouseDown(const QMouseEvent& mouse) {
    setFocus(); // a size that was being typed takes effect, and the keys come here
    lastMouse = mouse.pos();
    mScenePanel->setCursor(Qt::ClosedHandCursor);
    const bool object = modifiers & Qt::ShiftModifier;
    const PendingPick pick{lastMouse * mScenePanel->devicePixelRatio(), object ? 'O' : 'V'};
    // The click that brings this window back may come while drawing still pauses. Then it selects
    // an object, but no vehicle: whoever only comes back would lose the one that he follows.
    if (object ? mDocument.IsOpen() : CanRender())
        mScenePanel->Post([this, pick] { pendingPick = pick; });
}

void Quillon3DView::DragObject(QPoint way) {
    const double pixels = mScenePanel->devicePixelRatio();
    mScenePanel->Post([this, way = way * pixels] {
        if (!mScene.SelectedObject()) return;
        mScene.DragObject(way);
        mDocument.SetModifiedFlag();
    });
}

void Quillon3DView::OnSceneMouseMove(const QMouseEvent& mouse) {
    const QPoint way = mouse.pos() - std::exchange(lastMouse, mouse.pos());
    if (!CanRender()) return;
    const Moved moved = modifiers & Qt::ShiftModifier ? Moved::ObjectIfSelected : Moved::Camera;
    if (mouse.buttons() & Qt::RightButton) {
        const bool lower = mouse.pos().y() > mScenePanel->height() / 2;
        const int objectTurn = way.x() < 0 || way.y() > 0 ? -1 : !way.isNull();
        Navigate(moved,
                 BySign(lower ? way.x() : -way.x(), kRotateClockwise, kRotateCounterClockwise),
                 BySign(objectTurn, kRotateCounterClockwise, kRotateClockwise));
        Navigate(moved, BySign(way.y(), kTiltUp, kTiltDown), std::nullopt);
    } else if (mouse.buttons() & Qt::LeftButton) {
        Navigate(moved, BySign(way.x(), kPanRight, kPanLeft), std::nullopt);
        Navigate(moved, BySign(way.y(), kPanBackward, kPanForward), std::nullopt);
        if (moved == Moved::ObjectIfSelected) DragObject(way);
    }
}

} // namespace orvik
