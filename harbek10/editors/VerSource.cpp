#include "VerSource.h"
#include <QtWidgets>

namespace harbek {

TfrmVerSource::TfrmVerSource(QWidget* owner, TdmData& module)
    : TBaseForm(owner, module, "frmVerSource", "Custom Rate Version Sources"),
      lbSource(new QListWidget) {
    btnCreate = Button("Create New Version Source", "Add the name above to the list.",
                       [this] { Create(); });
    btnDelete = Button("Delete Selected Version Source", "Remove a source that holds no rates.",
                       [this] { Delete(); });
    auto* rows = new QVBoxLayout(this);
    rows->addWidget(lbSource);
    rows->addLayout(InRow({new QLabel("Version Source Name"), edName}));
    rows->addLayout(InRow({btnCreate, btnDelete, nullptr, OkCancelButtons("OK", "")}));
    On(lbSource, &QListWidget::itemSelectionChanged, [this] {
        const auto selected = lbSource->selectedItems();
        FSelectedVersion =
            selected.isEmpty() ? 0 : selected.front()->data(Qt::UserRole).toLongLong();
    });
    FillList();
    edName->setFocus();
}

void TfrmVerSource::FillList() {
    lbSource->clearSelection();
    lbSource->clear();
    for (const Named& source : dmData.DoCreateVersionList())
        (new QListWidgetItem(Shown(source.name), lbSource))
            ->setData(Qt::UserRole, static_cast<qlonglong>(source.id));
}

void TfrmVerSource::Create() {
    const std::string name = edName->text().trimmed().toStdString();
    if (name.empty()) return Inform("Enter an unique Version Source Name first.");
    if (dmData.DoDoesVersionSourceExist(name))
        return Inform("The Version Source Name of [" + name + "] already exists.");
    dmData.DoCreateNewVersionSource(name);
    FillList();
    lbSource->setCurrentRow(lbSource->count() - 1); // it was made to be used
}

void TfrmVerSource::Delete() {
    if (FSelectedVersion == 0)
        return Inform("You must select a custom version source from list first.");
    if (FSelectedVersion == kUserVersion)
        return Inform("[USER] is the default custom version source and cannot be deleted.");
    if (dmData.DoIsVersionSourceInUse(FSelectedVersion))
        return Inform("Selected version source is in use and cannot be deleted at this time.");
    dmData.DoDeleteVersionSourceItem(FSelectedVersion);
    FillList();
}

} // namespace harbek
