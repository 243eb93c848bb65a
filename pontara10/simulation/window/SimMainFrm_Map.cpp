#include "EntryNotice.h"
#include "InfoBoxList.h"
#include "MapPainting.h"
#include "NumberInput.h"
#include "NumberTexts.h"
#include "Prompts.h"
#include "SimIntersectionFrm.h"
#include "SimMainFrm.h"
#include "SimMapsetFrm.h"
#include "SimSettings.h"
#include "SimSigInfoUnit.h"
#include "SimStaticFrm.h"
#include "SimVehInfoFrm.h"
#include "StoredText.h"
#include "WaitCursor.h"
#include <QLabel>
#include <QScopeGuard>
#include <QWheelEvent>

namespace quillon {

void TQL7FrameWnd::ConnectMapPanel() {
    TMapPanel6& panel = *MapPanel1;
    panel.SetPos({}, 40);
    panel.OnZoomMap = [this](const PointInfo&, int) { RedrawBackground(); };
    panel.OnFindExts = [this](RectInfo& r, int& unView) {
        mQuillonFrameNet.FindExts();
        r = NetworkRange();
        unView = mQuillonFrameNet.mIsMetric ? 200000 : 80000;
    };
    panel.OnSetStatus = [this](eLineStat ls, const std::string& stat, Colour, bool bSetStat) {
        MapPanel1SetStatus(ls, stat, bSetStat);
    };
    panel.OnMouseDown = [this](eLineStat ls, Qt::MouseButton button, Shift, const PointInfo& pt,
                               QPoint) { MapPanel1MouseDown(ls, button, pt); };
    ListBox1->onChange = [this] {
        FormResize();
        // the labels of vehicles
        if (map.Graphic().display == mdNormal) scheduler.PaintDynamic(100);
    };
}

RectInfo TQL7FrameWnd::NetworkRange() const {
    RectInfo range = mQuillonFrameNet.Range();
    for (int32_t* side : {&range.L, &range.t, &range.r, &range.b}) *side = Tenfold(*side);
    return range;
}

// ---- painting ----

void TQL7FrameWnd::RedrawBackground() {
    if (bDisablePaint) return;
    if (MapPanel1->LineStat() == lsPanDrag) { // neither cursor nor status may flicker
        map.RedrawBackground();
    } else {
        const WaitCursor wait;
        const auto restore = qScopeGuard(
            [this, before = lblRecordingStatus->text()] { lblRecordingStatus->setText(before); });
        SetStatus("Redrawing");
        map.RedrawBackground();
    }
    // The traffic was drawn for the former view.
    if (scheduler.mFileIsReady && map.Graphic().display == mdNormal)
        scheduler.PaintDynamic(scheduler.m_interplt);
    else
        ComposeMap();
}

void TQL7FrameWnd::ComposeMap() {
    if (!bDisablePaint) map.ComposeMap();
}

void TQL7FrameWnd::UpdatePaintMap(std::unique_ptr<SIM_Scene> veh_scene) {
    map.ShowTraffic(std::move(veh_scene));
    ComposeMap();
    if (VideoIsRecording()) AddVideoFrame();
}

// The boxes lie over the map, or beside it when they need all its height.
void TQL7FrameWnd::FormResize() {
    const QSize area = mapArea->size();
    const int needed = ListBox1->NeededHeight();
    const bool beside = ListBox1->count() > 0 && area.height() < needed;
    MapPanel1->setGeometry(0, 0, area.width() - (beside ? InfoBoxList::kWidth : 0), area.height());
    ListBox1->setGeometry(area.width() - InfoBoxList::kWidth - (beside ? 0 : 2), 0,
                          InfoBoxList::kWidth, std::min(needed, area.height()));
    ListBox1->setVisible(ListBox1->count() > 0);
    ListBox1->raise();
}

// ---- mouse and zoom ----

void TQL7FrameWnd::MapPanel1SetStatus(eLineStat, const std::string& stat, bool bSetStat) {
    if (bSetStat) SetStatus(stat);
    UpdateCommands();
}

void TQL7FrameWnd::MapPanel1MouseDown(eLineStat ls, Qt::MouseButton button, const PointInfo& pt) {
    if (button == Qt::RightButton) DragMapClick();
    if (button == Qt::LeftButton && ls == lsReady) Steer([&] { scheduler.MouseDown(pt); });
}

void TQL7FrameWnd::DragMapClick() {
    MapPanel1->SetLineStat(MapPanel1->LineStat() == lsPan ? lsReady : lsPan);
}

void TQL7FrameWnd::changeEvent(QEvent* event) {
    if (event->type() == QEvent::ActivationChange && isActiveWindow()) {
        MapPanel1->SetLineStat(lsReady);
        if (reportsAwaitUser) ShowReportSetup();
    }
    QWidget::changeEvent(event);
}

void TQL7FrameWnd::wheelEvent(QWheelEvent* event) {
    MapPanel1->ZoomByWheel(*event);
}

void TQL7FrameWnd::ZoomScaleClick() {
    const bool metric = mQuillonFrameNet.mIsMetric;
    std::string text = FixedToStr(FrameScaleFactor() * 5 / 2, metric ? 1 : 0);
    const char* question = metric ? "Scale Map.  Enter Number of Meters per Inch"
                                  : "Scale Map.  Enter Number of Feet per Inch";
    if (!Prompts().Input(kSimulationTitle, question, text)) return;
    const auto typed = TypedNumber(ShownText(text), metric);
    if (!typed) return TellRefused(*MapPanel1, ShownText(text));
    const int perInch =
        metric ? StrToFixed(*typed, 1, 15, false, 36000) : StrToFixed(*typed, 0, 5, false, 12000);
    MapPanel1->DoZoomScale(perInch * 2 / 5);
}

void TQL7FrameWnd::SelectIntersectionClick() {
    if (const int node = TfrmSimIntSel(this, mQuillonFrameNet).Show()) ZoomToInt(node);
}

void TQL7FrameWnd::ZoomToInt(int i) {
    if (const TCNode* node = mQuillonFrameNet.NetNode(i))
        MapPanel1->ZoomCenter({Tenfold(node->mCNodePoint.x), Tenfold(node->mCNodePoint.y)});
}

void TQL7FrameWnd::MapSettingsClick() {
    if (!TfrmSimMapSettings(this, scheduler).Show()) return;
    const Hold hold(*this);
    scheduler.StopScheduler(); // and paints the traffic in its new colours
    map.RenewStreets();
    RedrawBackground();
}

// ---- static graphics ----

void TQL7FrameWnd::StaticGraphicsClick() {
    StaticGraphic chosen = map.Graphic();
    const bool confirmed = TStaticWnd(this, scheduler).Show(chosen);
    const Hold hold(*this);
    AskForStatics(confirmed ? chosen.display : mdNormal, chosen.interval);
}

void TQL7FrameWnd::AskForStatics(eMapDisplay display, int interval) {
    const Results results =
        display == mdNormal ? Results::Declined : RecordBeforeResults(SHED_STATE_STATICS_WHEN_DONE);
    // else one that waits for the recording still does
    if (results != Results::Declined) pending = {display, interval};
    results == Results::Ready ? ShowStatics() : ShowNormalMap();
}

void TQL7FrameWnd::ShowStatics() {
    scheduler.StopScheduler();
    ClearStatus();
    map.ShowStatics(pending);
    ComposeMap();
}

void TQL7FrameWnd::doMapDisplay() {
    ShowStatics();
    TellOfChanges();
}

void TQL7FrameWnd::ShowNormalMap() {
    map.ShowStatics({});
    scheduler.PaintDynamic(100);
}

// ---- information boxes ----

void TQL7FrameWnd::AddInfoLine(eObType ot, int id) {
    if (ot == otVeh)
        ListBox1->Add(std::make_unique<TVehInfoBox>(id, scheduler));
    else
        ListBox1->Add(std::make_unique<TSigInfo>(id, scheduler));
}

bool TQL7FrameWnd::IsChild(eObType ot, int id, bool bDel) {
    return bDel ? ListBox1->Close(ot, id) : ListBox1->Shows(ot, id);
}

void TQL7FrameWnd::UpdateChildren() {
    ListBox1->viewport()->update();
}

} // namespace quillon
