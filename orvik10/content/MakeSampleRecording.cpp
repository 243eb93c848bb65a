// make_sample_recording RESOURCES STEM: simulates the sample arterial and leaves STEM.s3d, with a
// town round it in STEM.s3x.
#include "Folders.h"
#include "GLVector.h"
#include "SafeFileWriter.h"
#include "SimSchedulerUnit.h"
#include <iostream>
#include <random>
#include <sstream>

namespace {

namespace fs = std::filesystem;
using orvik::GLVector;

class Recorder : public quillon::ISimWindow, public quillon::ISimHost {
public:
    void Record(const fs::path& network) {
        constexpr int32_t kSevenOClock = 252000, kSeeding = 1800, kRecorded = 2000;
        net.LoadSNetworkFile(network);
        scheduler.MakeNetwork();
        scheduler.mFileIsReady = scheduler.mToRecord3d = true;
        auto& intervals = scheduler.mScheduledIntervals;
        intervals[0].mIntervalStartTime = kSevenOClock - kSeeding;
        intervals[0].mIntvlDuration = kSeeding;
        intervals[0].randomSeed = 1;
        intervals[1].mIntvlDuration = kRecorded;
        scheduler.SaveIntervals();
        scheduler.DirtySeedAndRun(false);
        scheduler.mSchedState += quillon::SHED_STATE_REPORT_WHEN_DONE;
        scheduler.StartRecordMode();
        while (scheduler.IsSeedingOrRecording()) scheduler.DoWork();
    }
    void Sleep(int) override {}

private:
    quillon::TSNetwork net{*this};
    quillon::TScheduler scheduler{net, *this};
};

// Lines the sample's streets. Places are in feet, with x east and z north.
class Town {
public:
    std::string Settings(const std::string& recording) {
        lines << "historyfile=" << recording << "\nhistory_major_version=1\nmetric=0\n";
        const std::vector<const char*> centre = {"Shop", "Apartments", "Cafe", "Offices", "Shop"},
                                       homes = {"Cottage", "House"};
        Line(kStreets[0], 125, 105, 50, centre);
        for (const Street& street : std::span(kStreets).subspan(1)) Line(street, 95, 78, 32, homes);
        Line(kStreets[0], 150, 44, 3, {"Street Lamp"});
        for (const Street& street : kStreets)
            Line(street, 85, 54, 7, {"Oak", "Maple", "Oak", "Pine", "Maple", "Autumn Maple"});
        lines << "xlookat=23350,ylookat=0,zlookat=50,xposition=21750,yposition=640,zposition=-230,"
                 "zoom=1,yaw=0\n";
        return lines.str();
    }

private:
    using Street = std::vector<GLVector>;
    static inline const Street kStreets[] = {
        {{-1400, 0, -120},
         {0, 0, 0},
         {650, 0, 30},
         {1320, 0, 40},
         {2350, 0, 0},
         {3000, 0, -50},
         {3700, 0, -150},
         {3980, 0, -195}},
        {{-40, 0, -600}, {0, 0, 0}, {30, 0, 600}},
        {{650, 0, 30}, {640, 0, 520}},
        {{1305, 0, -500}, {1320, 0, 40}, {1355, 0, 720}, {1370, 0, 1000}},
        {{2338, 0, -700}, {2350, 0, 0}, {2356, 0, 720}, {2360, 0, 1100}},
        {{3000, 0, -50}, {2980, 0, -650}},
        {{3675, 0, -620}, {3700, 0, -150}, {3730, 0, 380}},
        {{850, 0, 720}, {3050, 0, 720}}};

    void Line(const Street& street, double spacing, double setback, double radius,
              const std::vector<const char*>& models) {
        for (std::size_t i = 1; i < street.size(); ++i) {
            const GLVector way = street[i] - street[i - 1], along = way.Normalized();
            for (double at = spacing / 2; at < way.Length(); at += spacing)
                for (const double side : {-1, 1}) {
                    const GLVector outward = GLVector{along.z, 0, -along.x} * side;
                    const GLVector place = street[i - 1] + along * at + outward * setback;
                    if (IsFree(place, radius))
                        Put(models[random() % models.size()], place, outward.Heading(), radius);
                }
        }
    }

    bool IsFree(const GLVector& place, double radius) const {
        constexpr double kHalfStreet = 39;
        for (const Street& street : kStreets)
            for (std::size_t i = 1; i < street.size(); ++i) {
                const GLVector way = street[i] - street[i - 1], seen = place - street[i - 1];
                if ((seen - way * std::clamp(seen.Dot(way) / way.Dot(way), 0.0, 1.0)).Length() <
                    kHalfStreet + radius)
                    return false;
            }
        return std::ranges::none_of(taken, [&](const auto& other) {
            return (other.first - place).Length() < 0.85 * other.second + radius;
        });
    }

    void Put(const char* model, const GLVector& place, double heading, double radius) {
        taken.emplace_back(place, radius);
        lines << "file=" << model << ".3ds,yrot=" << std::round(heading)
              << ",xtrans=" << std::round(10 * place.x) << ",ztrans=" << std::round(10 * place.z)
              << ",xscale=100,yscale=100,zscale=100\n";
    }

    std::ostringstream lines;
    std::minstd_rand random{3};
    std::vector<std::pair<GLVector, double>> taken;
};

} // namespace

int main(int argc, char** argv) try {
    if (argc != 3) return 2;
    const fs::path resources = argv[1], work = fs::absolute("sample_recording");
    const std::string stem = argv[2];
    remove_all(work);
    for (const char* variable : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
        ::setenv(variable, work.c_str(), 1);
    copy(resources / "simulation", work);
    SetProgramFolder(work);
    for (const std::string ending : {".pon", ".sim"})
        copy_file(resources / ("samples/Harbor Boulevard" + ending), work / ("net" + ending));
    std::make_unique<Recorder>()->Record(work / "net.pon");

    create_directories(fs::path(stem).parent_path());
    for (const std::string ending : {".sim", ".s3d"})
        copy_file(work / ("net" + ending), stem + ending, fs::copy_options::overwrite_existing);
    remove_all(work);
    return ReplaceFile(stem + ".s3x", Town().Settings(fs::path(stem + ".s3d").filename())).empty()
               ? 0
               : 1;
} catch (const std::exception& failure) {
    std::cerr << failure.what() << '\n';
    return 1;
}
