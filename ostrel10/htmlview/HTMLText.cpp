#include "HTMLText.h"
#include "CodePageText.h"
#include "StoredText.h"
#include <charconv>
#include <map>

namespace ostrel {

namespace {

constexpr int kLargestNumber = 20'000;
constexpr std::size_t kLongestAddress = 1023;
constexpr std::string_view kBlanks = " \t\r\n";
constexpr auto npos = std::string_view::npos;

std::string Lower(std::string_view text) {
    return QByteArray(text.data(), static_cast<qsizetype>(text.size())).toLower().toStdString();
}

// By name without "&" and ";", the byte of code page 1252.
const std::map<std::string, int, std::less<>>& Entities() {
    static const auto entities = [] {
        std::map<std::string, int, std::less<>> all = {
            {"quot", '"'},   {"amp", '&'},    {"lt", '<'},     {"gt", '>'},     {"OElig", 'E'},
            {"oelig", 'e'},  {"Scaron", 'S'}, {"scaron", 's'}, {"Yuml", 255},   {"fnof", 'f'},
            {"circ", '^'},   {"tilde", '~'},  {"ndash", '-'},  {"mdash", '-'},  {"lsquo", 145},
            {"rsquo", 146},  {"sbquo", ','},  {"ldquo", '"'},  {"rdquo", '"'},  {"bdquo", 132},
            {"dagger", 134}, {"Dagger", 135}, {"bull", 149},   {"hellip", 133}, {"permil", 137},
            {"lsaquo", 139}, {"rsaquo", 155}, {"euro", 128},   {"trade", 153}};
        const QByteArray from160 = "nbsp iexcl cent pound curren yen brvbar sect uml copy ordf "
                                   "laquo not shy reg macr deg plusmn sup2 sup3 acute micro "
                                   "para middot cedil sup1 ordm raquo frac14 frac12 frac34 iquest "
                                   "Agrave Aacute Acirc Atilde Auml Aring AElig Ccedil "
                                   "Egrave Eacute Ecirc Euml Igrave Iacute Icirc Iuml ETH Ntilde "
                                   "Ograve Oacute Ocirc Otilde Ouml times Oslash Ugrave "
                                   "Uacute Ucirc Uuml Yacute THORN szlig agrave aacute acirc "
                                   "atilde auml aring aelig ccedil egrave eacute ecirc euml "
                                   "igrave iacute icirc iuml eth ntilde ograve oacute ocirc otilde "
                                   "ouml divide oslash ugrave uacute ucirc uuml yacute "
                                   "thorn yuml";
        int code = 160;
        for (const QByteArray& name : from160.split(' ')) all[name.toStdString()] = code++;
        return all;
    }();
    return entities;
}

QString Character(unsigned code) {
    if (code < 256) return code ? ShownText(std::string(1, static_cast<char>(code))) : QString();
    const char32_t wide = code;
    return QString::fromUcs4(&wide, 1);
}

// The letter of Latin-1 whose two bytes of UTF-8 begin the text, or 0.
unsigned DecodeUtf8Latin1(std::string_view text) {
    if (text.size() < 2 || (text[0] & 0xFE) != 0xC2 || (text[1] & 0xC0) != 0x80) return 0;
    const unsigned code = (text[0] & 3) << 6 | (text[1] & 0x3F);
    return code >= 160 ? code : 0;
}

} // namespace

bool HTMLTag::Has(std::string_view attribute) const {
    return std::ranges::any_of(
        attributes, [attribute](const auto& one) { return SameText(one.first, attribute); });
}

std::string HTMLTag::Text(std::string_view attribute) const {
    for (const auto& [key, value] : attributes)
        if (SameText(key, attribute)) return value;
    return {};
}

std::string HTMLTag::Word(std::string_view attribute) const {
    return Lower(Text(attribute));
}

int HTMLTag::Number(std::string_view attribute, int missing) const {
    if (!Has(attribute)) return missing;
    return static_cast<int>(std::clamp<long>(std::strtol(Text(attribute).c_str(), nullptr, 10),
                                             -kLargestNumber, kLargestNumber));
}

QColor HTMLTag::Colour(std::string_view attribute, const QColor& missing) const {
    return Has(attribute) ? ParseColour(Text(attribute)) : missing;
}

HTMLTag ParseAttributes(std::string_view text) {
    const std::size_t end = std::min(text.find('>'), text.size());
    std::string_view rest = text.substr(1, end - 1);
    const auto take = [&rest](std::size_t count) {
        const std::string_view piece = rest.substr(0, count);
        rest.remove_prefix(piece.size());
        return piece;
    };
    const auto skipBlanks = [&] { take(rest.find_first_not_of(kBlanks)); };
    HTMLTag tag{.name = Lower(take(rest.find_first_of(kBlanks))),
                .length = std::min(end + 1, text.size())};
    for (skipBlanks(); !rest.empty(); skipBlanks()) {
        auto& [name, value] = tag.attributes.emplace_back(take(rest.find_first_of("= \t\r\n")), "");
        skipBlanks();
        if (!rest.starts_with('=')) continue;
        take(1);
        skipBlanks();
        const bool quoted = rest.starts_with('"') || rest.starts_with('\'');
        const std::string_view ends = quoted ? take(1) : kBlanks;
        value = take(rest.find_first_of(ends));
        take(1);
    }
    return tag;
}

QColor ParseColour(std::string_view text) {
    static const QStringList names = QColor::colorNames();
    const QString name = ShownText(Lower(text));
    const bool otherSpelling = name == "lightgray" ||
                               (name.endsWith("grey") && name != "lightgrey") ||
                               name == "transparent";
    if (names.contains(name) && !otherSpelling) return QColor(name);
    const auto channel = [digits = name.mid(name.startsWith('#'))](int pair) {
        return std::max(digits.mid(2 * pair, 2).toInt(nullptr, 16), 0);
    };
    return {channel(0), channel(1), channel(2)};
}

static unsigned PlainCharacter(unsigned char byte) {
    switch (byte) {
    case 151: return '-';
    case 160: return ' ';
    default: return byte;
    }
}

QString DecodeEntities(std::string_view text) {
    QString decoded;
    while (!text.empty()) {
        std::size_t used = 1;
        const auto byte = static_cast<unsigned char>(text.front());
        unsigned code = PlainCharacter(byte);
        if (const unsigned letter = DecodeUtf8Latin1(text)) {
            code = letter, used = 2;
        } else if (text.starts_with("&#")) {
            code = 0;
            std::from_chars(text.data() + 2, text.data() + text.size(), code);
            const std::size_t end = text.find_first_of("; ");
            used = end == npos ? text.size() : end + 1;
        } else if (const std::size_t end = byte == '&' ? text.substr(0, 9).find(';') : npos;
                   end != npos) {
            if (const auto found = Entities().find(text.substr(1, end - 1));
                found != Entities().end())
                code = found->second, used = end + 1;
        }
        decoded += Character(code);
        text.remove_prefix(used);
    }
    return decoded;
}

std::string ResolveUrl(std::string_view address, std::string_view base) {
    if (const std::size_t scheme = address.find("://");
        scheme != npos && scheme < address.find('/'))
        return std::string(address.substr(0, kLongestAddress));
    std::string out(base.substr(0, base.find('?')));
    std::ranges::replace(out, '\\', '/');
    const std::size_t scheme = out.find("://");
    if (scheme != npos && out.find('/', scheme + 3) == npos) out += '/';
    const std::size_t path = scheme == npos ? 0 : out.find('/', scheme + 3);
    out.erase(out.rfind('/') + 1);
    for (; address.starts_with("../"); address.remove_prefix(3))
        if (const std::size_t parent = out.size() > 1 ? out.rfind('/', out.size() - 2) : npos;
            parent != npos && parent > 8 && parent >= path)
            out.erase(parent + 1);
    if (address.starts_with('/')) out.erase(path);
    return (out + std::string(address)).substr(0, kLongestAddress);
}

std::string UrlEncode(std::string_view text) {
    std::string encoded;
    for (const char c : text) {
        const bool plain =
            (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        if (plain)
            encoded += c;
        else if (c == ' ')
            encoded += '+';
        else
            encoded += "%" + QByteArray(1, c).toHex().toStdString();
    }
    return encoded;
}

} // namespace ostrel
