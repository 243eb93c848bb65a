#pragma once
#include "Errors.h"
#include <filesystem>
#include <QColor>
#include <QSizeF>
#include <QStringList>
#include <vector>

// The template of a banded report. It is written as text: docs/report-templates.md has the
// language. Lengths are in points.

PON_ERROR_CLASS(ReportLayoutError, TPonError); // its message names the line, and is for the user

struct ReportStyle {
    double size = 9;
    bool bold = false, italic = false, frame = false, underline = false, wraps = true;
    Qt::Alignment alignment{}; // none: the column's
    QColor ink = Qt::black, fill{};
};

struct ReportCell {
    QString text;       // with [Name] for a field or a variable
    double left, width; // as parts of the page's width
    ReportStyle style;
};

struct ReportLine {
    enum class Kind { Cells, Rule, Gap, Picture };
    struct Condition {
        QString name, value; // without a value: the field is neither empty nor 0
        bool wanted;
    };

    Kind kind = Kind::Cells;
    std::vector<ReportCell> cells{}; // a picture has one: its path
    double height = 0;               // of a gap or a picture; the least of cells
    std::vector<Condition> conditions{};
};

// A band with a source is printed for each of its rows, with its details after each; one without is
// printed once.
struct ReportBand {
    QString source{};
    QStringList link{}; // of a detail: the columns in which its rows equal the master's
    bool newPage = false, keepTogether = false, repeatHeader = false;
    // header: once, before the rows; footer: after each row's details
    std::vector<ReportLine> header{}, lines{}, footer{};
    std::vector<ReportBand> details{};
};

struct ReportLayout {
    QSizeF page{612, 792};
    double margin = 36;
    QString font = "Arial";
    std::vector<ReportLine> title, pageHeader, columnHeader, pageFooter;
    std::vector<ReportBand> body;

    static ReportLayout Parse(const QString& text);
    static ReportLayout Read(const std::filesystem::path& file);
    QStringList Sources() const; // all that its bands and its texts ("[Source.Field]") name
};
