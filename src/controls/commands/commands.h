#pragma once

#include <QIcon>
#include <QString>
#include <functional>

class QAction;
class QKeyEvent;
class QMenu;
class QObject;

// What a command looks like at this moment.
struct CommandState {
    bool enabled = true;
    bool checked = false;
    QString title = {}; // null: the one of its menu item
    QIcon icon = {};
};

// Commands are known by name ("viewAsIcons"), so that menus, buttons and scripts reach them without knowing
// who carries them out. The one that answers is the nearest that offers the name: the widget that has the
// focus, its parents up to the window in front, and last the objects that are no widgets. A text field that
// has the focus answers "cut", "copy", "paste", "delete", "selectAll", "undo" and "redo" by itself, the last
// two only while its text has something to undo. Where one command has variants, such as the labels, `tag`
// tells them apart. Main thread only.
namespace Commands {
using Run = std::function<void(int tag)>;
using Validate = std::function<CommandState(int tag)>;

// The offer ends with its owner. Without `validate` the command is always enabled.
void offer(QObject *owner, const QString &name, Run run, Validate validate = {});
void offer(
    QObject *owner, const QString &name, std::function<void()> run, std::function<bool()> isEnabled = {});

bool isOffered(const QString &name); // by anybody, wherever the focus is
CommandState state(const QString &name, int tag = 0); // disabled when nobody answers
bool run(const QString &name, int tag = 0); // false when it is disabled
// Fields would take the keys for Undo and Redo also when nothing was typed. Then the menu is to have them.
bool fieldLeavesKeyAlone(const QKeyEvent &key);

// A menu item for the command. It is grey only while its menu is open, since the shortcut of a disabled item
// would be dead; the command is validated again when it fires.
QAction *addTo(QMenu *menu, const QString &title, const QString &name, int tag = 0);
}
