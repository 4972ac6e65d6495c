#pragma once

#include "core/text/textid.h"

#include <QList>
#include <functional>

class KVColorButton;
class QAbstractItemView;
class QAction;
class QWidget;

// Creates the buttons "+" and "-" below a list. The second button removes the selected rows, and so does the
// Delete key while the list has the focus.
struct ListButton {
    TextID name;
    std::function<void()> run;
};
QList<QWidget *> addAndRemoveButtons(
    QAbstractItemView *list, const ListButton &add, const ListButton &remove);

// A button that runs the command and is enabled while the command is.
KVColorButton *buttonFor(QAction *command, const QString &image);
