#include "Printer.h"
#include "SuiteDialog.h"
#include <QComboBox>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QRadioButton>

namespace {

// What a PDF file is usually made for: the sheets of offices and of plotters. A printer that was
// found by itself tells its own only after the first printout.
constexpr QPageSize::PageSizeId kSheets[] = {
    QPageSize::Letter, QPageSize::Legal, QPageSize::Tabloid, QPageSize::AnsiC,
    QPageSize::AnsiD,  QPageSize::AnsiE, QPageSize::A4,      QPageSize::A3,
    QPageSize::A2,     QPageSize::A1,    QPageSize::A0};

class PrinterSetup : public SuiteDialog {
public:
    PrinterSetup(QWidget* owner, const PrinterChoice& choice)
        : SuiteDialog(owner), printer(new QComboBox), paper(new QComboBox),
          portrait(new QRadioButton("&Portrait")), landscape(new QRadioButton("&Landscape")) {
        setWindowTitle("Print Setup");
        for (const QString& name : QPrinterInfo::availablePrinterNames())
            printer->addItem(name, name);
        printer->addItem("PDF file");
        printer->setCurrentIndex(std::max(printer->findData(choice.name),
                                          choice.name.isEmpty() ? printer->count() - 1 : 0));

        auto* rows = new QFormLayout(this);
        rows->setFieldGrowthPolicy(QFormLayout::AllNonFixedFieldsGrow);
        rows->setVerticalSpacing(8);
        rows->addRow("P&rinter", printer);
        rows->addRow("Pap&er", paper);
        rows->addRow("Orientation", portrait);
        rows->addRow("", landscape);
        auto* buttons = OkCancelButtons("OK", "Cancel");
        rows->addRow(buttons);
        layout()->setSizeConstraint(QLayout::SetFixedSize);
        printer->setMinimumWidth(300);

        FillPaper(choice.page.pageSize());
        (choice.page.orientation() == QPageLayout::Landscape ? landscape : portrait)
            ->setChecked(true);
        connect(printer, &QComboBox::currentIndexChanged, this, [this] { FillPaper(Sheet()); });
    }

    PrinterChoice Choice() const {
        PrinterChoice choice =
            ChoiceFor(QPrinterInfo::printerInfo(printer->currentData().toString()));
        // also of one that has gone meanwhile: printing will tell
        choice.name = printer->currentData().toString();
        choice.askedFor = true;
        if (Sheet().isValid()) choice.page.setPageSize(Sheet());
        choice.page.setOrientation(landscape->isChecked() ? QPageLayout::Landscape
                                                          : QPageLayout::Portrait);
        return choice;
    }

private:
    QPageSize Sheet() const { return sheets.value(paper->currentIndex()); }

    // Keeps a sheet that was picked where the printer has it, or one of its size: there may be
    // several of one size, such as one without edges, and then the printer's own comes first. The
    // former printer's own sheet gives way to this one's.
    void FillPaper(QPageSize wanted) {
        const QPrinterInfo info = QPrinterInfo::printerInfo(printer->currentData().toString());
        const QPageSize former = std::exchange(own, ChoiceFor(info).page.pageSize());
        if (wanted == former && !info.isNull()) wanted = own;
        sheets = info.supportedPageSizes();
        if (sheets.isEmpty()) sheets = {std::begin(kSheets), std::end(kSheets)};
        paper->clear();
        for (const QPageSize& sheet : sheets) paper->addItem(sheet.name());
        const auto fit = [&](const QPageSize& sheet) {
            return std::tuple(sheet == wanted, sheet.isEquivalentTo(wanted), sheet == own);
        };
        paper->setCurrentIndex(
            static_cast<int>(std::ranges::max_element(sheets, {}, fit) - sheets.begin()));
    }

    QComboBox *printer, *paper;
    QRadioButton *portrait, *landscape;
    QList<QPageSize> sheets; // as `paper` lists them
    QPageSize own;           // the printer's
};

} // namespace

bool ShowPrinterSetup(QWidget* owner) {
    PrinterSetup dialog(owner, ChosenPrinter());
    if (dialog.exec() != QDialog::Accepted) return false;
    ChosenPrinter() = dialog.Choice();
    return true;
}
