#include "ReportTemplate.h"
#include "StoredText.h"
#include <QFile>
#include <QRegularExpression>

namespace fs = std::filesystem;

namespace brindle {
namespace {

constexpr int kDeepestInclusion = 4;
// of whole volumes, which are printed without them
const QRegularExpression kEmptyDecimals(R"(^(\d+)\.0{6}$)");

QByteArray Content(const fs::path& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        throw ReportLayoutError(StoredText(file.fileName() + ": " + file.errorString() + "."));
    return file.readAll();
}

// Whatever a template names lies in its own folder.
fs::path Beside(const fs::path& file, const QString& name) {
    return file.parent_path() / fs::path(name.toStdString()).filename();
}

// The layouts of the parts, which each begin a page.
void Expand(const fs::path& file, QStringList& parts, int depth = 0) {
    if (depth > kDeepestInclusion)
        throw ReportLayoutError(FromDisplay(file.string()) + " includes itself.");
    for (const QString& line : QString::fromUtf8(Content(file)).split('\n')) {
        const QString keyword = line.simplified().section(' ', 0, 0),
                      name = line.simplified().section(' ', 1);
        if (keyword == "part") parts << "";
        if (keyword == "part" || keyword == "include")
            Expand(Beside(file, name), parts, depth + 1);
        else
            parts.back() += line + '\n';
    }
    // what stands before the first part is comment
    if (depth == 0 && parts.size() > 1) parts.removeFirst();
}

// The data files' code page may not hold the name of the folder, so a picture is known by its own
// name alone.
void LocatePictures(ReportSource& source, const fs::path& file) {
    for (qsizetype column = 0; column < source.columns.size(); ++column) {
        if (!source.columns[column].endsWith("ImageLocation")) continue;
        for (QStringList& row : source.rows)
            if (column < row.size())
                row[column] = QString::fromStdString(Beside(file, row[column]).string());
    }
}

// "Name" is the file Name.txt; "Name:Column" its first row of each run of equal values in that
// column.
ReportSource SourceNamed(const fs::path& file, const QString& name) {
    ReportSource source = ReadDataFile(Beside(file, name.section(':', 0, 0) + ".txt"));
    LocatePictures(source, file);
    if (const qsizetype column = source.columns.indexOf(name.section(':', 1));
        name.contains(':') && column >= 0) {
        const auto alike = [&](const QStringList& a, const QStringList& b) {
            return a.value(column) == b.value(column);
        };
        source.rows.erase(std::unique(source.rows.begin(), source.rows.end(), alike),
                          source.rows.end());
    }
    return source;
}

} // namespace

ReportSource ReadDataFile(const fs::path& file) {
    ReportSource source;
    for (const QString& line :
         ShownText(Content(file).toStdString()).remove('\r').split('\n', Qt::SkipEmptyParts)) {
        if (!source.columns.isEmpty())
            source.rows.push_back(line.split('\t').replaceInStrings(kEmptyDecimals, "\\1"));
        else
            for (const QString& title : line.split('\t'))
                source.columns << (title == "ID" ? "IntersectionID" : title.trimmed());
    }
    return source;
}

ReportRun PrepareReport(const fs::path& file) {
    QStringList parts{""};
    Expand(file, parts);
    ReportRun run;
    for (const QString& part : parts) {
        const ReportLayout layout = ReportLayout::Parse(part);
        ReportData data;
        for (const QString& name : layout.Sources()) data.sources[name] = SourceNamed(file, name);
        run.Prepare(layout, data);
    }
    return run;
}

} // namespace brindle
