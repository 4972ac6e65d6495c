/*
 * Turns a key press into a call of the function that a view has set for it. The result tells the
 * caller whether the key was used, so an empty function leaves the key to the widget.
 */
#include "controls/commands/itemkeys.h"

#include "controls/look/itempainting.h"

#include <QKeyEvent>

// Passed by value, so that the function still exists if it deletes its widget.
template <typename... Arguments>
static bool run(std::function<void(Arguments...)> command, Arguments... arguments)
{
    if (command)
        command(arguments...);
    return bool(command);
}

bool ItemKeyCommands::handleKey(const QKeyEvent &event) const
{
    const bool shift = event.modifiers() & Qt::ShiftModifier;
    switch (event.key()) {
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
        // Qt can report Shift+Tab as Key_Backtab, so either form counts as going backward.
        return run(tabKeyPressed, shift || event.key() == Qt::Key_Backtab);
    case Qt::Key_Space:
        return run(toggleQuickLook);
    case Qt::Key_Plus:
        return run(showTavQuickLook);
    case Qt::Key_Delete:
        return run(shift ? deleteSelectedItemsANDOriginalFiles : deleteSelectedItems);
    case Qt::Key_Backspace:
        return run(deleteSelectedItems);
    case Qt::Key_Down:
        return (event.modifiers() & Qt::ControlModifier) && run(openItems);
    default:
        const int digit = event.key() - Qt::Key_0;
        // Key_3 gives 3. Keys before Key_0 give negative numbers and letters give large ones, so
        // neither reaches changeRating.
        return digit >= 0 && digit <= maximumRating && changeRating && changeRating(digit);
    }
}
