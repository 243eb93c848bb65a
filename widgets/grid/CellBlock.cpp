#include "CellBlock.h"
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

CellBlock TextToCellBlock(const QString& text) {
    static const QRegularExpression kCell(R"re((?:"((?:[^"]|"")*)"|([^\t\n]*))(\t|\n|\z))re");
    const QString block = QString(text).remove('\r');
    CellBlock rows{{}};
    for (qsizetype at = 0;;) {
        const auto cell = kCell.match(block, at, QRegularExpression::NormalMatch,
                                      QRegularExpression::AnchorAtOffsetMatchOption);
        rows.back() << (cell.hasCaptured(1) ? cell.captured(1).replace("\"\"", "\"")
                                            : cell.captured(2));
        at = cell.capturedEnd();
        if (cell.captured(3).isEmpty()) break;
        if (cell.captured(3) == "\n") rows << QStringList();
    }
    const bool endsWithBreak = rows.size() > 1 && rows.back() == QStringList{QString()};
    if (endsWithBreak) rows.removeLast();
    return rows;
}
