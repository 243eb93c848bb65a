#include "IntersectionTypes.h"
#include "IntersectionView.h"
#include "Prompts.h"
#include "StoredText.h"
#include "SuiteDialog.h"
#include "TypingPlace.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QGroupBox>
#include <QLineEdit>

namespace ostrel {

namespace {

class IntersectionDlg : public SuiteDialog {
public:
    void accept() override {
        if (const char* refusal = Refusal()) return void(Prompts().Message({refusal, mtWarning}));
        intersectionName = StoredText(name->text());
        nodeId = id->text().toInt();
        nodeType = type->currentIndex() < 0 ? nodeType : type->currentData().toInt();
        SuiteDialog::accept();
    }

    std::string intersectionName;
    int32_t nodeId, nodeType;

protected:
    struct Proposal {
        std::string name{};
        int32_t id, type;
    };

    IntersectionDlg(const COstrelDoc& document, QWidget* owner, const char* caption,
                    const Proposal& proposed)
        : SuiteDialog(owner, caption), nodeId(proposed.id), nodeType(proposed.type),
          document(document), originalNodeId(proposed.id) {
        name->setText(ShownText(proposed.name));
        name->setMinimumWidth(260);
        id->setText(QString::number(proposed.id));
        KeepOneValueIn(*id);
        for (const IntersectionType& each : kIntersectionTypes) type->addItem(each.text, each.type);
        type->model()->sort(0);
        type->setCurrentIndex(type->findData(proposed.type));

        auto* group = new QGroupBox("Intersection Data");
        auto* form = new QFormLayout(group);
        form->addRow("Name", name);
        form->addRow("Node ID", id);
        form->addRow("Type", type);
        auto* rows = new QVBoxLayout(this);
        rows->addWidget(group);
        rows->addWidget(OkCancelButtons("OK", "Cancel"));
    }

private:
    const char* Refusal() const {
        if (id->text().isEmpty() && name->text().isEmpty())
            return "Enter either a node ID or an intersection name, then press \"OK\".";
        bool isWhole = false;
        const int32_t typed = id->text().toInt(&isWhole);
        if (!isWhole && !id->text().isEmpty()) return "Please enter an integer.";
        if (typed <= 0) return "Enter a node ID greater than 0, then press \"OK\".";
        if (typed != originalNodeId && document.IntersectionIdExists(typed))
            return "Enter a node ID that does not already exist, then press \"OK\".";
        return nullptr;
    }

    const COstrelDoc& document;
    const int32_t originalNodeId;
    QLineEdit *name = new QLineEdit, *id = new QLineEdit;
    QComboBox* type = new QComboBox;
};

struct NewIntersectionDlg : IntersectionDlg {
    NewIntersectionDlg(const COstrelDoc& document, QWidget* owner)
        : IntersectionDlg(document, owner, "New Intersection",
                          {.id = document.NextFreeIntersectionId(), .type = kSignalized}) {}
};

struct EditIntersectionDlg : IntersectionDlg {
    EditIntersectionDlg(const COstrelDoc& document, QWidget* owner, const Intersection& edited)
        : IntersectionDlg(document, owner, "Edit Intersection",
                          {edited.GetName(), edited.id.value, edited.type.value}) {}
};

bool ConfirmDeleteDlg() {
    return Prompts().Message({"Are you sure you want to delete the intersection?", mtConfirmation,
                              mbYes | mbCancel, "Confirm Delete"}) == mrYes;
}

} // namespace

void OnAddIntersection(COstrelDoc& document, QWidget* owner) {
    NewIntersectionDlg dialog(document, owner);
    if (dialog.exec() != QDialog::Accepted) return;
    auto intersection = std::make_shared<Intersection>();
    intersection->nameProperty.value = dialog.intersectionName;
    intersection->id.value = dialog.nodeId;
    intersection->type.value = dialog.nodeType;
    intersection->CreateDefaultApproaches();
    document.SetCurrentIntersection(nullptr,
                                    &document.GetStudy()->intersections.Add(intersection, false));
    document.SetModifiedFlag();
}

void OnEditIntersection(COstrelDoc& document, QWidget* owner) {
    if (!document.GetCurrentIntersection()) return;
    Intersection& intersection = *document.GetCurrentIntersection();
    EditIntersectionDlg dialog(document, owner, intersection);
    if (dialog.exec() != QDialog::Accepted) return;
    const BatchEdit edit(document);
    if (dialog.intersectionName != intersection.GetName())
        intersection.nameProperty.Set(dialog.intersectionName);
    if (intersection.id.Differs(dialog.nodeId)) intersection.id.Set(dialog.nodeId);
    if (intersection.type.Differs(dialog.nodeType)) intersection.type.Set(dialog.nodeType);
}

void OnDeleteIntersection(COstrelDoc& document, QWidget*) {
    if (!ConfirmDeleteDlg()) return;
    if (!document.GetCurrentIntersection())
        return void(Prompts().Message({"No intersection selected", mtWarning}));
    CollectionOf<Intersection>& intersections = document.GetStudy()->intersections;
    intersections.Remove(*document.GetCurrentIntersection(), false);
    document.SetCurrentIntersection(nullptr, intersections.GetAt(0));
    document.SetModifiedFlag();
}

} // namespace ostrel
