#pragma once

#include <QString>
#include <functional>

class QAction;
class QMenu;

// Adds an entry to a menu of which only one entry can be checked. The title may be a text that people typed,
// so it has no shortcut letter.
QAction *addChoice(QMenu *menu, const QString &title, bool isChosen, std::function<void()> choose);
