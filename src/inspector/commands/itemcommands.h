#pragma once

#include "core/text/textid.h"
#include "inspector/commands/vextaldelegate.h"

#include <QPointer>
#include <QWidget>
#include <span>

// A window in which commands on items are given.
struct ItemWindow {
    QPointer<QWidget> widget; // null: gone, or none
    VextalWindowControllerProtocol *controller = nullptr;
    ItemWindowCalls calls;
};

// One command as it is given.
struct ItemRequest {
    ItemList items;
    ItemWindow window;
    int tag = 0;
};

struct ItemCommand {
    const char *name;
    TextID title;
    int group; // of the context menu
    bool (*applies)(const ItemRequest &); // else no context menu has it
    bool (*isPossible)(const ItemRequest &); // null: whenever it applies
    void (*run)(const ItemRequest &);
    void (*describe)(
        const ItemRequest &, CommandState &) = nullptr; // where it has more to say than yes or no
    void (*fillSubmenu)(QMenu *, const ItemList &) = nullptr; // what stands in its place in the context menu

    CommandState state(const ItemRequest &request) const;
};

std::span<const ItemCommand> itemCommands(); // in the order of the context menu
const ItemCommand *itemCommandNamed(const QString &name); // null when there is none

void fillContextMenu(QMenu *menu, const ItemRequest &request);
void fillLabelMenu(QMenu *menu, const ItemList &items);
void fillOpenWithMenu(QMenu *menu, const ItemList &items);
