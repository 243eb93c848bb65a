#include "CommonExceptionsUnit.h"
#include "CommonMetricLogging.h"
#include "Folders.h"
#include "LogLines.h"
#include "ScriptedPrompts.h"
#include "TemporaryFolder.h"
#include "XmlTree.h"
#include <gtest/gtest.h>
#include <QByteArray>

namespace fs = std::filesystem;

namespace {

// Everything that a handled exception leaves behind.
class Failures : public testing::Test {
protected:
    Failures() {
        fs::remove_all(log.parent_path());
        SetExceptionWindow([this](const TPontaraException& e, TExceptionLevel level) {
            shown.push_back(std::string(ExceptionLevelName(level)) + ": " + e.sExceptionMessage);
        });
        SetAfterException([this] { ++ended; });
    }
    ~Failures() override {
        SetExceptionWindow({});
        SetAfterException({});
    }
    fs::path log = ProgramDataPath("Logs") / "ErrorLog.txt";
    std::vector<std::string> shown;
    int ended = 0;
    LogLines notices;
};

// A routine that names its place, called by another that does the same.
void Load(const std::string& problem) {
    try {
        try {
            throw EInOutError(problem);
        } catch (std::exception& e) { RaisePreparedException(e, "TdmMain.Load", elCritical); }
    } catch (std::exception& e) { RaisePreparedException(e, "TMain.Open", elTerminate, "Other"); }
}

} // namespace

TEST_F(Failures, AreLoggedAndShownByTheirLevelAndTheProgramGoesOn) {
    EXPECT_TRUE(Guarded([] {}));
    EXPECT_FALSE(Guarded([] { Load("Disk | full"); }));
    EXPECT_FALSE(Guarded([] { Load("Error: bad value"); }));
    EXPECT_FALSE(Guarded([] { throw RangeError("node 10000"); }));
    EXPECT_FALSE(Guarded([] { (void)std::vector<int>().at(3); }));
    EXPECT_FALSE(Guarded([] { throw 5; }));

    ASSERT_EQ(shown.size(), 4u);
    EXPECT_EQ(shown[0], "Critical: Disk | full");
    EXPECT_EQ(shown[1], "Terminate: node 10000");
    EXPECT_EQ(notices.lines, std::vector<std::string>{"Main: Error: bad value"});
    EXPECT_EQ(ended, 5) << "an open edit is ended after every one";

    const std::string text = FileContent(log);
    EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 5);
    EXPECT_EQ(text.substr(19, text.find("\r\n") - 19), "\tDisk | full\tTdmMain.Load\t\t");
    EXPECT_NE(
        text.find("\tnode 10000\tUnhandled. Class: RangeError Parent: ArithmeticError\t\t\r\n"),
        std::string::npos);
}

TEST_F(Failures, ArePackedInTheAgreedForm) {
    EXPECT_EQ(PackException({"Main", "TdmMain.TruncateSqliteTable", "no such table", elCritical}),
              "PreparedException\x06|Module\x08Main|\x06|ObjectMethod\x08TdmMain."
              "TruncateSqliteTable|\x06|Level\x08"
              "Critical|\x06|Message\x08no "
              "such table|\x06");
    EXPECT_EQ(ExceptionLevelNamed("critical"), elTerminate);
}

TEST_F(Failures, TheLogLosesItsOldestLines) {
    std::string old = "first\r\n";
    while (old.size() < 499990) old += "0123456789012345678901234567890123456789\r\n";
    PutFile(log, old);
    TExceptionHandler().DoAddExceptionToLog({Now(), "newest", "Call"});
    const std::string text = FileContent(log);
    EXPECT_LE(text.size(), 500000u);
    EXPECT_GT(text.size(), 499900u);
    EXPECT_TRUE(text.starts_with("0123456789"));
    EXPECT_TRUE(text.ends_with("\tnewest\tCall\t\t\r\n"));
}

TEST_F(Failures, ALogThatCantBeWrittenIsReported) {
    PutFile(log / "a folder in its place", "");
    ScriptedPrompts prompts{{.result = mrOk}};
    Guarded([] { throw TPonError("x"); });
    EXPECT_EQ(prompts.asked,
              std::vector<std::string>{
                  "Unable to save exception log, please check that file is not in use."});
    EXPECT_EQ(shown.size(), 1u);
}

TEST(UsageRecords, AreXmlInFilesOfTheirOwn) {
    const fs::path folder = SuiteDataFolder() / "LogCache";
    LogUsageMetric(0, "OpenTIA", "TIA Opened", "None");
    EXPECT_FALSE(fs::exists(folder)) << "off until the program switches it on";
    SetUsageLogging(true);
    LogUsageMetric(1, "A.B", "can't read <a> & b", "Error");
    LogUsageMetric(1, "A.B", "again", "Error");
    SetUsageLogging(false);
    std::vector<fs::path> files(fs::directory_iterator(folder), {});
    ASSERT_EQ(files.size(), 2u);
    bool found = false;
    for (const fs::path& file : files) {
        EXPECT_EQ(file.extension(), ".l");
        const std::string document =
            QByteArray::fromBase64(QByteArray::fromStdString(FileContent(file))).toStdString();
        found |= ParseXml(document)->TextOf("MetricName") == "can\"t read <a> & b";
    }
    EXPECT_TRUE(found);

    TMetric metric;
    metric.Hostname = "pc\\ann";
    metric.MetricDate = EncodeDateTime({2016, 3, 1, 14, 5, 9, 250});
    metric.zoneHours = -5;
    const auto parsed = ParseXml(MetricDocument(metric));
    EXPECT_EQ(parsed->TextOf("MetricDate"), "2016-03-01T14:05:09.250-05:00");
    EXPECT_EQ(parsed->TextOf("HostName"), "pc%5Cann");
}

TEST(DontAskMessage, RemembersAnAnswerButNeverACancel) {
    ScriptedPrompts prompts{{.result = mrCancel, .dontAskAgain = true},
                            {.result = mrOk},
                            {.result = mrOk, .dontAskAgain = true}};
    const auto ask = [](const char* text) {
        return DontAskMessageDlg(text, mtWarning, mbOK | mbCancel, "SaveRead");
    };
    EXPECT_EQ(ask("1"), mrCancel);
    EXPECT_EQ(ask("2"), mrOk);
    EXPECT_EQ(ask("3"), mrOk);
    EXPECT_EQ(ask("4"), mrOk);
    EXPECT_EQ(prompts.asked, (std::vector<std::string>{"1", "2", "3"}));
    Settings().DeleteKey("Ask6", "SaveRead");
}

TEST(Xml, APipeIsNoDocument) {
    const TemporaryFolder folder;
    ::mkfifo((folder / "town.hbf").c_str(), 0600);
    EXPECT_THROW(ReadXmlFile(folder / "town.hbf"), EFileOpenError); // and nobody waits for it
}

TEST(Xml, TreesSurviveWritingAndReading) {
    XmlElement root("Data");
    root.SetAttribute("v", "a\"<b");
    root.Add("Node", "1 < 2 & \xC3\xA9");
    root.Add("Node").Add("Leg", "x");
    for (const bool indented : {true, false}) {
        const auto read = ParseXml(WriteXml(root, indented));
        EXPECT_EQ(read->Attribute("v"), "a\"<b");
        ASSERT_EQ(read->All("Node").size(), 2u);
        EXPECT_EQ(read->TextOf("Node"), "1 < 2 & \xC3\xA9");
        EXPECT_EQ(read->All("Node")[1]->TextOf("Leg"), "x");
    }
    EXPECT_THROW(ParseXml("<a><b></a>"), XmlError);
    EXPECT_THROW(ParseXml(""), XmlError);
    const auto outside = [] {
        return ParseXml("<!DOCTYPE a [<!ENTITY e SYSTEM \"file:///etc/passwd\">]><a>&e;</a>")->text;
    };
    EXPECT_EQ(outside(), "") << "nothing is read from outside the document";
}
