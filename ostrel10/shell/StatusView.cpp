#include "StatusView.h"
#include "HTMLViewer.h"
#include "StoredText.h"
#include "WarrantRuleSet.h"
#include <QCheckBox>
#include <QPlainTextEdit>
#include <QVBoxLayout>

namespace ostrel {
namespace {

constexpr const char* kEmptyPage =
    "<html><body><br><br><br><br><br><br><center><font color=#bbbbbb>"
    "<b><i>No intersection selected</font></center></body></html>";
constexpr const char* kPageHead =
    "<html><body><br><table align=left width=7><tr><td></td></tr></table>"
    "<table border=0 align=left cellpadding=1 cellspacing=0 bgcolor=#e3fee0>"
    "<tr><td colspan=5 background=res://green.bmp><font size=2 color=#ffffff>"
    "<b>Warrant Status</b><br></font></td></tr>"
    "<tr bgcolor=#e3fee0><td colspan=4></td></tr>";
// The notes go straight into their box, never through the page's text.
constexpr const char* kNotesCells =
    "<td width=75 rowspan=18 height=10 align=right>Notes</td>"
    "<td rowspan=18><textarea name=notes cols=40 rows=6></textarea></td>";

using Findings = std::vector<std::pair<const char*, bool>>;

Findings FindingsOf(Warrant warrant, const WarrantRuleSet& rules) {
    if (warrant == Warrant::One)
        return {{"Warrant 1 (A or B)", rules.warrant1->met},
                {"Warrant 1 (A and B)", rules.warrant1Combination->met}};
    if (warrant == Warrant::Three)
        return {{"Warrant 3A", rules.warrant3Delay->met},
                {"Warrant 3B", rules.warrant3Volume->met}};
    return {{"Warrant", rules.IsMet(warrant)}};
}

std::string Grey(const std::string& text) {
    return "<font color=#aaaaaa>" + text + "</font>";
}

// A row with box, title and result, and one below it for each finding.
std::string Block(const WarrantRow& row, const WarrantRuleSet& rules, const Intersection& site) {
    const bool included = Includes(site, row.warrant), judged = included && site.HasMajorStreet();
    const Findings findings = judged ? FindingsOf(row.warrant, rules) : Findings();
    const std::string tall =
        "<td rowspan=" + std::to_string(1 + std::max<size_t>(findings.size(), 1));
    const bool first = row.warrant == Warrant::One;
    const std::string link =
        std::string("<a href=\"custom://") + row.link + "\">" + row.heading + "</a>";
    const char* verdict = rules.VerdictOn(site, row.warrant);

    std::string block = "<tr>" + tall + (first ? " width=1 align=right" : "") +
                        "><input name=" + row.check + " type=checkbox" +
                        (included ? " checked" : "") + "></input></td>";
    block += "<td width=250>" + (included ? link : Grey(row.heading)) + "</td>";
    block += tall + ">" + (judged ? verdict : Grey(verdict)) + "</td>";
    block += std::string(first ? kNotesCells : "") + "</tr>";
    for (const auto& finding : findings)
        block += std::string(&finding == &findings.back() ? "<tr><td height=20>" : "<tr><td>") +
                 "<font size=1>&nbsp;&nbsp;&nbsp;&nbsp;&nbsp;- " + finding.first +
                 (finding.second ? " met" : " not met") + "</font></td></tr>";
    return findings.empty() ? block + "<tr><td></td></tr>" : block;
}

constexpr Warrant kJudgedByLanes[] = {Warrant::One, Warrant::Two, Warrant::Three, Warrant::Seven,
                                      Warrant::Eight};

// As warrant 1 counts them, but also while a flag is unset.
int32_t HoursCounted(const Intersection& site) {
    Times starts;
    for (const Approach& approach : site.approaches)
        if (approach.include.IsSet() && approach.major.IsSet())
            std::ranges::copy(approach.GetVehicleVolumeTimes(), std::back_inserter(starts));
    return HourCounter::Of(starts);
}

// Without them a warrant reads "Met" or "Not Met" all the same.
std::string MissingInputs(const Intersection& site, const WarrantRuleSet& rules) {
    std::string text;
    const auto add = [&text](const std::string& sentence) {
        text += (text.empty() ? "" : " ") + sentence;
    };
    const auto hasAny = [&site](Times (Approach::*times)() const) {
        return site.approaches.FindIf([times](const Approach& approach) {
            return !(approach.*times)().empty();
        }) != nullptr;
    };
    const std::string withoutLanes = site.NamesOf([](const Approach& approach) {
        const bool hasLanes = approach.leftLanes.value || approach.thruLanes.value ||
                              approach.rightLanes.value; // also of movements that are left out
        return approach.include.IsSet() && !hasLanes && !approach.GetVehicleVolumeTimes().empty();
    });
    const bool needsLanes = std::ranges::any_of(
        kJudgedByLanes, [&site](Warrant warrant) { return Includes(site, warrant); });
    if (needsLanes && !withoutLanes.empty())
        add("No lanes are entered for " + withoutLanes + " in Site Information: one is assumed.");
    const std::string withoutCounts = site.ApproachesWithoutCounts();
    if (!withoutCounts.empty()) add("No vehicles were counted on " + withoutCounts + ".");
    const int32_t hours = HoursCounted(site);
    const bool saidAbove = hours == 0 && !withoutCounts.empty();
    if (Includes(site, Warrant::One) && !rules.warrant1->HasEnoughHours(hours) && !saidAbove)
        add("Vehicles were counted in " + std::to_string(hours) + " of the " +
            std::to_string(rules.warrant1->GetHoursRequired()) + " hours that warrant 1 needs.");
    if (Includes(site, Warrant::Four) && !hasAny(&Approach::GetPedVolumeTimes))
        add("No pedestrians were counted on any approach.");
    if (Includes(site, Warrant::Three) && !hasAny(&Approach::GetDelayTimes))
        add("No delays were measured on any approach.");
    return text;
}

std::string PageOf(const Intersection* intersection) {
    if (!intersection) return kEmptyPage;
    const WarrantRuleSet& rules = GetWarrantRuleSet();
    std::string page = kPageHead;
    if (!intersection->HasMajorStreet())
        page += std::string("<tr><td colspan=5><b>") + kNoMajorStreet +
                ". Tick \"Include\" and \"Major\" for its approaches in Site "
                "Information.</b></td></tr>";
    if (const std::string without = intersection->ApproachesWithoutPart(); !without.empty())
        page += "<tr><td colspan=5><b>The counts of " + without +
                " are left out: \"Include\" is not ticked in Site Information.</b></td></tr>";
    const std::string missing =
        intersection->HasMajorStreet() ? MissingInputs(*intersection, rules) : "";
    if (!missing.empty()) page += "<tr><td colspan=5>" + missing + "</td></tr>";
    for (const WarrantRow& row : WarrantRows())
        if (rules.Has(row.warrant)) page += Block(row, rules, *intersection);
    return page;
}

} // namespace

StatusView::StatusView(COstrelDoc& shown, QWidget* parent)
    : DocView(shown, parent), viewer(new HTMLViewer(this)) {
    auto* rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(viewer);
    viewer->Subscribe("notes", [this](QWidget*) { OnNotesChanged(); });
    for (const WarrantRow& row : WarrantRows())
        viewer->Subscribe(row.check, [this, include = row.include](QWidget* box) {
            if (Intersection* intersection = document.GetCurrentIntersection())
                (intersection->*include).Set(static_cast<QCheckBox*>(box)->isChecked());
        });
    OnUpdate(nullptr, kNewIntersection);
}

void StatusView::OnNotesChanged() {
    const auto* box = viewer->FindControl<QPlainTextEdit>("notes");
    Intersection* intersection = document.GetCurrentIntersection();
    if (!box || !box->document()->isModified() || !intersection ||
        intersection != shownIntersection)
        return;
    box->document()->setModified(false);
    if (const std::string text = StoredText(box->toPlainText()); text != intersection->notes.value)
        intersection->notes.Set(text);
}

void StatusView::OnUpdate(IDocView*, int) {
    OnNotesChanged(); // what is being typed outlasts the page
    const Intersection* intersection = document.GetCurrentIntersection();
    shownIntersection = intersection;
    ShowPage(PageOf(intersection));
}

void StatusView::ShowPage(const std::string& page) {
    const std::string focused = viewer->GetControlName(window()->focusWidget());
    const auto* before = viewer->FindControl<QPlainTextEdit>("notes");
    const int caret = before ? before->textCursor().position() : 0;
    const bool reload = std::exchange(shownPage, page) != page;
    if (reload) viewer->LoadText(page, "/");

    auto* box = viewer->FindControl<QPlainTextEdit>("notes");
    if (!box) return;
    viewer->SetControlText("notes", ShownText(shownIntersection->notes.value));
    box->document()->setModified(false);
    if (!reload || focused.empty()) return;
    QTextCursor cursor = box->textCursor();
    cursor.setPosition(std::min(caret, box->document()->characterCount() - 1));
    box->setTextCursor(cursor);
    if (QWidget* control = viewer->FindControlWindow(focused)) control->setFocus();
}

void StatusView::OnFilePrint() {
    document.Frame().PrintReport("Summary");
}

} // namespace ostrel
