#include "Printer.h"
#include "Dialogs.h"
#include "TemporaryFolder.h"
#include <QComboBox>

// Stands in for the print server, below Qt: these functions are found before those of the same name
// in the library that talks to one. Without a PrintServer there is no printer.

struct cups_option_t {
    char *name, *value;
};
struct cups_dest_t {
    char *name, *instance;
    int is_default, num_options;
    cups_option_t* options;
};

namespace {

class PrintServer;
PrintServer* server = nullptr;

// Printers that can't print on half an inch at every edge, and have these sheets.
class PrintServer {
public:
    struct Job {
        std::string printer, media, document;
        bool landscape = false;
    };

    PrintServer(std::vector<std::string> printers, std::string defaultPrinter)
        : printers(std::move(printers)), defaultPrinter(std::move(defaultPrinter)) {
        server = this;
        ChosenPrinter() = ChoiceFor(QPrinterInfo::defaultPrinter());
    }
    ~PrintServer() {
        server = nullptr;
        ChosenPrinter() = ChoiceFor({});
    }

    cups_dest_t Printer(const std::string& name) {
        return {const_cast<char*>(std::ranges::find(printers, name)->c_str()), nullptr,
                name == defaultPrinter, 0, nullptr};
    }
    const char* Description(const std::string& printer) {
        const std::string own = printer == "Copier" ? "A4" : "Letter";
        std::string sheets, edges, sizes;
        for (const auto& [key, name, width, height] :
             {std::tuple{"A4", "A4", 595, 842},
              {"Letter", "US Letter", 612, 792},
              {"Letter.Borderless", "US Letter Borderless", 612, 792}}) {
            const auto row = [&](const char* keyword, const std::string& value) {
                return std::string("*") + keyword + " " + key + "/" + name + ": \"" + value +
                       "\"\n";
            };
            const std::string size = std::to_string(width) + " " + std::to_string(height);
            sheets += row("PageSize", "<</PageSize[" + size + "]>>setpagedevice");
            edges += row("ImageableArea",
                         "36 36 " + std::to_string(width - 36) + " " + std::to_string(height - 36));
            sizes += row("PaperDimension", size);
        }
        PutFile(description, "*PPD-Adobe: \"4.3\"\n*OpenUI *PageSize: PickOne\n"
                             "*DefaultPageSize: " +
                                 own + "\n" + sheets + "*CloseUI: *PageSize\n" + edges + sizes);
        return description.c_str();
    }

    std::vector<std::string> printers;
    std::string defaultPrinter;
    bool tellsSheets = true; // not before the first printout where they were found by themselves
    std::vector<Job> jobs;
    const TemporaryFolder folder;

private:
    const std::filesystem::path description = folder / "printer.ppd";
};

} // namespace

extern "C" {

int cupsGetDests(cups_dest_t** found) {
    const std::size_t count = server ? server->printers.size() : 0;
    *found = new cups_dest_t[count];
    for (std::size_t i = 0; i < count; ++i) (*found)[i] = server->Printer(server->printers[i]);
    return static_cast<int>(count);
}

cups_dest_t* cupsGetNamedDest(void*, const char* name, const char*) {
    if (!server || std::ranges::count(server->printers, name) == 0) return nullptr;
    return new cups_dest_t[1]{server->Printer(name)};
}

void cupsFreeDests(int, cups_dest_t* found) {
    delete[] found;
}

const char* cupsGetPPD(const char* printer) {
    return server && server->tellsSheets ? server->Description(printer) : nullptr;
}

int cupsTempFd(char* file, int length) {
    std::snprintf(file, length, "%s/job.XXXXXX", server->folder.path.c_str());
    return ::mkstemp(file);
}

int cupsPrintFile(const char* printer, const char* file, const char*, int count,
                  cups_option_t* options) {
    PrintServer::Job job{printer, {}, FileContent(file)};
    for (const cups_option_t& option : std::span(options, count)) {
        if (option.name == std::string("media")) job.media = option.value;
        if (option.name == std::string("landscape")) job.landscape = true;
    }
    server->jobs.push_back(job);
    return static_cast<int>(server->jobs.size());
}
}

namespace {

void Print() {
    const auto job = PrintJob::Begin("Map", {});
    job->Canvas().drawLine(0, 0, 100, 100);
    job->Finish();
}

std::string WhyNotPrinted() {
    try {
        Print();
    } catch (const EPrinter& error) { return error.Message; }
    return "printed";
}

TEST(Printer, GetsTheSheetThatWasSetUp) {
    const struct {
        QPageSize::PageSizeId size;
        QPageLayout::Orientation orientation;
        std::string media, page;
    } cases[] = {{QPageSize::Letter, QPageLayout::Portrait, "Letter", "612.000000 792.000000"},
                 {QPageSize::Letter, QPageLayout::Landscape, "Letter", "792.000000 612.000000"},
                 {QPageSize::A4, QPageLayout::Landscape, "A4", "842.000000 595.000000"}};
    PrintServer office({"Office"}, "Office");
    for (const auto& [size, orientation, media, page] : cases) {
        ChosenPrinter().page.setPageSize(QPageSize(size));
        ChosenPrinter().page.setOrientation(orientation);
        Print();
        const PrintServer::Job& job = office.jobs.back();
        EXPECT_EQ(job.media, media);
        EXPECT_EQ(job.landscape, orientation == QPageLayout::Landscape);
        EXPECT_NE(job.document.find("/MediaBox [0 0 " + page), std::string::npos) << page;
    }
}

TEST(Printer, PrintsNothingThatIsGivenUp) {
    PrintServer office({"Office"}, "Office");
    PrintJob::Begin("Report", {})->Canvas().drawLine(0, 0, 100, 100);
    EXPECT_TRUE(office.jobs.empty());
}

TEST(Printer, IsNeverAnotherThanTheChosenOne) {
    PrintServer office({"Office", "Plotter"}, "Plotter");
    office.printers = {"Office"};
    const std::string gone =
        "The printer \"Plotter\" does not answer. Choose another one with \"Print Setup\".";
    EXPECT_EQ(WhyNotPrinted(), gone);
    office.printers.clear();
    EXPECT_EQ(WhyNotPrinted(), gone);
    EXPECT_TRUE(office.jobs.empty());
}

TEST(Printer, IsAskedForWhereNoneIsTheDefault) {
    PrintServer office({"Office", "Plotter"}, "");
    EXPECT_EQ(WhyNotPrinted(),
              "This computer has no default printer. Choose one with \"Print Setup\".");
    office.defaultPrinter = "Plotter";
    Print();
    EXPECT_EQ(office.jobs.back().printer, "Plotter");
}

TEST(PrinterSetup, PreselectsThePrintersOwnSheetOfItsSize) {
    PrintServer office({"Office", "Plotter", "Copier"}, "Plotter");
    const auto setUp = [](const QString& printer, const QString& expected, const QString& chosen) {
        InNextDialog<QDialog>([=](QDialog& dialog) {
            const auto boxes = dialog.findChildren<QComboBox*>();
            boxes[0]->setCurrentText(printer);
            EXPECT_EQ(boxes[1]->currentText(), expected);
            boxes[1]->setCurrentText(chosen);
        });
        EXPECT_TRUE(ShowPrinterSetup(nullptr));
    };
    setUp("Plotter", "US Letter", "US Letter Borderless");
    setUp("Plotter", "US Letter Borderless", "US Letter Borderless");
    setUp("PDF file", "Letter / ANSI A", "Legal");
    setUp("Office", "US Letter", "A4"); // it has no Legal
    setUp("Plotter", "A4", "US Letter");
    setUp("Copier", "A4", "A4"); // what nobody has picked goes with the printer
    office.tellsSheets = false;
    setUp("Plotter", "A4", "A3");
    Print();
    EXPECT_EQ(office.jobs.back().media, "A3");
}

} // namespace
