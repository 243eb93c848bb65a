#pragma once
#include "AnalysingHost.h"
#include "PonReportUnit.h"
#include "Printer.h"
#include "SafeFileWriter.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <gmock/gmock.h>

// A network with a selection of reports, which a test reads as a text file.
class ReportFixture : public testing::Test {
protected:
    using Cells = std::vector<std::string>;

    void Open(const char* sample) {
        std::filesystem::copy_file(SampleFile(sample), folder / sample);
        ASSERT_EQ(net.OpenFile(folder / sample), TSNetwork::OpenResult::Opened);
    }

    std::string Text(TReportSet reports, int node = 0) {
        info.FReportTypeSet = reports;
        info.FReportNodeId = node;
        TReportWriter(info, net, reportHost).DoRunReport(folder / "report.txt");
        return ReadWholeFile(folder / "report.txt");
    }

    std::filesystem::path Pdf(TReportSet reports, const std::filesystem::path& file) {
        info.FReportTypeSet = reports;
        ChosenPrinter().name.clear();
        ChosenPrinter().askedFor = true;
        const ScriptedPrompts prompts{{.files = {file}}};
        TReportWriter(info, net, reportHost).DoRunReport();
        return file;
    }

    // The data cells of the first row with this label.
    static Cells Row(const std::string& text, const std::string& label) {
        for (const QString& line : QString::fromLatin1(text).split("\r\n")) {
            const QStringList cells = line.split('\t');
            if (cells.front().trimmed().toStdString() != label) continue;
            Cells data;
            for (const QString& cell : cells.mid(2)) data.push_back(cell.toLatin1().toStdString());
            return data;
        }
        return {};
    }

    TemporaryFolder folder;
    struct Host : AnalysingHost {
        bool IsLoaded(const TCNetwork&) const override { return true; }
    } host;
    IReportHost reportHost;
    TSNetwork net{host};
    TReportInfo info{net};
};
