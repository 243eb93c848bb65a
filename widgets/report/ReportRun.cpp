#include "ReportRun.h"
#include <QPainter>
#include <QTextLayout>

namespace {

using Kind = ReportLine::Kind;

// letters are measured and drawn at ten times their size, free of any device's pixels
constexpr double kFine = 10;
constexpr double kLeading = 1.2, kPadding = 3, kRuleHeight = 5, kRuleWidth = 0.5;
const QString kPageCount = "[TotalPages#]"; // known only when the last part is prepared

QFont FontOf(const QString& family, const ReportStyle& style) {
    QFont font;
    font.setFamilies({family, "Liberation Sans"});
    font.setPixelSize(qRound(style.size * kFine));
    font.setBold(style.bold);
    font.setItalic(style.italic);
    font.setHintingPreference(QFont::PreferNoHinting);
    return font;
}

QStringList Wrapped(QString text, const QFont& font, double width, bool wraps) {
    text.remove('\r').replace('\t', ' ');
    if (!wraps)
        return {QFontMetricsF(font).elidedText(text.simplified(), Qt::ElideRight, width * kFine)};
    QTextLayout layout(text.replace('\n', QChar::LineSeparator), font);
    QTextOption option;
    option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    layout.setTextOption(option);
    QStringList lines;
    layout.beginLayout();
    for (QTextLine line = layout.createLine(); line.isValid(); line = layout.createLine()) {
        line.setLineWidth(width * kFine);
        QString piece = text.mid(line.textStart(), line.textLength());
        while (!piece.isEmpty() && piece.back().isSpace()) piece.chop(1);
        lines << piece;
    }
    return lines;
}

struct Record {
    const ReportSource* source;
    const QStringList* row;

    std::optional<QString> Field(const QString& name) const {
        for (int i = 0; i < source->columns.size(); ++i)
            if (source->columns[i].compare(name, Qt::CaseInsensitive) == 0) return row->value(i);
        return std::nullopt;
    }
};

// A line of the layout with its texts filled in and wrapped.
struct FilledLine {
    const ReportLine* line;
    std::vector<QStringList> texts{}; // of each cell
    QImage picture{};
    double height = 0;
};
using FilledLines = std::vector<FilledLine>;

double HeightOf(const FilledLines& lines) {
    double height = 0;
    for (const FilledLine& line : lines) height += line.height;
    return height;
}

// Pours one part of a report onto pages.
class Flow {
public:
    Flow(const ReportLayout& layout, const ReportData& data, std::vector<ReportPage>& pages)
        : layout(layout), data(data), pages(pages), width(layout.page.width() - 2 * layout.margin) {
    }

    void Run() {
        NewPage(&layout.title);
        for (const ReportBand& band : layout.body) Print(band);
    }

private:
    // ---- bands ----

    std::vector<Record> RecordsOf(const ReportBand& band) const {
        static const ReportSource once{{}, {{}}};
        const auto named = data.sources.find(band.source);
        if (!band.source.isEmpty() && named == data.sources.end()) return {};
        const ReportSource& source = band.source.isEmpty() ? once : named->second;
        std::vector<Record> records;
        for (const QStringList& row : source.rows) {
            const Record record{&source, &row};
            const auto equal = [&](const QString& column) {
                return record.Field(column).value_or("").trimmed() == Value(column).trimmed();
            };
            if (std::ranges::all_of(band.link, equal)) records.push_back(record);
        }
        return records;
    }

    double HeightWith(const Record& record, const std::vector<ReportLine>& lines) {
        current.push_back(record);
        const double height = HeightOf(Fill(lines));
        current.pop_back();
        return height;
    }

    // What must stay on one page at the band's start: its header with the first row, or with all of
    // them.
    double OpeningHeight(const ReportBand& band, const std::vector<Record>& records) {
        if (records.empty()) return 0;
        double height = HeightWith(records.front(), band.header);
        for (const Record& record : records) {
            height += HeightWith(record, band.lines);
            if (!band.keepTogether) break;
        }
        return height;
    }

    void Print(const ReportBand& band) {
        const std::vector<Record> records = RecordsOf(band);
        const bool isDetail = !current.empty();
        if (records.empty()) return isDetail ? void() : Place(Fill(band.header));
        if (band.newPage && y > top) NewPage();
        MakeRoom(OpeningHeight(band, records));
        for (const Record& record : records) {
            current.push_back(record);
            if (&record == &records.front()) {
                Place(Fill(band.header));
                if (band.repeatHeader) repeated.push_back(&band.header);
            } else if (band.newPage) {
                NewPage();
            }
            const FilledLines lines = Fill(band.lines);
            // a master never ends a page without its first row
            const bool withDetail = !band.details.empty() && !band.newPage;
            MakeRoom(HeightOf(lines) + (withDetail ? OpeningHeight(band.details.front(),
                                                                   RecordsOf(band.details.front()))
                                                   : 0));
            Place(lines);
            for (const ReportBand& detail : band.details) Print(detail);
            Place(Fill(band.footer));
            current.pop_back();
        }
        if (band.repeatHeader) repeated.pop_back();
    }

    // ---- texts ----

    QString Value(const QString& name) const {
        if (name == "Page#") return QString::number(pages.size());
        if (name == "TotalPages#") return kPageCount;
        for (auto record = current.rbegin(); record != current.rend(); ++record)
            if (const auto field = record->Field(name)) return *field;
        if (const auto variable = data.variables.find(name); variable != data.variables.end())
            return variable->second;
        const auto named = data.sources.find(name.section('.', 0, 0));
        if (named == data.sources.end() || named->second.rows.empty()) return {};
        const auto open = std::ranges::find(current, &named->second, &Record::source);
        const Record record =
            open != current.end() ? *open : Record{&named->second, &named->second.rows.front()};
        return record.Field(name.section('.', 1)).value_or("");
    }

    QString Filled(const QString& text) const { // in one pass: a value is never searched for names
        QString result;
        for (qsizetype at = 0; at < text.size(); ++at) {
            const qsizetype end = text[at] == '[' ? text.indexOf(']', at) : -1;
            if (text.mid(at, 2) == "[[")
                result += text[++at];
            else if (end < 0)
                result += text[at];
            else
                result += Value(text.mid(at + 1, end - at - 1)), at = end;
        }
        return result;
    }

    bool Holds(const ReportLine::Condition& condition) const {
        const QString value = Value(condition.name).trimmed();
        return (condition.value.isEmpty() ? !value.isEmpty() && value != "0"
                                          : value == condition.value) == condition.wanted;
    }

    FilledLines Fill(const std::vector<ReportLine>& lines) const {
        FilledLines filled;
        for (const ReportLine& line : lines) {
            if (!std::ranges::all_of(line.conditions,
                                     [this](const auto& condition) { return Holds(condition); }))
                continue;
            FilledLine& one = filled.emplace_back(FilledLine{
                .line = &line, .height = line.kind == Kind::Rule ? kRuleHeight : line.height});
            if (line.kind == Kind::Picture && !one.picture.load(Filled(line.cells.front().text)))
                one.height = 0;
            if (line.kind != Kind::Cells) continue;
            for (const auto& [text, left, part, style] : line.cells)
                one.texts.push_back(Wrapped(Filled(text), FontOf(layout.font, style),
                                            part * width - 2 * kPadding, style.wraps));
            Measure(one);
        }
        return filled;
    }

    static double Inset(const ReportStyle& style) {
        return style.frame || style.fill.isValid() ? 2.5 : 1.2;
    }

    static void Measure(FilledLine& filled) {
        filled.height = filled.line->height;
        for (std::size_t i = 0; i < filled.texts.size(); ++i) {
            const ReportStyle& style = filled.line->cells[i].style;
            const auto lines = static_cast<double>(std::max<qsizetype>(filled.texts[i].size(), 1));
            filled.height =
                std::max(filled.height, lines * style.size * kLeading + 2 * Inset(style));
        }
    }

    // ---- pages ----

    void NewPage(const std::vector<ReportLine>* title = nullptr) {
        pages.push_back({layout.page});
        const FilledLines footer = Fill(layout.pageFooter);
        y = layout.page.height() - layout.margin - HeightOf(footer);
        bottom = y - kPadding;
        for (const FilledLine& line : footer) Draw(line);
        y = layout.margin;
        std::vector heads{&layout.pageHeader, &layout.columnHeader};
        if (title) heads.insert(heads.begin(), title);
        heads.insert(heads.end(), repeated.begin(), repeated.end());
        for (const auto* head : heads)
            for (const FilledLine& line : Fill(*head)) Draw(line);
        top = y;
    }

    // What is too long for any page begins where it is.
    void MakeRoom(double height) {
        if (y + height > bottom && y > top && height <= bottom - top) NewPage();
    }

    void Place(const FilledLines& lines) {
        MakeRoom(HeightOf(lines));
        for (FilledLine line : lines) {
            if (line.line->kind == Kind::Gap && y + line.height > bottom) continue;
            MakeRoom(line.height);
            while (y + line.height > bottom && DrawWhatFits(line)) NewPage();
            Draw(line);
        }
    }

    // Takes the first text lines out of a row that is longer than the page. False: no other page
    // would take more of it.
    bool DrawWhatFits(FilledLine& rest) {
        FilledLine part = rest;
        std::vector<QStringList> left;
        for (std::size_t i = 0; i < rest.texts.size(); ++i) {
            const ReportStyle& style = rest.line->cells[i].style;
            const auto fitting = static_cast<qsizetype>(
                std::max((bottom - y - 2 * Inset(style)) / (style.size * kLeading), 0.0));
            part.texts[i] = rest.texts[i].mid(0, fitting);
            left.push_back(rest.texts[i].mid(fitting));
        }
        const auto empty = [](const auto& texts) {
            return std::ranges::all_of(texts, &QStringList::isEmpty);
        };
        if (empty(part.texts) || empty(left)) return y > top;
        Measure(part);
        Draw(part);
        rest.texts = std::move(left);
        Measure(rest);
        return true;
    }

    void Draw(const FilledLine& filled) {
        ReportPage& page = pages.back();
        const QRectF strip(layout.margin, y, width, filled.height);
        y += filled.height;
        if (filled.line->kind == Kind::Rule)
            page.boxes.push_back(
                {{strip.left(), strip.center().y(), width, kRuleWidth}, Qt::black, false});
        if (!filled.picture.isNull()) {
            QRectF box({}, QSizeF(filled.picture.size()).scaled(strip.size(), Qt::KeepAspectRatio));
            box.moveCenter(strip.center());
            page.pictures.push_back({box, filled.picture});
        }
        for (std::size_t i = 0; i < filled.texts.size(); ++i) {
            const auto& [text, left, part, style] = filled.line->cells[i];
            const QRectF box(strip.left() + left * width, strip.top(), part * width,
                             strip.height());
            if (style.frame || style.fill.isValid())
                page.boxes.push_back({box, style.fill, style.frame});
            if (style.underline)
                page.boxes.push_back(
                    {{box.left(), box.bottom(), box.width(), kRuleWidth}, Qt::gray, false});
            QRectF line(box.left() + kPadding, box.top() + Inset(style), box.width() - 2 * kPadding,
                        style.size * kLeading);
            for (const QString& piece : filled.texts[i]) {
                if (!piece.isEmpty())
                    page.texts.push_back(
                        {line, piece, FontOf(layout.font, style), style.alignment, style.ink});
                line.translate(0, line.height());
            }
        }
    }

    const ReportLayout& layout;
    const ReportData& data;
    std::vector<ReportPage>& pages;
    const double width;
    double y = 0, top = 0, bottom = 0; // top and bottom of the page's room for the body
    std::vector<Record> current;       // the master's row, then the detail's
    std::vector<const std::vector<ReportLine>*> repeated; // headers that a new page begins with
};

} // namespace

void ReportRun::Prepare(const ReportLayout& layout, const ReportData& data) {
    Flow(layout, data, pages).Run();
}

QString ReportRun::Finished(const QString& text) const {
    return QString(text).replace(kPageCount, QString::number(pages.size()));
}

void ReportRun::PaintPage(QPainter& painter, int number, const QRectF& sheet) const {
    const ReportPage& page = pages.at(number - 1);
    const double scale =
        std::min(sheet.width() / page.size.width(), sheet.height() / page.size.height());
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    painter.translate(sheet.topLeft());
    painter.scale(scale, scale);
    for (const auto& [box, fill, frame] : page.boxes) {
        painter.setPen(frame ? QPen(QColor(0x60, 0x60, 0x60), kRuleWidth) : Qt::NoPen);
        painter.setBrush(fill.isValid() ? QBrush(fill) : Qt::NoBrush);
        painter.drawRect(box);
    }
    for (const auto& [box, image] : page.pictures) painter.drawImage(box, image);
    painter.scale(1 / kFine, 1 / kFine);
    for (const auto& [box, text, font, alignment, ink] : page.texts) {
        painter.setFont(font);
        painter.setPen(ink);
        painter.drawText(QRectF(box.topLeft() * kFine, box.size() * kFine),
                         static_cast<int>(alignment) | Qt::AlignVCenter | Qt::TextDontClip,
                         Finished(text));
    }
    painter.restore();
}

QString ReportRun::PageText(int page) const {
    // texts a few points apart in height are on one line
    std::map<int, std::map<double, QString>> lines;
    for (const ReportPage::Text& text : pages.at(page - 1).texts) {
        const int height = qRound(text.box.center().y());
        const auto near = lines.lower_bound(height - 3);
        lines[near != lines.end() && near->first <= height + 3 ? near->first : height]
             [text.box.left()] = Finished(text.text);
    }
    QString all;
    for (const auto& [height, texts] : lines) {
        for (const auto& [left, text] : texts) all += text + '\t';
        all.back() = '\n';
    }
    return all;
}
