#include "app/mainmenu.h"

#include "app/app.texts.h"
#include "app/scriptsmenu.h"
#include "app/shell/helpcommands.h"
#include "app/shell/shell.texts.h"
#include "browser/browser.texts.h"
#include "browser/viewer/viewer.texts.h"
#include "browser/views/views.texts.h"
#include "cataloging/windows/ejectmenu.h"
#include "cataloging/windows/schedules.texts.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemmenus.h"
#include "importers/windows/windows.texts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/hubcommands.h"
#include "mediatools/windows/ingest.texts.h"
#include "mediatools/windows/renamer.texts.h"
#include "mediatools/windows/similar.texts.h"
#include "mediatools/windows/slideshow.texts.h"
#include "online/windows/clouds/clouds.texts.h"
#include "online/windows/clouds/dropbox.texts.h"
#include "online/windows/server/serverwindow.texts.h"
#include "organize/windows/windows.texts.h"

#include <QApplication>
#include <QDialog>
#include <QMainWindow>
#include <QWindow>

namespace {
struct Item {
    TextID text = {}; // empty for a separator
    const char *command = nullptr;
    const char *shortcut = nullptr;
    // People also type these keys in text fields, so the views handle them and the menu only shows them.
    bool isOnlyHint = false;
    Variants variants = {};
    void (*addSeveral)(QMenu *) = nullptr; // if set, adds several entries and the rest is ignored
};
constexpr Item separator;
constexpr bool onlyHint = true;
constexpr Variants libraryOrders = {13, 19};

struct Menu {
    TextID text;
    std::initializer_list<Item> items;
};
}

static const Menu menus[] = {
    {Text::FileMenu,
        {
            {Text::MenuNewCatalogFromFolder, "newCatalogFromFolderAction", "Ctrl+N"},
            {Text::MenuNewCatalogFromDisk, "newCatalogFromDiskAction", "Ctrl+D"},
            {Text::MenuBatchCataloging, "openBatchCataloging", "Ctrl+B"},
            {Text::MenuScanBarcodes, "scanBarcodes"},
            {Text::MenuCatalogBackblaze, "catalogB2Storage"},
            {Text::MenuCatalogDropbox, "dropboxConnector"},
            separator,
            {Text::MenuNewCatalogFolder, "newFolderAction", "Ctrl+Shift+N"},
            {Text::MenuNewSmartFolder, "newSmartFolderAction"},
            {Text::MenuNewSmartFolderGroup, "newSmartFolderGroupAction"},
            {Text::MenuNewAlbum, "newAlbumAction", "Ctrl+Alt+N"},
            {Text::MenuNewAlbumGroup, "newAlbumGroupAction"},
            separator,
            {Text::MenuImportFromCamera, "imageCapture"},
            {Text::MenuImportFromFolder, "ingestFolder"},
            {Text::MenuImport, "doImportCatalogs"},
            separator,
            {Text::MenuUpdateCatalog, "updateCatalogsAction", "Ctrl+U"},
            {Text::MenuUpdateFolder, "updateFolder"},
            {Text::MenuUpdateAutomatically, "addCatalogForAutoUpdate"},
            {Text::MenuReconnectCatalog, "reconnectCatalog"},
            {Text::MenuEject, "ejectVolume", "Ctrl+E"},
            {Text::MenuReloadDatabase, "relodDatabase"},
            separator,
            {Text::MenuFileInformation, "openTavMoreFinderInfo"},
            separator,
            {Text::MenuPageSetup, "runPageLayout"},
            {Text::MenuPrint, "printWindow", "Ctrl+P"},
            separator,
            {Text::MenuCloseWindow, "performClose", "Ctrl+W"},
            {Text::MenuQuit, "terminate", "Ctrl+Q"},
        }},
    {Text::EditMenu,
        {
            {Text::MenuUndo, "undo", "Ctrl+Z"},
            {Text::MenuRedo, "redo", "Ctrl+Shift+Z"},
            separator,
            {Text::MenuCut, "cut", "Ctrl+X"},
            {Text::MenuCopy, "copy", "Ctrl+C"},
            {Text::MenuPaste, "paste", "Ctrl+V"},
            separator,
            {Text::MenuSelectAll, "selectAll", "Ctrl+A"},
            {Text::MenuInvertSelection, "invertSelection", "Ctrl+Shift+I"},
            {Text::MenuSelectAllDuplicates, "selectAllDuplicates"},
            separator,
            {Text::MenuFind, "activateQuickFind", "Ctrl+F"},
            {Text::MenuFindEditor, "ShowFindEditor", "Ctrl+Alt+F"},
            {Text::MenuFindInSelection, "searchTheseItems"},
            {Text::MenuFindDuplicates, "openFindDuplicates", "Ctrl+Alt+D"},
            {Text::MenuFindSimilarPhotos, "openFindSimilarPhotos"},
            {Text::MenuFilter, "activateDisplayFilter", "Ctrl+Shift+F"},
            separator,
            {Text::MenuPreferences, "openPreferences", "Ctrl+,"},
            {Text::MenuExpertSettings, "openExpertPreferences"},
            {Text::MenuCatalogServer, "openCatalogServerGUI"},
        }},
    {Text::ViewMenu,
        {
            {Text::MenuAsIcons, "viewAsIcons", "Ctrl+1"},
            {Text::MenuAsList, "viewAsList", "Ctrl+2"},
            {Text::MenuAsColumns, "viewAsColumns", "Ctrl+3"},
            {Text::MenuAsDetails, "viewAsDetails", "Ctrl+4"},
            {Text::MenuAsGallery, "viewAsGallery", "Ctrl+5"},
            separator,
            {Text::MenuShowPhotoColumns, "showPhotoColumns"},
            {Text::MenuShowMusicColumns, "showMusicColumns"},
            {Text::MenuClearFilter, "clearDisplayFilter"},
            {.text = Text::MenuSortLibraryBy, .command = "sortLibrary", .variants = libraryOrders},
            separator,
            {Text::MenuViewSettings, "showHideViewSettings", "Ctrl+J"},
            {Text::MenuShowLibrary, "showHideLeftSidebarMenuAction", "F9"},
            {Text::MenuExpandCatalogs, "showHideLIBRARY"},
            {Text::MenuShowInspector, "inspectorMenuAction", "Ctrl+I"},
            {Text::MenuShowMap, "mapMenuAction"},
        }},
    {Text::GoMenu,
        {
            {Text::MenuBack, "goBack", "Alt+Left"},
            {Text::MenuForward, "goForward", "Alt+Right"},
            {Text::MenuUp, "goOneLevelUp", "Alt+Up"},
            separator,
            {Text::MenuPreviousItem, "goToPreviousItem", "Ctrl+["},
            {Text::MenuNextItem, "goToNextItem", "Ctrl+]"},
            separator,
            {Text::MenuShowTargetAlbum, "showTargetAlbum"},
            {Text::MenuGoToLibrary, "activateLIBRARY", "Alt+1"},
            {Text::MenuGoToContent, "activateContentView", "Alt+2"},
            {Text::MenuGoToInspector, "activateInspector", "Alt+3"},
            {Text::MenuGoToKeywords, "editKeywords", "Ctrl+K"},
            {Text::MenuGoToPeople, "editPersons", "Ctrl+Shift+K"},
        }},
    {Text::ItemMenu,
        {
            {Text::MenuOpen, "openDocument", "Ctrl+O"},
            {Text::MenuOpenWith, "openWith"},
            {Text::MenuOpenInAnotherWindow, "openInSeparateWindow", "Ctrl+Shift+O"},
            {Text::MenuQuickLook, "quickLookSelection", "Space", onlyHint},
            {Text::MenuViewer, "tavQuickLookSelection", "+", onlyHint},
            {Text::MenuPlayOrPause, "playPauseItem"},
            {Text::MenuSlideShow, "runSlideShow"},
            {Text::MenuShowInFileManager, "vxRevealInFinder", "Ctrl+R"},
            {Text::MenuShowInCatalog, "showItemInCatalog", "Ctrl+L"},
            separator,
            {.text = Text::MenuLabel, .command = "setLabel", .variants = labelVariants},
            {Text::MenuRename, "renameItem", "F2"},
            {Text::MenuRenameFiles, "renameFiles", "Shift+F2"},
            {Text::MenuSaveCopy, "saveCopyAs", "Ctrl+Shift+S"},
            {Text::MenuSendByMail, "sharingServiceCalled"},
            {Text::MenuNewFolderOnDisk, "newFolderOnDisk"},
            separator,
            {.addSeveral = addToolCommands},
            separator,
            {Text::MenuRemoveFromAlbum, "deleteFromAlbum", "Ctrl+Del"},
            {Text::MenuRemoveFromFoundItems, "deleteFromFoundItemsOnly"},
            {Text::MenuRemoveFromCatalog, "delete", "Del", onlyHint},
            {Text::MenuRemoveAndTrashOriginal, "deleteFromCatalogANDDisk", "Shift+Del", onlyHint},
        }},
};

static const Item helpItems[] = {
    {.addSeveral = addLinksForLearning},
    separator,
    {.addSeveral = addLinksToPeople},
    separator,
    {.addSeveral = addUpdateCheck},
    {Text::MenuWhatsNew, "openWhatsNewWindow"},
    {Text::MenuAbout, "showAbout"},
};

static void addItem(QMenu *menu, const Item &item)
{
    const QString title = item.text();
    const QKeySequence shortcut(item.shortcut);
    if (item.addSeveral)
        item.addSeveral(menu);
    else if (!item.command)
        menu->addSeparator();
    else if (item.variants)
        addVariantsMenu(menu, title, item.command, item.variants);
    else if (item.isOnlyHint)
        Commands::addTo(menu, title + '\t' + shortcut.toString(QKeySequence::NativeText), item.command);
    else
        Commands::addTo(menu, title, item.command)->setShortcut(shortcut);
}

MainMenu::MainMenu(QWidget *parent)
    : QMenuBar(parent)
{
    for (const Menu &description : menus) {
        QMenu *menu = addMenu(description.text());
        for (const Item &item : description.items)
            addItem(menu, item);
    }
    addMenu(new VXAppleScriptMenu(this));
    m_windowMenu = addMenu(Text::WindowMenu());
    Commands::addTo(m_windowMenu, Text::MenuMainWindow(), "showMainWindow")
        ->setShortcut(QKeySequence("Ctrl+0"));
    QAction *tasks = Commands::addTo(m_windowMenu, Text::MenuRunningTasks(), "showRunningTasks");
    const auto showIfOpen = [tasks] { tasks->setVisible(Commands::state("showRunningTasks").enabled); };
    connect(m_windowMenu, &QMenu::aboutToShow, tasks, showIfOpen);
    showIfOpen();
    addMenu(new VXEjectMenuController(this));
    QMenu *help = addMenu(Text::HelpMenu());
    for (const Item &item : helpItems)
        addItem(help, item);
}

void MainMenu::lendShortcuts()
{
    connect(
        qApp, &QApplication::focusWindowChanged, this,
        [this] { lendShortcutsTo(QApplication::activeWindow()); }, Qt::QueuedConnection);
}

void MainMenu::lendShortcutsTo(QWidget *other)
{
    const auto *itemWindow = qobject_cast<QMainWindow *>(other);
    if (!other || qobject_cast<QDialog *>(other) || (itemWindow && itemWindow->menuWidget()))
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

// Opens and closes the menu without showing it, which updates its entries.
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
