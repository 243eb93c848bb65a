#pragma once
#include "data.h"
#include <QTreeWidget>

namespace harbek {

enum class NodeKind {
    Alternative,
    Phase,
    LandUses,
    PhaseTime,
    LandUse,
    PhaseCapture,
    AlternativeCapture,
    PhaseTimes,
    AlternativeTimes,
    AlternativeTime,
    CaptureThroughPhase
};

struct TreeNode {
    NodeKind kind = NodeKind::Alternative;
    Id alternative = 0, phase = 0, landUse = 0;
    TimeSlot time{};

    Scope Covered() const; // the land uses whose results it shows
    bool operator==(const TreeNode&) const = default;
};

// The project as a tree of what can be looked at.
class ProjectTree : public QTreeWidget {
public:
    explicit ProjectTree(TdmData& module);

    void DoBuildTree(int openLevels); // without a current node
    void OpenLevels(int levels);      // and closes the others
    std::optional<TreeNode> Current() const;
    bool DoFindItem(const TreeNode& node); // and selects it; by its ids, since names repeat

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    QTreeWidgetItem* Add(QTreeWidgetItem* parent, const std::string& text, const TreeNode& node);
    void AddAlternative(const Named& alternative);
    void AddPhase(QTreeWidgetItem* parent, Id alternative, const Named& phase);
    void AddTimes(QTreeWidgetItem* parent, const char* caption, TreeNode all, NodeKind each);

    TdmData& dmData;
    std::map<QTreeWidgetItem*, TreeNode> nodes;
};

} // namespace harbek
