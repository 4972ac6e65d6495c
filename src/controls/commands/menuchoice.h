#pragma once

#include <QString>
#include <functional>

class QAction;
class QMenu;

// Adds one of a menu's entries that exclude each other. The title may be people's own text: it has no
// shortcut.
QAction *addChoice(QMenu *menu, const QString &title, bool isChosen, std::function<void()> choose);
