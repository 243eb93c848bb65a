#include "ActivityLog.h"
#include "CodePageText.h"
#include "CommonExceptionsUnit.h"
#include "PonTIADM.h"
#include "PonTIAXmlUnit.h"
#include "RegionalFormats.h"
#include "TIAStatements.h"
#include "TIAXmlSections.h"
#include "XmlTree.h"
#include <charconv>
#include <cstdio>

using namespace tia_xml;

namespace {

struct DamagedRecord {};

template <typename Number> Number Within(const std::string& text, Number least, Number most) {
    Number value{};
    const auto [end, problem] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (problem != std::errc() || end != text.data() + text.size() ||
        !(value >= least && value <= most))
        throw DamagedRecord();
    return value;
}

int64_t Whole(const std::string& text, int64_t least = INT32_MIN, int64_t most = INT32_MAX) {
    return Within<int64_t>(text, least, most);
}

// "03/04/2026" is in April where the user's region writes the day first.
std::optional<TDateTime> ReadRegionalDate(const std::string& text) {
    const std::string order = LowerCase(Regional().shortDate);
    int first = 0, second = 0, year = 0;
    if (order.find('d') < order.find('m') &&
        std::sscanf(text.c_str(), "%2d%*[./-]%2d%*[./-]%4d", &first, &second, &year) == 3)
        return ReadDateText(std::to_string(second) + "/" + std::to_string(first) + "/" +
                            std::to_string(year));
    return ReadDateText(text);
}

// Year first, or as the user's region writes it, which earlier versions did, with a time behind it.
TDateTime XMLTextToDate(const std::string& text) {
    if (text.empty()) return 0;
    const TDateTime date = text.find('-') == 4
                               ? DateOf(text.substr(0, 10))
                               : ReadRegionalDate(text.substr(0, text.find(' '))).value_or(0);
    if (date == 0)
        AddToActivityLog("Warning", "A date of the TIA could not be read: " + FromDisplay(text));
    return date;
}

// Some fields are known with this prefix and without.
std::string FieldText(const XmlElement& record, std::string_view element) {
    constexpr std::string_view prefix = "TIAData_";
    const XmlElement* field = record.Find(element);
    if (!field)
        field = record.Find(element.starts_with(prefix) ? std::string(element.substr(prefix.size()))
                                                        : std::string(prefix).append(element));
    return field ? field->text : "";
}

std::string InsertStatement(const Section& section) {
    std::string columns = "TIA_ID", values = ":TIA_ID";
    for (const Field& field : section.fields) {
        if (field.form == Form::TIA || field.form == Form::OwnKey) continue;
        columns += ", " + SqlName(field.Column());
        values += ", :" + std::string(field.Column());
    }
    return "INSERT INTO " + std::string(section.table) + " (" + columns + ") VALUES (" + values +
           ")";
}

std::unique_ptr<XmlElement> ParsedOrNull(std::string_view text) {
    try {
        return ParseXml(text);
    } catch (const XmlError&) { return nullptr; }
}

// Of a text that is not well-formed, each record is read by itself. One that isn't either stays
// without fields.
void SalvageRecords(std::string_view text, const Section& section, XmlElement& records) {
    const std::string opening = std::string("<") + section.record;
    for (std::size_t start = text.find(opening); start != std::string_view::npos;
         start = text.find(opening, start + 1)) {
        const std::size_t nameEnd = text.find_first_not_of("0123456789", start + opening.size());
        if (nameEnd == start + opening.size() || nameEnd == std::string_view::npos) continue;
        const std::string closing =
            "</" + std::string(text.substr(start + 1, nameEnd - start - 1)) + ">";
        const std::size_t end = text.find(closing, start);
        const std::string_view piece =
            text.substr(start, end == std::string_view::npos ? 0 : end + closing.size() - start);
        std::unique_ptr<XmlElement> record = ParsedOrNull(piece);
        if (!record) record = ParsedOrNull(ToDisplay(piece)); // accents in the file's code page
        records.children.push_back(record ? std::move(record)
                                          : std::make_unique<XmlElement>(section.record));
    }
}

// The schema answers a row without its parent by rolling everything back, so each record is checked
// before it is inserted.
class ProjectReader {
public:
    explicit ProjectReader(TdmTIA& tables) : dmTIA(tables) {}

    void Read(const std::string& text);
    bool failed = false;

private:
    void ReadSection(const Section& section, const XmlElement& records);
    void ReadRecord(const Section& section, const std::string& insert, const XmlElement& record);
    SqlValue ValueOf(Form form, const std::string& text, int64_t development) const;

    // A record that others refer to, by the ids of the file: its kind, its development and its own
    // id.
    using Key = std::tuple<Form, int64_t, int64_t>;
    int64_t GetImportedID(const Key& key) const;

    TdmTIA& dmTIA;
    std::map<Key, int64_t> imported;
};

void ProjectReader::Read(const std::string& text) {
    const std::unique_ptr<XmlElement> root = ParsedOrNull(text);
    failed = !root;
    for (const Section& section : Sections()) {
        if (!root) {
            XmlElement records(section.element);
            SalvageRecords(text, section, records);
            ReadSection(section, records);
            continue;
        }
        const XmlElement* records = root->Find("TIA");
        if (records && section.group) records = records->Find(section.group);
        if (records) records = records->Find(section.element);
        if (records && records->Find(section.count)) ReadSection(section, *records);
    }
}

void ProjectReader::ReadSection(const Section& section, const XmlElement& records) {
    const std::string insert = InsertStatement(section);
    bool damaged = false;
    for (const auto& record : records.children) {
        try {
            if (record->name != section.count) ReadRecord(section, insert, *record);
        } catch (const DamagedRecord&) { damaged = failed = true; }
    }
    if (damaged)
        AddToActivityLog("Warning",
                         "Out-dated file used in file load - " + std::string(section.title));
}

void ProjectReader::ReadRecord(const Section& section, const std::string& insert,
                               const XmlElement& record) {
    const bool ofDevelopment =
        std::ranges::count(section.fields, Form::Development, &Field::form) > 0 ||
        section.referredToAs == Form::Development;
    const int64_t development = ofDevelopment ? Whole(Trim(FieldText(record, "DevID"))) : 0;
    std::vector<SqlValue> values;
    for (const Field& field : section.fields)
        if (field.form != Form::TIA && field.form != Form::OwnKey)
            values.push_back(ValueOf(field.form, FieldText(record, field.element), development));

    const Field& first = section.fields.front();
    const bool isReferredTo = first.form == Form::OwnKey || first.form == Form::OwnNumber;
    const int64_t id = isReferredTo ? Whole(Trim(FieldText(record, first.element))) : 0;
    const Key key{section.referredToAs, development, id};
    if (imported.contains(key)) throw DamagedRecord();
    dmTIA.Execute(insert, values);
    if (isReferredTo)
        imported[key] = first.form == Form::OwnKey ? dmTIA.conSqlite.LastInsertId() : id;
}

SqlValue ProjectReader::ValueOf(Form form, const std::string& written, int64_t development) const {
    constexpr int64_t kMostTrips = 200'000'000, kHighestNode = 9999;
    const std::string text = Trim(written);
    switch (form) {
    case Form::Text: return written;
    case Form::Date: return DateValue(XMLTextToDate(text));
    case Form::PercentOrNone:
        if (text.empty()) return {};
        [[fallthrough]];
    case Form::Percent: return Within(text, -100.0, 1000.0);
    case Form::ExactlyTrue: return int64_t{text == "true"};
    case Form::Boolean:
        return int64_t{SameText(text, "true") ||
                       (!SameText(text, "false") && Within(text, -1e300, 1e300) != 0)};
    case Form::Trips: return Whole(text, -kMostTrips, kMostTrips);
    case Form::Years: return Whole(text, -1000, 1000);
    case Form::OwnNumber:
    case Form::Node: return Whole(text, 1, kHighestNode);
    case Form::NodeOrNone: return text.empty() ? 0 : Whole(text, 0, kHighestNode);
    case Form::Approach: return Whole(text, 1, 9);
    case Form::PassByApproach: return Whole(text) == INT32_MIN ? Whole(text) : Whole(text, 1, 9);
    case Form::Development:
    case Form::Route:
    case Form::Origin:
    case Form::Driveway: return GetImportedID({form, development, Whole(text)});
    default: return Whole(text);
    }
}

int64_t ProjectReader::GetImportedID(const Key& key) const {
    const auto found = imported.find(key);
    if (found == imported.end()) throw DamagedRecord();
    return found->second;
}

} // namespace

void ReadProjectFromXML(TdmTIA& dmTIA, const std::vector<std::string>& lines) {
    std::string text;
    for (const std::string& line : lines) (text += line) += '\n';
    ProjectReader reader(dmTIA);
    try {
        dmTIA.Atomically([&] {
            reader.Read(text);
            if (text.find("<Typed") == std::string::npos) dmTIA.Run(qryFindTypedShares);
            dmTIA.Run(qryNameRoutes);
            dmTIA.RollupVolumes();
        });
    } catch (const std::exception& e) {
        AddToActivityLog("Error", IsPreparedException(e.what()) ? UnpackException(e.what()).Message
                                                                : e.what());
        reader.failed = true;
    }
    if (reader.failed)
        AddToActivityLog("Error", "Database error importing file content. TIA file was created "
                                  "with older version of Pontara.");
}
