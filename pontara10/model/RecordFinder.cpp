#include "RecordFinder.h"
#include "PonNetworkUnit.h"
#include "PonNodeBlocks.h"
#include "PonTimingBlocks.h"
#include <algorithm>
#include <cstring>
#include <string_view>

namespace {

constexpr bool IsRecordType(int type) {
    return type >= OT_NET && type <= OT_DETECT_TEMPLATE;
}

constexpr int PresentSize(int type) {
    switch (type) {
    case OT_NET: return sizeof(NetworkBlock);
    case OT_APP: return sizeof(ApproachBlock);
    case OT_LG: return sizeof(LaneGroupBlock);
    case OT_PHASE: return sizeof(PhaseBlock);
    case OT_TIME_PLAN: return sizeof(TimePlanBlock);
    case OT_DETECT_TEMPLATE: return sizeof(DetectTemplateBlock);
    default: return sizeof(NodeBlock);
    }
}

} // namespace

RecordFinder::RecordFinder(RecordReader& records)
    : reader(records), file(records.file), sizes{}, blockEnd(records.file.Tell()),
      textEnd(blockEnd) {}

bool RecordFinder::ReadAt(int position, RecordHeader& header) {
    if (file.Tell() != position) file.Seek(position);
    return file.Read(&header, sizeof header) == sizeof header;
}

bool RecordFinder::Fits(const RecordHeader& header, int position) {
    if (header.type == OT_END_FILE) return header.size == 0 && header.stringSize == 0;
    if (!IsRecordType(header.type) || header.size < 4 || header.stringSize < 0) return false;
    if (header.type == OT_NET && !first) return false; // its settings stand before everything else
    if (sizes[header.type] != 0) return header.size == sizes[header.type];
    // Blocks of other versions have other sizes: believe the first of its kind when another record
    // follows.
    if (header.size == PresentSize(header.type)) return true;
    const int end = position + static_cast<int>(sizeof header) + header.size;
    const bool believed = IsFollowedByRecord(end + header.stringSize) || IsFollowedByRecord(end);
    file.Seek(position + static_cast<int>(sizeof header));
    return believed;
}

bool RecordFinder::IsFollowedByRecord(int position) {
    RecordHeader next;
    return ReadAt(position, next) &&
           (next.type == OT_END_FILE || (IsRecordType(next.type) && next.size >= 4));
}

// The records end with the file or before its lines of text.
bool RecordFinder::IsFollowedByText(int position) {
    char text[6];
    file.Seek(position);
    const std::string_view read(text, static_cast<std::size_t>(file.Read(text, sizeof text)));
    file.Seek(position);
    return read.empty() || read == "Start_" || read == "[Netwo";
}

bool RecordFinder::Accept(const RecordHeader& header, int position) {
    first = false;
    if (IsRecordType(header.type)) sizes[header.type] = header.size;
    blockEnd = position + static_cast<int>(sizeof header) + header.size;
    textEnd = blockEnd + header.stringSize;
    return true;
}

bool RecordFinder::Next(RecordHeader& header) {
    const int position = file.Tell();
    if (ReadAt(position, header) && Fits(header, position)) return Accept(header, position);
    // A text of the wrong length leads astray; the header before it knew better.
    const bool wrongText = position != textEnd && ReadAt(textEnd, header) && Fits(header, textEnd);
    reader.Drop("a damaged record at byte " + std::to_string(wrongText ? textEnd : blockEnd));
    return wrongText ? Accept(header, textEnd) : Search(blockEnd, header);
}

bool RecordFinder::Search(int position, RecordHeader& header) {
    if (!ReadAt(position, header)) return false;
    for (;; ++position) {
        const bool end = header.type == OT_END_FILE && header.size == 0 && header.stringSize == 0;
        if (end && IsFollowedByText(position + static_cast<int>(sizeof header)))
            return Accept(header, position);
        if (IsRecordType(header.type) && (header.type != OT_NET || first) &&
            header.stringSize >= 0 &&
            header.size ==
                (sizes[header.type] != 0 ? sizes[header.type] : PresentSize(header.type)))
            return Accept(header, position);
        auto* bytes = reinterpret_cast<char*>(&header);
        std::memmove(bytes, bytes + 1, sizeof header - 1);
        if (file.Read(bytes + sizeof header - 1, 1) != 1) return false;
    }
}
