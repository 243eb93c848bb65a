#include "PonTIAHarbekFrm.h"
#include "CommonExceptionsUnit.h"
#include "PictureStore.h"
#include "Processes.h"
#include "StoredPaths.h"
#include "TIAPane.h"
#include "TIAStatements.h"
#include "XmlTree.h"
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QHeaderView>

namespace {

// What was chosen stays chosen where the new entries have it. Two may share a name.
void Fill(QComboBox& list, const std::vector<TdmTG::Entry>& entries) {
    const int place = list.currentIndex();
    const QString name = list.currentText();
    list.clear();
    for (const auto& entry : entries) list.addItem(QString::fromStdString(entry.name), entry.id);
    list.setCurrentIndex(std::max(list.itemText(place) == name ? place : list.findText(name), 0));
}

int ChosenId(const QComboBox& list) {
    return list.currentData().toInt();
}

} // namespace

TfrmHarbek::TfrmHarbek(QWidget* owner, TdmTIA& tables, int development, std::filesystem::path file)
    : SuiteDialog(owner, "Trip Generation"), sbHarbek(new QLabel), dmTIA(tables),
      dmTG(tables, development), DevID(development), TGFilename(std::move(file)),
      pnlTop(BuildChoices()) {
    BuildGrids();
    QPushButton* imgTG =
        CommandButton("", "Open current project file in Harbek", [this] { imgTGClick(); });
    imgTG->setIcon(Picture("trip-generation"));
    imgTG->setIconSize({56, 56});
    imgTG->setFlat(true);
    imgTG->setCursor(Qt::PointingHandCursor);
    btnReload =
        CommandButton("Reload File", "Read the project file again", [this] { btnReloadClick(); });
    btnReload->hide();
    sbHarbek->setAlignment(Qt::AlignCenter);
    sbHarbek->setTextFormat(Qt::PlainText);
    sbHarbek->setWordWrap(true);
    sbHarbek->setForegroundRole(QPalette::PlaceholderText);

    auto* page = new QGridLayout(this);
    page->addWidget(pnlTop, 0, 0, 1, 2);
    page->addWidget(new QLabel("Development Summary"), 1, 0, 1, 2);
    page->addWidget(dbgLandUse, 2, 0, 1, 2);
    page->addWidget(imgTG, 3, 0, Qt::AlignCenter);
    page->addWidget(dbgTotals, 3, 1);
    page->addWidget(btnReload, 4, 0, Qt::AlignCenter);
    page->addWidget(OkCancelButtons("Accept", "Cancel"), 4, 1);
    page->addWidget(sbHarbek, 5, 0, 1, 2);
    page->setRowStretch(2, 1);
    page->setColumnStretch(0, 3);
    page->setColumnStretch(1, 7);
    btnAccept = okButton;
    // What the development accepted last is chosen already, so the file's lists keep it.
    const SqlRow accepted = dmTIA.Rows(qryGetDev, DevID).front();
    for (const auto& [list, column] : {std::pair(cbAlternative, "TGAlternative"),
                                       {cbPhase, "TGPhase"},
                                       {cbTimeFrame, "TGTimeFrame"}})
        if (const std::string text = accepted.Text(column); !text.empty())
            list->addItem(QString::fromStdString(text));
    setMinimumSize(640, 400);
    resize(720, 460);
}

QWidget* TfrmHarbek::BuildChoices() {
    auto* panel = new QWidget;
    auto* table = new QGridLayout(panel);
    table->setContentsMargins(0, 0, 0, 0);
    int column = 0;
    const auto add = [&](const char* title, int share, void (TfrmHarbek::*chosen)()) {
        auto* list = new QComboBox;
        list->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed);
        connect(list, &QComboBox::activated, this,
                [this, chosen] { Guarded([&] { (this->*chosen)(); }); });
        table->addWidget(new QLabel(title), 0, column);
        table->addWidget(list, 1, column);
        table->setColumnStretch(column++, share);
        return list;
    };
    cbAlternative = add("Alternative", 150, &TfrmHarbek::cbAlternativeSelect);
    cbPhase = add("Phase", 150, &TfrmHarbek::DoFillTimeFrames);
    cbTimeFrame = add("Time Frame", 286, &TfrmHarbek::FillGrids);
    return panel;
}

void TfrmHarbek::BuildGrids() {
    const auto withTrips = [](std::vector<SqlColumn> columns) {
        columns.insert(columns.end(),
                       {IdColumn("Entering", "Enter", 11), IdColumn("Exiting", "Exit", 11),
                        IdColumn("Total", "Total", 11)});
        return columns;
    };
    dbgLandUse = new SqlGrid;
    dbgLandUse->SetColumns(
        withTrips({IdColumn("ITECode", "ITE", 8),
                   {.field = "LandUse", .title = "Land Use", .share = 25},
                   {.field = "Size", .title = "Size", .share = 7, .alignment = Qt::AlignHCenter},
                   {.field = "Units", .title = "Units", .share = 27}}));
    dbgLandUse->OnCellLook = [](const SqlRow& row, const SqlColumn& column) {
        constexpr std::string_view trips[] = {"Entering", "Exiting", "Total"};
        const bool lacking =
            std::ranges::any_of(trips, [&](std::string_view field) { return row.Int(field) == 0; });
        return SqlCellLook{.ink = lacking && std::ranges::count(trips, column.field) > 0
                                      ? QColor(Qt::red)
                                      : QColor()};
    };
    dbgTotals = new SqlGrid;
    dbgTotals->SetColumns(withTrips({{.field = "LineName", .title = "", .share = 37}}));
    dbgTotals->horizontalHeader()->hide();
    dbgTotals->setSelectionMode(QAbstractItemView::NoSelection);
    dbgTotals->setFixedHeight(dbgTotals->HeightFor(4));
}

bool TfrmHarbek::DoReadProjectFile() {
    readFile = FileStamp(TGFilename);
    try {
        const std::unique_ptr<XmlElement> root = ReadXmlFile(TGFilename);
        if (const auto results = trips::ReadTripResults(*root)) {
            dmTG.Import(*results, TGFilename.string());
            return true;
        }
        Tell("The selected Harbek file was saved with a prior version\n"
             "of Harbek. Open this file with your current version of\n"
             "Harbek, save it and then exit. Once this is done, please\n"
             "select to import the Harbek data into your TIA module.");
    } catch (const std::exception&) { Tell("An error has occurred reading the Harbek data file."); }
    return false;
}

QStringList TfrmHarbek::Choice() const {
    return {cbAlternative->currentText(), cbPhase->currentText(), cbTimeFrame->currentText()};
}

void TfrmHarbek::DoLoadProject() {
    const QStringList before = Choice();
    const bool valid = DoReadProjectFile();
    for (QWidget* part : std::initializer_list<QWidget*>{pnlTop, dbgLandUse, dbgTotals, btnAccept})
        part->setEnabled(valid);
    sbHarbek->setText(QString::fromStdString(TGFilename.string()) +
                      (valid ? "" : " <Invalid File>"));
    if (!valid) return cancelButton->setFocus();
    DoFillAlternatives();
    if (!before.front().isEmpty() && Choice() != before)
        Tell("What was chosen is no longer in the file. Please choose again.");
}

// Each list fills the one that depends on it.
void TfrmHarbek::DoFillAlternatives() {
    Fill(*cbAlternative, dmTG.Alternatives());
    DoFillPhases();
}

void TfrmHarbek::cbAlternativeSelect() {
    cbPhase->clear(); // the other alternative has phases of its own
    DoFillPhases();
}

void TfrmHarbek::DoFillPhases() {
    Fill(*cbPhase, dmTG.Phases(ChosenId(*cbAlternative)));
    DoFillTimeFrames();
}

void TfrmHarbek::DoFillTimeFrames() {
    Fill(*cbTimeFrame, dmTG.TimeFrames(ChosenId(*cbAlternative), ChosenId(*cbPhase)));
    FillGrids();
}

void TfrmHarbek::FillGrids() {
    const TdmTG::Choice choice{ChosenId(*cbAlternative), ChosenId(*cbPhase),
                               cbTimeFrame->currentText().toStdString()};
    dbgLandUse->SetRows(dmTG.DoFillLandUseGrid(choice), "LandUseID");
    dbgTotals->SetRows(dmTG.DoFillTotalGrid(choice));
    cbTimeFrame->setToolTip(cbTimeFrame->currentText());
    btnAccept->setEnabled(cbTimeFrame->count() > 0);
}

void TfrmHarbek::imgTGClick() {
    StartProgram("Harbek10", {TGFilename.string()});
    btnReload->show();
}

void TfrmHarbek::btnReloadClick() {
    DoLoadProject();
    btnReload->hide();
}

void TfrmHarbek::accept() {
    if (readFile.IsReplaced(TGFilename)) {
        const QStringList choice = Choice();
        const TripGeneration shown = dmTG.DoGetTotals();
        btnReloadClick();
        if (!btnAccept->isEnabled() || Choice() != choice) return; // the user knows why
        if (dmTG.DoGetTotals() != shown)
            return Tell("The project has been saved since it was read, with other trips.\n"
                        "They are shown now. Accept them if they are right.");
    }
    const std::string file = PathAsWritten(StoredPath(TGFilename, networkFolder)).string();
    dmTIA.Run(qryUpdateTGFileName, file, cbAlternative->currentText().toStdString(),
              cbPhase->currentText().toStdString(), cbTimeFrame->currentText().toStdString(),
              DevID);
    totals = dmTG.DoGetTotals();
    SuiteDialog::accept();
}
