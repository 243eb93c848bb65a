// compare_edits FOLDER PART PARTS NETWORK   makes every kind of edit that the editor offers, each
//                                           from the same network, and writes what it has moved
// A line is the kind of edit, its place, where something has moved, at which node, what, whether it
// is an input, a number for its new values, and one of them as an example. The first lines are the
// network as it was opened, told from an empty one. PART of PARTS takes its share of the nodes, so
// that several can work on one network.
#include "CycleRun.h"
#include "DataExchange.h"
#include "DetectorTemplates.h"
#include "DrawnNetwork.h"
#include "Folders.h"
#include "Moments.h"
#include "NetworkDefaults.h"
#include "NetworkPartition.h"
#include "OffsetPasses.h"
#include "PlanDrag.h"
#include "PonErrorCheckUnit.h"
#include "PonMainDM.h"
#include "PonMapFrm.h"
#include "PonNodeSUnit.h"
#include "PonOptDM.h"
#include "PonPropUnit.h"
#include "PonTransFrm.h"
#include "PonVolBalanceFrm.h"
#include "Progress.h"
#include "RingLayouts.h"
#include "SettingsEdit.h"
#include "TimingCluster.h"
#include <fstream>
#include <QApplication>
#include <QClipboard>
#include <QMouseEvent>
#include <QTimer>

namespace {

// A number that belongs to the texts, on every machine and in every state of the suite.
unsigned Dice(const std::string& text) {
    unsigned hash = 2166136261;
    for (const char character : text)
        hash = (hash ^ static_cast<unsigned char>(character)) * 16777619;
    return hash >> 7;
}

class Trial {
public:
    Trial(const std::filesystem::path& file, std::ostream& text) : network(file), out(text) {
        Open();
        Moment blank = base;
        for (auto& [id, node] : blank) {
            for (auto& [key, object] : node.objects) std::ranges::fill(object.bytes, std::byte{});
            for (auto& [name, text] : node.figures) text.clear();
        }
        Write("opened", "", ChangesBetween(blank, base, {}));
    }

    void Do(const std::string& kind, const std::string& place, std::set<int> edited,
            const std::function<void()>& edit) {
        for (const int id : std::set(edited)) // who shares a controller shares its plan
            if (const TCTimePlan* plan = net.NetNode(id)->Plan())
                for (const int other : plan->NodeIds()) edited.insert(other);
        edit();
        const Changes changes = ChangesBetween(base, MomentOf(net), edited);
        Write(kind, place, changes);
        for (int steps = 0; net.undoMang.CanUndo() && steps < 100; ++steps) editor->Undo();
        Changes left = ChangesBetween(base, MomentOf(net, Analysed::No), edited);
        std::erase_if(left, [](const auto& change) { return !change.second.isInput; });
        if (left.empty()) return;
        Write("undone: " + kind, place, left);
        Open();
    }

    std::unique_ptr<Editor> editor = std::make_unique<Editor>();
    TSNetwork& net = editor->net;

private:
    void Open() {
        net.mNetworkIsChanged = false; // else it would be saved first
        editor->Open(network);
        editor->AgreeToAnalyses();
        MomentOf(net);
        editor->RecalculateAll();
        net.undoMang.Clear();
        base = MomentOf(net);
    }
    void Write(const std::string& kind, const std::string& place, const Changes& changes) {
        constexpr const char* kWhere[] = {"here", "next to it", "elsewhere"};
        if (changes.empty()) out << kind << '\t' << place << "\n";
        for (const auto& [field, change] : changes)
            out << kind << '\t' << place << '\t' << kWhere[static_cast<int>(field.where)] << '\t'
                << field.node << '\t' << field.name << '\t' << (change.isInput ? "input" : "result")
                << '\t' << change.now << '\t' << change.example << '\n';
        out.flush(); // the last line tells what came before a crash
    }

    const std::filesystem::path network;
    std::ostream& out;
    Moment base;
};

// ---- on the map ----

class Mouse {
public:
    explicit Mouse(Editor& editor)
        : window(editor.window), map(dynamic_cast<TMapWnd&>(*window.ChildForm(cwMap))),
          net(editor.net) {}

    void Draw(const PointInfo& from, const PointInfo& to, Shift shift = {}) {
        LookAt(from);
        map.EndTool();
        map.AddLinkClick();
        Click(from);
        Click(to, shift);
    }
    void Move(int node, const PointInfo& to) {
        const PointInfo from = net.NetNode(node)->mCNodePoint;
        LookAt(from);
        map.EndTool();
        map.MoveNodeClick();
        Click(from);
        Click(to);
    }
    void Select(int node, int approach) {
        window.DoOpenPropertyForm(cwMap, node, approach, true, fvSidePanel);
    }
    void Delete(int node, int approach) {
        Select(node, approach);
        map.Delete1Click();
    }
    void ChangeCurvature(int node, int approach) {
        Select(node, approach);
        map.RemoveCurvature1Click();
    }
    void Bend(int node, int approach, double degrees) { // at this end
        const int from = net.NetNode(node)->GetAdjacentNodeId(approach);
        if (!net.NetNode(node)->GetApproach(approach)->mApproachIsCurved)
            ChangeCurvature(node, approach);
        const TCNode& end = *net.NetNode(node);
        const int leg = end.FindApproachIdFromNode(from);
        const PointInfo handle = end.GetApproach(leg)->mBezierPoint1;
        LookAt(handle);
        Select(node, leg);
        Click(handle);
        Click(Turned(handle, end.mCNodePoint, degrees));
    }
    static PointInfo Turned(const PointInfo& point, const PointInfo& around, double degrees) {
        const double angle = degrees * std::numbers::pi / 180, x = point.x - around.x,
                     y = point.y - around.y;
        return {around.x + Round(x * std::cos(angle) - y * std::sin(angle)),
                around.y + Round(x * std::sin(angle) + y * std::cos(angle)), 0};
    }

    void LookAway() { LookAt({kWorldLimit / 2, kWorldLimit / 2, 0}); } // painting takes time

private:
    void LookAt(const PointInfo& point) { // a unit of the network is a pixel
        corner = {point.x - 100, point.y + 100, 0};
        map.MapPanel1->SetPos(corner, 4);
    }
    void Click(const PointInfo& at, Shift shift = {}) {
        const QPointF pixel(at.x - corner.x, corner.y - at.y);
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            QMouseEvent event(type, pixel, map.MapPanel1->mapToGlobal(pixel), Qt::LeftButton,
                              type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton,
                              shift);
            QApplication::sendEvent(map.MapPanel1, &event);
        }
    }

    TfrmPontaraMain& window;
    TMapWnd& map;
    TSNetwork& net;
    PointInfo corner;
};

PointInfo Between(const PointInfo& a, const PointInfo& b, double part) {
    return {Round(a.x + part * (b.x - a.x)), Round(a.y + part * (b.y - a.y)), 0};
}

// A law holds for what turns without passing another street, and for small turns at three legs.
const char* LegsText(int legs) {
    return legs == 3 ? ", three legs" : legs > 4 ? ", many legs" : "";
}

int Bearing(const TCNode& node, const TCApproach& leg) { // degrees
    const PointInfo next = leg.mApproachIsCurved
                               ? leg.mBezierPoint1
                               : leg.ApproachNet().NetNode(leg.mAppSourceNodeId)->mCNodePoint;
    return Round(std::atan2(next.y - node.mCNodePoint.y, next.x - node.mCNodePoint.x) * 180 /
                 std::numbers::pi);
}

std::string PassesAnother(const TCNode& node, const TCApproach& bent, int degrees) {
    constexpr int kApart = 15; // then the two still don't lie side by side
    for (const auto& leg : node.mApproachs) {
        if (!leg || leg.get() == &bent) continue;
        const int side = degrees < 0 ? -1 : 1,
                  between = (side * (Bearing(node, *leg) - Bearing(node, bent)) + 720) % 360;
        if (between < std::abs(degrees) + kApart) return ", past another";
    }
    return "";
}

void DragNode(Trial& trial, Mouse& mouse, int id) {
    const TCNode& node = *trial.net.NetNode(id);
    const std::string place = std::to_string(id);
    const PointInfo at = node.mCNodePoint;
    int legs = node.NumberOfNotNilApproaches(); // there or at a neighbour
    int nearest = 0;
    double length = 0;
    for (int leg = 1; leg <= 9; ++leg)
        if (const TCNode* next = trial.net.NetNode(node.GetAdjacentNodeId(leg))) {
            legs = std::max(legs, next->NumberOfNotNilApproaches());
            const double distance =
                std::hypot(next->mCNodePoint.x - at.x, next->mCNodePoint.y - at.y);
            if (!nearest || distance < length) {
                nearest = leg;
                length = distance;
            }
        }
    if (!nearest) return;
    const PointInfo other = trial.net.NetNode(node.GetAdjacentNodeId(nearest))->mCNodePoint;
    for (const int degrees : {10, 40}) // its shortest street turns by that
        trial.Do("map: drag a node, streets turn by up to " + std::to_string(degrees) + " degrees" +
                     LegsText(legs),
                 place, {id}, [&] { mouse.Move(id, Mouse::Turned(at, other, degrees)); });
}

void EditOnMap(Trial& trial, int id) {
    Mouse mouse(*trial.editor);
    const TSNetwork& net = trial.net;
    const std::string place = std::to_string(id);
    DragNode(trial, mouse, id);
    trial.Do("map: delete a node", place, {id}, [&] { mouse.Delete(id, 0); });
    {
        const PointInfo at = net.NetNode(id)->mCNodePoint;
        trial.Do("map: draw a street from a node", place, {id}, [&] {
            mouse.Draw(at, {at.x + 280, at.y + 410, 0});
        });
    }
    for (int leg = 1; leg <= 9; ++leg) {
        const int other = net.NetNode(id)->GetAdjacentNodeId(leg);
        if (!other) continue;
        const std::string street = place + " from " + std::to_string(other);
        const std::set<int> ends{id, other};
        const PointInfo near = net.NetNode(id)->mCNodePoint, far = net.NetNode(other)->mCNodePoint;
        for (const int degrees : {10, -10, 40, -40})
            trial.Do(
                "map: bend a street by " + std::to_string(std::abs(degrees)) + " degrees" +
                    PassesAnother(*net.NetNode(id), *net.NetNode(id)->GetApproach(leg), degrees) +
                    LegsText(net.NetNode(id)->NumberOfNotNilApproaches()),
                street + (degrees < 0 ? " clockwise" : ""), ends,
                [&] { mouse.Bend(id, leg, degrees); });
        if (id > other) continue; // what concerns both ends alike
        trial.Do("map: " +
                     std::string(net.NetNode(id)->GetApproach(leg)->mApproachIsCurved ? "straighten"
                                                                                      : "curve") +
                     " a street",
                 street, ends, [&] { mouse.ChangeCurvature(id, leg); });
        trial.Do("map: delete a street", street, ends, [&] { mouse.Delete(id, leg); });
        trial.Do("map: delete two nodes", street, ends, [&] {
            TIntegerValuesList both;
            for (const int end : ends) both.AddIntegerValueToList(end);
            trial.net.DeleteMany(both);
        });
        for (const auto& [what, change] :
             {std::pair("place a street name", &SIM_NetworkTerrain::SwitchStreetNameOverLink),
              std::pair("hide a street name", &SIM_NetworkTerrain::HideStreetName),
              std::pair("place a diagram", &SIM_NetworkTerrain::SwitchVolDiagramOverLink)})
            trial.Do(std::string("map: ") + what, street, ends, [&, change = change] {
                NetTrans trans(trial.net);
                (trial.net.Drawn().AsLastDrawn().*change)(id, leg);
                trans.end();
            });
        const PointInfo middle = Between(near, far, 0.4),
                        aside = Mouse::Turned(Between(near, far, 0.8), middle, 80);
        trial.Do("map: draw a street that ends at another", street, ends,
                 [&] { mouse.Draw(middle, aside); });
        trial.Do("map: draw a street across another", street, ends,
                 [&] { mouse.Draw(Between(aside, middle, 2), aside); });
        trial.Do("map: draw a bridge", street, ends,
                 [&] { mouse.Draw(Between(aside, middle, 2), aside, Qt::ControlModifier); });
    }
    mouse.LookAway();
}

// ---- in the sheets ----

// What somebody may enter there, whatever stands there now: each choice of a list, else a number.
std::vector<std::string> Entries(TPropSheet& sheet, int col, int row) {
    const TRowInfo info = sheet.RowInfo(row);
    std::vector<std::string> texts = info.ComboValues;
    switch (info.RowType) {
    case riComboDyn:
        if (sheet.OnGetStrings) sheet.OnGetStrings(col, row, texts);
        break;
    case riComboEx: texts = {"0", "1", "2", "3", "1L", "2R"}; break;
    case riCheck: texts = {"0", "1"}; break;
    case riButton:
    case riColor:
    case riDisabled:
    case riOutput: return {};
    case riString:
    case riLongString:
    case riMemo: texts = {"7"}; break;
    default: break;
    }
    if (texts.empty()) {
        constexpr int kMost = 900; // hardly anybody enters more
        const int least = std::max(info.lMin, -kMost),
                  most = std::min(info.lMax, std::max(least, 0) + kMost);
        for (const double part : {0.37, 0.61})
            texts.push_back(
                FixedToStr(least + static_cast<int>(part * (most - least)), info.nDecimals));
    }
    std::erase(texts, sheet.GetCells(col, row));
    if (info.ComboValues.empty() && info.RowType != riComboDyn && info.RowType != riComboEx &&
        texts.size() > 1)
        texts.resize(1);
    return texts;
}

// A cell of each row. An edit may fill the sheet anew, or take it away, so it is asked for again.
void EditRows(Trial& trial, int id, const std::function<TPropSheet*()>& open) {
    TPropSheet* sheet = open();
    for (int row = 1; sheet && row < sheet->RowCount(); ++row, sheet = open()) {
        const std::string title = sheet->GetCells(0, 0),
                          label = (title.empty() ? "VOLUME BALANCE" : title) + ": " +
                                  sheet->RowInfo(row).RowLabel;
        std::vector<int> cells;
        for (int col = 1; col < sheet->ColCount(); ++col)
            if (const eCellStat state = sheet->CellState(col, row);
                state == csNormal || state == csOverride)
                cells.push_back(col);
        if (cells.empty()) continue;
        const int col = cells[Dice(label + std::to_string(id)) % cells.size()];
        const std::string place = std::to_string(id) + ' ' + sheet->GetCells(col, 0);
        const auto enter = [&](const std::string& text) {
            QApplication::clipboard()->setText(QString::fromLatin1(text));
            sheet->FocusCellAt(col, row, true);
            sheet->SetRowHeights(row, sheet->DefaultRowHeight()); // it may be folded
            sheet->PasteBlock();
        };
        const eRowType type = sheet->RowInfo(row).RowType;
        const bool isList = type == riComboDyn || !sheet->RowInfo(row).ComboValues.empty();
        for (const std::string& text : Entries(*sheet, col, row)) {
            trial.Do(label + (isList ? " = " + text : ""), place + " = " + text, {id},
                     [&] { enter(text); });
            sheet = open();
            if (!sheet || row >= sheet->RowCount()) return;
            if (type != riOverride && type != riOverDec) continue;
            trial.Do(label + ", entered and calculated again", place + " = " + text, {id}, [&] {
                enter(text);
                sheet->OnRevert(col, row, 0, {});
            });
        }
    }
}

void EditSheets(Trial& trial, int id) {
    for (int kind = cwLane; kind <= cwNodeEdit; ++kind) {
        if (kind == cwTimeSpace || kind == cwVirtualController) continue;
        const auto sheets = [&] {
            return trial.editor->Sheets(static_cast<eChildWindow>(kind), id);
        };
        for (std::size_t i = 0, count = sheets().size(); i < count; ++i)
            EditRows(trial, id, [&]() -> TPropSheet* {
                const auto shown = sheets();
                return i < shown.size() ? shown[i] : nullptr;
            });
    }
    for (int leg = 1; leg <= 9; ++leg)
        if (trial.net.NetNode(id)->IsIntersection() && trial.net.NetNode(id)->GetApproach(leg)) {
            std::unique_ptr<TVolumeBalance> dialog;
            EditRows(trial, id, [&] { // it lasts no longer than the street
                auto& street = static_cast<TSApproach&>(*trial.net.NetNode(id)->GetApproach(leg));
                dialog = std::make_unique<TVolumeBalance>(nullptr, trial.net, street);
                return &dialog->GetPropSheet();
            });
        }
}

// ---- by commands ----

void EditPlan(Trial& trial, int id) {
    if (!AsSignal(trial.net.NetNode(id))) return;
    const auto plan = [&]() -> TSTimePlan& { return *AsSignal(trial.net.NetNode(id))->SPlan(); };
    const auto edit = [&](const std::string& kind, const std::function<void()>& work) {
        trial.Do("plan: " + kind, std::to_string(id), {id}, work);
    };
    edit("rings as at a diamond",
         [&] { SetRingLayout(plan(), DiamondRingBarrierLayout(), {spNonStandard}); });
    const int phase = plan().GetFirstPhase();
    edit("drag the end of a split", [&] {
        PlanDrag drag(trial.editor->window);
        const int end = plan().GetCPhaseObject(phase)->maxSplit;
        drag.BeginSplit(plan(), phase, end, PlanDrag::Axis::FromFirstPhase);
        drag.MoveTo(end + 40);
        drag.End();
    });
    edit("drag the offset", [&] {
        PlanDrag drag(trial.editor->window);
        drag.BeginOffset(plan(), 100);
        drag.MoveTo(170);
        drag.End();
    });
    edit("swap lead and lag", [&] { SwapLeadLag(plan(), phase); });
    for (int leg = 1; leg <= 9; ++leg)
        if (const int other = trial.net.NetNode(id)->GetAdjacentNodeId(leg);
            AsSignal(trial.net.NetNode(other)))
            trial.Do("plan: shared with a neighbour",
                     std::to_string(id) + " and " + std::to_string(other), {id, other}, [&] {
                         TIntegerValuesList both;
                         both.AddIntegerValueToList(id);
                         both.AddIntegerValueToList(other);
                         SetTimingCluster(plan(), both);
                     });
}

void UseCommands(Trial& trial, int id) {
    for (const char* command :
         {"dxbOptSplits", "dxbOptCycle", "dxbOptOffset", "miEastWest", "miNorthSouth"}) {
        TfrmPontaraMain& window = trial.editor->window;
        window.DoOpenPropertyForm(cwMap, id, 0, true, fvSidePanel);
        window.UpdateRibbonState();
        if (window.Item(command)->isEnabled())
            trial.Do(std::string("command ") + command, std::to_string(id), {id},
                     [&] { window.Item(command)->trigger(); });
    }
    const std::filesystem::path lanes = ProgramFolder() / "Template" / "template1.tf";
    if (trial.net.NetNode(id)->IsIntersection())
        trial.Do("merge a template", std::to_string(id), {id}, [&] {
            trial.editor->window.DoOpenPropertyForm(cwMap, id, 0, true, fvSidePanel);
            trial.editor->window.MergeTemplate(lanes, [](int) {
                return sMergeOptions{moByID, moTemplate, moLane, moVolume, moTiming};
            });
        });
}

struct Unread : TErrorCheckBase {
    void AddFinding(const std::string&, int, int, const std::string&) override {}
};

// Files of the same network with other volumes, lanes and timings.
void ReadDataFiles(Trial& trial, const std::set<int>& all) {
    TSNetwork& net = trial.net;
    const TemporaryFolder folder;
    Unread findings;
    DataExchange files(net, 0, "%any%");
    {
        NetTrans other(net);
        for (const int id : all) {
            ForEachLaneGroup(*net.NetNode(id), [id](TCLaneGroup& group) {
                if (group.mLaneGroupVolume) group.SetData(group.mLaneGroupVolume + id, itVolume);
            });
            if (TSSignal* signal = AsSignal(net.NetNode(id)))
                signal->SPlan()->IncreaseTimePlanOffset(10 * id, false);
        }
        other.end();
    }
    files.WriteVolumes(folder / "VOLUME.CSV");
    files.WriteTimings(folder / "TIMING.CSV");
    files.WritePhasings(folder / "PHASING.CSV");
    files.WriteLanes(folder / "LANES.CSV");
    files.WriteLayout(folder / "LAYOUT.CSV");
    net.SaveFile(folder / "other.pon", TCNetwork::SaveMode::Copy);
    while (net.undoMang.CanUndo()) trial.editor->Undo();

    const auto read = [&](const char* what, const std::function<void()>& reading) {
        trial.Do(std::string("read ") + what, "all", all, reading);
    };
    read("volumes", [&] { files.ReadVolumes(folder / "VOLUME.CSV", vsCSV, findings); });
    read("timings", [&] { files.ReadTimings(folder / "TIMING.CSV"); });
    read("phasings", [&] { files.ReadPhasings(folder / "PHASING.CSV"); });
    read("lanes", [&] { files.ReadLanes(folder / "LANES.CSV"); });
    read("layout", [&] { files.ReadLayout(folder / "LAYOUT.CSV"); });
    for (const auto& [what, option] :
         {std::pair("lanes of a network", moLane), std::pair("volumes of a network", moVolume),
          std::pair("timings of a network", moTiming)})
        read(what, [&, option = option] { net.MergeFile(folder / "other.pon", {moByID, option}); });
}

void OptimiseNetwork(Trial& trial, const std::set<int>& all) {
    IProgress silent;
    Unread tips;
    trial.Do("optimise the network's offsets", "all", all,
             [&] { OptimizeNetworkOffsets(trial.net, {.level = 1}, silent, tips); });
    trial.Do("find the network's cycle length", "all", all, [&] {
        const CycleOptions cycles{.minCycle = 70, .maxCycle = 100, .increment = 30};
        TdmMain database;
        TdmOpt records(database, trial.net);
        ChooseCyclesAutomatically(trial.net, TryCycles(trial.net, records, cycles, silent), "%any%",
                                  silent, tips);
    });
    trial.Do("partition the network", "all", all, [&] { PartitionNet(trial.net, 50, silent); });
    trial.Do("update detectors from templates", "all", all,
             [&] { UpdateDetectorsFromTemplate(trial.net, ""); });
}

// As in the network's settings: stored on OK, or given to all
void ChangeDefault(Trial& trial, const std::set<int>& all, const NetworkDefault& setting) {
    TSNetwork& net = trial.net;
    constexpr int kMost = 900;
    const auto [least, most] = setting.limits;
    const int value = setting.kind == DefaultKind::Number
                          ? least + (std::min(most, least + kMost) - least) * 37 / 100
                          : !setting.field.get(net);
    for (const bool setAll : {false, true}) {
        if (setAll && !setting.setAll) continue;
        trial.Do((setAll ? "Set All: " : "Network Settings: ") + setting.caption, "all", all, [&] {
            const SettingsEdit edit(net);
            setting.field.set(net, value);
            net.AddToNetworkCurChanges(NET_CHANGED_NET_SETTINGS);
            if (setAll) setting.setAll(net, value, "%any%");
        });
    }
}

void EditWholeNetwork(Trial& trial) {
    TSNetwork& net = trial.net;
    std::set<int> all;
    for (int id = 1; id <= net.mMaxNodeId; ++id)
        if (net.NetNode(id)) all.insert(id);
    const struct {
        const char* name;
        double degrees, scale;
    } transformations[] = {{"turn by 10 degrees", 10, 1},
                           {"turn by 70 degrees", 70, 1},
                           {"turn by 90 degrees", 90, 1},
                           {"scale by 1.5", 0, 1.5},
                           {"shift", 0, 1}};
    for (const auto& [name, degrees, scale] : transformations)
        trial.Do(std::string("map: ") + name, "all", all, [&, degrees = degrees, scale = scale] {
            TransformNetwork(net, {{0, 0, 0}, {370, -220, 0}, degrees, scale});
        });
    ReadDataFiles(trial, all);
    OptimiseNetwork(trial, all);
    trial.Do("command dxbMetric", "all", all,
             [&] { trial.editor->window.Item("dxbMetric")->trigger(); });
    for (const DefaultsPage& page : NetworkDefaultPages())
        for (const NetworkDefault& setting : page.settings) ChangeDefault(trial, all, setting);
}

} // namespace

int main(int count, char** arguments) {
    if (count != 5) return 2;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(count, arguments);
    SetProgramFolder(std::filesystem::read_symlink("/proc/self/exe").parent_path() / "../../bin");
    QTimer closer; // of dialogs that an entry opens
    QObject::connect(&closer, &QTimer::timeout, [] {
        if (QWidget* dialog = QApplication::activeModalWidget()) dialog->close();
    });
    closer.start(0);

    const std::filesystem::path network = arguments[4];
    const int part = std::atoi(arguments[2]), parts = std::atoi(arguments[3]);
    std::ofstream out(std::filesystem::path(arguments[1]) /
                      (network.stem().string() + '.' + arguments[2] + ".txt"));
    Trial trial(network, out);
    std::vector<int> nodes;
    for (int id = 1; id <= trial.net.mMaxNodeId; ++id)
        if (trial.net.NetNode(id)) nodes.push_back(id);
    for (std::size_t i = static_cast<std::size_t>(part); i < nodes.size();
         i += static_cast<std::size_t>(parts)) {
        EditOnMap(trial, nodes[i]);
        EditSheets(trial, nodes[i]);
        EditPlan(trial, nodes[i]);
        UseCommands(trial, nodes[i]);
    }
    if (part == 0) EditWholeNetwork(trial);
}
