/*
 * Builds the context menus and the Tools menu from the list in itemCommands(), in the order of
 * that list. Both kinds use menuAt() to find the right submenu and to separate its groups. Context
 * menu entries keep a copy of the request and run from a timer after the click, while entries for
 * the menu bar are handed to Commands::addTo(). Submenus of a context menu are filled only when
 * they are about to open.
 */
#include "controls/commands/itemmenus.h"

#include "controls/commands/commandicons.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/base/undo.h"
#include "core/text/safetexts.h"

#include <QCoreApplication>
#include <QMenu>
#include <QTimer>

namespace {
// Commands that name the same submenu share it: the first one creates it, and later ones find it
// by its title.
QMenu *submenuTitled(QMenu *menu, const QString &title)
{
    for (const QAction *entry : menu->actions()) {
        if (entry->menu() && entry->text() == title)
            return entry->menu();
    }
    return menu->addMenu(title);
}

// The menu that gets the next entry.
QMenu *menuAt(QMenu *menu, const MenuPlace &place)
{
    constexpr auto lastGroup = "lastGroup";
    if (!place.submenu)
        return menu;
    QMenu *submenu = submenuTitled(menu, place.submenu());
    // The group of the latest entry is kept as a property of the submenu, so it lasts from one
    // call to the next. Groups 1, 1, 2 get one separator, before the third entry. The comparison
    // has to come before the property is overwritten.
    if (!submenu->isEmpty() && submenu->property(lastGroup) != place.group)
        submenu->addSeparator();
    submenu->setProperty(lastGroup, place.group);
    return submenu;
}

void addCommand(QMenu *menu, const ItemCommand &command, const ItemRequest &request)
{
    const CommandState state = command.state(request);
    // A title from the state can contain any text, so its ampersands are doubled: "R&B" would
    // otherwise lose the "&" and underline the B. The command's own title keeps its shortcut
    // letter.
    const QString title = state.title.isNull() ? command.title() : QString(state.title).replace("&", "&&");
    // The state is asked again when the entry runs, because it may have changed since the menu was
    // built.
    QAction *action = addItemEntry(menu, title, [&command, request] {
        if (command.state(request).enabled)
            command.run(request);
    });
    action->setObjectName(command.name);
    action->setData(request.tag);
    action->setIcon(state.icon.isNull() ? iconOfCommand(command.name) : state.icon);
    action->setEnabled(state.enabled);
    action->setCheckable(state.checked);
    action->setChecked(state.checked);
}

// Asks only for the state of the whole command now. The states of the variants are asked when the
// submenu opens.
void addSubmenu(QMenu *menu, const ItemCommand &command, const ItemRequest &request)
{
    QMenu *submenu = menu->addMenu(command.title().remove("..."));
    submenu->menuAction()->setObjectName(command.name);
    submenu->setEnabled(command.state(request).enabled);
    QObject::connect(submenu, &QMenu::aboutToShow, submenu, [=] {
        if (command.fillSubmenu)
            command.fillSubmenu(submenu, request.items);
        else
            fillWithVariants(submenu, command, request);
    });
}
}

void emptyMenu(QMenu *menu)
{
    menu->clear();
    // clear() removes the entries of submenus but not the submenus themselves, which are children
    // of the menu. Without this line, they would pile up each time the menu is filled.
    qDeleteAll(menu->findChildren<QMenu *>(Qt::FindDirectChildrenOnly));
}

// The menu may be deleted while a command asks a question, and Qt would then write to the deleted menu. So
// the command runs later.
QAction *addItemEntry(QMenu *menu, const QString &title, std::function<void()> run)
{
    return menu->addAction(title, menu, [run] {
        // Belongs to the application and not to the menu, so it still fires if the menu is deleted
        // first.
        auto *waiting = new QTimer(qApp);
        Notifications::center().observe(Notify::CatalogUpdated, waiting, [waiting] {
            waiting->stop(); // the entry's items may have moved
            waiting->deleteLater();
        });
        waiting->setSingleShot(true);
        waiting->callOnTimeout([waiting, run] {
            // The command may cause a catalog update itself, so the timer stops listening before
            // the command runs.
            Notifications::center().remove(waiting);
            {
                const UndoScope step; // a new step, since the click on the entry is over
                run();
            }
            waiting->deleteLater();
        });
        waiting->start(0);
    });
}

QAction *addNamedEntry(QMenu &menu, const QString &title, std::function<void()> run)
{
    constexpr int widestEntry = 480;
    // In menus, a tab separates the title from the shortcut.
    QString shown = shownName(title).replace('\t', ' ');
    // Shortened before the ampersands are doubled, so that the width is that of the visible text
    // and no pair is cut in half.
    shown = menu.fontMetrics().elidedText(shown, Qt::ElideMiddle, widestEntry);
    return addItemEntry(&menu, shown.replace("&", "&&"), std::move(run));
}

void fillContextMenu(QMenu *menu, const ItemRequest &request)
{
    emptyMenu(menu);
    std::optional<MenuPart> part;
    for (const ItemCommand &command : itemCommands()) {
        if (!command.applies(request))
            continue;
        // For the first command, `part` is still empty and value_or() returns the command's own
        // part, so no separator comes first. After that, a change of part adds one. Commands that
        // don't apply were skipped above and can't cause a separator.
        if (std::exchange(part, command.place.part).value_or(command.place.part) != command.place.part)
            menu->addSeparator();
        if (command.fillSubmenu || command.variants)
            addSubmenu(menuAt(menu, command.place), command, request);
        else
            addCommand(menuAt(menu, command.place), command, request);
    }
    // After an update, the items in the entries may have moved or be gone. The observer is deleted with the
    // entries.
    if (QAction *first = menu->actions().value(0))
        Notifications::center().observe(Notify::CatalogUpdated, first, [menu] { menu->close(); });
}

void fillWithVariants(QMenu *menu, const ItemCommand &command, const ItemRequest &request)
{
    emptyMenu(menu);
    // The tag replaces the one in the request. With first = 1 and a last tag of 3, there are three
    // entries; if the last tag is below the first, the menu stays empty.
    for (int tag = command.variants.first, last = command.variants.lastNow(); tag <= last; ++tag)
        addCommand(menu, command, {request.items, request.window, tag});
}

// Adds to what the menu already contains, so calling it twice would add the commands twice.
void addToolCommands(QMenu *menu)
{
    for (const ItemCommand &command : itemCommands()) {
        if (command.place.part != MenuPart::Tools)
            continue;
        QMenu *place = menuAt(menu, command.place);
        if (command.variants)
            addVariantsMenu(place, command.title(), command.name, command.variants);
        else
            Commands::addTo(place, command.title(), command.name)
                ->setShortcut(QKeySequence(command.shortcut));
    }
}

void addVariantsMenu(QMenu *menu, const QString &title, const QString &command, Variants variants)
{
    QMenu *submenu = menu->addMenu(title);
    const auto fill = [=] {
        emptyMenu(submenu);
        for (int tag = variants.first, last = variants.lastNow(); tag <= last; ++tag)
            Commands::addTo(submenu, QString::number(tag), command, tag);
        submenu->setEnabled(!submenu->isEmpty());
    };
    // If the number of variants can change, the submenu is refilled whenever its parent menu
    // opens. Its own aboutToShow wouldn't do: an empty submenu is disabled, so it could never open
    // to fill itself again.
    if (variants.countNow)
        QObject::connect(menu, &QMenu::aboutToShow, submenu, fill);
    else
        fill();
}
