#pragma once

#include "controls/commands/itemcommands.h"

// Menus of commands on items. The functions that fill a menu empty it first. Its entries act on the items in
// the request, even if the selection changes before people choose one.
void fillContextMenu(QMenu *menu, const ItemRequest &request);
void fillWithVariants(QMenu *menu, const ItemCommand &command, const ItemRequest &request);

// For an ItemCommand's `fillSubmenu`. The entry's function runs after Qt has finished with the menu, because
// the function may delete the menu. If an update gives items new IDs before that, it doesn't run.
void emptyMenu(QMenu *menu);
QAction *addItemEntry(QMenu *menu, const QString &title, std::function<void()> run);
// The same for a title that contains a name or value. It is shown as it is, without shortcut letters, and
// shortened in the middle if it's long.
QAction *addNamedEntry(QMenu &menu, const QString &title, std::function<void()> run);

// For the menu bar. These entries act on the selection of the active window.
void addToolCommands(QMenu *menu); // adds the commands of MenuPart::Tools
void addVariantsMenu(QMenu *menu, const QString &title, const QString &command, Variants variants);
