#include "DataFilePlaces.h"
#include "IniFile.h"
#include "PonNetworkUnit.h"
#include "StoredPaths.h"
#include "TemporaryFolder.h"
#include <gtest/gtest.h>

namespace fs = std::filesystem;

namespace {

void CopyFolder(const fs::path& from, const fs::path& to) {
    fs::create_directories(to.parent_path());
    fs::copy(from, to, fs::copy_options::recursive);
}

void Move(const fs::path& from, const fs::path& to) {
    fs::create_directories(to.parent_path());
    fs::rename(from, to);
}

void SaveAs(const fs::path& network, const fs::path& name) {
    TCNetwork net;
    ASSERT_EQ(net.LoadFile(network), TCNetwork::LoadResult::Loaded);
    fs::create_directories(name.parent_path());
    ASSERT_TRUE(net.SaveFile(name));
}

// The project of "jobs/Elm" afterwards: its folder, and its network there
struct Now {
    fs::path project, network = "Town.pon";
};

const struct {
    const char* what;
    Now (*happens)(const fs::path& root);
} kHappenings[] = {
    {"copied",
     [](const fs::path& root) -> Now {
         CopyFolder(root / "jobs/Elm", root / "jobs/Elm 2");
         return {root / "jobs/Elm 2"};
     }},
    {"copied with all beside it",
     [](const fs::path& root) -> Now {
         CopyFolder(root / "jobs", root / "archive/2026/jobs");
         return {root / "archive/2026/jobs/Elm"};
     }},
    {"renamed",
     [](const fs::path& root) -> Now {
         Move(root / "jobs/Elm", root / "jobs/Elm Street");
         return {root / "jobs/Elm Street"};
     }},
    {"renamed while it was open",
     [](const fs::path& root) -> Now {
         TCNetwork open;
         open.LoadFile(root / "jobs/Elm/Town.pon");
         Move(root / "jobs/Elm", root / "jobs/Elm Street");
         open.SaveFile(root / "jobs/Elm Street/Town.pon");
         return {root / "jobs/Elm Street"};
     }},
    {"moved",
     [](const fs::path& root) -> Now {
         Move(root / "jobs/Elm", root / "done/2026/Elm");
         return {root / "done/2026/Elm"};
     }},
    {"mailed",
     [](const fs::path& root) -> Now {
         Move(root / "jobs/Elm", root / "mail/inbox/Elm");
         for (const char* folder : {"jobs", "firm"}) fs::remove_all(root / folder);
         return {root / "mail/inbox/Elm"};
     }},
    {"saved into another project's folder",
     [](const fs::path& root) -> Now {
         SaveAs(root / "jobs/Elm/Town.pon", root / "jobs/Oak/Town.pon");
         return {root / "jobs/Elm", "../Oak/Town.pon"};
     }},
    {"saved there and back",
     [](const fs::path& root) -> Now {
         SaveAs(root / "jobs/Elm/Town.pon", root / "jobs/Oak/Town.pon");
         SaveAs(root / "jobs/Oak/Town.pon", root / "jobs/Elm/Town 2.pon");
         return {root / "jobs/Elm", "Town 2.pon"};
     }},
    {"saved into a folder of its own, and copied",
     [](const fs::path& root) -> Now {
         SaveAs(root / "jobs/Elm/Town.pon", root / "jobs/Elm/Evening/Town.pon");
         CopyFolder(root / "jobs/Elm", root / "jobs/Elm 2");
         return {root / "jobs/Elm 2", "Evening/Town.pon"};
     }},
};

TEST(CopiedProjects, GoOnWithTheirOwnFiles) {
    for (const auto& [what, happens] : kHappenings)
        for (const char* place : {"", "Counts", "../Counts", "../../firm"}) {
            const std::string message = std::string(what) + ", files in \"" + place + "\"";
            const TemporaryFolder root;
            const auto in = [&](const fs::path& project, const char* name) {
                return (project / place / name).lexically_normal();
            };
            const fs::path former = root / "jobs/Elm";
            for (const fs::path& project : {root / "jobs/Oak", former}) // another has the same
                for (const char* name : {"May.csv", "May.jpg"}) PutFile(in(project, name), "");
            for (const char* project : {"jobs/Oak", "jobs/Elm"})
                fs::create_directories(root / project);
            TCNetwork net;
            net.NetworkFileName = former / "Town.pon";
            net.mNetBackObjList.GetOrAddBackObj(in(former, "May.jpg")).mBackObjType = btJPEG;
            ASSERT_TRUE(net.SaveFile(net.NetworkFileName));
            IniFile settings = net.CreateNetIniFileObject();
            WriteVolumeDataPath(settings, "DataFile70", vsCSV,
                                StoredDataFile(net, in(former, "May.csv")));

            const auto [project, network] = happens(root.path);
            const auto expected = [&, project = project](const char* name) {
                for (const fs::path& owner : {project, former})
                    if (exists(in(owner, name))) return in(owner, name);
                return fs::path();
            };
            TCNetwork now;
            ASSERT_EQ(now.LoadFile((project / network).lexically_normal()),
                      TCNetwork::LoadResult::Loaded)
                << message;
            const fs::path counts = DataFilePath(
                now, ReadVolumeDataPath(now.CreateNetIniFileObject(), "DataFile70", vsCSV));
            EXPECT_EQ(exists(counts) ? counts : fs::path(), expected("May.csv")) << message;
            SIM_BackObjList& pictures = now.mNetBackObjList;
            EXPECT_EQ(pictures.Empty() ? fs::path() : pictures.GetBackObj(0).mBackObjFilename,
                      expected("May.jpg"))
                << message;
        }
}

TEST(CopiedProjects, AlsoGoOnWithWhatWasChosenBeforeTheFirstSave) {
    const TemporaryFolder root;
    for (const char* project : {"Elm", "Elm 2"}) PutFile(root / project / "Counts/May.csv", "");
    TCNetwork net;
    IniFile settings = net.CreateNetIniFileObject();
    fs::create_directories(settings.FileName().parent_path());
    WriteVolumeDataPath(settings, "DataFile70", vsByDateCSV,
                        StoredDataFile(net, root / "Elm/Counts/V*.CSV"));
    settings.WriteString("DataFile70", "TimeFile",
                         StoredDataFile(net, root / "Elm/Counts/May.csv"));
    ASSERT_TRUE(net.SaveFile(root / "Elm/Town.pon"));
    fs::copy(root / "Elm/Town.sim", root / "Elm 2/Town.sim");
    PutFile(root / "Elm/Counts/V260503.csv", "");
    PutFile(root / "Elm 2/Counts/V260503.csv", "");

    net.NetworkFileName = root / "Elm 2/Town.pon";
    const IniFile copied = net.CreateNetIniFileObject();
    EXPECT_EQ(DataFilePath(net, copied.ReadString("DataFile70", "TimeFile")),
              root / "Elm 2/Counts/May.csv");
    EXPECT_EQ(DataFilePath(net, ReadVolumeDataPath(copied, "DataFile70", vsByDateCSV)),
              root / "Elm 2/Counts/V*.CSV");
}

TEST(CopiedProjects, KeepWhatIsPrintedOnTheirPages) {
    const TemporaryFolder root;
    TCNetwork net;
    net.NetworkFileName = root / "Elm/Town.pon";
    const std::string header = net.NetworkFileName.string();
    IniFile settings = net.CreateNetIniFileObject();
    fs::create_directories(root / "Elm/Evening");
    settings.WriteString("Report", "Headers0", header);
    ASSERT_TRUE(net.SaveFile(net.NetworkFileName));
    ASSERT_TRUE(net.SaveFile(root / "Elm/Evening/Town.pon"));
    for (const char* network : {"Elm/Town.pon", "Elm/Evening/Town.pon"})
        EXPECT_EQ(
            IniFile(TCNetwork::SideSettingsPath(root / network)).ReadString("Report", "Headers0"),
            header);
}

TEST(CopiedProjects, OfAnEarlierVersionFindTheirFilesAfterAMove) {
    const TemporaryFolder root;
    const fs::path project = root / "Elm Street";
    for (const char* name : {"Counts/May.csv", "Counts/V260503.csv", "May.csv"})
        PutFile(project / name, "");
    for (const char* name : {"Counts/May.csv", "Counts/V*.CSV", "May.csv"})
        EXPECT_EQ(PlaceOfStored((root / "Elm" / name).string(), project), project / name);
    EXPECT_EQ(ResolveStoredPath((root / "Elm/Counts/May.csv").string(), project),
              project / "Counts/May.csv");
}

TEST(CopiedProjects, MayHaveBeenOpenedByAnotherWay) {
    const TemporaryFolder root;
    for (const char* project : {"Elm", "Elm 2"}) PutFile(root / project / "Counts/May.csv", "");
    const std::string stored = StoredPath(root / "Elm/Counts/May.csv", root / "Elm 2/../Elm");
    EXPECT_EQ(ResolveStoredPath(stored, root / "Elm 2"), root / "Elm 2/Counts/May.csv");
}

TEST(CopiedProjects, MayHaveNamesInAnyLetters) {
    const TemporaryFolder root;
    const fs::path counts = root / "Łódź/Подсчёт/Май.csv";
    for (const char* name : {"Май.csv", "Мая.csv"}) PutFile(counts.parent_path() / name, "");
    TCNetwork net;
    net.NetworkFileName = root / "Łódź/Town.pon";
    const std::string stored = StoredDataFile(net, counts);
    EXPECT_EQ(DataFilePath(net, stored), counts);
    fs::remove(counts);
    EXPECT_EQ(DataFilePath(net, stored), counts) << "the other one is another file";
}

// As unzipping leaves them
TEST(CopiedProjects, MayHaveGarbledNamesBesideTheRightOnes) {
    const TemporaryFolder root;
    TCNetwork net;
    net.NetworkFileName = root / "Town.pon";
    for (const char* name : {"ZÃ¤hlung.csv", "Zählung.csv"}) {
        PutFile(root / name, "");
        EXPECT_EQ(DataFilePath(net, StoredDataFile(net, root / name)), root / name);
    }
}

// Somebody would wait for a server that is away: its files aren't even looked for in another case.
TEST(CopiedProjects, KeepTheWordsForWhatLiesElsewhere) {
    const TemporaryFolder root;
    for (const char* file : {"server/Counts/May.csv", "server/Elm/Plans.csv", "jobs/Oak/Plans.csv"})
        PutFile(root / file, "");
    TCNetwork net;
    net.NetworkFileName = root / "jobs/Elm/Town.pon";
    IniFile settings = net.CreateNetIniFileObject();
    fs::create_directories(root / "jobs/Elm");
    const std::string counts = root / "SERVER/Counts/May.csv", project = root / "SERVER/Elm";
    settings.WriteString("DataFile70", "VolFile", counts);
    settings.WriteString("DataFile70", "TimeFile", project + "/./Plans.csv"); // copied from there
    for (const auto& [saved, plans] :
         {std::pair{"jobs/Elm/Town.pon", "/./Plans.csv"}, {"jobs/Oak/Town.pon", "/Plans.csv"}}) {
        ASSERT_TRUE(net.SaveFile(root / saved));
        const IniFile now(TCNetwork::SideSettingsPath(root / saved));
        EXPECT_EQ(now.ReadString("DataFile70", "VolFile"), counts);
        EXPECT_EQ(now.ReadString("DataFile70", "TimeFile"), project + plans);
    }
}

} // namespace
