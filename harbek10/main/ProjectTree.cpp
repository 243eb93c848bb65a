#include "ProjectTree.h"
#include "Controls.h"
#include <QHeaderView>

namespace harbek {

Scope TreeNode::Covered() const {
    ResultLevel level = phase != 0 ? ResultLevel::Phase : ResultLevel::Alternative;
    if (kind == NodeKind::CaptureThroughPhase) level = ResultLevel::ThroughPhase;
    return {level, alternative, phase};
}

ProjectTree::ProjectTree(TdmData& module) : dmData(module) {
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(16);
    header()->setStretchLastSection(false);
    // long names scroll, they are not cut
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    setStyleSheet("QTreeView::item{padding:2px 0}");
}

void ProjectTree::resizeEvent(QResizeEvent* event) {
    header()->setMinimumSectionSize(viewport()->width());
    resizeColumnToContents(0);
    QTreeWidget::resizeEvent(event);
}

void ProjectTree::DoBuildTree(int openLevels) {
    const QSignalBlocker quiet(this);
    nodes.clear();
    clear();
    for (const Named& alternative :
         NamesOf(dmData.DoCreateAlternativeList(dmData.FProject.ProjectID)))
        AddAlternative(alternative);
    OpenLevels(openLevels);
}

void ProjectTree::OpenLevels(int levels) {
    collapseAll();
    if (levels > 0) expandToDepth(levels - 1);
}

QTreeWidgetItem* ProjectTree::Add(QTreeWidgetItem* parent, const std::string& text,
                                  const TreeNode& node) {
    auto* item = new QTreeWidgetItem(parent, {Shown(text)});
    nodes[item] = node;
    if (node.kind == NodeKind::Alternative || node.kind == NodeKind::Phase) {
        QFont bold = font();
        bold.setBold(true);
        item->setFont(0, bold);
    }
    return item;
}

void ProjectTree::AddAlternative(const Named& alternative) {
    const Id alt = alternative.id;
    const NamedList phases = NamesOf(dmData.DoCreatePhaseList(alt));
    QTreeWidgetItem* item =
        Add(invisibleRootItem(), alternative.name, {NodeKind::Alternative, alt});
    if (dmData.DoGetNumberOfLandUse(alt) > 1) {
        QTreeWidgetItem* capture =
            Add(item, "Alternative Internal Capture", {NodeKind::AlternativeCapture, alt});
        for (std::size_t i = 0; phases.size() > 2 && i + 1 < phases.size(); ++i)
            Add(capture, "Alternative through Phase : " + phases[i].name,
                {NodeKind::CaptureThroughPhase, alt, phases[i].id});
    }
    AddTimes(item, "Alternative Time Periods", {NodeKind::AlternativeTimes, alt},
             NodeKind::AlternativeTime);
    for (const Named& phase : phases) AddPhase(item, alt, phase);
}

void ProjectTree::AddPhase(QTreeWidgetItem* parent, Id alt, const Named& phase) {
    QTreeWidgetItem* item = Add(parent, phase.name, {NodeKind::Phase, alt, phase.id});
    const NamedList landUses = NamesOf(dmData.DoCreateLandUseList(phase.id));
    if (landUses.empty()) return;
    QTreeWidgetItem* list = Add(item, "Land Uses", {NodeKind::LandUses, alt, phase.id});
    for (const Named& landUse : landUses)
        Add(list, landUse.name, {NodeKind::LandUse, alt, phase.id, landUse.id});
    if (landUses.size() > 1) Add(item, "Internal Capture", {NodeKind::PhaseCapture, alt, phase.id});
    AddTimes(item, "Time Periods", {NodeKind::PhaseTimes, alt, phase.id}, NodeKind::PhaseTime);
}

void ProjectTree::AddTimes(QTreeWidgetItem* parent, const char* caption, TreeNode all,
                           NodeKind each) {
    const std::vector<TimePeriod> times = dmData.TimePeriodsOf(all.Covered());
    if (times.empty()) return;
    QTreeWidgetItem* list = Add(parent, caption, all);
    for (const TimePeriod& time : times)
        Add(list, time.name, {each, all.alternative, all.phase, 0, time});
}

std::optional<TreeNode> ProjectTree::Current() const {
    const auto found = nodes.find(currentItem());
    return found == nodes.end() ? std::nullopt : std::optional(found->second);
}

bool ProjectTree::DoFindItem(const TreeNode& node) {
    const auto found =
        std::ranges::find_if(nodes, [&](const auto& entry) { return entry.second == node; });
    if (found == nodes.end()) return false;
    setCurrentItem(found->first);
    scrollToItem(found->first);
    return true;
}

} // namespace harbek
