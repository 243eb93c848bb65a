#include "CellBlock.h"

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

bool HasSeveralCells(const QString& text) {
    return text.contains('\t') || text.trimmed().contains('\n');
}
