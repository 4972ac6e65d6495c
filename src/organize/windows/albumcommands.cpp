/*
 * Defines the menu commands for albums, for showing all files of one kind and for saving
 * bookmarks. A row of the table joins a title and a place in the menu with a test of the
 * selection, the function to run and, for some, a function that sets the title or the enabled
 * state. Several of the run functions use the window, the items or the albums manager without
 * asking again, so they depend on those tests. Changes to albums go through the shared manager,
 * whose errors are shown to people here.
 */
#include "organize/windows/albumcommands.h"

#include "catalog/items/collectionitem.h"
#include "catalog/storage/announce.h"
#include "controls/commands/viewcontrollerprotocol.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "controls/dialogs/savedialog.h"
#include "controls/displays/transparentnotification.h"
#include "core/feedback/alerts.h"
#include "core/files/fileengine.h"
#include "organize/albums/albums.texts.h"
#include "organize/albums/albumsmanager.h"
#include "organize/albums/bookmarks.h"
#include "organize/windows/windows.texts.h"

#include <QDir>

namespace {
using AlbumRequest = const ItemRequest &;

bool isAlbum(const VextalItem &item)
{
    return item.isAlbum();
}

bool isAmongAlbums(const VextalItem &item)
{
    return item.isAlbum() || item.isAlbumGroup() || item.itemClass() == ItemClass::AlbumsRoot;
}

// A plain item counts only if it is a folder, so a selection of single files doesn't enable the
// commands that show all files.
bool holdsFiles(const VextalItem &item)
{
    const pmrToken real = item.realToken();
    return real.theClass == ItemClass::Catalog || real.theClass == ItemClass::CatalogFolder
        || (real.theClass == ItemClass::Item && item.isFolder());
}

// The describe functions allow for null here and then disable their commands.
VXAlbumsManager *albums()
{
    return VXAlbumsManager::sharedManager();
}

ItemRef itemOfAlbum(quint32 album)
{
    return VextalItem::itemCreateMetaItem(ItemClass::Album, album);
}

// A result without an error shows nothing, so callers can pass on what they got.
void tellOfAlbum(Result error, const QString &name)
{
    if (error)
        ioErrorNameRef(Text::ToChangeAlbum, error, name);
}

// If nothing is selected, uses everything the window shows.
ItemRequest selectedOrShown(AlbumRequest request)
{
    const bool hasWindow = request.window.widget && request.window.controller;
    // If there is no window or it has no root item, the request stays as it was, with an empty
    // list.
    const ItemRef root =
        hasWindow && request.items.isEmpty() ? request.window.controller->rootItem() : nullptr;
    return {root ? ItemList{root} : request.items, request.window};
}

// Next to the selected album, or in the selected group.
quint32 groupForNew(AlbumRequest request)
{
    // Returns 0 unless there is exactly one item and it belongs to the albums. An album in group 3
    // gives 3, from the token of its parent, and group 3 itself gives 3 as well.
    const ItemList items = selectedOrShown(request).items;
    if (items.size() != 1 || !isAmongAlbums(*items.first()))
        return 0;
    const ItemRef selected = items.first();
    return selected->isAlbum() ? selected->parentToken().catID : selected->itemID();
}

void makeNew(AlbumRequest request, bool isGroup)
{
    // The manager fills in the token, which is used only if there was no error. The name passed is
    // empty, so the new entry is announced for renaming right away.
    pmrToken added;
    const quint32 group = groupForNew(request);
    const Result error =
        isGroup ? albums()->addGroup({}, group, &added) : albums()->newAlbum({}, group, {}, &added);
    if (error)
        ioError(Text::ToCreateAlbum, error);
    else
        announce(Notify::RenameInLibrary, added);
}

// Always enabled, because new albums can go to the library whatever is selected.
void describeNew(AlbumRequest, CommandState &state)
{
    state.enabled = albums();
}

void describeTarget(AlbumRequest request, CommandState &state)
{
    // An ID of 0 means that there is no target album. The command then keeps its general title and
    // is disabled.
    const quint32 target = albums() ? albums()->targetAlbum() : 0;
    if (target)
        state.title = Text::AddToAlbumNamed(itemOfAlbum(target)->name());
    state.enabled = target && any<VXAlbumsManager::canHold>(request);
}

void describeShowTarget(AlbumRequest, CommandState &state)
{
    state.enabled = albums() && albums()->targetAlbum();
}

// Adding items that the album already has is not an error, so the badge is compared before and
// after. If it was 12 and still is 12, people are told that the items were there already.
void addToTarget(AlbumRequest request)
{
    const ItemRef album = itemOfAlbum(albums()->targetAlbum());
    const std::optional<int> before = albums()->badge(album->token());
    const Result error = albums()->addItemsToTargetAlbum(request.items);
    tellOfAlbum(error, album->name());
    if (!error && albums()->badge(album->token()) == before && request.window.widget)
        TavTransparentNotification::showTransparentNotification(
            Text::AlreadyInAlbum(album->name()), request.window.widget);
}

// Returns null unless the window shows an album. As areInAlbum() tests this first,
// removeFromAlbum() can use the album and the controller directly.
ItemRef shownAlbum(AlbumRequest request)
{
    const ItemRef root =
        request.window.widget && request.window.controller ? request.window.controller->rootItem() : nullptr;
    return root && root->isAlbum() ? root : nullptr;
}

bool areInAlbum(AlbumRequest request)
{
    return shownAlbum(request) && any<VXAlbumsManager::canHold>(request);
}

void removeFromAlbum(AlbumRequest request)
{
    const ItemRef album = shownAlbum(request);
    VextalViewControllerProtocol *view = request.window.controller->theViewController();
    // Noted before the selected items go away. If the items at 4 and 5 are removed, the one that
    // was at 6 moves up to 4 and is selected next. The index is negative if nothing was selected.
    const int place = view->indexOfFirstSelectedItem();
    const Result error = albums()->removeItems(request.items, album->itemID());
    if (error)
        return tellOfAlbum(error, album->name());
    if (place >= 0)
        view->selectItemAtIndex(place); // lets people continue from there with the keyboard
}

// The kind of file is a template argument, so each row of the table can name its own function.
// With nothing selected, it takes the files from what the window shows.
template <FileClass type>
void showAll(AlbumRequest request)
{
    request.window.controller->setNewRootItem(
        VextalCollectionItem::VextalCollectionItemFromItems(selectedOrShown(request).items, type));
    request.window.controller->theViewController()->makeFirstResponder(); // Select All is for the new list
}

// Tests the window first, because showAll() uses its controller without asking.
bool canShowAll(AlbumRequest request)
{
    return request.window.widget && request.window.controller && any<holdsFiles>(selectedOrShown(request));
}

void saveBookmark(AlbumRequest request)
{
    const ItemList items = request.items;
    // One item lends its name to the file, while several get a general one.
    const QString name = items.size() == 1 ? items.first()->name() : Text::Bookmark();
    // Read them now, because they may change while the dialog is open.
    const QByteArray data = TavBookmarkManager::compressedBookmarkData(items);
    const QString path = askWhereToSave(request.window.widget,
        {.title = Text::SaveBookmark(),
            .folder = QDir::homePath(),
            .name = name,
            .suffix = TavBookmarkManager::extension});
    // The path is null if people cancelled the dialog, so nothing is written and no message
    // appears.
    if (path.isNull())
        return;
    if (const Result error = feSaveFile(path, data))
        ioErrorNameRef(Text::ToSaveBookmark, error, path);
}

constexpr MenuPlace showAllMenu(Text::MenuShowAll);

// Rows without member names depend on the order of the members in ItemCommand. The nullptr in some
// of them fills the member between run and describe.
const ItemCommand albumRows[] = {
    {.name = "addItemsToTargetAlbum",
        .title = Text::MenuAddToTargetAlbum,
        .place = MenuPart::Tools,
        .applies = any<VXAlbumsManager::canHold>,
        .run = addToTarget,
        .describe = describeTarget,
        .shortcut = "Ctrl+T"},
    {"showAllMediaFilesInItems", Text::MenuAllMedia, showAllMenu, canShowAll, showAll<FileClass::Media>},
    {"showAllPhotosInItems", Text::MenuAllPhotos, showAllMenu, canShowAll, showAll<FileClass::Photos>},
    {"showAllMoviesInItems", Text::MenuAllMovies, showAllMenu, canShowAll, showAll<FileClass::Movies>},
    {"showAllSongsInItems", Text::MenuAllSongs, showAllMenu, canShowAll, showAll<FileClass::Songs>},
    {"showAllThumbnailsInItems", Text::MenuAllThumbnails, showAllMenu, canShowAll,
        showAll<FileClass::WithBlocks>},
    {"showAllFILESInItems", Text::MenuAllFiles, showAllMenu, canShowAll, showAll<FileClass::All>},
    {"saveBookmark", Text::MenuSaveBookmark, MenuPart::Tools, any<TavBookmarkManager::canRemember>,
        saveBookmark},

    {"makeTargetAlbum", Text::MenuMakeTargetAlbum, MenuPart::NewFolders, one<isAlbum>,
        [](AlbumRequest r) { albums()->setTargetAlbum(r.items.first()->itemID()); }},
    {"newAlbumAction", Text::MenuNewAlbum, MenuPart::NewFolders, one<isAmongAlbums>,
        [](AlbumRequest r) { makeNew(r, false); }, nullptr, describeNew},
    {"newAlbumGroupAction", Text::MenuNewAlbumGroup, MenuPart::NewFolders, one<isAmongAlbums>,
        [](AlbumRequest r) { makeNew(r, true); }, nullptr, describeNew},
    {"showTargetAlbum", Text::MenuShowTargetAlbum, MenuPart::NewFolders, one<isAmongAlbums>,
        [](AlbumRequest) {
            Commands::run("showMainWindow"); // the album opens there
            announce(Notify::RevealInLibrary, itemOfAlbum(albums()->targetAlbum())->token());
        },
        nullptr, describeShowTarget},
    {"deleteFromAlbum", Text::MenuRemoveFromAlbum, MenuPart::Deleting, areInAlbum, removeFromAlbum},
};
}

// The span points to a table that lives as long as the program, so callers may keep it.
std::span<const ItemCommand> albumCommands()
{
    return albumRows;
}
