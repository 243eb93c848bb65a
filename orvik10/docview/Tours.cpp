#include "Tours.h"
#include "HistoryFile.h"
#include "NumberTexts.h"
#include "StringTable.h"
#include "ViewerFiles.h"

namespace orvik {

namespace {

double FactorOf(const std::string& heading) {
    constexpr std::string_view kMetric = "metric=";
    const std::size_t told = heading.substr(0, heading.find(':')).find(kMetric);
    return told == std::string::npos
               ? gUntoldLengthFactor
               : LengthFactor(heading[told + kMetric.size()] == '1', gMetricRecording);
}

std::string PointLine(const GLVector& scenePoint) {
    const GLVector point = GLVector::ToWorld(scenePoint);
    return QString::asprintf("[ %lf, %lf, %lf ]\n", point.x, point.y, point.z).toStdString();
}

std::optional<GLVector> ReadPoint(const std::string& line, double factor) {
    if (!line.starts_with('[')) return std::nullopt;
    StringTokenizer numbers(line.substr(1), ',');
    if (numbers.Count() != 3) return std::nullopt;
    GLVector point;
    for (int axis = 0; axis < 3; ++axis) point[axis] = Plausible(LeadingNumber(numbers.Next()));
    return GLVector::FromWorld(point * factor);
}

std::optional<TourRecord> ReadHead(const std::string& line) {
    constexpr int kLongestOffset = 1'000'000;
    StringTokenizer fields(line, ':');
    if (fields.Count() < 2) return std::nullopt;
    const auto next = [&] { return fields.HasMore() ? fields.Next() : "-1"; };
    const TourRecord record{.at = {LeadingInteger(next()), LeadingInteger(next())},
                            .zoom = Plausible(LeadingNumber(next())),
                            .vehicleId = LeadingInteger(next()),
                            .mode = TourModeToPlayMode(LeadingInteger(next()))};
    const auto [slice, offset] = record.at;
    if (slice < 0 || slice > kMaxHistorySlices || offset < 0 || offset > kLongestOffset)
        return std::nullopt;
    return record;
}

} // namespace

bool DazUzorRecorder::Open(const std::filesystem::path& path, const std::string& baseName) {
    if (IsOpen()) return false;
    const std::string units = gMetricRecording ? "1" : "0";
    if (!file.emplace(path).Write("Version=1; metric=" + units + "; 3D base file:" + baseName +
                                  '\n'))
        file.reset();
    return IsOpen();
}

void DazUzorRecorder::Record(const TourRecord& view) {
    if (!IsOpen() || (written && view.at <= *written)) return;
    const bool changed =
        !seen || view.mode != seen->mode ||
        (view.vehicleId != seen->vehicleId && view.mode != SceneMode) ||
        (view.mode != RideMode && (view.lookAt != seen->lookAt || view.eye != seen->eye));
    if (std::exchange(force, false) || (recording && changed)) {
        // Until now it stood still, and did not drift towards this view.
        if (changed && written && seen && seen->at > *written) Write(*seen);
        if (written < view.at)
            Write(view);
        else
            force = true; // as soon as the time has advanced
    }
    seen = view;
}

void DazUzorRecorder::Write(const TourRecord& record) {
    const std::string head =
        QString::asprintf("%d:%d:%f:%d:%d\n", record.at.slice, record.at.offset, 1.0,
                          record.vehicleId, PlayModeToTourMode(record.mode))
            .toStdString();
    if (!written || written->slice != record.at.slice) file->Write(head);
    file->Write(head + PointLine(record.lookAt) + PointLine(record.eye));
    written = record.at;
    if (!begun) begun = written;
}

void DazUzorRecorder::Flush() {
    if (std::exchange(force, false) && seen && (!written || seen->at > *written)) Write(*seen);
}

std::string DazUzorRecorder::Close() {
    if (!IsOpen()) return "";
    Flush();
    const bool hasLength = begun != written;
    if (hasLength) file->Commit();
    const std::string error = file->Error();
    file.reset();
    seen.reset();
    begun.reset();
    written.reset();
    recording = false;
    if (!error.empty()) return "Cannot write the tour file\n\n" + error;
    return hasLength ? ""
                     : "The tour has no length and was not saved: playback stood while it was "
                       "recorded.";
}

void TourPlayer::SetFiles(std::vector<std::filesystem::path> paths) {
    files = std::move(paths);
    CloseTourFile();
}

// Where the file breaks off, the whole records until then count.
bool TourPlayer::LoadTourFile(const std::filesystem::path& path) {
    const std::vector<std::string> lines = Lines(FileExists(path) ? ReadWholeFile(path) : "");
    std::vector<TourRecord> read;
    const double factor = lines.empty() ? 1 : FactorOf(lines.front());
    for (std::size_t line = 1; line + 2 < lines.size(); line += 3) {
        auto record = ReadHead(lines[line]);
        if (record && (read.empty() || read.back().at.slice != record->at.slice))
            record = ReadHead(lines[++line]);
        if (line + 2 >= lines.size()) break;
        const auto lookAt = ReadPoint(lines[line + 1], factor),
                   eye = ReadPoint(lines[line + 2], factor);
        if (!record || !lookAt || !eye) break;
        if (!read.empty() && record->at <= read.back().at) {
            qDebug("The current record with time=%d offset=%d is less than or equal to the "
                   "previous record with time=%d offset=%d ",
                   record->at.slice, record->at.offset, read.back().at.slice,
                   read.back().at.offset);
            return false;
        }
        record->lookAt = *lookAt;
        record->eye = *eye;
        read.push_back(*record);
    }
    if (read.empty()) return false;
    records = std::move(read);
    const std::size_t equals = lines.front().find('=');
    version = equals == std::string::npos ? 0 : LeadingInteger(lines.front().substr(equals + 1));
    return true;
}

bool TourPlayer::OpenFrom(std::size_t first) {
    for (std::size_t next = first; next < files.size(); ++next)
        if (LoadTourFile(files[next])) {
            index = next;
            return true;
        }
    return false;
}

bool TourPlayer::NextFile(bool repeat) {
    return IsPlaying() && (OpenFrom(index + 1) || (repeat && OpenFirst()));
}

int TourPlayer::TotalDuration() {
    CloseTourFile();
    int64_t total = 0;
    for (const std::filesystem::path& file : files) {
        if (!LoadTourFile(file)) return -1;
        total += Last() - First();
        CloseTourFile();
    }
    return int(std::min<int64_t>(total, std::numeric_limits<int>::max()));
}

std::optional<TourRecord> TourPlayer::Interpolate(TourPosition at) const {
    if (!IsPlaying() || IsBeforeFirst(at) || IsAfterLast(at)) return std::nullopt;
    const auto found = std::ranges::upper_bound(records, at, {}, &TourRecord::at) - 1;
    const auto next = std::find_if(found, records.end(), [&](const TourRecord& later) {
        return later.at.slice != found->at.slice;
    });
    TourRecord record = *found;
    if (next == records.end()) return record;
    const int span = next->at - found->at, part = at - found->at;
    if (span <= 0) {
        qDebug("The next record with time=%d offset=%d is less than the previous record with "
               "time=%d offset=%d ",
               next->at.slice, next->at.offset, found->at.slice, found->at.offset);
        return std::nullopt;
    }
    if (part < 0) {
        qDebug("time=%d offset=%d is less than the previous record with time=%d offset=%d ",
               at.slice, at.offset, found->at.slice, found->at.offset);
        return std::nullopt;
    }
    const double share = double(part) / span;
    record.at = at;
    record.eye += (next->eye - found->eye) * share;
    record.lookAt += (next->lookAt - found->lookAt) * share;
    return record;
}

} // namespace orvik
