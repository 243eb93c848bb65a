#pragma once
#include "ReportLayout.h"
#include <map>
#include <QFont>
#include <QImage>

class QPainter;

// Rows of texts, as they are to be printed. A row may have fewer cells than there are columns, or
// more.
struct ReportSource {
    QStringList columns;
    std::vector<QStringList> rows;

    // the rows of a query
    template <typename Row> static ReportSource Of(const std::vector<Row>& queried) {
        ReportSource source;
        for (const Row& row : queried) {
            QStringList& texts = source.rows.emplace_back();
            for (int i = 0; i < row.Count(); ++i) texts << QString::fromStdString(row.Text(i));
            for (int i = static_cast<int>(source.columns.size()); i < row.Count(); ++i)
                source.columns << QString::fromStdString(row.Name(i));
        }
        return source;
    }
};

// Variables and sources go by their names to the letter; columns without regard to case. What is
// missing prints empty.
struct ReportData {
    std::map<QString, QString> variables{};
    std::map<QString, ReportSource> sources{};
};

// One page, laid out. It draws the same on the screen and on any printer.
struct ReportPage {
    struct Text {
        QRectF box;
        QString text; // one line
        QFont font;
        Qt::Alignment alignment;
        QColor ink;
    };
    struct Box {
        QRectF box;
        QColor fill;
        bool frame;
    };
    struct Picture {
        QRectF box;
        QImage image;
    };

    QSizeF size;
    std::vector<Box> boxes{};
    std::vector<Text> texts{};
    std::vector<Picture> pictures{};
};

// The pages of a banded report, of one or several parts.
class ReportRun {
public:
    // one more part, from a new page on
    void Prepare(const ReportLayout& layout, const ReportData& data);

    int PageCount() const { return static_cast<int>(pages.size()); }
    QSizeF PageSize(int page) const { return pages.at(page - 1).size; } // pages count from 1
    // as large as fits the sheet
    void PaintPage(QPainter& painter, int page, const QRectF& sheet) const;
    QString PageText(int page) const; // as it is read: tabs between the texts of a line

private:
    QString Finished(const QString& text) const;

    std::vector<ReportPage> pages;
};
