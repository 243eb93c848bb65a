#include "Casc.h"
#include "ControllerRig.h"
#include "SnmpToolHost.h"
#include <gmock/gmock.h>

namespace caldrin {
namespace {

using testing::HasSubstr;

const std::string kNema = " .1.3.6.1.4.1.1206.";

class SnmpTools : public testing::Test {
protected:
    void SetUp() override {
        rig.Start();
        unit.vcInitControl(rig.File().string().data(), 2);
        Run(1);
        host.emplace(unit);
    }

    void Run(unsigned seconds) { unit.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 10 * seconds); }

    std::string Tool(const std::string& tool, const std::string& community,
                     const std::string& arguments) {
        return host->Tool(tool, community, arguments);
    }
    std::string Set(const std::string& assignment) {
        return Tool("snmpset", "centralkeeper", kNema + assignment);
    }
    std::string Get(const std::string& name) { return Tool("snmpget", "public", kNema + name); }

    ControllerRig rig;
    Casc unit;
    std::optional<SnmpToolHost> host;
};

TEST_F(SnmpTools, AWalkRisesToTheEndAndShowsSecretsOnlyToTheAdmin) {
    const std::string walk = Tool("snmpwalk", "public", " .1.3.6.1");
    EXPECT_EQ(host->exitCode, 0) << walk.substr(walk.size() - 300);
    for (const char* expected :
         {".1.3.6.1.2.1.1.1.0 = STRING: \"Bellweir v76\"", "1206.4.2.1.1.2.1.8.16 = INTEGER: 35",
          "1206.4.2.1.7.3.1.3.16.2 = Hex-STRING: 06 05 08 07", "1206.4.2.6.4.7.0 = ", "End of MIB"})
        EXPECT_NE(walk.find(expected), walk.npos) << expected;
    EXPECT_EQ(walk.find("centralkeeper"), walk.npos);
    for (const char* stranger : {"private", ""})
        EXPECT_THAT(Tool("snmpget", stranger, " -t0.2" + kNema + "4.2.1.1.1.0"),
                    HasSubstr("Timeout: No Response"));
    EXPECT_THAT(Tool("snmpwalk", "centralkeeper", kNema + "4.2.6.5"),
                HasSubstr("5.3.1.3.4 = Gauge32: 0\nEnd of MIB"));
}

TEST_F(SnmpTools, ATimingReachesTheFileAndAFaultyTransactionDoesNot) {
    EXPECT_THAT(Set("4.2.1.1.2.1.6.2 i 300"), HasSubstr("INTEGER: 300"));
    EXPECT_THAT(Tool("snmpset", "public", kNema + "4.2.1.1.2.1.6.2 i 9"), HasSubstr("noSuchName"));
    EXPECT_THAT(Set("4.2.1.1.2.1.6.2 i 9" + kNema + "4.2.1.1.2.1.23.1 x 0506"),
                HasSubstr("genError"));
    const auto transaction = [&](const std::string& assignment) {
        Set("4.2.6.2.1.0 i 2");
        Set(assignment);
        Set("4.2.6.2.1.0 i 3");
        Run(1);
        const std::string text = Get("4.2.6.2.7.0");
        Set("4.2.6.2.1.0 i 1");
        return text;
    };
    EXPECT_THAT(transaction("4.2.1.1.2.1.23.1 x 050607"), HasSubstr("\"PHASE 01 MUTUAL FAULT\""));
    EXPECT_THAT(transaction("4.2.1.7.3.1.3.3.1 x 010203"),
                HasSubstr("\"SEQ 03 RING 1 PHS OMITTED\""));
    EXPECT_THAT(transaction("4.2.1.7.3.1.3.2.1 x 01030204"),
                HasSubstr("\"SEQ 02 RING SEQ FAULT\""));
    EXPECT_THAT(transaction("4.2.1.7.3.1.3.2.1 x 03040102"),
                HasSubstr("\"SEQ 02 SEQUENCING FAULT\""));
    EXPECT_THAT(transaction("4.2.1.6.2.1.12.2 x 0207"), HasSubstr("\"PE TRACK PHASE CG FAULT\""));
    EXPECT_THAT(transaction("4.2.1.9.2.1.3.1 x 0102"), HasSubstr("\"NO VERIFICATION ERROR\""));
    const std::string diamond = "3.2.12.1.3.7.0 i 4", standardEight = "3.2.12.1.3.7.0 i 1";
    EXPECT_THAT(transaction(diamond + kNema + "4.2.1.7.3.1.3.2.1 x 03040102"),
                HasSubstr("\"NO VERIFICATION ERROR\""))
        << "its sequences are built-in ones";
    EXPECT_THAT(transaction(standardEight), HasSubstr("\"SEQ 02 SEQUENCING FAULT\""));
    Run(20);
    const std::string file = FileContent(rig.File());
    EXPECT_EQ(file.substr(92 + 34, 2), "\x2C\x01");
    EXPECT_EQ(file.substr(114, 3), std::string("\5\6\0", 3));
    EXPECT_EQ(file.substr(17784, 2), "\1\2");
}

} // namespace
} // namespace caldrin
