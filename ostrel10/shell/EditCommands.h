#pragma once

class QWidget;

// The Edit menu's clipboard commands go to whatever has the focus: a text box, or a control that is
// an IEditTarget.
namespace ostrel {

enum class EditCommand { Cut, Copy, Paste };

bool CanEdit(QWidget* focused, EditCommand command);
void Edit(QWidget* focused, EditCommand command);
bool IsBeingTypedIn(const QWidget* focused); // a text box whose changes are not stored yet

} // namespace ostrel
