#include "ReportLayout.h"
#include "StoredText.h"
#include <numeric>
#include <QFile>
#include <QRegularExpression>

namespace {

using Kind = ReportLine::Kind;

class LayoutParser {
public:
    ReportLayout Parse(const QString& text) {
        for (const QString& line : text.split('\n')) {
            ++lineNumber;
            QStringList parts = line.trimmed().split('|');
            QStringList words = parts.takeFirst().simplified().split(' ', Qt::SkipEmptyParts);
            if (words.isEmpty() || words.front().startsWith('#')) continue;
            const QString keyword = words.takeFirst();
            if (!Setting(keyword, words) && !Band(keyword, words)) Line(keyword, words, parts);
        }
        if (!lines) Fail("there is no band");
        return layout;
    }

private:
    struct Column {
        double share;
        Qt::Alignment alignment;
    };

    [[noreturn]] void Fail(const QString& why) const {
        throw ReportLayoutError(StoredText(QString("Line %1: %2.").arg(lineNumber).arg(why)));
    }

    double Number(const QString& text, double least, double most) const {
        bool valid = false;
        const double number = text.toDouble(&valid);
        if (!valid || !(number >= least && number <= most))
            Fail(QString("\"%1\" is no number from %2 to %3").arg(text).arg(least).arg(most));
        return number;
    }

    bool Setting(const QString& keyword, const QStringList& words) {
        if (keyword == "columns")
            Columns(words);
        else if (keyword == "font")
            layout.font = words.join(' ');
        else if (keyword == "style")
            usual = Styled({}, words);
        else if (keyword == "page")
            Page(words);
        else
            return false;
        return true;
    }

    void Page(const QStringList& words) {
        for (const QString& word : words) {
            if (word == "landscape")
                layout.page = {792, 612};
            else if (word.startsWith("margin="))
                layout.margin = Number(word.section('=', 1), 0, 144);
            else if (word != "portrait")
                Fail("a page has no option \"" + word + "\"");
        }
    }

    void Columns(const QStringList& words) {
        columns.clear();
        for (QString word : words) {
            const QChar side = word.back();
            if (side == 'l' || side == 'c' || side == 'r') word.chop(1);
            Qt::Alignment alignment = Qt::AlignLeft;
            if (side == 'c') alignment = Qt::AlignHCenter;
            if (side == 'r') alignment = Qt::AlignRight;
            columns.push_back({Number(word, 0.01, 1e4), alignment});
        }
    }

    bool Band(const QString& keyword, const QStringList& words) {
        if (keyword == "title")
            lines = &layout.title;
        else if (keyword == "pageheader")
            lines = &layout.pageHeader;
        else if (keyword == "columnheader")
            lines = &layout.columnHeader;
        else if (keyword == "pagefooter")
            lines = &layout.pageFooter;
        else if (keyword == "header")
            lines = &comingHeader;
        else if (keyword == "footer")
            lines = &Master().footer;
        else if (keyword == "master" || keyword == "summary")
            Begin(layout.body.emplace_back(), words, keyword == "master");
        else if (keyword == "detail")
            Begin(Master().details.emplace_back(), words, true);
        else
            return false;
        return true;
    }

    ReportBand& Master() {
        if (layout.body.empty()) Fail("a master band must come first");
        return layout.body.back();
    }

    void Begin(ReportBand& band, QStringList words, bool hasSource) {
        if (hasSource && words.isEmpty()) Fail("the band names no source");
        if (hasSource) band.source = words.takeFirst();
        for (const QString& word : words) {
            if (word == "newpage")
                band.newPage = true;
            else if (word == "keep")
                band.keepTogether = true;
            else if (word == "repeat")
                band.repeatHeader = true;
            else if (word.startsWith("link="))
                band.link = word.section('=', 1).split(',');
            else
                Fail("a band has no option \"" + word + "\"");
        }
        band.header = std::exchange(comingHeader, {});
        lines = &band.lines;
    }

    void Line(const QString& keyword, const QStringList& words, const QStringList& cells) {
        if (!lines) Fail("\"" + keyword + "\" stands before the first band");
        ReportLine line;
        QStringList styleWords;
        for (const QString& word : words) {
            const QString name = word.section('=', 0, 0), value = word.section('=', 1);
            if (name == "if" || name == "unless")
                line.conditions.push_back(
                    {value.section(':', 0, 0), value.section(':', 1), name == "if"});
            else if (name == "height")
                line.height = Number(value, 0, 720);
            else if (keyword == "gap")
                line.height = Number(word, 0, 720);
            else
                styleWords << word;
        }
        if (keyword == "rule")
            line.kind = Kind::Rule;
        else if (keyword == "gap")
            line.kind = Kind::Gap;
        else if (keyword == "picture")
            line.kind = Kind::Picture;
        else if (keyword != "row")
            Fail("\"" + keyword + "\" is not understood");
        if (line.kind == Kind::Picture && (cells.size() != 1 || line.height <= 0))
            Fail("a picture needs a height and a path");
        line.cells = Cells(cells, Styled(usual, styleWords));
        lines->push_back(std::move(line));
    }

    // The cells take the columns when they are as many; otherwise they share the width equally.
    std::vector<ReportCell> Cells(const QStringList& texts, const ReportStyle& style) const {
        std::vector<ReportCell> cells;
        std::vector<int> spans;
        for (QString text : texts) {
            text = text.trimmed();
            QStringList words;
            if (const qsizetype end = text.indexOf('}'); text.startsWith('{') && end > 0) {
                words = text.mid(1, end - 1).split(' ', Qt::SkipEmptyParts);
                text = text.mid(end + 1).trimmed();
            }
            const QString span = words.filter("span=").value(0, "span=1");
            words.removeAll(span);
            spans.push_back(static_cast<int>(Number(span.section('=', 1), 1, 100)));
            cells.push_back({text.replace("\\n", "\n"), 0, 0, Styled(style, words)});
        }
        const std::size_t count = std::accumulate(spans.begin(), spans.end(), 0);
        const std::vector<Column> taken =
            count == columns.size() ? columns : std::vector<Column>(count, {1, Qt::AlignLeft});
        const double whole =
            std::accumulate(taken.begin(), taken.end(), 0.0,
                            [](double sum, const Column& c) { return sum + c.share; });
        auto column = taken.begin();
        for (std::size_t i = 0; i < cells.size(); ++i) {
            if (i > 0) cells[i].left = cells[i - 1].left + cells[i - 1].width;
            if (!cells[i].style.alignment) cells[i].style.alignment = column->alignment;
            for (int n = 0; n < spans[i]; ++n) cells[i].width += column++->share / whole;
        }
        return cells;
    }

    ReportStyle Styled(ReportStyle style, const QStringList& words) const {
        for (const QString& word : words) {
            const QString name = word.section('=', 0, 0), value = word.section('=', 1);
            if (name == "bold" || name == "plain")
                style.bold = name == "bold";
            else if (name == "frame" || name == "noframe")
                style.frame = name == "frame";
            else if (name == "italic")
                style.italic = true;
            else if (name == "underline")
                style.underline = true;
            else if (name == "nowrap")
                style.wraps = false;
            else if (name == "left")
                style.alignment = Qt::AlignLeft;
            else if (name == "center")
                style.alignment = Qt::AlignHCenter;
            else if (name == "right")
                style.alignment = Qt::AlignRight;
            else if (name == "size")
                style.size = Number(value, 3, 72);
            else if (name == "fill")
                style.fill = QColor(value);
            else if (name == "ink")
                style.ink = QColor(value);
            else
                Fail("\"" + word + "\" is no style");
        }
        return style;
    }

    ReportLayout layout;
    std::vector<ReportLine>* lines = nullptr; // of the band that is being read
    std::vector<ReportLine> comingHeader;
    std::vector<Column> columns;
    ReportStyle usual;
    int lineNumber = 0;
};

void AddSources(const std::vector<ReportLine>& lines, QStringList& sources) {
    static const QRegularExpression qualified(R"(\[([^\[\].]+)\.[^\[\]]+\])");
    for (const ReportLine& line : lines)
        for (const ReportCell& cell : line.cells)
            for (const QRegularExpressionMatch& match : qualified.globalMatch(cell.text))
                sources << match.captured(1);
}

void AddSources(const std::vector<ReportBand>& bands, QStringList& sources) {
    for (const ReportBand& band : bands) {
        if (!band.source.isEmpty()) sources << band.source;
        for (const auto* lines : {&band.header, &band.lines, &band.footer})
            AddSources(*lines, sources);
        AddSources(band.details, sources);
    }
}

} // namespace

ReportLayout ReportLayout::Parse(const QString& text) {
    return LayoutParser().Parse(text);
}

ReportLayout ReportLayout::Read(const std::filesystem::path& file) {
    QFile text(file);
    if (!text.open(QIODevice::ReadOnly))
        throw ReportLayoutError(StoredText(text.fileName() + ": " + text.errorString() + "."));
    return Parse(QString::fromUtf8(text.readAll()));
}

QStringList ReportLayout::Sources() const {
    QStringList sources;
    AddSources(body, sources);
    for (const auto* lines : {&title, &pageHeader, &columnHeader, &pageFooter})
        AddSources(*lines, sources);
    sources.removeDuplicates();
    return sources;
}
