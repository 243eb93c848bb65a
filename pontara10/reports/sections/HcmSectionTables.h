#pragma once
#include "PonReportUnit.h"
#include "ResultRow.h"

// What the HCM sections share: the way from an analysis's rows to a report's.

template <class Column> using TableRows = std::vector<TableRow<Column>>;

template <class Column> void Append(TableRows<Column>& rows, const TableRows<Column>& more) {
    rows.insert(rows.end(), more.begin(), more.end());
}

// The rows have cells only in some columns, besides their own conditions.
template <class Column>
TableRows<Column> FilledWhen(std::type_identity_t<bool (*)(const Column&)> applies,
                             TableRows<Column> rows) {
    for (TableRow<Column>& row : rows)
        row.filledWhen = [=, also = row.filledWhen](const Column& c) {
            return applies(c) && (!also || also(c));
        };
    return rows;
}

// `subjectOf` gives what the results are about in a column, or a pointer to it; null leaves the
// cell empty.
template <class Column, class Subject, class SubjectOf>
TableRows<Column> PrintedRows(const ResultRows<Subject>& results, SubjectOf subjectOf,
                              TLineFormat firstFormat = lfNone) {
    TableRows<Column> rows;
    for (const ResultRow<Subject>& result : results) {
        if (!result.format.printed) continue;
        rows.push_back({result.format.ReportLabel(), [result, subjectOf](Column& column) {
                            const auto& subject = subjectOf(column);
                            if constexpr (std::is_pointer_v<std::remove_cvref_t<decltype(subject)>>)
                                return subject ? result.format.Printed(result.figure(*subject))
                                               : std::string();
                            else
                                return result.format.Printed(result.figure(subject));
                        }});
    }
    rows.front().format = firstFormat;
    return rows;
}

// An empty column after the labels, for those that are longer than their own.
template <class Column> TableRows<Column> WithWideLabels(TableRows<Column> rows) {
    for (TableRow<Column>& row : rows) row.label += ColumnEnds(1);
    return rows;
}

// A row whose one figure stands in the first column.
inline TableRow<MovementColumn> TotalRow(std::string label, std::string figure,
                                         const std::vector<MovementColumn>& columns) {
    return {std::move(label), [figure](MovementColumn&) { return figure; },
            [&columns](const MovementColumn& column) { return &column == columns.data(); }};
}

inline TableRow<MovementColumn> LaneConfigurationRow() {
    return {.label = "Lane Configurations", .cell = &MovementColumn::Lanes, .lanePictures = true};
}

inline void BeginHcmSection(TReportWriter& writer, const TCNode& node, const std::string& title) {
    writer.BeginSection(node, title);
    writer.FPrintContext->StdTabs();
}

// In place of the tables of a section that has begun.
inline void RenderRefusal(TReportWriter& writer, const std::string& reason) {
    writer.FReportImage.NoColumnHeader();
    writer.FReportImage.AddLine(reason);
    writer.Render();
}
