#include "tables/TableFiles.h"
#include "tables/Tables.h"
#include "tables/XmlWriter.h"

// The files that the front panel exports and imports.
namespace feyland {
namespace {

using Holds = XmlWriter::Holds;
using FileSet = std::initializer_list<const Table*>;

// A file is named after its table, with the section's number where it has one. One that fails does
// not stop the others.
bool ForEachFile(FileSet tables, auto action) {
    bool allDone = true;
    for (const Table* table : tables) {
        if (table->requested == kNoIndex) {
            allDone &= action(*table, 0, PanelText::Of("%s.xml", table->root).chars);
            continue;
        }
        for (int section = 1; section <= kSections; ++section)
            allDone &=
                action(*table, section, PanelText::Of("%s%02d.xml", table->root, section).chars);
    }
    return allDone;
}

bool Export(Station& station, FileSet tables) {
    return ForEachFile(tables, [&](const Table& table, int section, const char* file) {
        return WriteTableFile(station, table, section, file);
    });
}

bool Import(Station& station, FileSet tables) {
    return ForEachFile(tables, [&](const Table&, int, const char* file) {
        return XMP_Parse(station, file) == Posted::Stored;
    });
}

bool WriteLevelsToOutput(const StationDatabase& db, int section, int cycle) {
    XmlWriter writer;
    const auto element = [&](const char* name, const char* access, int value,
                             std::initializer_list<std::pair<const char*, int>> attributes = {}) {
        writer.XmlStartElement(Holds::Text, name);
        writer.XmlAddAttribute("access", access);
        for (const auto& [attribute, number] : attributes)
            writer.XmlAddAttribute(attribute, number);
        writer.XmlAddText(std::to_string(value));
        writer.XmlEndElement(Holds::Text);
    };
    writer.XmlStartElement(Holds::Elements, kLevelsToOutputRoot);
    for (int offset = 1; offset <= kLevels; ++offset)
        for (int split = 1; split <= kLevels; ++split) {
            const LevelOutput& output =
                db.levelsToOutput[section - 1][cycle - 1][offset - 1][split - 1];
            element("thresLevel", "ro", split,
                    {{"section", section}, {"cycle", cycle}, {"offset", offset}, {"split", split}});
            element("thresPattern", "rw", output.pattern);
            element("thresSpecFunct", "rw", output.specFunct);
        }
    writer.XmlEndElement(Holds::Elements);
    return writer.XmlWriterClose(PanelText::Of("levelsToOutput%02d_c%d.xml", section, cycle).chars);
}

} // namespace

bool ExportControlFiles(Station& station) {
    return Export(station, {&ControlModeTable(), &ControlModeStatusTable(), &CommandSetupTable()});
}

bool ExportSectionFiles(Station& station) {
    const bool written = Export(station, {&SectionSetupTable(), &IntersectionSetupTable(),
                                          &ControlModeStatusTable(), &CommandSetupTable()});
    return ExportLevelFiles(station) && written;
}

bool ExportLevelFiles(Station& station) {
    for (int section = 1; section <= kSections; ++section)
        for (int cycle = 1; cycle <= kLevels; ++cycle)
            if (!WriteLevelsToOutput(station.db, section, cycle)) return false;
    return true;
}

bool ImportControlFiles(Station& station) {
    return Import(station, {&ControlModeTable(), &CommandSetupTable()});
}

bool ImportSectionFiles(Station& station) {
    return Import(station, {&SectionSetupTable(), &IntersectionSetupTable(), &CommandSetupTable()});
}

} // namespace feyland
