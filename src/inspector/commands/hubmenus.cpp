/*
 * Fills the submenus for labels and for opening files with a chosen application.
 */
#include "inspector/commands/hubcommands.h"

#include "catalog/items/vextalitem.h"
#include "controls/commands/itemmenus.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemfiles.h"
#include "platform/desktop/applications.h"

#include <QMenu>

static QIcon iconOf(const platform::Application &application)
{
    // An icon is given either as an absolute path or as a name in the icon theme.
    return application.icon.startsWith('/') ? QIcon(application.icon) : QIcon::fromTheme(application.icon);
}

void fillLabelMenu(QMenu *menu, const ItemList &items)
{
    fillWithVariants(menu, *itemCommandNamed("setLabel"), {items, {}});
    // The variants start with 0, which is "None", so the action at 1 is the first real label, and
    // the line goes above it.
    menu->insertSeparator(menu->actions().at(1)); // below "None"
}

void fillOpenWithMenu(QMenu *menu, const ItemList &items)
{
    emptyMenu(menu);
    const auto first =
        std::ranges::find_if(items, [](const ItemRef &item) { return VXWorkspace::canOpen(*item); });
    if (first != items.end()) {
        // The first item that can be opened decides which applications are listed, but the one
        // chosen gets all items. The entries hold copies of both, because they run after this
        // function has returned.
        for (const platform::Application &application :
            platform::applicationsFor((*first)->realCatItem()->fileName())) {
            addNamedEntry(*menu, application.name, [=] {
                VXWorkspace::openFiles(items, application);
            })->setIcon(iconOf(application));
        }
    }
    menu->addSeparator();
    addItemEntry(menu, Text::MenuOtherApplication(), [=] {
        VXWorkspace::openFilesWithSelectApp(items);
    })->setEnabled(first != items.end());
}
