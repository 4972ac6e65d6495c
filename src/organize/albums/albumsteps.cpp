// Changes to the items of an album, and how to undo them.
#include "organize/albums/albumsmanager.h"

#include "catalog/changes/remembereditems.h"
#include "catalog/items/asseen.h"
#include "catalog/items/vextalitem.h"
#include "catalog/storage/announce.h"
#include "core/base/undo.h"
#include "core/feedback/alerts.h"
#include "core/feedback/leftalone.h"
#include "core/files/fileengine.h"
#include "core/text/countedtext.h"
#include "organize/albums/albums.texts.h"
#include "platform/files/hangingservers.h"

#include <QFileInfo>
#include <cerrno>

namespace {
constexpr CountedText adding = {Text::AddToAlbum, Text::AddItemsToAlbum};
constexpr CountedText removing = {Text::RemovalFromAlbum, Text::RemovalOfItemsFromAlbum};
constexpr CountedText arranging = {Text::ChangeOfOrder, Text::ChangeOfOrderOfItems};
}

// Remembers items and their positions in an album.
struct VXAlbumsManager::Places {
    quint32 album;
    QString path; // for finding the album after the database was loaded again
    RememberedItems items;
    // Runs parallel to the tokens of the items: the first place belongs to the first token, and so
    // on.
    std::vector<qsizetype> places; // AlbumContent::notThere for items that weren't in the album
};

// Null tokens stand for missing items.
std::vector<pmrToken> VXAlbumsManager::tokensOf(const ItemList &items)
{
    std::vector<pmrToken> tokens;
    for (const ItemRef &item : items) {
        // Keeps the tokens in line with stored places. If the second of three items is gone, the
        // result is A, null, C, and C still meets its own place. Items that an album can't hold
        // are left out, so changeAsStep() filters them before it notes places.
        if (!item || canHold(*item))
            tokens.push_back(item ? item->realToken() : pmrToken());
    }
    return tokens;
}

// An update may end while people wait for a server or another computer, and give the items new IDs.
Result VXAlbumsManager::awaitTurn(OwnTurn &turn, const ItemList &items, Panel panel)
{
    if (platform::mayAskFor(fileSystemPath(baseFolder(false)))) {
        using namespace std::chrono_literals;
        // With a panel allowed, 200 ms are tried first, and only Busy leads on to the longer wait.
        // Without one, the limit is 2 seconds, and Busy is returned to the caller.
        const Result soon = turn.take(panel == Panel::Never ? 2000ms : 200ms);
        if (soon != Result::Busy || panel == Panel::Never)
            return soon;
    }
    // Noted before the wait and compared after it, because an ID that has changed meanwhile could
    // belong to another item.
    const ItemsAsSeen seen = asSeen(items);
    if (const Result error = turn.await())
        return error;
    return seen.stillHold() ? Result::Ok : Result::Cancelled;
}

// Makes an edit that people can undo. The undo step calls takeBack(), which comes back here with
// an edit that restores the places, and so registers a step of its own for redoing.
Result VXAlbumsManager::changeAsStep(
    const ItemList &items, quint32 album, const CountedText &name, const EditOfItems &edit, Panel panel)
{
    OwnTurn turn(*this);
    if (const Result error = awaitTurn(turn, items, panel))
        return error;
    ItemList held = items;
    // Each item is dereferenced here, so the list must not contain null.
    held.removeIf([](const ItemRef &item) { return !canHold(*item); });
    Places before = {album, pathInside(tokenOfFile(album)), RememberedItems(held), {}};
    bool hasChanged = false;
    const std::vector<pmrToken> tokens = tokensOf(held);
    const auto editAndRemember = [&](AlbumContent &content) {
        // The places are read from the very copy that is edited, because change() may have read a
        // newer file since the call. With a panel, change() returns only after this has ended, so
        // the captured variables are still there.
        before.places = content.placesOf(tokens);
        return hasChanged = edit(content, tokens);
    };
    const Result error = change(album, editAndRemember, tokens, panel);
    if (error || !hasChanged)
        return error;
    // Counts the items that are new to the album. If 5 are added and 2 were already there, the
    // step speaks of 3. If none is new, as when items are rearranged, it speaks of all.
    const qsizetype added = std::ranges::count(before.places, AlbumContent::notThere);
    UndoManager::singleton().registerUndo(
        this, name(added ? added : held.size()), [this, before, name] { takeBack(before, name); },
        before.items.memory());
    return Result::Ok;
}

quint32 VXAlbumsManager::albumOf(const Places &places) const
{
    return find(tokenOfFile(places.album)) ? places.album : findPath(places.path);
}

void VXAlbumsManager::takeBack(const Places &before, const CountedText &name)
{
    const ItemList items = before.items.find();
    // changeAsStep() needs a list without null, while putBack() needs the nulls to match items
    // with places. So both lists are kept.
    ItemList there = items;
    const qsizetype gone = there.removeAll(nullptr);
    const quint32 album = albumOf(before);
    // Ignores the tokens that changeAsStep() passes, because they lack the missing items, and uses
    // the full list.
    const auto putBack = [&, tokens = tokensOf(items)](AlbumContent &content, const auto &) {
        return content.putBack(tokens, before.places);
    };
    const Result error = album ? changeAsStep(there, album, name, putBack) : Result(Result::FileNotFound);
    if (error)
        tellAndKeepStep(Text::ToChangeAlbum, error, QFileInfo(before.path).completeBaseName());
    else
        tellLeftAlone(gone);
}

Result VXAlbumsManager::addItems(const ItemList &items, quint32 album, const VextalItem *before)
{
    return add(items, album, before, Panel::IfLong);
}

Result VXAlbumsManager::add(const ItemList &items, quint32 album, const VextalItem *before, Panel panel)
{
    bool hasNew = false;
    const pmrToken place = before ? before->realToken() : pmrToken();
    const Result error = changeAsStep(
        items, album, adding,
        [&](AlbumContent &content, const auto &added) { return hasNew = content.insert(added, place); },
        panel);
    // Makes windows scroll to the end, unless people dropped the items somewhere.
    if (!error && hasNew && !before)
        announce(Notify::AlbumItemsAdded, tokenOfFile(album));
    return error;
}

Result VXAlbumsManager::moveItems(const ItemList &items, quint32 album, const VextalItem *before)
{
    const pmrToken place = before ? before->realToken() : pmrToken();
    return changeAsStep(items, album, arranging,
        [&](AlbumContent &content, const auto &moved) { return content.move(moved, place); });
}

Result VXAlbumsManager::removeItems(const ItemList &items, quint32 album)
{
    return changeAsStep(
        items, album, removing, [](AlbumContent &content, const auto &gone) { return content.remove(gone); });
}

QMultiHash<quint32, QString> VXAlbumsManager::albumsByItem(quint32 catalog)
{
    QMultiHash<quint32, QString> albums;
    findItemsOf(catalog);
    for (const Entry &entry : below(0)) {
        for (const pmrToken &item : entry.isGroup ? std::vector<pmrToken>() : content(entry.id).tokens()) {
            // An item in two albums gets two entries, one for each path. Tokens with an item ID of
            // 0 are skipped.
            if (item.catID == catalog && item.catItemID)
                albums.insert(item.catItemID, pathInside(tokenOf(entry)));
        }
    }
    return albums;
}

std::function<void()> VXAlbumsManager::placesOf(quint32 catalog, const std::vector<quint32> &items)
{
    const QSet<quint32> wanted(items.begin(), items.end());
    std::vector<Places> places;
    findItemsOf(catalog);
    for (const Entry &entry : below(0)) {
        ItemList held;
        for (const pmrToken &item : entry.isGroup ? std::vector<pmrToken>() : content(entry.id).tokens()) {
            if (item.catID == catalog && wanted.contains(item.catItemID))
                held << VextalItem::itemWithPMRToken(item);
        }
        if (!held.isEmpty())
            places.push_back({entry.id, pathInside(tokenOf(entry)), RememberedItems(held),
                content(entry.id).placesOf(tokensOf(held))});
    }
    // Runs later, when albums and items may have new IDs, so it finds both again. It uses change()
    // directly and thus registers no undo step.
    return [this, places] {
        for (const Places &before : places) {
            const quint32 album = albumOf(before);
            const std::vector<pmrToken> tokens = tokensOf(before.items.find());
            // An album that was deleted counts as done, and an error in one album doesn't keep the
            // others from being restored.
            const Result error = album
                ? change(album, [&](AlbumContent &content) { return content.putBack(tokens, before.places); })
                : Result(Result::Ok);
            if (error)
                ioErrorNameRef(Text::ToChangeAlbum, error, QFileInfo(before.path).completeBaseName());
        }
    };
}
