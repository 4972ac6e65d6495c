#pragma once

#include "core/text/textid.h"

#include <QList>
#include <functional>

class KVColorButton;
class QAbstractItemView;
class QAction;
class QWidget;

// The buttons "+" and "-" below a list. The second one, and Delete while the list has the focus, act on what
// is selected there.
struct ListButton {
    TextID name;
    std::function<void()> run;
};
QList<QWidget *> addAndRemoveButtons(
    QAbstractItemView *list, const ListButton &add, const ListButton &remove);

// Runs the command, and is enabled while that is.
KVColorButton *buttonFor(QAction *command, const QString &image);
