#include "EditCommands.h"
#include "DocView.h"
#include <QApplication>
#include <QClipboard>
#include <QLineEdit>
#include <QPlainTextEdit>

namespace ostrel {
namespace {

IEditTarget* TargetAround(QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (auto* target = dynamic_cast<IEditTarget*>(widget)) return target;
    return nullptr;
}

template <typename Box> void EditText(Box& box, EditCommand command) {
    command == EditCommand::Cut ? box.cut() : command == EditCommand::Copy ? box.copy() : box.paste();
}

} // namespace

bool CanEdit(QWidget* focused, EditCommand command) {
    const auto ofText = [command](bool selected) {
        return command == EditCommand::Paste ? !QApplication::clipboard()->text().isEmpty() : selected;
    };
    if (const auto* line = qobject_cast<QLineEdit*>(focused)) return ofText(line->hasSelectedText());
    if (const auto* area = qobject_cast<QPlainTextEdit*>(focused)) return ofText(area->textCursor().hasSelection());
    const IEditTarget* target = TargetAround(focused);
    return target && (command == EditCommand::Cut    ? target->CanCut()
                      : command == EditCommand::Copy ? target->CanCopy()
                                                     : target->CanPaste());
}

void Edit(QWidget* focused, EditCommand command) {
    if (auto* line = qobject_cast<QLineEdit*>(focused)) return EditText(*line, command);
    if (auto* area = qobject_cast<QPlainTextEdit*>(focused)) return EditText(*area, command);
    if (IEditTarget* target = TargetAround(focused))
        command == EditCommand::Cut    ? target->OnEditCut()
        : command == EditCommand::Copy ? target->OnEditCopy()
                                       : target->OnEditPaste();
}

bool IsBeingTypedIn(const QWidget* focused) {
    const auto* line = qobject_cast<const QLineEdit*>(focused);
    const auto* area = qobject_cast<const QPlainTextEdit*>(focused);
    return (line && line->isModified()) || (area && area->document()->isModified());
}

} // namespace ostrel
