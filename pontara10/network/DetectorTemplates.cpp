#include "DetectorTemplates.h"
#include "ActivityLog.h"
#include "PonApproachsUnit.h"
#include "PonDetectTemplUnit.h"

namespace {

constexpr std::size_t kMostTemplates = 100, kLongestName = 15;

void Refuse(const char* reason) {
    AddToActivityLog("Det Templ", reason);
}

TCDetectTemplate& TemplateAt(TCNetwork& net, int index) {
    return *net.detectTemplates.at(static_cast<std::size_t>(index));
}

TCDetectTemplate* NamedExactly(TCNetwork& net, const std::string& name) {
    const auto found = std::ranges::find(net.detectTemplates, name, &TCDetectTemplate::GetName);
    return found == net.detectTemplates.end() ? nullptr : found->get();
}

bool IsDefault(const TCDetectTemplate& layout) {
    const std::string name = layout.GetName();
    return name == "Left" || name == "Thru" || name == "Right";
}

bool HasRoom(const TCNetwork& net) {
    if (net.detectTemplates.size() >= kMostTemplates) Refuse("Limit of 100 templates");
    return net.detectTemplates.size() < kMostTemplates;
}

void Insert(TCNetwork& net, int index, std::unique_ptr<TCDetectTemplate> added) {
    added->MakeNameUnique();
    const auto place = std::clamp<std::ptrdiff_t>(index, 0, std::ssize(net.detectTemplates));
    net.detectTemplates.insert(net.detectTemplates.begin() + place, std::move(added));
}

} // namespace

void RenameDetectorTemplate(TCNetwork& net, int index, const std::string& name) {
    TCDetectTemplate& renamed = TemplateAt(net, index);
    const TCDetectTemplate* namesake = NamedExactly(net, name.substr(0, kLongestName));
    if (name.empty()) return Refuse("Blank Template not allowed");
    if (IsDefault(renamed)) return Refuse("Can't rename default templates.");
    if (namesake && namesake != &renamed)
        return Refuse("Can't rename to an existing template name.");
    renamed.name = name;
}

bool InsertDetectorTemplate(TCNetwork& net, int index) {
    if (!HasRoom(net)) return false;
    std::unique_ptr<TCDetectTemplate> added(
        static_cast<TCDetectTemplate*>(net.Make(OT_DETECT_TEMPLATE).release()));
    added->CreateB(&net, index, net);
    Insert(net, index, std::move(added));
    return true;
}

bool CopyDetectorTemplate(TCNetwork& net, int index) {
    if (!HasRoom(net)) return false;
    Insert(net, index + 1, TemplateAt(net, index).Duplicate(net));
    return true;
}

void DeleteDetectorTemplate(TCNetwork& net, int index) {
    if (net.detectTemplates.size() <= 1) return Refuse("Can't delete last template");
    if (IsDefault(TemplateAt(net, index))) return Refuse("Can't delete default templates.");
    net.detectTemplates.erase(net.detectTemplates.begin() + index);
}

void UpdateDetectorsFromTemplate(TCNetwork& net, const std::string& name) {
    NetTrans trans(net); // one step and one calculation, however many lane groups change
    for (TCNode* node : net.Nodes()) {
        if (!node->IsSignal()) continue;
        ForEachLaneGroup(*node, [&](TSLaneGroup& group) {
            const std::string named = group.DetectTemplate;
            const TCDetectTemplate* layout = !named.empty() && (name.empty() || named == name)
                                                 ? NamedExactly(net, named)
                                                 : nullptr;
            if (!layout) return;
            const NodeEdit edit(*node, dirLane);
            group.SetDetectsFromTemplate(layout);
        });
    }
    trans.end();
}

void SaveDetectorsAsTemplate(TCLaneGroup& group, const std::string& name) {
    TCNetwork& net = group.LaneGroupNet();
    if (net.FindTemplate(name) < 0 && !HasRoom(net)) return;
    const NodeEdit edit(group.GetNode(), dirLane);
    net.AddToNetworkCurChanges(NET_CHANGED_DET_TEMP);
    net.AddTemplate(name, &group);
    group.DetectTemplate = name;
}
