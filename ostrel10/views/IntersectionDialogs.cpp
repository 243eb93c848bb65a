#include "IntersectionTypes.h"
#include "IntersectionView.h"
#include "Prompts.h"
#include "StoredText.h"
#include "SuiteDialog.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace ostrel {

namespace {

// For a new intersection, or for one that there is.
class IntersectionDlg : public SuiteDialog {
public:
    IntersectionDlg(const COstrelDoc& document, const Intersection* edited, QWidget* owner)
        : SuiteDialog(owner, edited ? "Edit Intersection" : "New Intersection"), document(document),
          originalNodeId(edited ? edited->id.value : 0) {
        name->setText(edited ? ShownText(edited->GetName()) : QString());
        name->setMinimumWidth(260);
        id->setText(QString::number(edited ? originalNodeId : document.NextFreeIntersectionId()));
        id->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]*"), id));
        for (const IntersectionType& each : kIntersectionTypes) type->addItem(each.text, each.type);
        type->model()->sort(0);
        type->setCurrentIndex(type->findData(edited ? edited->type.value : kSignalized));

        auto* group = new QGroupBox("Intersection Data");
        auto* form = new QFormLayout(group);
        form->addRow("Name", name);
        form->addRow("Node ID", id);
        form->addRow("Type", type);
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(group);
        rows->addWidget(OkCancelButtons("OK", "Cancel"));
    }

    std::string IntersectionName() const { return StoredText(name->text()); }
    int32_t NodeId() const { return id->text().toInt(); }
    int32_t Type(int32_t otherwise) const { return type->currentIndex() < 0 ? otherwise : type->currentData().toInt(); }

    void accept() override {
        const char* refusal = Refusal();
        refusal ? void(Prompts().Message({refusal, mtWarning})) : SuiteDialog::accept();
    }

private:
    const char* Refusal() const {
        if (id->text().isEmpty() && name->text().isEmpty())
            return "Enter either a node ID or an intersection name, then press \"OK\".";
        if (id->text().toDouble() > std::numeric_limits<int32_t>::max()) return "Please enter an integer.";
        if (NodeId() <= 0) return "Enter a node ID greater than 0, then press \"OK\".";
        if (NodeId() != originalNodeId && document.IntersectionIdExists(NodeId()))
            return "Enter a node ID that does not already exist, then press \"OK\".";
        return nullptr;
    }

    const COstrelDoc& document;
    const int32_t originalNodeId;
    QLineEdit *name = new QLineEdit, *id = new QLineEdit;
    QComboBox* type = new QComboBox;
};

} // namespace

void OnAddIntersection(COstrelDoc& document, QWidget* owner) {
    IntersectionDlg dialog(document, nullptr, owner);
    if (dialog.exec() != QDialog::Accepted) return;
    auto intersection = std::make_shared<Intersection>();
    intersection->nameProperty.value = dialog.IntersectionName();
    intersection->id.value = dialog.NodeId();
    intersection->type.value = dialog.Type(kTypeUnset);
    intersection->CreateDefaultApproaches();
    document.SetCurrentIntersection(nullptr, &document.GetStudy()->intersections.Add(intersection, false));
    document.SetModifiedFlag();
}

void OnEditIntersection(COstrelDoc& document, QWidget* owner) {
    if (!document.GetCurrentIntersection()) return;
    const auto held = document.GetCurrentIntersection()->shared_from_this(); // a hand-over may replace the study meanwhile
    auto& intersection = static_cast<Intersection&>(*held);
    IntersectionDlg dialog(document, &intersection, owner);
    if (dialog.exec() != QDialog::Accepted) return;
    const BatchEdit edit(document);
    if (dialog.IntersectionName() != intersection.GetName()) intersection.nameProperty.Set(dialog.IntersectionName());
    if (intersection.id.Differs(dialog.NodeId())) intersection.id.Set(dialog.NodeId());
    if (const int32_t type = dialog.Type(intersection.type.value); intersection.type.Differs(type)) intersection.type.Set(type);
}

void OnDeleteIntersection(COstrelDoc& document, QWidget*) {
    const MessagePrompt question{"Are you sure you want to delete the intersection?", mtConfirmation, mbYes | mbCancel,
                                 "Confirm Delete"};
    if (Prompts().Message(question) != mrYes) return;
    if (!document.GetCurrentIntersection()) return void(Prompts().Message({"No intersection selected", mtWarning}));
    CollectionOf<Intersection>& intersections = document.GetStudy()->intersections;
    intersections.Remove(*document.GetCurrentIntersection(), false);
    document.SetCurrentIntersection(nullptr, intersections.GetAt(0));
    document.SetModifiedFlag();
}

} // namespace ostrel
