#include "app/mainmenu.h"

#include "app/scriptsmenu.h"
#include "controls/commands/commands.h"
#include "core/text/texts.h"

#include <QApplication>
#include <QDialog>
#include <QWindow>

namespace {
struct Item {
    quint32 text = 0; // of table 1011; 0: a separator
    const char *command = nullptr;
    const char *shortcut = nullptr;
    // Keys that people also type belong to the views, so the menu only tells of them.
    bool isOnlyHint = false;
};
constexpr Item separator;
constexpr bool onlyHint = true;

struct Menu {
    quint32 text;
    std::initializer_list<Item> items;
};
}

static constexpr quint32 menuTexts = 1011;
static const QString labelCommand = "setLabel", librarySortCommand = "sortLibrary";

static const Menu menus[] = {
    {200,
        {
            {210, "newCatalogFromFolderAction", "Ctrl+N"},
            {211, "newCatalogFromDiskAction", "Ctrl+D"},
            {212, "newFolderAction", "Ctrl+Shift+N"},
            separator,
            {213, "updateCatalogsAction", "Ctrl+U"},
            {214, "reconnectCatalog"},
            {220, "ejectVolume", "Ctrl+E"},
            {215, "relodDatabase"},
            separator,
            {216, "runPageLayout"},
            {217, "printWindow", "Ctrl+P"},
            separator,
            {218, "performClose", "Ctrl+W"},
            {219, "terminate", "Ctrl+Q"},
        }},
    {201,
        {
            {225, "undo", "Ctrl+Z"},
            {226, "redo", "Ctrl+Shift+Z"},
            separator,
            {227, "cut", "Ctrl+X"},
            {228, "copy", "Ctrl+C"},
            {229, "paste", "Ctrl+V"},
            separator,
            {230, "selectAll", "Ctrl+A"},
            {231, "invertSelection", "Ctrl+Shift+I"},
            separator,
            {232, "activateQuickFind", "Ctrl+F"},
            {233, "activateDisplayFilter", "Ctrl+Shift+F"},
        }},
    {202,
        {
            {240, "viewAsIcons", "Ctrl+1"},
            {241, "viewAsList", "Ctrl+2"},
            separator,
            {242, "showPhotoColumns"},
            {243, "showMusicColumns"},
            {244, "clearDisplayFilter"},
            {247, "sortLibrary"},
            separator,
            {245, "showHideLeftSidebarMenuAction", "F9"},
            {246, "inspectorMenuAction", "Ctrl+I"},
        }},
    {203,
        {
            {255, "goBack", "Alt+Left"},
            {256, "goForward", "Alt+Right"},
            {257, "goOneLevelUp", "Alt+Up"},
            separator,
            {258, "goToPreviousItem", "Ctrl+["},
            {259, "goToNextItem", "Ctrl+]"},
            separator,
            {260, "activateLIBRARY", "Alt+1"},
            {261, "activateContentView", "Alt+2"},
            {262, "activateInspector", "Alt+3"},
        }},
    {204,
        {
            {270, "openDocument", "Ctrl+O"},
            {277, "openWith"},
            {271, "quickLookSelection", "Space", onlyHint},
            {272, "vxRevealInFinder", "Ctrl+R"},
            {278, "showItemInCatalog", "Ctrl+L"},
            separator,
            {273, "setLabel"},
            {280, "renameItem", "F2"},
            {281, "saveCopyAs", "Ctrl+Shift+S"},
            {282, "newFolderOnDisk"},
            separator,
            {274, "deleteFromFoundItemsOnly"},
            {275, "delete", "Del", onlyHint},
            {276, "deleteFromCatalogANDDisk", "Shift+Del", onlyHint},
        }},
};

// A submenu of one command with several tags. Whoever answers the command knows their titles.
static void addVariants(QMenu *menu, const QString &command, int firstTag, int lastTag)
{
    for (int tag = firstTag; tag <= lastTag; ++tag)
        Commands::addTo(menu, QString::number(tag), command, tag);
}

static void addItem(QMenu *menu, const Item &item)
{
    if (!item.command) {
        menu->addSeparator();
        return;
    }
    const QString title = StringFromTable(menuTexts, item.text);
    const QKeySequence shortcut(item.shortcut);
    if (item.command == labelCommand) {
        addVariants(menu->addMenu(title), item.command, 0, 15);
    } else if (item.command == librarySortCommand) {
        addVariants(menu->addMenu(title), item.command, 13, 19);
    } else if (item.isOnlyHint) {
        Commands::addTo(menu, title + '\t' + shortcut.toString(QKeySequence::NativeText), item.command);
    } else {
        Commands::addTo(menu, title, item.command)->setShortcut(shortcut);
    }
}

MainMenu::MainMenu(QWidget *parent)
    : QMenuBar(parent)
{
    for (const Menu &description : menus) {
        QMenu *menu = addMenu(StringFromTable(menuTexts, description.text));
        for (const Item &item : description.items)
            addItem(menu, item);
    }
    addMenu(new VXAppleScriptMenu(this));
    Commands::addTo(
        addMenu(StringFromTable(menuTexts, 206)), StringFromTable(menuTexts, 285), "showMainWindow")
        ->setShortcut(QKeySequence("Ctrl+0"));

    connect(
        qApp, &QApplication::focusWindowChanged, this,
        [this] { lendShortcutsTo(QApplication::activeWindow()); }, Qt::QueuedConnection);
}

void MainMenu::lendShortcutsTo(QWidget *other)
{
    if (!other || other == window() || qobject_cast<QDialog *>(other))
        return;
    for (QAction *item : findChildren<QAction *>()) {
        if (!item->shortcut().isEmpty())
            other->addAction(item);
    }
}

static QAction *titled(const QList<QAction *> &items, const QString &title)
{
    const auto plain = [](const QString &text) { return text.section('\t', 0, 0).remove('&').remove("..."); };
    const auto found =
        std::ranges::find_if(items, [&](const QAction *item) { return plain(item->text()) == plain(title); });
    return found == items.end() ? nullptr : *found;
}

// As if it were opened and closed again.
static QList<QAction *> enabledItemsOf(QMenu *menu)
{
    Q_EMIT menu->aboutToShow();
    QList<QAction *> items = menu->actions();
    items.removeIf([](const QAction *item) { return !item->isEnabled() || item->isSeparator(); });
    Q_EMIT menu->aboutToHide();
    return items;
}

QAction *MainMenu::enabledItem(const QString &title, const QString &menuTitle) const
{
    const QAction *top = titled(actions(), menuTitle);
    if (!top)
        return nullptr;
    QList<QAction *> items, deeper;
    for (QAction *item : enabledItemsOf(top->menu())) {
        if (item->menu())
            deeper += enabledItemsOf(item->menu());
        else
            items << item;
    }
    return titled(items + deeper, title);
}
