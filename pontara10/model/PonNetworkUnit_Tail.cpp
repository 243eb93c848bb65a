#include "HcmEdition.h"
#include "NumberTexts.h"
#include "PonBufferedFile.h"
#include "PonNetworkUnit.h"
#include "PonNodeUnit.h"
#include <algorithm>
#include <array>
#include <string_view>
#include <unordered_map>

// The lines of text behind the records: sections of version 9, the traffic-impact study, and lines
// that are carried along for programs to come.

namespace {

constexpr std::array kLegacySections = {
    "Network",      "NetworkProperty",      "Alternative", "Point",
    "Intersection", "IntersectionProperty", "Node",        "NodeProperty",
    "Crosswalk",    "CrosswalkProperty",    "Approach",    "ApproachProperty"};

using Lines = std::vector<std::string>;

Lines ReadSection(DBufferedFile& file, std::string_view endLine) {
    Lines lines;
    for (std::string line; file.ReadLine(line), line != endLine;) {
        if (file.IsEOF() && line.empty()) break;
        lines.push_back(std::move(line));
        if (file.IsEOF()) break;
    }
    return lines;
}

void WriteSection(DBufferedFile& file, const std::string& name, const std::optional<Lines>& lines) {
    if (!lines) return;
    file.WriteLineStr("Start_" + name);
    for (const std::string& line : *lines) file.WriteLineStr(line);
    file.WriteLineStr("End_" + name);
}

} // namespace

void TCNetwork::WriteTail(DBufferedFile& file, const std::filesystem::path& name) const {
    if (mNetworkFileVersion == 91) {
        for (const char* section : kLegacySections) {
            file.WriteLineStr("[" + std::string(section) + "]");
            file.WriteLineStr("0"); // its count of lines
        }
        file.WriteLineStr("EOF");
    }
    WriteSection(file, "TIA", mTIALines);
    const bool alwaysMarked = mHost->IsLoaded(*this) && SameText(name.extension().string(), ".pon");
    WriteSection(file, "Reserved",
                 alwaysMarked ? mReservedLines.value_or(Lines()) : mReservedLines);
}

void TCNetwork::ReadTail(DBufferedFile& file) {
    for (std::string line; file.ReadLine(line) > 0;) {
        if (line == "[Network]") ReadLegacyRecords(file);
        if (line == "Start_TIA") mTIALines = ReadSection(file, "End_TIA");
        if (line == "Start_Reserved") {
            mReservedLines = ReadSection(file, "End_Reserved");
            return;
        }
    }
}

// ---- the sections of version 9: of them all, only the crosswalks of two-way stops are still of
// use ----

namespace {

// Lines are fields separated by "|". The first begins with a letter and, in a property line, a code
// of three digits; the second is the value; the fields 4 to 8 say whose it is.
std::vector<std::string_view> Fields(std::string_view line) {
    std::vector<std::string_view> fields;
    for (std::size_t start = 0;;) {
        const auto end = line.find('|', start);
        fields.push_back(line.substr(start, end - start));
        if (end == std::string_view::npos) return fields;
        start = end + 1;
    }
}

std::string_view Code(std::string_view line) {
    return line.size() > 1 ? line.substr(1, 3) : std::string_view();
}

// `count` fields from the place `first` on, as they stand in the line.
std::string Joined(const std::vector<std::string_view>& fields, std::size_t first,
                   std::size_t count) {
    if (first + count > fields.size()) return "";
    const char* end = fields[first + count - 1].data() + fields[first + count - 1].size();
    return {fields[first].data(), end};
}

class LegacyCrosswalks {
public:
    explicit LegacyCrosswalks(const Lines& all) {
        const auto start = std::ranges::find(all, "[CrosswalkProperty]");
        if (start == all.end() || start + 1 == all.end()) return;
        const auto available = static_cast<int>(all.end() - start) - 2;
        const int count = std::clamp(StrToIntLoose(*(start + 1)), 0, available);
        properties = std::span(&*start + 2, static_cast<std::size_t>(count));
        for (const std::string& line : properties)
            if (const std::string owner = Owner(line); !owner.empty())
                values.try_emplace(owner + '#' + std::string(Code(line)), &line);

        const auto nodesStart = std::ranges::find(all, "[Node]");
        const auto nodesEnd = std::find(nodesStart, all.end(), "[NodeProperty]");
        for (auto line = nodesStart; line != nodesEnd; ++line) {
            const auto fields = Fields(*line);
            if (fields[0].empty()) continue;
            for (std::size_t i = 1; i + 1 < fields.size(); ++i)
                nodes.insert_or_assign(Joined(fields, i, 2), StrToIntLoose(fields[0].substr(1)));
        }
    }

    std::span<const std::string> Properties() const { return properties; }
    static std::string Owner(std::string_view line) { return Joined(Fields(line), 3, 5); }

    int NodeOf(std::string_view line) const {
        const auto found = nodes.find(Joined(Fields(line), 6, 2));
        return found == nodes.end() ? 0 : found->second;
    }
    int ApproachOf(const std::string& owner) const {
        const std::string *forward = Find(owner, "591"), *backward = Find(owner, "590");
        if (forward && backward) return Value(*std::min(forward, backward));
        const std::string* line = forward ? forward : backward;
        return line ? Value(*line) : 0;
    }
    int16_t Value(const std::string& owner, const char* code) const {
        const std::string* line = Find(owner, code);
        return line ? Narrow<int16_t>(Value(*line)) : int16_t{0};
    }

    static int Value(const std::string& line) {
        const auto fields = Fields(line);
        const std::string_view text = fields[std::min<std::size_t>(1, fields.size() - 1)];
        if (text == "Yes") return 1;
        return text == "No" ? 0 : StrToIntLoose(text);
    }

private:
    const std::string* Find(const std::string& owner, const std::string& code) const {
        const auto found = values.find(owner + '#' + code);
        return found == values.end() ? nullptr : found->second;
    }

    std::span<const std::string> properties;
    // the first line of each owner and code
    std::unordered_map<std::string, const std::string*> values;
    std::unordered_map<std::string, int> nodes;
};

void SetCrosswalk(ApproachBlock& approach, const CrosswalkFields& fields,
                  const LegacyCrosswalks& crosswalks, const std::string& owner) {
    const int16_t yieldRate = crosswalks.Value(owner, "575"),
                  pedestrians = crosswalks.Value(owner, "615");
    const bool platooning = crosswalks.Value(owner, "618") == 1;
    approach.*fields.length = crosswalks.Value(owner, "572");
    approach.*fields.lengthByUser = true;
    approach.*fields.yieldRate = yieldRate;
    approach.*fields.yieldRateByUser = yieldRate != 0;
    approach.*fields.pedestrians = pedestrians;
    approach.*fields.pedestriansByUser = pedestrians != 0;
    approach.*fields.platooning = platooning;
    approach.*fields.platooningByUser = platooning;
}

} // namespace

void TCNetwork::ReadLegacyRecords(DBufferedFile& file) {
    // Seven lines describe a crosswalk, and seven more its second half where there is a median.
    constexpr std::size_t kSecondHalf = 7, kSecondApproach = 13;
    const Lines lines = ReadSection(file, "EOF");
    const LegacyCrosswalks crosswalks(lines);
    const auto properties = crosswalks.Properties();
    for (std::size_t i = 0; i < properties.size(); ++i) {
        if (Code(properties[i]) != "110") continue;
        const std::string owner = LegacyCrosswalks::Owner(properties[i]);
        const int slot = crosswalks.ApproachOf(owner);
        const TCNode* node = NetNode(crosswalks.NodeOf(properties[i]));
        TCApproach* approach = node ? node->GetApproach(slot) : nullptr;
        if (!approach) continue;
        const bool median = i + kSecondApproach < properties.size() &&
                            Code(properties[i + kSecondApproach]) == "590" &&
                            LegacyCrosswalks::Value(properties[i + kSecondApproach]) == slot;
        try {
            for (const HcmEdition& edition :
                 {kHcm2010, kHcm6th}) { // version 9 had one value for the two
                SetCrosswalk(*approach, edition.mainCrosswalk, crosswalks, owner);
                approach->*edition.medianPresent = median;
                if (!median) continue;
                SetCrosswalk(*approach, edition.additionalCrosswalk, crosswalks,
                             LegacyCrosswalks::Owner(properties[i + kSecondHalf]));
            }
            if (median) i += kSecondApproach;
        } catch (const RangeError&) {
            mHost->Log("Load", "Left out: a crosswalk of node " + std::to_string(node->mNodeId));
        }
    }
}
