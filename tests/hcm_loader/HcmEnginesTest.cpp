#include "HcmEngines.h"
#include "Errors.h"
#include "StopControlRecords.h"
#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

// Both editions export the same names into this process; each must answer in its own words.
TEST(HcmEngines, EachEditionAnswersForItself) {
    const HcmEngines& engines = ProgramHcmEngines();
    const auto refusal = [](auto* engine, auto record) {
        record->IntersectionInformation.nodeType = 0;
        engine(record.get());
        return std::string(record->errorMessage.view());
    };
    EXPECT_EQ(refusal(engines.twoWayStop2010, makeTwoWayStop()),
              "HCM 2010 needs intersection node type to be 'Unsignalized'");
    EXPECT_EQ(refusal(engines.twoWayStop6th, makeTwoWayStop()),
              "HCM 6th Edition needs intersection node type to be 'Unsignalized'");
    EXPECT_EQ(refusal(engines.allWayStop2010, makeAllWayStop()),
              "ERROR: Intersection is not unsignalized.");
    EXPECT_EQ(
        refusal(engines.allWayStop6th, makeAllWayStop()),
        "HCM 6th Edition unsignalized methodology does not support signalized intersections.");
    const auto empty = std::make_unique<T_HCM_SIGNAL_IN>();
    EXPECT_EQ(engines.signalized2010(empty.get()), 2);
}

TEST(HcmEngines, SaysWhichLibrariesAreMissing) {
    const std::filesystem::path folder =
        std::filesystem::path(testing::TempDir()) / "half-installed";
    std::filesystem::create_directories(folder);
    const std::filesystem::path program =
        std::filesystem::read_symlink("/proc/self/exe").parent_path();
    for (const char* present : {"libPylon2010.so", "libStilt6.so"}) {
        std::filesystem::remove(folder / present);
        std::filesystem::create_symlink(program / present, folder / present);
    }
    try {
        LoadHcmEngines(folder);
        FAIL();
    } catch (const EFileOpenError& error) {
        using testing::HasSubstr, testing::Not;
        EXPECT_THAT(error.Message, HasSubstr("Gantry2010"));
        EXPECT_THAT(error.Message, HasSubstr("Pylon6"));
        EXPECT_THAT(error.Message, HasSubstr("Stilt2010"));
        EXPECT_THAT(error.Message, Not(HasSubstr("Pylon2010")));
        EXPECT_THAT(error.Message, Not(HasSubstr("Stilt6")));
    }
    std::filesystem::remove_all(folder);
}

} // namespace
