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

// Calc's text holds no more than the filled part of the marked cells. Another form names the place
// that each filled cell has among these, as "C;X3;Y2;K120".
static CellBlock EmptyFrontAdded(const QMimeData& copied, CellBlock rows) {
    static const QRegularExpression filledCell("^C;X(\\d+);Y(\\d+);",
                                               QRegularExpression::MultilineOption);
    const QString places = copied.data("application/x-openoffice-sylk;windows_formatname=\"Sylk\"");
    QRect filled;
    for (const QRegularExpressionMatch& cell : filledCell.globalMatch(places))
        filled |= QRect(cell.captured(1).toInt(), cell.captured(2).toInt(), 1, 1);
    // of several marked blocks the text holds all
    if (filled.size() !=
        QSize(static_cast<int>(rows.front().size()), static_cast<int>(rows.size())))
        return rows;
    for (QStringList& row : rows) row = QStringList(filled.left() - 1, "") + row;
    return CellBlock(filled.top() - 1, QStringList(filled.right(), "")) + rows;
}

// Their user means what they hold, wherever it begins. All cells of a sheet would also take Calc
// minutes.
static bool AreWholeRowsOrColumns(const QMimeData& copied) {
    static const QRegularExpression whole("\\.([A-Z]+1:[A-Z]+1048576|A\\d+:XFD\\d+)\\b");
    return QString(copied.data("application/x-openoffice-link;windows_formatname=\"Link\""))
        .contains(whole);
}

QString PastedText() {
    const QMimeData* copied = QApplication::clipboard()->mimeData();
    if (!copied) return {};
    const QString text = copied->text();
    if (!copied->hasFormat("application/x-libreoffice-tsvc") || AreWholeRowsOrColumns(*copied))
        return text;
    const CellBlock rows = TextToCellBlock(text), whole = EmptyFrontAdded(*copied, rows);
    return whole == rows ? text : CellBlockToText(whole);
}

bool PastesSeveralCells() {
    const QString text = PastedText();
    return text.contains('\t') || text.trimmed().contains('\n') ||
           text != QApplication::clipboard()->text();
}
