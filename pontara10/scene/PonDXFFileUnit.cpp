#include "PonDXFFileUnit.h"
#include "CodePageText.h"
#include "IntegerGeometry.h"
#include "NumberTexts.h"
#include <algorithm>
#include <charconv>
#include <cmath>

namespace {

enum class ValueKind { Text, Flag, Short, Long, Huge, Real, Chunk };

struct CodeRange {
    int first, last;
    ValueKind kind;
};
constexpr CodeRange valueKinds[] = {
    {10, 58, ValueKind::Real},      {59, 79, ValueKind::Short},    {80, 99, ValueKind::Long},
    {110, 149, ValueKind::Real},    {160, 169, ValueKind::Huge},   {170, 179, ValueKind::Short},
    {210, 239, ValueKind::Real},    {270, 289, ValueKind::Short},  {290, 299, ValueKind::Flag},
    {310, 319, ValueKind::Chunk},   {370, 389, ValueKind::Short},  {400, 409, ValueKind::Short},
    {420, 429, ValueKind::Long},    {440, 459, ValueKind::Long},   {460, 469, ValueKind::Real},
    {1004, 1004, ValueKind::Chunk}, {1010, 1059, ValueKind::Real}, {1060, 1070, ValueKind::Short},
    {1071, 1071, ValueKind::Long},
};

ValueKind KindOf(int code) {
    for (const CodeRange& range : valueKinds)
        if (code >= range.first && code <= range.last) return range.kind;
    return ValueKind::Text;
}

} // namespace

int DVariant::GetInt() const {
    switch (mVariantType) {
    case VarInt: return nInt;
    case VarFloat: return Round(dFloat);
    case VarString: break;
    }
    return GeomStrToInt(szBuffer);
}

int DVariant::GetIntWithPrecision(int nPrec) const {
    switch (mVariantType) {
    case VarInt: return nInt;
    case VarFloat: return Round(nPrec < 1 ? dFloat : dFloat * std::pow(10, nPrec));
    case VarString: break;
    }
    return GeomStrToFixed(szBuffer, nPrec);
}

double DVariant::GetDouble() const {
    switch (mVariantType) {
    case VarInt: return nInt;
    case VarFloat: return dFloat;
    case VarString: break;
    }
    return LeadingNumber(szBuffer);
}

int DDXFFile::OpenRead(const std::filesystem::path& szFile) {
    if (hF.OpenRead(szFile) != 0) return -1;
    hF.ReadLine(line);
    bBinary = line == "AutoCAD Binary DXF";
    if (bBinary) {
        char rest[2]; // of the sentinel
        hF.Read(rest, sizeof rest);
    } else {
        hF.Seek(0);
    }
    return 0;
}

int DDXFFile::OpenWrite(const std::filesystem::path& szFile) {
    bBinary = false;
    return hF.OpenWrite(szFile);
}

int DDXFFile::ReadCode() {
    lPrevPos = hF.Tell();
    if (bBinary) {
        int32_t code = 0;
        hF.ReadSmallInt(code);
        return code;
    }
    hF.ReadLine(line);
    return GeomStrToInt(line);
}

void DDXFFile::ReadString(std::string& text) {
    text.clear();
    char c = 0;
    while (hF.Read(&c, 1) == 1 && c != 0) text += c;
}

void DDXFFile::ReadBinaryChunk(std::string& text) {
    unsigned char length = 0;
    hF.Read(&length, 1);
    text.resize(length);
    text.resize(hF.Read(text.data(), length));
}

int DDXFFile::ReadVariantGroup(DVariant& varn) {
    const int code = ReadGroup(varn);
    const auto isAccented = [](char c) { return static_cast<unsigned char>(c) >= 0x80; };
    if (bUtf8 && std::ranges::any_of(varn.Text(), isAccented))
        varn.SetString() = FromDisplay(std::string(varn.Text()));
    return code;
}

int DDXFFile::ReadGroup(DVariant& varn) {
    const int code = ReadCode();
    if (code < 0) return -1;
    if (!bBinary) {
        hF.ReadLine(varn.SetString());
        return code;
    }
    int8_t flag = 0;
    int16_t shortValue = 0;
    int32_t longValue = 0;
    int64_t huge = 0;
    double real = 0;
    switch (KindOf(code)) {
    case ValueKind::Text: ReadString(varn.SetString()); break;
    case ValueKind::Chunk: ReadBinaryChunk(varn.SetString()); break;
    case ValueKind::Flag:
        if (ReadNumber(flag)) varn.SetInt(flag);
        break;
    case ValueKind::Huge:
        if (ReadNumber(huge)) varn.SetDouble(static_cast<double>(huge));
        break;
    case ValueKind::Short:
        if (ReadNumber(shortValue)) varn.SetInt(shortValue);
        break;
    case ValueKind::Long:
        if (ReadNumber(longValue)) varn.SetInt(longValue);
        break;
    case ValueKind::Real:
        if (ReadNumber(real)) varn.SetDouble(real);
        break;
    }
    return code;
}

void DDXFFile::WriteGroup(int nCode, std::string_view szStr) {
    hF.WriteLineStr(GeomIntToStr(nCode));
    hF.WriteLineStr(szStr);
}

void DDXFFile::WriteGroup(int nCode, int nInt) {
    WriteGroup(nCode, GeomIntToStr(nInt));
}

// Up to 15 digits, none of them a zero at the end; powers of ten only beyond those digits and below
// 0.00001.
void DDXFFile::WriteGroup(int nCode, double dFloat) {
    char text[64];
    const bool small = std::abs(dFloat) >= 0.00001 && std::abs(dFloat) < 0.0001;
    char* end = std::to_chars(text, std::end(text), dFloat,
                              small ? std::chars_format::fixed : std::chars_format::general,
                              small ? 19 : 15)
                    .ptr;
    while (small && end[-1] == '0') --end;
    WriteGroup(nCode, std::string_view(text, end));
}
