#include "PonSplitPicUnit.h"
#include "Arithmetic.h"
#include "IconStrip.h"
#include "PonApproachIds.h"
#include "PonGrapHelpUnit.h"
#include "PonNodeSUnit.h"
#include "QPainterDevice.h"
#include <QFontInfo>

namespace {

const QColor kGreen(0, 178, 89), kSilver(192, 192, 192), kYellow(254, 172, 13), kRed(178, 20, 0);
constexpr int kIconStep = 26, kGrabTolerance = 20;
constexpr int kPedIcon = 5, kHoldIcon = 15;

bool Serves(const TCTimePlan& plan, int phase, int node) {
    return std::ranges::any_of(
        plan.GetLGList(phase, {lglProt, lglPerm}),
        [node](const TCLaneGroup* group) { return group->mLaneGroupNodeId == node; });
}

template <typename Action> void ForEachPhaseInRing(const TSTimePlan& plan, Action action) {
    for (int id = 1; id <= kMaxPhaseId; ++id)
        if (const TSPhase* phase = plan.GetPhaseObject(id); phase && plan.mTimePlanRings[id] > 0)
            action(id, *phase);
}

} // namespace

bool DrawPhaseIcon(const TCTimePlan& plan, int node, int phase, QPainter& canvas,
                   PhaseIconPlace place, PedAndHold others) {
    if (phase < 1 || phase > kMaxPhaseId) return false;
    const QRect icon(place.left + (place.width > 0 ? (place.width - kStripIconSize) / 2 : 0),
                     place.top, kStripIconSize, kStripIconSize);
    const auto protectedOnes = plan.GetLGList(phase, lglProt),
               permitted = plan.GetLGList(phase, lglPerm);
    if (node == 0 && protectedOnes.size() + permitted.size() > 0)
        node = (protectedOnes.empty() ? permitted : protectedOnes).front()->mLaneGroupNodeId;

    if (const TCNode* served =
            Serves(plan, phase, node) ? plan.GetTimePlanNet().NetNode(node) : nullptr) {
        canvas.fillRect(icon, QPainterDevice::ToColor(served->reprColor));
        const auto draw = [&](const std::vector<TCLaneGroup*>& groups, const QColor& ink) {
            for (const TCLaneGroup* group : groups)
                if (group->mLaneGroupNodeId == node)
                    DrawStripIcon(
                        canvas, icon,
                        TurnPictureId(group->mLaneGroupApproachId, group->mDestinationApproachId),
                        false, QPainter::CompositionMode_SourceOver, ink);
        };
        draw(permitted, kSilver.darker(115));
        draw(protectedOnes, kStripInk);
        return true;
    }
    if (others == PedAndHold::Skip) return false;
    const bool pedestrians = PhaseIdsBlockContains(phase, plan.mTimePlanPedHoldPhases[0]);
    if (!pedestrians && !PhaseIdsBlockContains(phase, plan.mTimePlanPedHoldPhases[1])) return false;
    DrawStripIcon(canvas, icon, pedestrians ? kPedIcon : kHoldIcon, false,
                  QPainter::CompositionMode_SourceOver);
    return true;
}

// One painting of a plan.
class SplitPainting {
public:
    SplitPainting(const TSplitPic& picture, QPainter& painter, const QRect& place,
                  TSplitPic::Greens greens)
        : pic(picture), plan(*picture.Plan()), canvas(painter), left(place.left()),
          right(place.left() + place.width()), top(place.top()),
          bottom(place.top() + place.height()), bMulti(picture.IsMulti()),
          bColor(greens == TSplitPic::Greens::Coloured), ringHeight(picture.GetRingHeight(bMulti)) {
    }

    void Paint() {
        ForEachPhaseInRing(plan, [&](int id, const TSPhase& phase) { DrawPhase(id, phase); });
        DrawBarriers();
        if (plan.TimePlanControlTypeIsActuated()) return;
        ForEachPhaseInRing(plan, [&](int id, const TSPhase& phase) {
            if (plan.IsRefPhase(id)) DrawRefSymbol(X(ReferenceTime(phase)), BarTop(id));
        });
    }

private:
    int X(int time) const {
        return left +
               MulDiv(ModCycle(time, plan.mTimePlanCycle), right - left, plan.mTimePlanCycle);
    }
    int RingTop(int phase) const { return top + (plan.mTimePlanRings[phase] - 1) * ringHeight; }
    int BarTop(int phase) const { return RingTop(phase) + kIconStep + (bMulti ? pic.fntHei : 0); }
    int BarBottom(int phase) const { return RingTop(phase) + ringHeight; }
    void Text(int x, int y, const QString& text) const {
        canvas.drawText(QRect(x, y, 0, pic.fntHei + 2),
                        Qt::AlignLeft | Qt::AlignVCenter | Qt::TextDontClip, text);
    }

    void DrawPhase(int id, const TSPhase& phase) const {
        const int start = pic.StartOf(phase), end = start + phase.mExtendedSplit, x0 = X(start);
        const int clearance = phase.PhaseYelPlusRedTime();
        canvas.setPen(Qt::black);
        const int cursor = DrawIcons(id, x0);
        const bool reference = plan.IsRefPhase(id) && !plan.TimePlanControlTypeIsActuated();
        Text(cursor + 6, BarTop(id) - pic.fntHei - 3,
             QChar(0xD8) + QString::number(id) + (reference ? " (R)" : ""));

        DrawTimeSpan(id, start, start + phase.maxSplit - clearance,
                     bColor ? kGreen : QColor(Qt::white));
        if (phase.maxSplit < phase.mExtendedSplit)
            DrawTimeSpan(id, start + phase.maxSplit - clearance, end - clearance, kSilver);
        DrawTimeSpan(id, end - clearance, end - phase.mPhaseAllRedtime, kYellow);
        if (phase.mPhaseAllRedtime > 0) DrawTimeSpan(id, end - phase.mPhaseAllRedtime, end, kRed);

        Text((x0 + kStripIconSize > right ? left + 1 : x0) + 3, BarTop(id) + 1,
             QString::fromStdString(TenthsToStr(phase.maxSplit)) + " s");
        canvas.drawLine(x0, RingTop(id), x0, BarBottom(id));
    }

    // Answers where the next thing may stand.
    int DrawIcons(int id, int x0) const {
        int cursor = x0 + kStripIconSize + 1 > right ? left + 1 : x0 + 1;
        const int iconTop = RingTop(id) + (bMulti ? pic.fntHei + 2 : 1);
        bool drawn = false;
        const auto draw = [&](int node, PedAndHold others) {
            if (!DrawPhaseIcon(plan, node, id, canvas, {cursor + 6, iconTop}, others)) return;
            if (bMulti && others == PedAndHold::Skip)
                Text(cursor + 6, RingTop(id) + 1, "#" + QString::number(node));
            drawn = true;
            cursor += kIconStep;
            if (cursor + kStripIconSize > right) cursor = left + 1;
        };
        for (const int node : plan.NodeIds()) draw(node, PedAndHold::Skip);
        if (!drawn) draw(plan.mTimePlanNodesIds[1], PedAndHold::Draw);
        return cursor;
    }

    void DrawTimeSpan(int id, int from, int to, const QColor& colour) const {
        const auto bar = [&](int x1, int x2) {
            canvas.drawRect(x1, BarTop(id), x2 - x1, BarBottom(id) - BarTop(id));
        };
        canvas.setBrush(colour);
        const int xa = X(from), xb = X(to);
        if (xb >= xa) return bar(xa, xb);
        bar(xa, right);
        if (xb > left) bar(left, xb);
    }

    void DrawBarriers() const {
        for (int barrier = 2; barrier <= 4; ++barrier)
            for (int ring = 1; ring <= 4; ++ring) {
                const int first = plan.DynamicPhaseId(barrier, ring, 1);
                if (first == 0 || !plan.GetPhaseObject(first)) continue;
                canvas.fillRect(X(pic.StartOf(*plan.GetPhaseObject(first))) - 1, top, 2,
                                bottom - top, Qt::black);
                break;
            }
    }

    int ReferenceTime(const TSPhase& phase) const {
        const int start = pic.StartOf(phase), end = start + phase.mExtendedSplit;
        switch (plan.RefPos) {
        case refYellow: return end - phase.PhaseYelPlusRedTime();
        case refRed: return end; // when all of its red has run
        case ref170: return end - phase.PhaseYelPlusRedTime() - phase.mFlashDontWalkTime;
        default: return RefPhaseStart(plan.RefPos == refFirstGreen).value_or(start);
        }
    }

    std::optional<int> RefPhaseStart(bool earliest) const {
        std::optional<int> found;
        for (int ring = 1; ring <= 4; ++ring) {
            const int id = plan.mRingsRefPhaseIds[ring];
            const TSPhase* phase = id > 0 ? plan.GetPhaseObject(id) : nullptr;
            if (!phase && ring == 1) break;
            if (!phase) continue;
            const int start = pic.StartOf(*phase);
            found = earliest ? std::min(found.value_or(start), start)
                             : std::max(found.value_or(start), start);
        }
        return found;
    }

    // A pointer down to the bar.
    void DrawRefSymbol(int x, int barTop) const {
        canvas.save();
        canvas.setRenderHint(QPainter::Antialiasing);
        canvas.setPen(Qt::NoPen);
        canvas.setBrush(kRed);
        canvas.drawPolygon(QPolygonF{QPointF(x - 4, barTop - 10), QPointF(x + 5, barTop - 10),
                                     QPointF(x + 0.5, barTop)});
        canvas.restore();
    }

    const TSplitPic& pic;
    const TSTimePlan& plan;
    QPainter& canvas;
    const int left, right, top, bottom;
    const bool bMulti, bColor;
    const int ringHeight;
};

TSplitPic::TSplitPic(const QFont& textFont)
    : font(textFont), fntHei(QFontInfo(textFont).pixelSize()) {
    font.setPixelSize(fntHei); // the same on a printer
}

void TSplitPic::SetTimePlan(TSTimePlan* plan) {
    timeplan = plan ? plan->weak_from_this() : std::weak_ptr<TCTimePlan>();
}

TSTimePlan* TSplitPic::Plan() const {
    const auto plan = timeplan.lock();
    return plan && plan->mTimePlanCycle > 0 ? static_cast<TSTimePlan*>(plan.get()) : nullptr;
}

bool TSplitPic::IsMulti() const {
    return Plan() && Plan()->mTimePlanNodeNumber > 1;
}

int TSplitPic::GetRingHeight(bool multi) const {
    return multi ? 2 * fntHei + 32 : fntHei + 30;
}

int TSplitPic::Height() const {
    return GetRingHeight(IsMulti()) * (Plan() ? std::max(Plan()->GetMaxRing(), 1) : 1) - 1;
}

void TSplitPic::PaintSplitPic(QPainter& canvas, int width, Greens greens, Medium medium) const {
    const QRect rct = medium == Medium::Screen ? QRect(-1, -1, width + 2, Height() + 2)
                                               : QRect(0, 0, width, Height());
    canvas.save();
    canvas.setClipRect(rct, Qt::IntersectClip);
    canvas.setFont(font);
    canvas.fillRect(rct, Qt::white);
    if (Plan()) SplitPainting(*this, canvas, rct, greens).Paint();
    canvas.setPen(Qt::black);
    canvas.setBrush(Qt::NoBrush);
    canvas.drawRect(rct.adjusted(0, 0, -1, -1));
    canvas.restore();
}

// ---- what lies where ----

int TSplitPic::StartOf(const TSPhase& phase) const {
    const TSTimePlan& plan = *Plan();
    return ModCycle(phase.mPhaseOffset - plan.GetRefOffset(false), plan.mTimePlanCycle);
}

int TSplitPic::EndOf(int id) const {
    const TSPhase& phase = *Plan()->GetPhaseObject(id);
    return StartOf(phase) + phase.mExtendedSplit;
}

int TSplitPic::TimeAt(int x, int width) const {
    return Plan() && width > 0 ? MulDiv(x, Plan()->mTimePlanCycle, width) : 0;
}

int TSplitPic::NodeAtPoint(QPoint at, int width) const {
    const TSTimePlan* plan = Plan();
    int found = 0;
    if (!plan) return 0;
    ForEachPhaseInRing(*plan, [&](int id, const TSPhase& phase) {
        const int top = (plan->mTimePlanRings[id] - 1) * GetRingHeight(IsMulti()) +
                        (IsMulti() ? fntHei + 2 : 0);
        int x = MulDiv(StartOf(phase), width, plan->mTimePlanCycle);
        if (at.y() < top || at.y() > top + kStripIconSize || at.x() < x) return;
        for (const int node : plan->NodeIds())
            if (found == 0 && Serves(*plan, id, node) && at.x() < (x += kIconStep)) found = node;
    });
    return found;
}

int TSplitPic::PhaseAtPoint(QPoint at, int width) const {
    const TSTimePlan* plan = Plan();
    int found = 0;
    if (!plan || at.y() < 0) return 0;
    ForEachPhaseInRing(*plan, [&](int id, const TSPhase& phase) {
        const int x = at.x() - MulDiv(StartOf(phase), width, plan->mTimePlanCycle);
        const bool inRing = plan->mTimePlanRings[id] == at.y() / GetRingHeight(IsMulti()) + 1;
        if (found == 0 && inRing && x >= 0 &&
            x < MulDiv(phase.maxSplit, width, plan->mTimePlanCycle))
            found = id;
    });
    return found;
}

int TSplitPic::PhaseEndingAt(QPoint at, int width) const {
    const TSTimePlan* plan = Plan();
    const int time = TimeAt(at.x(), width), ring = at.y() / GetRingHeight(IsMulti()) + 1;
    if (!plan || time <= 0 || time >= plan->mTimePlanCycle) return 0;
    for (int id = 1; id <= kMaxPhaseId; ++id) {
        const TSPhase* phase = plan->GetPhaseObject(id);
        if (!phase || plan->mTimePlanRings[id] != ring) continue;
        const int end = EndOf(id);
        if (end >= plan->mTimePlanCycle) continue;
        if (std::abs(end - time) < kGrabTolerance) return id;
        if (time < end && time > end - phase->maxSplit) break;
    }
    return 0;
}
