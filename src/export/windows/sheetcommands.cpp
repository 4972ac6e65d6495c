/*
 * Offers the menu commands for contact sheets of movies and photos, and an entry point for video
 * files given by path. Each command works out its items, asks for settings in a dialog and then
 * writes the sheets. For photos, photosForSheet() decides both what goes on the sheet and whether
 * the command is enabled, so the menu and the command follow the same rules.
 */
#include "export/windows/sheetcommands.h"

#include "catalog/entries/missingfiles.h"
#include "catalog/items/containers.h"
#include "catalog/items/items.texts.h"
#include "catalog/items/realitem.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/itemdialog.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "export/windows/moviesheetdialog.h"
#include "export/windows/photosheetdialog.h"
#include "export/windows/sheets.texts.h"
#include "export/windows/windows.texts.h"
#include "metadata/ondisk/finderitem.h"

#include <QApplication>
#include <QFileInfo>
#include <QUrl>

namespace {
void showMovieContactSheetForItems(const ItemList &movies, QWidget *parent)
{
    if (movies.isEmpty())
        return QApplication::beep();
    const VextalItem &first = *movies.first();
    // The first movie's original must be there before the dialog opens; otherwise, people get the
    // reason instead of a dialog.
    if (const QString path = first.currentPath(true); !feFileExists(path))
        return ioErrorNameRef(Text::ToFindOriginal, whyNotFound(path, first.realToken().catID), first.name());
    QSRMovieContactSheet dialog(movies, parent);
    if (!askAbout(movies, dialog, ItemUse::OnlyReads))
        return;
    makeMovieSheets(movies, dialog.sheets());
}

// A selection can mix videos with other items. Those that don't qualify are dropped, and if
// nothing is left, the next function beeps.
void movieContactSheet(const ItemRequest &request)
{
    ItemList movies;
    std::ranges::copy_if(request.items, std::back_inserter(movies),
        [](const ItemRef &item) { return canMakeContactSheetForItem(*item); });
    showMovieContactSheetForItems(movies, request.window.widget);
}

struct PhotosForSheet {
    ItemRef container; // gives the sheet its title; null if there is nothing
    ItemList chosen; // if empty, everything in the container

    // Reads the container again at each call, so callers should keep the list. Without a
    // container, it returns the chosen items, which are empty in that case.
    ItemList items() const { return container && chosen.isEmpty() ? contentsOf(*container) : chosen; }
};

// Null if the request comes without a window or without its controller.
ItemRef shownRootOf(const ItemRequest &request)
{
    return request.window.widget && request.window.controller ? request.window.controller->rootItem()
                                                              : nullptr;
}

bool isInsideCatalog(const ItemRef &item)
{
    return RealItem(*item).isItem();
}

// Uses the selected files and folders if there are several. Otherwise, uses everything shown in the same
// folder, or the contents of the first selected item.
PhotosForSheet photosForSheet(const ItemRequest &request)
{
    const ItemRef root = shownRootOf(request);
    // Without a selection, the sheet gets everything the window shows. The root may be null here,
    // which leads to an empty list.
    if (request.items.isEmpty())
        return {root};
    const ItemRef &first = request.items.first();
    if (!isInsideCatalog(first))
        return {first->canExpand() ? first : root};
    const ItemRef container = root ? root : first->parentInScope();
    // A single selected photo doesn't count as a choice: the sheet then gets its whole container.
    // Three selected photos give a sheet of just these three.
    if (container && request.items.size() > 1 && std::ranges::all_of(request.items, isInsideCatalog))
        return {container, request.items};
    // People can open the menu of a folder in the library while the window shows another one.
    const bool isElsewhere = first->canExpand() && first->parent() != root;
    // A selected folder that lies directly in the shown root isn't elsewhere, so the sheet covers
    // the whole root. If its parent is another folder, the sheet gets the contents of the selected
    // folder itself.
    return {isElsewhere ? first : container};
}

void photoContactSheet(const ItemRequest &request)
{
    const PhotosForSheet photos = photosForSheet(request);
    const ItemList items = photos.items();
    if (items.isEmpty())
        return QApplication::beep();
    // The container can't be null here, because without one the list would have been empty.
    const QString title = photos.container->name();
    KVPhotoContactSheet dialog(items, title, request.window.widget);
    // The dialog has left its settings in the preferences, so a new sheet with the same items and
    // title is enough to write the file.
    if (askAbout(items, dialog, ItemUse::OnlyReads))
        PhotoSheet(items, title).writeContactSheetToFile(dialog.file());
}

bool mayBeOnSheet(const VextalItem &item)
{
    return item.canExpand() || RealItem(item).isItem();
}

// Decides from a sample of the selection, so that a menu doesn't have to go through a long one.
void describePhotoSheet(const ItemRequest &request, CommandState &state)
{
    const std::span<const ItemRef> sample = request.sample();
    const PhotosForSheet photos = photosForSheet({ItemList(sample.begin(), sample.end()), request.window});
    // Reading a long list again would delay every menu, and the window has just read what it shows.
    const bool isShown = photos.container && photos.container == shownRootOf(request);
    // A null container counts as not shown and has no items, which disables the command.
    state.enabled = !(isShown ? photos.container->subNodes() : photos.items()).isEmpty();
}

const ItemCommand sheetRows[] = {
    {"movieContactSheet", Text::MenuMovieSheet, MenuPlace(Text::MenuExport), any<canMakeContactSheetForItem>,
        movieContactSheet},
    {"photoContactSheet", Text::MenuPhotoSheet, MenuPlace(Text::MenuExport), any<mayBeOnSheet>,
        photoContactSheet, nullptr, describePhotoSheet},
};
}

// The rows have static storage, so the span stays valid while the program runs.
std::span<const ItemCommand> sheetCommands()
{
    return sheetRows;
}

void showMovieContactSheetForFiles(const QStringList &paths, QWidget *parent)
{
    ItemList movies;
    QStringList others;
    for (const QString &path : paths) {
        // Only the suffix of the name decides here; the file isn't opened.
        if (canMakeContactSheetForFilenameSuffix(QFileInfo(path).suffix()))
            movies << VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(path));
        else
            others << QFileInfo(path).fileName();
    }
    if (!others.isEmpty())
        displayMessageAndInformation(Text::NoMovieForSheet(), others.join('\n'));
    // The message above has already explained an empty list; without this check, people would also
    // hear a beep.
    if (!movies.isEmpty())
        showMovieContactSheetForItems(movies, parent);
}
