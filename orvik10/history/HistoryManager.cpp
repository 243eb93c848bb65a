#include "HistoryManager.h"
#include "Errors.h"
#include "ViewerFiles.h"
#include <algorithm>
#include <future>

namespace orvik {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

bool HistoryManager::Open(const fs::path& path, const CopyProgress& progress) {
    Close();
    try {
        if (!FileExists(path)) throw EInOutError("The file is not there.");
        MakePrivateCopy(path, progress);
        ReadHeader();
        ReadBackground();
        ReadSliceIndex();
    } catch (const std::exception& failure) {
        error = failure.what();
        Close();
        return false;
    }
    Rewind();
    return true;
}

// The first number whose copy no other viewer holds. Where the recording's folder can't be written
// or takes no permissions, as a copy needs, the system's serves.
void HistoryManager::MakePrivateCopy(const fs::path& path, const CopyProgress& progress) {
    constexpr int kMostViewers = 100;
    for (const fs::path& stem : {path, fs::temp_directory_path() / path.filename()})
        for (int number = 1; number <= kMostViewers && !copyLock.IsHeld(); ++number) {
            const fs::path candidate = stem.string() + '.' + std::to_string(number) + ".tmp";
            std::error_code ignored, refused;
            if (is_symlink(candidate, ignored) || !copyLock.WaitFor(candidate, 0ms)) continue;
            copyPath = candidate;
            permissions(copyPath, fs::perms::owner_write, fs::perm_options::add, refused);
            if (refused) Close();
            break;
        }
    if (!copyLock.IsHeld()) throw EInOutError("No working copy can be made.");

    auto copying = std::async(std::launch::async, [&] {
        copy_file(path, copyPath, fs::copy_options::overwrite_existing);
    });
    while (copying.wait_for(200ms) != std::future_status::ready)
        if (progress) progress(double(file_size(copyPath)) / double(file_size(path) + 1));
    try {
        copying.get();
    } catch (const fs::filesystem_error& failure) {
        std::error_code ignored;
        const fs::path folder = copyPath.parent_path();
        const bool isFull = space(folder, ignored).available < file_size(path, ignored);
        throw EInOutError("The recording can't be copied to " + folder.string() + ". " +
                          (isFull ? "The disk is full." : failure.code().message()));
    }
    permissions(copyPath, fs::perms::owner_write, fs::perm_options::add);
    file.open(copyPath, std::ios::binary);
}

void HistoryManager::ReadHeader() {
    header = ReadHistoryHeader(file);
    if (header.QLVersion == kInvalidHistoryVersion)
        throw EInOutError("The recording was never finished.");
}

void HistoryManager::ReadBackground() {
    const auto size = int64_t(file_size(copyPath));
    if (header.StatOffset < kHistoryRecordsOffset || header.StatOffset > size)
        throw EInOutError("The recording has no streets.");
    RecordStream streets(file, header.StatOffset, size);
    background = std::make_unique<Background>(renderers);
    background->Read(streets);
    if (streets.Failed()) throw EInOutError("The streets of the recording are damaged.");
}

void HistoryManager::ReadSliceIndex() {
    const std::vector<int64_t> offsets = ReadSliceOffsets(file, header);
    for (std::size_t i = 0; i < offsets.size(); ++i) {
        const int64_t end =
            i + 1 < offsets.size() ? offsets[i + 1] : int64_t{header.mHistoryBytesUsed};
        slices.emplace_back(renderers).Locate(int(i), TimeOfSlice(int(i), 0), offsets[i], end);
    }
}

void HistoryManager::Close() {
    slices.clear();
    background.reset();
    file.close();
    if (!copyPath.empty()) DeleteFileIfExists(std::exchange(copyPath, {}));
    copyLock.Release();
    header.mHistInfoStartTime = windowCenter = 0;
}

Extents HistoryManager::GetExtents() const {
    const Extents stated{header.extents.left, header.extents.top, header.extents.right,
                         header.extents.bottom};
    return background ? background->GetBounds().value_or(stated) : stated;
}

// In the middle of an L, a ring or two towns there is bare ground.
PointInfo HistoryManager::GetCenterPoint() const {
    const GLVector middle = GLVector::FromFilePosition(GetExtents().Middle());
    GLVector nearest = middle;
    double least = std::numeric_limits<double>::max();
    for (const Background::List roads : {Background::FlatRoads, Background::RaisedRoads})
        for (const auto& road : (*background)[roads])
            if (const double distance = (road->position - middle).Length(); distance < least) {
                least = distance;
                nearest = road->position;
            }
    nearest = GLVector::ToWorld(nearest);
    return {int32_t(nearest.x), int32_t(nearest.z), 0};
}

void HistoryManager::SetTime(int time) {
    previousTime = std::exchange(currentTime, time);
}

int HistoryManager::SliceIndexOfTime(int time) const {
    return std::min((std::max(time, GetStartTime()) - GetStartTime()) / kSliceMillis,
                    GetSliceCount() - 1);
}

bool HistoryManager::LoadWindowStep(int index) {
    if (!GetSlice(index)) return false;
    const int formerFirst = windowCenter - kWindowLead, first = index - kWindowLead,
              last = first + kWindowSize - 1;
    const int direction = index < windowCenter ? -1 : 1;
    windowCenter = index;
    for (int former = formerFirst; former < formerFirst + kWindowSize; ++former)
        if (TimeSlice* slice = GetSlice(former); slice && (former < first || former > last))
            slice->Clear();

    for (int next = index; next >= first && next <= last && GetSlice(next); next += direction)
        if (!slices[next].IsLoaded()) {
            slices[next].Read(file, chunkRecords / chunkDivisor + 1);
            return true;
        }
    return false;
}

TimeSlice* HistoryManager::AcquireCurrentSlice() {
    const int index = SliceIndexOfTime(currentTime);
    TimeSlice* slice = GetSlice(index);
    if (!slice) return nullptr;
    if (index != windowCenter) chunkDivisor = std::exchange(prefetchCount, 1);
    while (!slice->IsLoaded()) LoadWindowStep(index);
    chunkRecords = slice->ObjectCount();
    return slice;
}

void HistoryManager::PrefetchStep() {
    constexpr int kMostSteps = 1'000'000;
    if (previousTime != currentTime) prefetchCount = std::min(prefetchCount + 1, kMostSteps);
    LoadWindowStep(SliceIndexOfTime(currentTime));
}

} // namespace orvik
