#include "GeneralNumber.h"
#include "PonTIADM.h"
#include "PonTIAXmlUnit.h"
#include "TIAXmlSections.h"
#include <bit>

using namespace tia_xml;

namespace {

char32_t TakeCharacter(std::string_view& utf8) {
    const auto first = static_cast<unsigned char>(utf8.front());
    const int length = std::countl_one(first);
    utf8.remove_prefix(1);
    if (length == 0) return first;
    char32_t code = first & (0x7F >> length);
    for (int i = 1; i < length && !utf8.empty(); ++i, utf8.remove_prefix(1))
        code = code << 6 | (utf8.front() & 0x3F);
    return code;
}

bool IsXmlCharacter(char32_t code) {
    return code == '\t' || code == '\n' || code == '\r' || (code >= ' ' && code < 0xD800) ||
           (code >= 0xE000 && code <= 0xFFFD) || (code >= 0x10000 && code <= 0x10FFFF);
}

// The network file is made of lines in a single-byte code page: whatever is not plain ASCII goes by
// its number.
std::string Escaped(std::string_view utf8) {
    std::string text;
    while (!utf8.empty()) {
        const char32_t code = TakeCharacter(utf8);
        if (code == '&')
            text += "&amp;";
        else if (code == '<')
            text += "&lt;";
        else if (code == '>')
            text += "&gt;";
        else if (code >= ' ' && code <= '~')
            text += static_cast<char>(code);
        else
            text += IsXmlCharacter(code) ? "&#" + std::to_string(code) + ";" : " ";
    }
    return text;
}

std::string TextOf(const SqlValue& value, Form form) {
    switch (form) {
    case Form::Boolean:
    case Form::ExactlyTrue: return SqlRow::ToInt(value) ? "true" : "false";
    case Form::PercentOrNone:
    case Form::Percent: return value.index() == 0 ? "" : General(SqlRow::ToReal(value));
    case Form::Text: return Escaped(SqlRow::ToText(value));
    case Form::Date: return DateOf(value) == 0 ? "" : FormatDateTime("yyyy-mm-dd", DateOf(value));
    default: return std::to_string(SqlRow::ToInt(value));
    }
}

class Document {
public:
    void Open(const std::string& element) {
        Line("<" + element + ">");
        open.push_back(element);
    }
    void Close() {
        const std::string element = std::move(open.back());
        open.pop_back();
        Line("</" + element + ">");
    }
    void Add(const std::string& element, const std::string& text) {
        Line("<" + element + ">" + text + "</" + element + ">");
    }

    std::vector<std::string> lines{R"(<?xml version="1.0" encoding="utf-8"?>)"};

private:
    void Line(const std::string& text) {
        lines.push_back(std::string(2 * open.size(), ' ') + text);
    }
    std::vector<std::string> open;
};

void WriteSection(Document& document, TdmTIA& dmTIA, const Section& section) {
    const std::vector<SqlRow> rows = dmTIA.Rows("SELECT * FROM " + std::string(section.table) +
                                                " WHERE TIA_ID = :TIA_ID ORDER BY rowid");
    document.Open(section.element);
    document.Add(section.count, std::to_string(rows.size()));
    for (int number = 0; const SqlRow& row : rows) {
        document.Open(section.record + std::to_string(++number));
        for (const Field& field : section.fields)
            document.Add(field.element, TextOf(row[field.Column()], field.form));
        document.Close();
    }
    document.Close();
}

} // namespace

std::vector<std::string> WriteProjectToXML(TdmTIA& dmTIA) {
    Document document;
    document.Open("Pontara9.0");
    document.Open("TIA");
    bool inGroup = false;
    for (const Section& section : Sections()) {
        if (section.group && !inGroup) document.Open(section.group);
        if (!section.group && inGroup) document.Close();
        inGroup = section.group != nullptr;
        WriteSection(document, dmTIA, section);
    }
    document.Close();
    document.Close();
    return std::move(document.lines);
}
