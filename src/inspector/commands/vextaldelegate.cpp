/*
 * Carries out what views ask for on items: commands, menus, labels, deletion, Quick Look, drags
 * and drops. The shared object keeps the attached windows and the Quick Look panel, and hands the
 * work itself to functions for each task. A command is found by its name and its state is checked
 * before it runs with the given selection and window. A drop is worked out in the same way while
 * the pointer moves and on release, but its work waits for the event loop. Attach a window before
 * passing in its controller, or its commands get an empty window.
 */
#include "inspector/commands/vextaldelegate.h"

#include "catalog/changes/itemchange.h"
#include "catalog/filetrees/filetree.h"
#include "catalog/items/asseen.h"
#include "catalog/items/realitem.h"
#include "catalog/items/vextalitem.h"
#include "catalog/records/geotagtext.h"
#include "controls/commands/itemmenus.h"
#include "controls/commands/itemmimedata.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "core/base/results.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/text/common.texts.h"
#include "core/text/countedtext.h"
#include "editing/panels/quickchanges.h"
#include "inspector/commands/clouddeleting.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/hubcommands.h"
#include "inspector/commands/itemdeleting.h"
#include "inspector/commands/itemdrops.h"
#include "inspector/commands/itemfiles.h"
#include "inspector/commands/librarycommands.h"
#include "inspector/commands/quicklookpanel.h"
#include "inspector/commands/viewsettings.h"
#include "inspector/commands/worddrops.h"
#include "online/windows/clouds/cloudcommands.h"
#include "typing/editeditems.h"

#include <QApplication>

struct VXVextalDelegate::Private {
    const ItemCommandRows ownCommands{hubCommands()};
    QList<ItemWindow> windows;
    QPointer<QuickLookPanel> panel;

    // Finds the attached window of a controller. Closed windows stay in the list until the next
    // attachWindow(), so entries without a widget are skipped. Without a match the result is an
    // empty ItemWindow, so check its calls before using them.
    ItemWindow window(const VextalWindowControllerProtocol *controller) const
    {
        for (const ItemWindow &window : windows) {
            if (window.widget && window.controller == controller)
                return window;
        }
        return {};
    }

    void selectInLibrary(const ItemRef &item) const
    {
        for (const ItemWindow &window : windows) {
            if (window.widget && window.calls.selectInLibrary)
                return window.calls.selectInLibrary(item);
        }
    }
};

// validateDrop() and acceptDrop() both use this, so the action shown under the pointer and the
// work done on release follow the same rules.
static std::optional<Drop> dropFor(const QMimeData &data, const ItemRef &target)
{
    return dropOn(data, target, [](const QString &path, quint32 folder) {
        VXVextalDelegate::sharedDelegate().addExternalCatalogFile(path, folder);
    });
}

VXVextalDelegate &VXVextalDelegate::sharedDelegate()
{
    static VXVextalDelegate hub;
    return hub;
}

VXVextalDelegate::VXVextalDelegate()
    : d(new Private)
{
}

VXVextalDelegate::~VXVextalDelegate() = default;

void VXVextalDelegate::attachWindow(
    QWidget *widget, VextalWindowControllerProtocol *window, ItemWindowCalls calls)
{
    const ItemWindow attached = {widget, window, std::move(calls)};
    // Attaching a widget again replaces its entry, and entries of closed windows go at the same
    // time.
    d->windows.removeIf(
        [widget](const ItemWindow &other) { return !other.widget || other.widget == widget; });
    d->windows.append(attached);
    // Asks for the selection each time a command is run or validated, so it is right even after
    // people have selected other items.
    const auto request = [attached](int tag) {
        return ItemRequest{attached.calls.activeSelection(), attached, tag};
    };
    for (const ItemCommand &command : itemCommands()) {
        // Both lambdas refer to the entry in itemCommands(), so the entries must stay where they
        // are while the window offers them.
        Commands::offer(
            widget, command.name, [&command, request](int tag) { command.run(request(tag)); },
            [&command, request](int tag) { return command.state(request(tag)); });
    }
}

CommandState VXVextalDelegate::validateMenuItem(
    const QString &command, const ItemList &selection, VextalWindowControllerProtocol *window, int tag) const
{
    const ItemCommand *found = itemCommandNamed(command);
    return found ? found->state({selection, d->window(window), tag}) : CommandState{false};
}

bool VXVextalDelegate::runCommand(
    const QString &command, const ItemList &selection, VextalWindowControllerProtocol *window, int tag)
{
    // An unknown command counts as disabled, so the lookup below finds one.
    if (!validateMenuItem(command, selection, window, tag).enabled)
        return false;
    itemCommandNamed(command)->run({selection, d->window(window), tag});
    return true;
}

void VXVextalDelegate::prepareContextMenu(
    QMenu *menu, const ItemList &items, VextalWindowControllerProtocol *window)
{
    fillContextMenu(menu, {items, d->window(window)});
}

void VXVextalDelegate::prepareLabelsInItemMenu(QMenu *menu, const ItemList &items)
{
    fillLabelMenu(menu, items);
}

void VXVextalDelegate::prepareOpenWithItemMenu(QMenu *menu, const ItemList &items)
{
    fillOpenWithMenu(menu, items);
}

bool VXVextalDelegate::canOpenOne(const VextalItem &item)
{
    return VXWorkspace::canOpen(item);
}

bool VXVextalDelegate::selectionHasOnlineCatItem(const ItemList &items)
{
    return std::ranges::any_of(items, [](const ItemRef &item) {
        return item->realToken().theClass == ItemClass::Item && item->isOnlineNow();
    });
}

bool VXVextalDelegate::selectionItemHasGeotag(const ItemList &items)
{
    return items.size() == 1 && items.first()->hasGeotag();
}

QString VXVextalDelegate::itemNumberText(const VextalViewControllerProtocol &view)
{
    const int shown = view.numItemsInView(), all = view.numUnfilteredItems(), selected = view.numSelected();
    // The larger number is counted. With 3 shown of 120 it is 120, and the 3 is added below. If a
    // view shows 8 but reports 5 in all, it is 8 and no second number follows.
    QString text = CountedText{Text::CountOfOneItem, Text::CountOfItems}(qMax(shown, all));
    if (shown < all)
        text = Text::ShownOfCount(shown, text);
    return selected > 0 ? Text::CountAndSelected(text, selected) : text;
}

void VXVextalDelegate::openItems(const ItemList &items)
{
    VXWorkspace::openFiles(items);
}

void VXVextalDelegate::setLabel(int label, const ItemList &items)
{
    // If people are looking at one of the items in Quick Look, they mean that one.
    const ItemRef seen = quickLookIsOpen() ? d->panel->currentItem() : nullptr;
    const bool isAmongThem =
        seen && std::ranges::any_of(items, [&](const ItemRef &item) { return item->sameItem(*seen); });
    ItemList labelled = isAmongThem ? ItemList{seen} : items;
    // Keeps items whose real item has a catalog, catalog folders except one with ID 0, and items
    // of a file tree that allow labels. If none is left, nothing is written.
    labelled.removeIf([](const ItemRef &item) {
        const RealItem real(*item);
        const bool isOfTree = FileTree::of(item->itemClass()) && item->allowsLabel();
        return !real.hasCatalog() && !(real.isCatalogFolder() && real.catID != 0) && !isOfTree;
    });
    ItemChange change;
    change.labelIndex = label;
    if (!labelled.isEmpty())
        writeQuickChange(EditedItems(labelled), change);
}

int VXVextalDelegate::deleteItems(const ItemList &items, bool deleteOriginals)
{
    ItemList liveHits, others;
    // Live search results are kept apart because they are only taken out of the results, whatever
    // deleteOriginals says.
    for (const ItemRef &item : items)
        (item->isRealFinderFoundItem() ? liveHits : others) << item;
    // Items in clouds are handled on their own only if the originals are to go. Otherwise they
    // stay among the others.
    const ItemList inClouds = deleteOriginals ? thoseThat(isInCloud, others) : ItemList();
    if (!inClouds.isEmpty()) {
        others.removeIf([](const ItemRef &item) { return isInCloud(*item); });
        // Remembers the other items as they are before the step for the clouds. If they have
        // changed when it ends, they are left alone.
        const ItemsAsSeen seen = asSeen(others);
        askAndDeleteInClouds(inClouds);
        if (others.isEmpty() && liveHits.isEmpty())
            return Result::Ok;
        if (!seen.stillHold())
            return Result::Failed;
    }
    // With 2 live results and 3 other items, the 3 come first, and if they aren't deleted, the 2
    // stay as well. With live results alone, this step is skipped.
    if ((liveHits.isEmpty() || !others.isEmpty()) && !askAndDeleteItems(others, deleteOriginals))
        return Result::Failed;
    if (!liveHits.isEmpty())
        removeFromFoundItems(liveHits); // the files of live search results are never deleted
    return Result::Ok;
}

void VXVextalDelegate::deleteAndKeepThePlace(
    const VextalWindowControllerProtocol *window, const std::function<void()> &deleteThem)
{
    // Looked up again after the deletion, because the window may be closed in the meantime and a
    // view pointer from before would then be invalid.
    const auto activeView = [&]() -> VextalViewControllerProtocol * { // null if the window was closed
        const ItemWindow attached = d->window(window);
        return attached.calls.activeView ? attached.calls.activeView() : nullptr;
    };
    const VextalViewControllerProtocol *before = activeView();
    // With items 7 to 9 selected this is 7, and after the deletion the former item 10 is found
    // there.
    const int place = before ? before->indexOfFirstSelectedItem() : VextalViewControllerProtocol::noItem;
    deleteThem();
    VextalViewControllerProtocol *view = activeView();
    if (!view || view->numSelected() > 0) // people may have decided to keep them
        return;
    const ItemRef root = view == window->theViewController() ? window->rootItem() : nullptr;
    // The next duplicate may be the last copy, so don't select it.
    if (!root || root->itemClass() != ItemClass::DuplicatesRoot)
        view->selectItemAtIndex(place);
}

void VXVextalDelegate::addExternalCatalogFile(const QString &path, quint32 targetFolder)
{
    addCatalogFile(path, targetFolder, [this](const ItemRef &catalog) { d->selectInLibrary(catalog); });
}

void VXVextalDelegate::toggleQuickLook(const ItemList &items, bool wasSpaceKey, QWidget *view)
{
    if (wasSpaceKey && quickLookIsOpen()) {
        d->panel->close();
        return;
    }
    QWidget *window = view ? view->window() : nullptr;
    const bool isOfOtherWindow = d->panel && d->panel->parentWidget() != window;
    // Without the space bar, only an open panel follows the selection, and a panel of another
    // window follows only if this window is active. So a selection that changes in a background
    // window doesn't take the panel away.
    const bool follows = quickLookIsOpen() && (!isOfOtherWindow || (window && window->isActiveWindow()));
    if (items.isEmpty() || (!wasSpaceKey && !follows))
        return;
    // Passing the flags keeps the panel a window of its own, because setParent() with just a
    // parent would reset them.
    if (isOfOtherWindow) // commands that people choose in the panel go to its window
        d->panel->setParent(window, d->panel->windowFlags());
    // If the panel was deleted along with its window, the QPointer is null and a new panel is made
    // here.
    if (!d->panel)
        d->panel = new QuickLookPanel(window);
    d->panel->showItems(items, view);
}

bool VXVextalDelegate::quickLookIsOpen() const
{
    return d->panel && d->panel->isVisible();
}

QMimeData *VXVextalDelegate::writeItems(const ItemList &items)
{
    ItemList dragged = items;
    dragged.removeIf([](const ItemRef &item) {
        const bool isKept = FileTree::of(item->itemClass()) && item->itemID() != 0;
        return !item->isCatalogItem() && !item->isFoundItem() && !item->isCatalog()
            && !item->isCatalogFolder() && !isKept;
    });
    return dragged.isEmpty() ? nullptr : new ItemMimeData(dragged);
}

Qt::DropActions VXVextalDelegate::dragActions(const QMimeData &data)
{
    const ItemMimeData *dragged = ItemMimeData::of(data);
    // Data that isn't from our own items can only be copied.
    return dragged ? dragged->actions() : Qt::CopyAction;
}

QStringList VXVextalDelegate::dropTypes()
{
    return QStringList{ItemMimeData::itemsType, "text/uri-list", GeotagText::placeType} + typesOfWords();
}

Qt::DropAction VXVextalDelegate::validateDrop(const QMimeData &data, const ItemRef &target) const
{
    const std::optional<Drop> drop = dropFor(data, target);
    return drop ? drop->action : Qt::IgnoreAction;
}

// The drop is handled later, because a question would block the pointer and the program that the drag came
// from. It is still a single step in the Undo history.
bool VXVextalDelegate::acceptDrop(const QMimeData &data, const ItemRef &target)
{
    const std::optional<Drop> drop = dropFor(data, target);
    // The later call gets a copy of run alone, because the drag's data may be gone by then. So run
    // must hold everything that it needs.
    if (drop)
        RunLoop::after(0, qApp, [run = drop->run] {
            const UndoScope step;
            run();
        });
    return drop.has_value();
}

int VXVextalDelegate::getViewSettings(const VextalItem &root, int *viewStyle, int *viewSize)
{
    const QString id = root.persistentID();
    if (id.isEmpty())
        return Result::Missing;
    // Only stored values replace those of the caller, so the caller sets its defaults first.
    const std::optional<RootViewSettings> settings = RootViewSettings::load(id);
    if (!settings)
        return Result::Failed;
    *viewStyle = settings->style.value_or(*viewStyle);
    *viewSize = settings->size.value_or(*viewSize);
    return Result::Ok;
}

void VXVextalDelegate::storeViewSettings(const VextalItem &root, int viewStyle, int viewSize)
{
    if (const QString id = root.persistentID(); !id.isEmpty())
        RootViewSettings{viewStyle, viewSize}.store(id);
}

void VXVextalDelegate::appWillQuit()
{
    // Taking the pointer out first makes quickLookIsOpen() false for anything that runs while the
    // panel closes.
    if (const QPointer panel = std::exchange(d->panel, nullptr)) {
        panel->close();
        panel->deleteLater(); // an open question may be its child
    }
    ItemMimeData::removeExportedFiles();
}
