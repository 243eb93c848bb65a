#include "EditCommands.h"
#include "CellBlock.h"
#include "DocView.h"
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
    switch (command) {
    case EditCommand::Cut: return box.cut();
    case EditCommand::Copy: return box.copy();
    case EditCommand::Paste: return box.paste();
    }
}

} // namespace

bool CanEdit(QWidget* focused, EditCommand command) {
    const auto ofText = [command](bool selected) {
        return command == EditCommand::Paste ? HasTextToPaste() : selected;
    };
    if (const auto* line = qobject_cast<QLineEdit*>(focused))
        return ofText(line->hasSelectedText());
    if (const auto* area = qobject_cast<QPlainTextEdit*>(focused))
        return ofText(area->textCursor().hasSelection());
    const IEditTarget* target = TargetAround(focused);
    if (!target) return false;
    switch (command) {
    case EditCommand::Cut: return target->CanCut();
    case EditCommand::Copy: return target->CanCopy();
    case EditCommand::Paste: return target->CanPaste();
    }
    return false;
}

void Edit(QWidget* focused, EditCommand command) {
    if (auto* line = qobject_cast<QLineEdit*>(focused)) return EditText(*line, command);
    if (auto* area = qobject_cast<QPlainTextEdit*>(focused)) return EditText(*area, command);
    IEditTarget* target = TargetAround(focused);
    if (!target) return;
    switch (command) {
    case EditCommand::Cut: return target->OnEditCut();
    case EditCommand::Copy: return target->OnEditCopy();
    case EditCommand::Paste: return target->OnEditPaste();
    }
}

bool IsBeingTypedIn(const QWidget* focused) {
    const auto* line = qobject_cast<const QLineEdit*>(focused);
    const auto* area = qobject_cast<const QPlainTextEdit*>(focused);
    return (line && line->isModified()) || (area && area->document()->isModified());
}

} // namespace ostrel
