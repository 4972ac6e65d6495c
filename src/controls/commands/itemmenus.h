#pragma once

#include "controls/commands/itemcommands.h"

// Menus of item commands. Those that are filled are emptied first, and their entries act on the items of the
// request, whatever is selected by then.
void fillContextMenu(QMenu *menu, const ItemRequest &request);
void fillWithVariants(QMenu *menu, const ItemCommand &command, const ItemRequest &request);

// For a row's own `fillSubmenu`. The entry runs when Qt is done with the menu, and not after an update.
void emptyMenu(QMenu *menu);
QAction *addItemEntry(QMenu *menu, const QString &title, std::function<void()> run);
// The same with a name or value in its title, which stands there as it is; of a long one only both ends.
QAction *addNamedEntry(QMenu &menu, const QString &title, std::function<void()> run);

// For the menu bar, whose entries act on the selection of the window in front.
void addToolCommands(QMenu *menu); // the rows of MenuPart::Tools
void addVariantsMenu(QMenu *menu, const QString &title, const QString &command, Variants variants);
