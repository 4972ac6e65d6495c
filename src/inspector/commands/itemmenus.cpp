/*
 * Fills the context menu, the label menu and the "open with" menu for a set of items. Each fill
 * first empties the menu, so the same menu can be filled again and again. A chosen entry doesn't
 * run its command directly but through a timer, after the menu has finished. Entries hold items by
 * ID, so a catalog update closes the context menu and stops commands that still wait.
 */
#include "inspector/commands/itemcommands.h"

#include "catalog/items/vextalitem.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/itemfiles.h"
#include "platform/applications.h"

#include <QCoreApplication>
#include <QMenu>
#include <QTimer>

namespace {
constexpr int lastLabel = 15;

QString escaped(QString title)
{
    // Qt takes a single ampersand as the mark of a shortcut key. "R&D" becomes "R&&D" and is shown
    // as "R&D".
    return title.replace("&", "&&");
}

void empty(QMenu *menu)
{
    menu->clear();
    // clear() leaves the submenus alive as children of the menu, so without this they would pile
    // up with each fill. Deeper menus are deleted along with their parents.
    qDeleteAll(menu->findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
}

// It runs when Qt is done with the menu. While a command asks a question, its menu may be deleted, and Qt
// would go on to write to that.
QAction *addEntry(QMenu *menu, const QString &title, std::function<void()> run)
{
    return menu->addAction(title, menu, [run] {
        // Belongs to the application and not to the menu, so it survives if the menu is deleted
        // before it fires.
        auto *waiting = new QTimer(qApp);
        Notifications::center().observe(Notify::CatalogUpdated, waiting, [waiting](const std::any &) {
            waiting->stop(); // the IDs that it holds are those of other items now
            waiting->deleteLater();
        });
        waiting->setSingleShot(true);
        waiting->callOnTimeout([waiting, run] {
            // The observer goes before the command runs, so an update caused by the command itself
            // no longer reaches this timer.
            Notifications::center().remove(waiting);
            run();
            waiting->deleteLater();
        });
        waiting->start(0);
    });
}

void addCommand(QMenu *menu, const ItemCommand &command, const ItemRequest &request)
{
    const CommandState state = command.state(request);
    const QString title = state.title.isNull() ? command.title() : escaped(state.title);
    // Holds the command by reference, so commands must outlive the menu, but copies the request.
    // The state is asked for again when it runs, since it may have changed since the menu was
    // filled.
    QAction *action = addEntry(menu, title, [&command, request] {
        if (command.state(request).enabled)
            command.run(request);
    });
    action->setObjectName(command.name);
    action->setData(request.tag);
    action->setIcon(state.icon);
    action->setEnabled(state.enabled);
    // Only checked entries are checkable, so the others show no empty check box.
    action->setCheckable(state.checked);
    action->setChecked(state.checked);
}

void addSubmenu(QMenu *menu, const ItemCommand &command, const ItemRequest &request)
{
    QMenu *submenu = menu->addMenu(command.title().remove("..."));
    submenu->menuAction()->setObjectName(command.name);
    submenu->setEnabled(command.state(request).enabled);
    // The submenu is filled each time it is about to show, which saves the work if nobody opens
    // it. The function that fills it has to empty it first.
    QObject::connect(
        submenu, &QMenu::aboutToShow, submenu, [=] { command.fillSubmenu(submenu, request.items); });
}

QIcon iconOf(const platform::Application &application)
{
    // An icon that starts with a slash is the path of an image; otherwise it is a name in the icon
    // theme.
    return application.icon.startsWith('/') ? QIcon(application.icon) : QIcon::fromTheme(application.icon);
}
}

void fillContextMenu(QMenu *menu, const ItemRequest &request)
{
    empty(menu);
    std::optional<int> group;
    for (const ItemCommand &command : itemCommands()) {
        if (!command.applies(request))
            continue;
        // Compares with the group of the last command that was added. For the first there is none,
        // so no separator lands on top. Groups 1, 1, 2 get one separator, before the third.
        if (std::exchange(group, command.group).value_or(command.group) != command.group)
            menu->addSeparator();
        if (command.fillSubmenu)
            addSubmenu(menu, command, request);
        else
            addCommand(menu, command, request);
    }
    // After an update the IDs that its entries hold are those of other items. The observer goes with them.
    if (QAction *first = menu->actions().value(0))
        Notifications::center().observe(
            Notify::CatalogUpdated, first, [menu](const std::any &) { menu->close(); });
}

void fillLabelMenu(QMenu *menu, const ItemList &items)
{
    empty(menu);
    for (int label = 0; label <= lastLabel; ++label) {
        addCommand(menu, *itemCommandNamed("setLabel"), {items, {}, label});
        if (label == 0)
            menu->addSeparator();
    }
}

void fillOpenWithMenu(QMenu *menu, const ItemList &items)
{
    empty(menu);
    // One item that can be opened is enough. Its file name alone decides which applications are
    // listed, and openFiles later leaves out the items that can't be opened.
    const auto first =
        std::ranges::find_if(items, [](const ItemRef &item) { return VXWorkspace::canOpen(*item); });
    if (first != items.end()) {
        for (const platform::Application &application :
            platform::applicationsFor((*first)->realCatItem()->fileName())) {
            addEntry(menu, escaped(application.name), [=] {
                VXWorkspace::openFiles(items, application);
            })->setIcon(iconOf(application));
        }
    }
    menu->addSeparator();
    addEntry(menu, Text::MenuOtherApplication(), [=] {
        VXWorkspace::openFilesWithSelectApp(items);
    })->setEnabled(first != items.end());
}
