#include "Cfms.h"
#include "SnmpToolHost.h"
#include "StationRig.h"
#include <gmock/gmock.h>

namespace feyland {
namespace {

using testing::EndsWith;
using testing::HasSubstr;

const std::string kNema = " .1.3.6.1.4.1.1206.";

struct StationSnmpTools : testing::Test {
    void SetUp() override {
        rig.LoadDefaults();
        rig.s.db.syslogLevel = 0;
        rig.s.database.Save();
        unit.vcInitControl(rig.file.string().data(), 2);
        host.emplace(unit);
    }
    std::string Set(const std::string& assignment) {
        return host->Tool("snmpset", "centralkeeper", kNema + assignment);
    }

    StationRig rig;
    Cfms unit;
    std::optional<SnmpToolHost> host;
};

TEST_F(StationSnmpTools, AWalkRisesToTheEndAndShowsSecretsOnlyToTheAdmin) {
    const std::string walk = host->Tool("snmpwalk", "public", " .1.3.6.1");
    EXPECT_EQ(host->exitCode, 0);
    EXPECT_THAT(walk.substr(walk.size() - 100),
                EndsWith("1206.4.2.10.26.3.0 = INTEGER: 0\nEnd of MIB\n"));
    for (const char* expected :
         {".1.3.6.1.2.1.1.1.0 = STRING: \"Bellweir FMS\"", "2.1.10.33.2.1.5.4 = INTEGER: 9600",
          "4.2.6.1.3.1.5.1 = STRING: \"Version: 1\"", "10.2.2.1.4.48 = STRING: \"Intersection 48\"",
          "10.18.4.1.3.3.6.6.5 = INTEGER: 5"})
        EXPECT_NE(walk.find(expected), walk.npos) << expected;
    for (const char* hidden : {"centralkeeper", "public", "1206.3.2.2.", "1206.3.2.12.4.1.2.1.2"})
        EXPECT_EQ(walk.find(hidden), walk.npos) << hidden;
    EXPECT_THAT(host->Tool("snmpwalk", "centralkeeper", kNema + "4.2.6.5"),
                HasSubstr("5.3.1.2.4 = STRING: \"public\""));
}

TEST_F(StationSnmpTools, ASetAndACommittedTransactionReachTheFile) {
    EXPECT_THAT(Set("4.2.10.2.2.1.2.2 a 192.168.1.7"), HasSubstr("IpAddress: 192.168.1.7"));
    EXPECT_THAT(Set("4.2.10.24.2.0 i 9" + kNema + "4.2.10.25.1.1.1.1 i 6"), HasSubstr("badValue"));
    for (const char* step : {"4.2.6.2.1.0 i 2", "4.2.10.1.2.1.3.2 s 'Main & 1st'",
                             "4.2.6.2.1.0 i 3", "4.2.6.2.1.0 i 1"})
        Set(step);
    unit.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 70);
    const std::string file = FileContent(rig.file);
    EXPECT_EQ(file.substr(44528 + 88, 4), "\x07\x01\xA8\xC0");
    EXPECT_EQ(file.substr(71184, 2), "\x84\x03");
    EXPECT_EQ(file.substr(44222 + 86 + 4, 11), "\x0AMain & 1st");
}

} // namespace
} // namespace feyland
