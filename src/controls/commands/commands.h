#pragma once

#include <QIcon>
#include <QString>
#include <functional>

class QAction;
class QKeyEvent;
class QMenu;
class QObject;

// How a command looks in a menu or on a button right now.
struct CommandState {
    bool enabled = true;
    bool checked = false;
    QString title = {}; // null to keep the menu item's title
    QIcon icon = {};
};

// Menus, buttons and scripts run commands by name ("viewAsIcons") and need not know which object carries them
// out. Commands looks for an object that offers the name: first the widget that has the focus, then its
// parents up to the active window, and last the objects that aren't widgets. A text field that has the focus
// handles "cut", "copy", "paste", "delete", "selectAll", "undo" and "redo" itself, but the last two only
// while there is something to undo in its text. If a command has variants, such as the labels, `tag` tells
// which one is meant. Main thread only.
namespace Commands {
using Run = std::function<void(int tag)>;
using Validate = std::function<CommandState(int tag)>;

// The offer ends when the owner is deleted. Without `validate` the command is always enabled.
void offer(QObject *owner, const QString &name, Run run, Validate validate = {});
void offer(
    QObject *owner, const QString &name, std::function<void()> run, std::function<bool()> isEnabled = {});

bool isOffered(const QString &name); // by any object, wherever the focus is
CommandState state(const QString &name, int tag = 0); // disabled if no object offers it
bool run(const QString &name, int tag = 0); // false if it is disabled
CommandState stateOfUndo(); // with the name of the step
CommandState stateOfRedo();
// Text fields take the keys for Undo and Redo even if nothing was typed, and those of some other commands.
// Returns true if the menu should get the key instead.
bool fieldLeavesKeyAlone(const QKeyEvent &key);

// Adds a menu item for the command. It is grayed out only while the menu is open, since shortcuts of disabled
// items don't work. The command is validated again when people choose it.
QAction *addTo(QMenu *menu, const QString &title, const QString &name, int tag = 0);
}
