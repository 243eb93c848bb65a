// `cmake --install` into a folder that nobody may write; then every program and library of it is
// used for real.
#include "HcmEngines.h"
#include "Screen.h"
#include "TemporaryFolder.h"
#include "Tessel.h"
#include "TestFolders.h"
#include "TolvarHost.h"
#include <dlfcn.h>
#include <sys/resource.h>
#include <unistd.h>

namespace {
namespace fs = std::filesystem;
using namespace testing;
using Words = std::vector<std::string>;

int ExitCode(Words command) {
    return RunningProgram(std::move(command), {}, "/").WaitForEnd().value_or(-1);
}

// The command, with no more rights than anybody has.
Words AsPlainUser(const Words& command) {
    static const bool canGiveUpRoot =
        geteuid() == 0 && ExitCode({"setpriv", "--reuid=65534", "--clear-groups", "true"}) == 0;
    if (!canGiveUpRoot) return command;
    Words words{"setpriv", "--reuid=65534", "--regid=65534", "--clear-groups", "--pdeathsig=TERM"};
    words.insert(words.end(), command.begin(), command.end());
    return words;
}

class InstalledSuite : public Test {
protected:
    static void SetUpTestSuite() {
        place = std::make_unique<TemporaryFolder>();
        ASSERT_EQ(ExitCode({"cmake", "--install", BuiltProgramsFolder().parent_path(), "--prefix",
                            Folder()}),
                  0);
        ASSERT_EQ(ExitCode({"chmod", "-R", "a=rX", place->path}), 0);
    }
    static void TearDownTestSuite() {
        ExitCode({"chmod", "-R", "u+w", place->path});
        place.reset();
    }
    static fs::path Folder() { return *place / "Traffic Suite"; }

    // The user is new to the suite, and has copied the samples to work on them.
    InstalledSuite() {
        fs::permissions(user.path, fs::perms::all);
        ExitCode(AsPlainUser({"mkdir", "-m", "700", home}));
        ExitCode(AsPlainUser({"cp", "-r", "--no-preserve=mode", Folder() / "Sample Files", home}));
    }
    std::string Sample(const char* name) const { return home + "/Sample Files/" + name; }

    RunningProgram Start(Words command, const std::string& display = {}) {
        command[0] = Folder() / command[0];
        return {AsPlainUser(command),
                {"HOME=" + home, "XDG_RUNTIME_DIR=" + home, "XDG_CONFIG_HOME=" + home,
                 "XDG_DATA_HOME=" + home, "XDG_CACHE_HOME=" + home, "DISPLAY=" + display,
                 "QT_QPA_PLATFORM=xcb",
                 "ASAN_OPTIONS=detect_leaks=0"}, // the display's drivers leak
                user.path};
    }

    enum class Closing { Silent, OffersToSave };
    void ExpectToOpenAndClose(const Words& command, const std::string& title,
                              Closing closing = Closing::Silent) {
        VirtualScreen screen;
        RunningProgram program = Start(command, screen.Name());
        const auto standsAlone = ElementsAre(HasSubstr(title));
        Eventually([&] { return program.HasEnded() || Value(screen.Titles(), standsAlone); });
        ASSERT_THAT(screen.Titles(), standsAlone);
        Eventually([&] { // a program that is still busy with its file may not hear the first time
            if (closing == Closing::OffersToSave && Value(screen.Titles(), Contains("Confirm")))
                screen.Press("alt+n");
            else
                screen.Close(title);
            return program.HasEnded();
        });
        ASSERT_TRUE(program.HasEnded()) << PrintToString(screen.Titles());
        EXPECT_EQ(program.WaitForEnd(), 0);
        for (const fs::path& file : fs::recursive_directory_iterator(home))
            EXPECT_NE(file.filename(), "ErrorLog.txt") << FileContent(file);
    }

    template <typename Function>
    static Function* Exported(const std::string& library, const char* name) {
        void* const handle = dlopen((Folder() / ("lib" + library + ".so")).c_str(), RTLD_NOW);
        void* const function = handle ? dlsym(handle, name) : nullptr;
        if (!function) throw std::runtime_error(dlerror());
        return reinterpret_cast<Function*>(function);
    }

    // Makes a unit by its library's exported constructor, as a foreign host does, and answers the
    // first line of its display.
    std::string Greeting(const std::string& library, const std::string& className) const {
        const std::string method = "_ZN" + std::to_string(className.size()) + className;
        std::max_align_t room[16];
        Exported<void(void*)>(library, (method + "C1Ev").c_str())(room);
        auto& unit = *reinterpret_cast<EmulatorHost*>(room);
        std::string database = home + "/unit.dat";
        unit.vcInitControl(database.data(), 2);
        unit.TOLVARsetData(0, kCodeRunTenths, 0, 0, 0, 0, 30);
        BRENIX_SCREEN screen{};
        unit.vcGetScreen(&screen);
        Exported<void(void*)>(library, (method + "D1Ev").c_str())(room);
        return screen.text;
    }

    static inline std::unique_ptr<TemporaryFolder> place;
    TemporaryFolder user{ShortPlace()};
    std::string home = user / "home";
};

TEST(ShippedFiles, AreRenewedUntilTheirUserChangesThem) {
    const TemporaryFolder place;
    const fs::path source = place / "source", programs = place / "programs";
    const auto ship = [&](const char* version) {
        PutFile(source / "a.tf", version);
        PutFile(source / "b.tf", version);
        const std::string files = (source / "a.tf;").string() + (source / "b.tf").string();
        EXPECT_EQ(ExitCode({"cmake", "-DPROGRAMS=" + programs.string(), "-DFOLDER=My Files",
                            "-DFILES=" + files, "-P", SourceFolder() / "cmake/ShipFiles.cmake"}),
                  0);
        return FileContent(programs / "My Files/a.tf") + ' ' +
               FileContent(programs / "My Files/b.tf");
    };
    EXPECT_EQ(ship("first"), "first first");
    PutFile(programs / "My Files/b.tf", "mine");
    EXPECT_EQ(ship("second"), "second mine");
    EXPECT_EQ(ship("third"), "third mine");
}

TEST_F(InstalledSuite, NamesThePackagesThatItNeeds) {
    EXPECT_THAT(
        FileContent(Folder() / "packages.txt"),
        AllOf(HasSubstr("libqt6svg6\n"), HasSubstr("libxerces-c"), HasSubstr("fonts-liberation")));
}

TEST_F(InstalledSuite, MainProgram) {
    ExpectToOpenAndClose({"pontara10", Sample("Harbor Boulevard.pon")},
                         "Pontara 10 - " + Sample("Harbor Boulevard.pon"));
}

TEST_F(InstalledSuite, Simulation) {
    ExpectToOpenAndClose({"pontara10", "QUILLON", Sample("Downtown.pon")},
                         "Quillon 10 - " + Sample("Downtown.pon"));
}

// The system ends a program that doesn't expect to meet such a limit.
TEST_F(InstalledSuite, AFileAtItsSizeLimitIsTold) {
    rlimit former{};
    ::getrlimit(RLIMIT_FSIZE, &former);
    const rlimit small{20000, former.rlim_max};
    VirtualScreen screen;
    ::setrlimit(RLIMIT_FSIZE, &small);
    RunningProgram program = Start({"pontara10", "QUILLON", Sample("Downtown.pon")}, screen.Name());
    ::setrlimit(RLIMIT_FSIZE, &former);
    const auto tells = Contains("Quillon");
    Eventually([&] { return program.HasEnded() || Value(screen.Titles(), tells); });
    EXPECT_THAT(screen.Titles(), tells);
}

TEST_F(InstalledSuite, Playback) {
    ExpectToOpenAndClose({"Orvik10", Sample("Harbor Rush Hour.s3d")},
                         "Orvik 10 - Harbor Rush Hour.s3d");
}

TEST_F(InstalledSuite, Trips) {
    ExpectToOpenAndClose({"Harbek10", Sample("Quayside.hbf")}, "quayside.hbf");
}

TEST_F(InstalledSuite, Warrants) {
    ExpectToOpenAndClose({"Ostrel10", Sample("Harbor District.swn")},
                         "Ostrel 10 - " + Sample("Harbor District.swn"), Closing::OffersToSave);
}

TEST_F(InstalledSuite, WarrantSplash) {
    ExpectToOpenAndClose({"OstrelSplash"}, "OstrelSplashMain");
}

TEST_F(InstalledSuite, MapEditor) {
    PutFile(user / "CIDIOMAP", ""); // without it a warning comes first
    ExpectToOpenAndClose({"Vantor"}, "Vantor");
}

TEST_F(InstalledSuite, ToolbarReset) {
    EXPECT_EQ(Start({"ResetPontaraToolbars"}).WaitForEnd(), 0);
}

// Each refuses a record that says nothing.
TEST_F(InstalledSuite, CapacityEngines) {
    const auto answer = []<typename Record>(auto(*engine)(Record*)) {
        return engine(std::make_unique<Record>().get());
    };
    const HcmEngines engines = LoadHcmEngines(Folder());
    EXPECT_EQ(answer(engines.signalized2010), 2);
    EXPECT_NE(answer(engines.twoWayStop2010), 0);
    EXPECT_NE(answer(engines.twoWayStop6th), 0);
    EXPECT_NE(answer(engines.allWayStop2010), 0);
    EXPECT_NE(answer(engines.allWayStop6th), 0);
}

TEST_F(InstalledSuite, TestBoxLibrary) {
    const int portWithoutSlot = 256, node = 7;
    EXPECT_EQ(Exported<decltype(start_tessel_interface)>("Tessel", "start_tessel_interface")(
                  portWithoutSlot, node, 0, 0)
                  ->id,
              node);
}

TEST_F(InstalledSuite, Emulators) {
    EXPECT_THAT(Greeting("Caldrin", "Casc"), HasSubstr("Controller"));
    EXPECT_THAT(Greeting("Feyland", "Cfms"), HasSubstr("Field Management Station"));
}

TEST_F(InstalledSuite, ControllerHostRunsTheSampleSystem) {
    const TolvarHost host(Folder(), Sample("Controllers"));
    const int ownId = 9, firstController = 2, mainStreet = 2, green = 4;
    host.InitControl(ownId, kTypeNull, 0, 0);
    for (int second = 0;
         second < 120 && host.Get(firstController, kCodeChannelState, mainStreet) != green;
         ++second)
        host.Run(ownId, 10);
    EXPECT_EQ(host.Get(firstController, kCodeChannelState, mainStreet), green);
    EXPECT_THAT(host.Screen(1).text, HasSubstr("Field Management Station"));
}

// Each page's program, compiled by the page's own command.
TEST_F(InstalledSuite, ProgramsOfThePagesForHosts) {
    for (const char* page : {"controller.md", "controller-host.md"}) {
        SCOPED_TRACE(page);
        std::istringstream text(FileContent(Folder() / "docs" / page));
        std::string program, line;
        while (std::getline(text, line) && !line.starts_with("    g++"))
            if (line.starts_with("    ")) program += line + "\n";
        ASSERT_FALSE(line.empty());
        PutFile(user / "example.cpp", program);
        const std::string command =
            SUITE_COMPILER + line.substr(7) + " && timeout 60 ./example >said";
        EXPECT_EQ(RunningProgram({"sh", "-c", command}, {"SUITE=" + Folder().string()}, user.path)
                      .WaitForEnd(),
                  0);
        EXPECT_THAT(FileContent(user / "said"),
                    ContainsRegex("channel [24] is green after [0-9]+ s"));
    }
}

TEST_F(InstalledSuite, ReportViewer) {
    const auto shown = [] {
        return std::ranges::count_if(QApplication::topLevelWidgets(), &QWidget::isVisible);
    };
    std::string report = Folder() / "Reports/Summary.rpt";
    QTimer::singleShot(0, [&] {
        EXPECT_EQ(shown(), 1);
        Exported<void()>("Brindle", "CloseBrindle")();
    });
    Exported<void(char*)>("Brindle", "CreateBrindle")(report.data());
    QCoreApplication::processEvents();
    EXPECT_EQ(shown(), 0);
}

} // namespace
