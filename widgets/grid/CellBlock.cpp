#include "CellBlock.h"
#include <QApplication>
#include <QClipboard>
#include <QMimeData>
#include <QRegularExpression>

static QString Quoted(QString text) {
    const bool needsQuotes = text.startsWith('"') || text.contains('\t') || text.contains('\n');
    return needsQuotes ? '"' + text.replace('"', "\"\"") + '"' : text;
}

QString CellBlockToText(const CellBlock& rows) {
    QString text;
    for (const QStringList& row : rows) {
        QStringList cells;
        for (const QString& cell : row) cells << Quoted(cell);
        text += cells.join('\t');
        if (rows.size() > 1) text += '\n';
    }
    return text;
}

// Of a text in quotes that fills its cell. Any other quote is a character: "A" Street.
static qsizetype ClosingQuote(const QString& block, qsizetype begin) {
    if (begin == block.size() || block[begin] != '"') return -1;
    for (qsizetype at = begin + 1; (at = block.indexOf('"', at)) >= 0; at += 2) {
        const QChar next = at + 1 < block.size() ? block[at + 1] : '\n';
        if (next != '"') return next == '\t' || next == '\n' ? at : -1;
    }
    return -1;
}

CellBlock TextToCellBlock(const QString& text) {
    const QString block = QString(text).remove('\r');
    CellBlock rows{{}};
    for (qsizetype begin = 0;;) {
        const qsizetype quote = ClosingQuote(block, begin);
        qsizetype end = quote < 0 ? begin : quote + 1;
        while (end < block.size() && block[end] != '\t' && block[end] != '\n') ++end;
        rows.back() << (quote < 0 ? block.mid(begin, end - begin)
                                  : block.mid(begin + 1, quote - begin - 1).replace("\"\"", "\""));
        if (end == block.size()) break;
        if (block[end] == '\n') rows << QStringList();
        begin = end + 1;
    }
    const bool endsWithBreak = rows.size() > 1 && rows.back() == QStringList{QString()};
    if (endsWithBreak) rows.removeLast();
    return rows;
}

namespace {

// The cells with a text, in the table that Calc offers beside it. Those that a merged cell covers
// are missing there.
QRect FilledCells(const QString& html) {
    static const QRegularExpression rowOrCell("<tr|<td([^>]*)>(.*?)</td>",
                                              QRegularExpression::DotMatchesEverythingOption),
        noText("<comment>.*?</comment>|<[^>]*>", QRegularExpression::DotMatchesEverythingOption),
        columns("colspan=\"?(\\d+)"), rows("rowspan=\"?(\\d+)");
    QRect filled;
    QHash<int, int> coveredUntil; // each column, by cells of rows above
    int col = 0, row = -1;
    for (const QRegularExpressionMatch& found : rowOrCell.globalMatch(html)) {
        if (!found.hasCaptured(2)) {
            ++row;
            col = 0;
            continue;
        }
        while (coveredUntil.value(col) > row) ++col;
        if (!found.captured(2).remove(noText).trimmed().isEmpty()) filled |= QRect(col, row, 1, 1);
        const auto span = [&found](const QRegularExpression& attribute) {
            return std::max(attribute.match(found.captured(1)).captured(1).toInt(), 1);
        };
        for (const int end = col + span(columns); col < end; ++col)
            coveredUntil[col] = row + span(rows);
    }
    return filled;
}

QRect FilledCells(const CellBlock& rows) {
    QRect filled;
    for (int row = 0; row < rows.size(); ++row)
        for (int col = 0; col < rows[row].size(); ++col)
            if (!rows[row][col].trimmed().isEmpty()) filled |= QRect(col, row, 1, 1);
    return filled;
}

} // namespace

QString PastedText() {
    const QMimeData* copied = QApplication::clipboard()->mimeData();
    const QString text = copied ? copied->text() : QString();
    if (!copied || !copied->hasFormat("application/x-libreoffice-tsvc")) return text;
    CellBlock rows = TextToCellBlock(text);
    const QRect marked = FilledCells(copied->html()), own = FilledCells(rows);
    const int left = std::max(marked.left() - own.left(), 0),
              above = std::max(marked.top() - own.top(), 0);
    // Hidden cells stand in the text alone: then nobody knows.
    if (marked.size() != own.size() || left + above == 0) return text;
    for (QStringList& row : rows) row = QStringList(left, "") + row;
    return CellBlockToText(CellBlock(above, QStringList(rows.front().size(), "")) + rows);
}

bool HasTextToPaste() {
    const QMimeData* copied = QApplication::clipboard()->mimeData();
    return copied && copied->hasText();
}

bool PastesSeveralCells() {
    const QString text = PastedText();
    return text.contains('\t') || text.trimmed().contains('\n') ||
           text != QApplication::clipboard()->text();
}
