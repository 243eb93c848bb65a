#include "Folders.h"
#include "TemporaryFolder.h"
#include "TestFolders.h"
#include <cstdlib>
#include <filesystem>
#include <gmock/gmock.h>
#include <QApplication>

// The system's own leaks: the display's software driver keeps something of its displays and
// contexts for good, and the search for fonts some of its patterns.
extern "C" const char* __lsan_default_suppressions() {
    return "leak:swrast_dri.so\nleak:libgallium\nleak:libEGL_mesa\nleak:libfontconfig.so\n";
}

namespace {

// Settings, logs, caches and documents of a test never touch those of the person who runs it, nor
// of the test beside it. A program that a test starts shares its home.
class TestHome {
public:
    TestHome() {
        const char* inherited = std::getenv("SUITE_TEST_HOME");
        std::string pattern = (ShortPlace() / "suite.XXXXXX").string();
        folder = inherited ? inherited : ::mkdtemp(pattern.data());
        owned = !inherited;
        ::setenv("SUITE_TEST_HOME", folder.c_str(), 1);
        for (const auto& [variable, name] : {std::pair{"HOME", "home"},
                                             {"XDG_CONFIG_HOME", "config"},
                                             {"XDG_DATA_HOME", "data"},
                                             {"XDG_CACHE_HOME", "cache"},
                                             {"XDG_RUNTIME_DIR", "run"}}) {
            std::filesystem::create_directories(folder / name);
            std::filesystem::permissions(folder / name, std::filesystem::perms::owner_all);
            ::setenv(variable, (folder / name).c_str(), 1);
        }
        std::filesystem::create_directories(folder / "program");
        SetProgramFolder(folder / "program");
    }
    ~TestHome() {
        std::error_code ignored;
        if (owned) std::filesystem::remove_all(folder, ignored);
    }

private:
    std::filesystem::path folder;
    bool owned = false;
};

} // namespace

std::filesystem::path SourceFolder() {
    return SOURCE_FOLDER;
}

std::filesystem::path BuiltProgramsFolder() {
    return PROGRAM_FOLDER;
}

int main(int argc, char** argv) {
    const TestHome home;
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("LC_ALL", "C.UTF-8"); // whatever the shell speaks
    testing::InitGoogleMock(&argc, argv);
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
