#include "IniFile.h"
#include "ProtectedFolder.h"
#include "ScriptedPrompts.h"
#include "SimulationTest.h"
#include <csignal>
#include <QScopeGuard>
#include <random>
#include <sys/resource.h>

namespace quillon {

namespace {

using testing::HasSubstr;

class History : public SimulationTest {
protected:
    void RecordCrossing(int seconds = 30, int seed = 1) {
        BuildCrossing(OT_SIGNAL, ACT_COORDINATED_CONTROLLER_TYPE);
        Schedule(40, seconds, seed);
        Record();
    }

    using Traffic = std::vector<std::tuple<int, int, int, int, double, double>>;
    Traffic Vehicles() const {
        Traffic all;
        scheduler.ForEachVehicle([&](const TVehicle& vehicle) {
            if (vehicle.mNodeId != 0)
                all.emplace_back(vehicle.mVehicleId, vehicle.mNodeId, vehicle.mLinkId,
                                 vehicle.mLaneId, vehicle.mVehLinkDistance, vehicle.mVehSpeed);
        });
        return all;
    }

    template <typename Value> static Value At(const std::string& bytes, std::size_t offset) {
        Value value;
        std::memcpy(&value, &bytes.at(offset), sizeof value);
        return value;
    }
    template <typename Value>
    static std::string With(std::string bytes, std::size_t offset, Value value) {
        std::memcpy(&bytes.at(offset), &value, sizeof value);
        return bytes;
    }

    ScriptedPrompts prompts{};
};

// No file grows beyond a size while this lives.
class FullDisk {
public:
    explicit FullDisk(int64_t size) : handler(std::signal(SIGXFSZ, SIG_IGN)) {
        ::getrlimit(RLIMIT_FSIZE, &former);
        const rlimit limit{static_cast<rlim_t>(size), former.rlim_max};
        ::setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        ::setrlimit(RLIMIT_FSIZE, &former);
        std::signal(SIGXFSZ, handler);
    }

private:
    rlimit former{};
    void (*handler)(int);
};

} // namespace

TEST_F(History, TheSameSeedGivesTheSameRun) {
    RecordCrossing(60, 7);
    const std::string first = FileContent(File(".hst"));
    Schedule(40, 60, 8);
    Record();
    EXPECT_FALSE(FileContent(File(".hst")).substr(64) == first.substr(64));
    Schedule(40, 60, 7);
    Record();
    EXPECT_TRUE(FileContent(File(".hst")) == first) << "after another run";

    SimulationRig other;
    other.OpenCopyOf(File(".pon"));
    other.Schedule(40, 60, 7);
    other.Record();
    EXPECT_TRUE(FileContent(other.File(".hst")).substr(64) == first.substr(64))
        << "in another simulation";
}

// So that two people with one file hand in one report.
TEST_F(History, ARunIsTheSameHoweverItWasStarted) {
    OpenCopyOf(SampleFile("Harbor Boulevard.pon"));
    Schedule(90, 60);
    Record();
    const std::string first = FileContent(File(".hst")).substr(64);
    const auto expectTheSame = [&](const char* how) {
        const std::string again = FileContent(File(".hst")).substr(64);
        const auto [one, other] = std::ranges::mismatch(first, again);
        EXPECT_TRUE(first == again) << how << ": differs at " << one - first.begin();
    };
    Record();
    expectTheSame("recorded again");
    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 300);
    Record();
    expectTheSame("after playing");
    Open();
    Record();
    expectTheSame("opened again");
    const auto places = [&] {
        std::vector<std::tuple<int, int, double>> all;
        scheduler.ForEachVehicle([&](const TVehicle& vehicle) {
            all.emplace_back(vehicle.mVehicleId, vehicle.mNodeId, vehicle.mVehLinkDistance);
        });
        return all;
    };
    const auto atEnd = places();
    for (const bool erased : {false, true}) {
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 0);
        if (erased) scheduler.Erase();
        scheduler.StartPlayAndRecordMode(100);
        while (scheduler.mSchedMode == SCHEDULER_PLAY_REC) LetPass(1000);
        EXPECT_TRUE(places() == atEnd) << "played and recorded, erased before: " << erased;
        Record();
        expectTheSame("after playing and recording");
    }
}

TEST_F(History, PlaybackShowsWhatWasRecorded) {
    BuildCrossing();
    Schedule(40, 60);
    std::map<int32_t, Traffic> live;
    Record([&] { live[scheduler.NetworkTime()] = Vehicles(); });
    const double delay = Counted(300, "NB").mIntvlMaxSpeedDelay;
    EXPECT_GT(delay, 0);

    Open();
    EXPECT_EQ(+Counted(300, "NB").mIntvlMaxSpeedDelay, delay);
    for (const int32_t offset : {600, 0, 345, 5}) {
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, offset);
        EXPECT_EQ(Vehicles(), live.at(kSeven + offset)) << offset;
    }
    for (scheduler.StartPlayMode(100); scheduler.WorkToDo(); LetPass(500))
        ASSERT_EQ(Vehicles(), live.at(scheduler.NetworkTime()));
    EXPECT_THAT(log, testing::IsEmpty());
}

TEST_F(History, TheGraphicsAndTrajectoryFilesHoldTheSameVehicles) {
    BuildCrossing();
    Schedule(40, 60);
    scheduler.mToRecord3d = scheduler.mWriteVehTrajectoryFile = true;
    PutFile(File(".own"), "somebody's own");
    std::filesystem::create_symlink(File(".own"), File(".trj")); // put there by another user
    Record();
    EXPECT_EQ(FileContent(File(".own")), "somebody's own");
    const int active = scheduler.GetCountInfo().active;

    std::ifstream file(File(".s3d"), std::ios::binary);
    const THistoryInfo header = ReadHistoryHeader(file);
    EXPECT_EQ(std::tuple(header.QLVersion, header.mHistInfoStartTime, header.slicesStored),
              std::tuple(73, kSeven, 121));
    EXPECT_EQ(std::tuple(header.extents.left, header.extents.top), std::tuple(39000, 61000));
    EXPECT_EQ(IniFile(File(".sim")).ReadString("Orvik10", "OlderFilesMetric"), "0");
    const auto count = [&](int64_t from, int64_t to, char type, TVehicle3D* last = nullptr) {
        std::vector<uint8_t> bytes;
        ReadHistoryBytes(file, from, to, bytes);
        int found = 0;
        for (std::span<const uint8_t> rest = bytes; const auto record = TakeGraphicsRecord(rest);)
            if (record->type == type && ++found && last) TakeRecord(record->bytes, *last);
        return found;
    };
    TVehicle3D last;
    EXPECT_EQ(count(ReadSliceOffsets(file, header).back(), header.mHistoryBytesUsed, 'V', &last),
              active);
    EXPECT_EQ(count(header.LinkInfoOffset, static_cast<int64_t>(file_size(File(".s3d"))), 'L'),
              int{miCount});

    const std::string trajectories = FileContent(File(".trj"));
    EXPECT_EQ(std::tuple(trajectories[1], At<float>(trajectories, 2), At<float>(trajectories, 8),
                         At<int32_t>(trajectories, 12)),
              std::tuple('L', 1.04f, 0.1f, 39000));
    // Every tick, with everybody once; who has left doesn't come back
    int ticks = 0;
    std::map<int, std::size_t> there;
    std::map<int, int> lastSeen;
    for (std::size_t at = 28; at < trajectories.size();) {
        if (trajectories[at] == 2) {
            ASSERT_FLOAT_EQ(At<float>(trajectories, at + 1), static_cast<float>(++ticks) / 10);
            there.clear();
            at += 5;
            continue;
        }
        ASSERT_EQ(trajectories[at], 3);
        const int id = At<int32_t>(trajectories, at + 1);
        ASSERT_TRUE(there.emplace(id, at).second);
        ASSERT_GE(std::exchange(lastSeen.try_emplace(id, ticks).first->second, ticks), ticks - 1);
        at += 42;
    }
    EXPECT_EQ(std::tuple(ticks, std::ssize(there)), std::tuple(600, active));
    const std::size_t vehicle = there.at(last.id);
    const auto number = [&](std::size_t offset) {
        return At<float>(trajectories, vehicle + offset);
    };
    EXPECT_EQ(At<int32_t>(trajectories, vehicle + 5) / 10, +last.node);
    EXPECT_FLOAT_EQ(number(26), last.length / 10.f);
    // its axles lie a fifth of its length from its bumpers
    for (const int end : {0, 1})
        EXPECT_NEAR(std::hypot(number(10 + 8 * end) - last.mVehFrontRearAxles[end][0],
                               number(14 + 8 * end) - last.mVehFrontRearAxles[end][1]),
                    last.length / 5, 1);
    EXPECT_NEAR(std::hypot(number(10) - number(18), number(14) - number(22)), last.length, 1);

    scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 50);
    scheduler.StartPlayAndRecordMode(100);
    LetPass(2000);
    EXPECT_TRUE(FileContent(File(".trj")) == trajectories) << "only a whole recording writes it";
}

TEST_F(History, AFullDiskLeavesAFileThatPlaysToItsLastWholeSlice) {
    RecordCrossing(150);
    const std::string whole = FileContent(File(".hst"));
    const auto recordsEnd = At<THistoryInfo>(whole, 0).mHistoryBytesUsed;
    // While it records, while it writes its last slices, and with the statistics
    for (const int64_t room : {kHistoryRecordsOffset + 50000, recordsEnd - 3, recordsEnd + 500}) {
        Schedule(40, 150);
        prompts.answers = {{mrOk}};
        {
            const FullDisk disk(room);
            Record();
        }
        EXPECT_THAT(prompts.asked.back(), HasSubstr("Failure to write a history record"));
        EXPECT_EQ(
            std::tuple(scheduler.WorkToDo(), scheduler.DataAvailable(), prompts.answers.size()),
            std::tuple(false, false, 0));

        log.clear();
        Open();
        const std::string kept = FileContent(File(".hst"));
        const auto header = At<THistoryInfo>(kept, 0);
        const int64_t nextEnds = header.slicesStored >= 300
                                     ? recordsEnd
                                     : At<int64_t>(whole, 64 + 8 * (header.slicesStored + 1));
        EXPECT_TRUE(header.slicesStored == 301 || nextEnds > room)
            << header.slicesStored << " slices in " << room;
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 0);
        scheduler.StartPlayMode(12);
        LetPass(99000);
        EXPECT_EQ(scheduler.NetworkTime(), kSeven + 5 * (header.slicesStored - 1));
        EXPECT_THAT(log, testing::IsEmpty());
    }
}

TEST_F(History, AFullDiskStopsSeveralRunsWithOneMessage) {
    BuildCrossing();
    Schedule(40, 150);
    prompts.answers = {{mrOk}};
    {
        const FullDisk disk(kHistoryRecordsOffset + 50000);
        scheduler.RecordMultiple(4, 1);
        Finish();
    }
    EXPECT_THAT(prompts.asked, testing::ElementsAre(HasSubstr("Failure to write")));
    EXPECT_EQ(std::tuple(scheduler.WorkToDo(), scheduler.bRecordingMultiple),
              std::tuple(false, false));
}

TEST_F(History, AFileThatDoesNotFitIsMadeAnewOnlyWithConsent) {
    RecordCrossing();
    const std::string sound = FileContent(File(".hst"));
    const auto header = At<THistoryInfo>(sound, 0);
    const std::pair<std::string, const char*> cases[] = {
        {With(sound, 4, -1), "Wrong version"},
        {With(sound, 0, header.netChkSum + 1), "does not correspond"},
        {With(sound, 62, static_cast<uint16_t>(header.orderSum + 1)), "does not correspond"},
        {With(sound, 20, 200000), "Failure to read"},
        {With(sound, 64 + 8 * 3, int64_t{70}), "Failure to read"},
        {With(sound, 24, header.StatOffset - 1), "Failure to read"},
        {sound.substr(0, static_cast<std::size_t>(header.StatOffset) + 300), "Failure to read"},
        {sound.substr(0, 10), "Failure to read"}};
    for (const auto& [bytes, question] : cases) {
        scheduler.mHistoryManager.CloseHistoryFile();
        PutFile(File(".hst"), bytes);
        prompts.answers = {{mrNo}, {mrYes}};
        EXPECT_THROW(Open(), EFileOpenError);
        EXPECT_THAT(prompts.asked.back(), HasSubstr(question));
        EXPECT_TRUE(FileContent(File(".hst")) == bytes);
        Open();
        EXPECT_EQ(std::tuple(scheduler.mHistoryManager.GetNumSlices(), scheduler.DataAvailable()),
                  std::tuple(0, false));
    }
    scheduler.mHistoryManager.CloseHistoryFile();
    PutFile(File(".hst"), With(sound, 62, uint16_t{0})); // as earlier versions leave it
    Open();
    EXPECT_TRUE(scheduler.DataAvailable());
}

TEST_F(History, ADamagedSliceEndsThePlaybackThere) {
    RecordCrossing();
    const std::string sound = FileContent(File(".hst"));
    auto vehicle = static_cast<std::size_t>(At<int64_t>(sound, 64 + 8 * 20));
    while (sound[vehicle] != SIM_VEH_LINK_RECORD) vehicle += 3;
    for (const std::string& bytes :
         {With(sound, vehicle, uint8_t{12}), With(sound, vehicle + 1, uint16_t{64001}),
          With(sound, vehicle + 9, int16_t{77}), With(sound, vehicle + 24 + 11, 9.0),
          With(sound, vehicle + 24 + 3, std::nan(""))}) {
        PutFile(File(".hst"), bytes);
        Open();
        prompts.answers = {{mrOk}};
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 0);
        scheduler.StartPlayMode(100);
        LetPass(20000);
        EXPECT_EQ(std::tuple(scheduler.NetworkTime(), scheduler.WorkToDo()),
                  std::tuple(kSeven + 100, false));
        EXPECT_EQ(log.back(), "Play: Playback Error");
        scheduler.SeekSchedulerTime(OFFSET_FROM_CURRENT_TIME, 5);
        EXPECT_GT(scheduler.GetCountInfo().active, 0);
    }
}

TEST_F(History, NoDamageBreaksWhoPlaysDrawsAndDrivesOn) {
    struct Agreeing : ScriptedPrompts {
        Agreeing() : ScriptedPrompts({}) {}
        int Message(const MessagePrompt& prompt) override { return DefaultResult(prompt.buttons); }
    } agreeing;
    RecordCrossing(3);
    const std::string sound = FileContent(File(".hst"));
    const auto header = At<THistoryInfo>(sound, 0);
    std::mt19937 random(18);
    for (int round = 0; round < 60; ++round) {
        std::string bytes = sound;
        const auto reach = static_cast<std::size_t>(
            (round % 4 == 0 ? header.LinkInfoOffset : header.StatOffset) - kHistoryRecordsOffset);
        for (int strike = 0; strike < 12; ++strike)
            bytes[kHistoryRecordsOffset + random() % reach] =
                static_cast<char>(random() % 2 ? random() % 12 : random());
        scheduler.mHistoryManager.CloseHistoryFile();
        PutFile(File(".hst"), bytes);
        scheduler.mHistoryManager.OpenHistoryFile(SIM_READ_FILE);
        for (int slice = scheduler.mHistoryManager.GetNumSlices() - 2; slice >= 0; slice -= 2) {
            scheduler.SeekHistory(kSeven + 5 * slice);
            SIM_Scene scene;
            scheduler.DrawScene(scene, 50, false);
            scheduler.DrawStatics(scene, static_cast<eMapDisplay>(round % 9), false, -1);
            scheduler.StartPlayAndRecordMode(100);
            LetPass(1000);
            scheduler.StopScheduler();
        }
        ASSERT_TRUE(scheduler.mFileIsReady) << log.back();
    }
}

// In a folder that may be written, and in one that may not
TEST_F(History, AProtectedStudyIsPlayedAndRecordedAnewElsewhere) {
    BuildCrossing();
    Schedule(40, 10);
    scheduler.mToRecord3d = true;
    Record();
    scheduler.SetForNoFile();
    const TemporaryFolder elsewhere;
    std::filesystem::permissions(elsewhere.path, std::filesystem::perms::all);
    qputenv("TMPDIR", (elsewhere / "").c_str());
    const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
    using enum ProtectedFolder::Protects;
    for (const auto what : {FilesOnly, FilesAndFolder}) {
        const ProtectedFolder study(folder.path, what);
        Open();
        EXPECT_TRUE(scheduler.DataAvailable());
        scheduler.SeekSchedulerTime(OFFSET_FROM_START_TIME, 50);

        prompts.answers = {{mrYes}, {mrOk}, {mrYes}}; // each file anew; the folder's message once
        Record();
        EXPECT_EQ(prompts.answers.size(), 0);
        EXPECT_TRUE(scheduler.DataAvailable());
        EXPECT_TRUE(exists(elsewhere / ("Quillon-" + std::to_string(::getuid())) / "net.s3d"));
        scheduler.SetForNoFile();
        scheduler.mDivertedHistories.clear();
        EXPECT_TRUE(study.IsAsItWas());
    }
}

TEST_F(History, NoLinkLeadsItOutOfItsUsersTemporaryFolder) {
    BuildCrossing();
    Schedule(40, 10);
    scheduler.SetForNoFile();
    std::filesystem::remove(File(".hst"));
    const TemporaryFolder everybodys, others;
    for (const auto& each : {everybodys.path, others.path})
        std::filesystem::permissions(each, std::filesystem::perms::all);
    qputenv("TMPDIR", (everybodys / "").c_str());
    const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
    const ProtectedFolder study(folder.path);
    std::filesystem::create_directory_symlink(
        others.path, everybodys / ("Quillon-" + std::to_string(::getuid())));
    prompts.answers = {{mrOk}, {mrOk}}; // none in the network's folder, nor in that one
    EXPECT_THROW(scheduler.mHistoryManager.OpenHistoryFile(SIM_WRITE_FILE), EFileOpenError);
    EXPECT_TRUE(is_empty(others.path));
}

TEST_F(History, OneThatAnotherWindowWritesIsLeftAlone) {
    RecordCrossing();
    TSNetwork sameNetwork(*this);
    TScheduler second(sameNetwork, *this);
    sameNetwork.LoadSNetworkFile(File(".pon"));
    second.MakeNetwork();
    scheduler.StartRecordMode();
    second.DirtySeedAndRun(false); // it has other drivers, say
    second.mHistoryManager.CloseHistoryFile();
    prompts.answers = {{mrOk}};
    EXPECT_THROW(second.MakeNetwork(), EFileOpenError);
    Finish();
    EXPECT_TRUE(scheduler.DataAvailable());
}

} // namespace quillon
