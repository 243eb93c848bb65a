#pragma once
#include "CommonExceptionsUnit.h"
#include "Controls.h"
#include "TripFixture.h"
#include <QtTest>
#include <QtWidgets>

namespace harbek {

inline void Pick(QComboBox* list, const QString& text) {
    list->setCurrentIndex(list->findText(text));
    ASSERT_GE(list->currentIndex(), 0) << text.toStdString();
    Q_EMIT list->activated(list->currentIndex());
}

// Toggles a box, or types into a cell.
inline void Edit(SqlGrid* grid, int row, int column, const QString& typed = " ") {
    grid->setCurrentIndex(grid->model()->index(row, column));
    if (typed == " ") return QTest::keyClick(grid, Qt::Key_Space);
    if (!grid->indexWidget(grid->currentIndex())) grid->edit(grid->currentIndex());
    if (auto* editor = qobject_cast<QLineEdit*>(grid->indexWidget(grid->currentIndex())))
        editor->setText(typed);
    grid->PostEdit();
}

inline std::string RowText(const SqlGrid* grid, int row) {
    QStringList cells;
    for (int column = 0; column < grid->model()->columnCount(); ++column)
        cells << grid->CellText(row, column);
    return cells.join('|').toStdString();
}

// Works in the next modal window, and closes it if the work has not.
template <typename Form> void InNext(std::function<void(Form&)> work) {
    QTimer::singleShot(0, [work] {
        auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!dialog) return InNext<Form>(work);
        auto* form = dynamic_cast<Form*>(dialog);
        form ? work(*form)
             : void(ADD_FAILURE() << "another window: " << dialog->windowTitle().toStdString());
        if (dialog->isVisible()) dialog->done(QDialog::Rejected);
    });
}

} // namespace harbek
