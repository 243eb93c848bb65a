#include "PonVirtualControllerDataUnit.h"
#include "SafeFileWriter.h"
#include <charconv>
#include <fstream>
#include <ranges>

bool SIM_VirtualControllerHeadRecord::SameHead(const SIM_VirtualControllerHeadRecord& other) const {
    return mHeadNodeId == other.mHeadNodeId && mHeadType == other.mHeadType &&
           mHeadApproachId == other.mHeadApproachId &&
           mHeadPrimeDirection == other.mHeadPrimeDirection &&
           mHeadSecondDirection == other.mHeadSecondDirection &&
           mHeadThirdDirection == other.mHeadThirdDirection;
}

int SIM_VirtualControllerData::AddSignalsHead(const SIM_VirtualControllerHeadRecord& head) {
    if (mSignalsHeadsNumber == mSignalsHeads.last) return 0;
    for (int i = 1; i <= mSignalsHeadsNumber; ++i)
        if (mSignalsHeads[i].SameHead(head)) return i;
    mSignalsHeads[++mSignalsHeadsNumber] = head;
    return mSignalsHeadsNumber;
}

void SIM_VirtualControllerData::TakeOver(const SIM_VirtualControllerData& former) {
    const auto heads = mSignalsHeads;
    const int count = mSignalsHeadsNumber;
    *this = former;
    mSignalsHeads = heads;
    mSignalsHeadsNumber = count;
    for (int i = 1; i <= count; ++i)
        for (int j = 1; j <= former.mSignalsHeadsNumber; ++j)
            if (heads[i].SameHead(former.mSignalsHeads[j]))
                mSignalsHeads[i] = former.mSignalsHeads[j];
}

std::filesystem::path SIM_VirtualControllerData::HeadFile(const std::filesystem::path& network,
                                                          int node) {
    std::filesystem::path file = network;
    file.replace_extension();
    return file += "_" + std::to_string(node) + ".txt";
}

// ---- writing ----

namespace {

std::string PhaseListText(const VirtualPhaseList& phases) {
    std::string text;
    for (const int phase : phases) {
        if (phase == 0) continue;
        if (!text.empty()) text += '+';
        text += phase == -1 ? "Free" : std::to_string(phase);
        if (phase == -1) break;
    }
    return text.empty() ? " " : text;
}

std::string ToText(int value) {
    return std::to_string(value);
}

// Every value is followed by a tab, the last one too.
template <typename Values, typename Field> std::string Line(const Values& values, Field field) {
    std::string line;
    for (const auto& value : values) line += field(value) + '\t';
    return line + "\r\n";
}

std::string Numbers(int count) {
    return Line(std::views::iota(1, count + 1), ToText);
}

} // namespace

std::string
SIM_VirtualControllerData::WriteVirtualControllerData(const std::filesystem::path& network,
                                                      int node) const {
    using Overlap = SIM_VirtualControllerOverlapRecord;
    using Channel = SIM_VirtualControllerChannelRecord;
    using Head = SIM_VirtualControllerHeadRecord;
    const auto& overlaps = mVirtualControllerOverlaps;
    const std::span heads(mSignalsHeads.data(), static_cast<std::size_t>(mSignalsHeadsNumber));

    std::string text = Numbers(16) + Line(mCompatiblePhases, PhaseListText);
    text += Numbers(16) + Line(overlaps, [](const Overlap& o) { return ToText(o.mOverlapType); });
    text +=
        Line(overlaps, [](const Overlap& o) { return PhaseListText(o.mOverlapIncludedPhases); });
    text +=
        Line(overlaps, [](const Overlap& o) { return PhaseListText(o.mOverlapModifierPhases); });
    text += Numbers(16) + Line(mVirtualControllerChannels,
                               [](const Channel& c) { return ToText(c.mChannelType); });
    text +=
        Line(mVirtualControllerChannels, [](const Channel& c) { return ToText(c.mChannelSource); });
    text +=
        Numbers(16) + Line(mVirtualControllerRing1, ToText) + Line(mVirtualControllerRing2, ToText);
    text += ToText(mSignalsHeadsNumber) + "\r\n" + Numbers(mSignalsHeadsNumber);
    text += Line(heads, [](const Head& head) { return ToText(head.mHeadChannel1); });
    text += Line(heads, [](const Head& head) { return ToText(head.mHeadChannel2); });
    text += "\r\n" + Numbers(9) + Line(mVirtualControllerCrosswalksChannels, ToText);
    return ReplaceFile(HeadFile(network, node), text);
}

// ---- reading ----

namespace {

struct BadValue {};

int ToNumber(std::string_view text) {
    int value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (text.empty() || error != std::errc() || end != text.data() + text.size()) throw BadValue();
    return value;
}

VirtualPhaseList ToPhaseList(std::string_view text) {
    if (text.empty()) throw BadValue();
    VirtualPhaseList phases{};
    std::size_t count = 0;
    while (!text.empty() && count < phases.size()) {
        const std::size_t end = std::min(text.find_first_of(" +,"), text.size());
        const std::string_view word = text.substr(0, end);
        text.remove_prefix(std::min(end + 1, text.size()));
        if (word.empty()) continue;
        const int phase = word[0] == 'F' || word[0] == 'f' ? -1 : ToNumber(word);
        if (phase == -1 || (phase >= 1 && phase <= 32)) phases[count++] = phase;
    }
    return phases;
}

class HeadFileReader {
public:
    explicit HeadFileReader(const std::filesystem::path& file) : stream(file, std::ios::binary) {}
    bool IsOpen() const { return stream.is_open(); }
    void Skip() { NextLine(); }
    int Count() { return ToNumber(NextLine()); }

    template <typename Values, typename Take> void Read(Values&& values, Take take) {
        std::string_view rest = NextLine();
        for (auto& value : values) {
            const std::size_t tab = std::min(rest.find('\t'), rest.size());
            take(value, rest.substr(0, tab));
            rest.remove_prefix(std::min(tab + 1, rest.size()));
        }
    }

private:
    std::string_view NextLine() {
        if (!std::getline(stream, line)) throw BadValue();
        if (line.ends_with('\r')) line.pop_back();
        return line;
    }

    std::ifstream stream;
    std::string line;
};

constexpr auto kNumber = [](int32_t& value, std::string_view text) { value = ToNumber(text); };
constexpr auto kPhases = [](VirtualPhaseList& value, std::string_view text) {
    value = ToPhaseList(text);
};

} // namespace

bool SIM_VirtualControllerData::ReadVirtualControllerData(const std::filesystem::path& network,
                                                          int node) {
    HeadFileReader file(HeadFile(network, node));
    if (!file.IsOpen()) return false;
    // One field of each record in a row
    const auto into = [](auto field, auto take) {
        return [=](auto& record, std::string_view text) { take(record.*field, text); };
    };
    using Overlap = SIM_VirtualControllerOverlapRecord;
    using Channel = SIM_VirtualControllerChannelRecord;
    using Head = SIM_VirtualControllerHeadRecord;
    try {
        file.Skip();
        file.Read(mCompatiblePhases, kPhases);
        file.Skip();
        file.Read(mVirtualControllerOverlaps, into(&Overlap::mOverlapType, kNumber));
        file.Read(mVirtualControllerOverlaps, into(&Overlap::mOverlapIncludedPhases, kPhases));
        file.Read(mVirtualControllerOverlaps, into(&Overlap::mOverlapModifierPhases, kPhases));
        file.Skip();
        file.Read(mVirtualControllerChannels, into(&Channel::mChannelType, kNumber));
        file.Read(mVirtualControllerChannels, into(&Channel::mChannelSource, kNumber));
        file.Skip();
        file.Read(mVirtualControllerRing1, kNumber);
        file.Read(mVirtualControllerRing2, kNumber);
        // Channels belong to heads by their order: with other heads they say nothing.
        if (file.Count() != mSignalsHeadsNumber) return true;
        const std::span heads(mSignalsHeads.data(), static_cast<std::size_t>(mSignalsHeadsNumber));
        file.Skip();
        file.Read(heads, into(&Head::mHeadChannel1, kNumber));
        file.Read(heads, into(&Head::mHeadChannel2, kNumber));
        file.Skip();
        file.Skip();
        file.Read(mVirtualControllerCrosswalksChannels, kNumber);
        return true;
    } catch (const BadValue&) { return false; }
}
