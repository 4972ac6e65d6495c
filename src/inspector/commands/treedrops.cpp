// Drops on albums, smart folders and other things that people keep in a tree of folders.
#include "catalog/filetrees/filetree.h"
#include "catalog/items/vextalitem.h"
#include "controls/commands/itemmimedata.h"
#include "core/feedback/alerts.h"
#include "inspector/commands/commands.texts.h"
#include "inspector/commands/drophandlers.h"
#include "inspector/commands/itemmoves.h"
#include "organize/albums/albums.texts.h"
#include "organize/albums/albumsmanager.h"

#include <QUrl>

// The span points into the list, so the list must outlive it. A drag of 250 items is judged by its
// first 100.
static std::span<const ItemRef> firstOf(const ItemList &items)
{
    constexpr qsizetype mostLookedAt = 100; // this runs each time the pointer moves
    return std::span(items.data(), size_t(std::min(items.size(), mostLookedAt)));
}

// Only describes the drop. The album changes when run() is called, perhaps after the drag has
// ended, so the lambda keeps its own copies of the items and the name.
std::optional<Drop> dropOnAlbum(const DropRequest &request)
{
    VXAlbumsManager *albums = VXAlbumsManager::sharedManager();
    const ItemRef target = request.target;
    if (!albums || !target || !target->isAlbum() || !request.dragged)
        return {};
    const ItemList items = request.dragged->items();
    if (std::ranges::none_of(
            firstOf(items), [](const ItemRef &item) { return VXAlbumsManager::canHold(*item); }))
        return {};
    return Drop{Qt::CopyAction, [=, seen = request.dragged->asSeen(), name = target->name()] {
                    // If the items no longer match what was seen when the drop was worked out,
                    // nothing is added and no error appears.
                    const Result error =
                        seen.stillHold() ? albums->addItems(items, target->itemID()) : Result(Result::Ok);
                    if (error)
                        ioErrorNameRef(Text::ToChangeAlbum, error, name);
                }};
}

static void moveItems(FileTree *tree, const ItemList &items, quint32 group)
{
    std::map<quint32, ItemList> byFormerGroup;
    for (const ItemRef &item : items) {
        // Read before the move, while the item still has its old parent.
        const quint32 formerGroup = item->parentToken().catID;
        // The first failure ends the loop. If the third of five items fails, two are moved, and
        // only these two can be moved back.
        if (const Result error = tree->move(item->token(), group)) {
            ioErrorNameRef(Text::ToMoveItem, error, item->name());
            break;
        }
        byFormerGroup[formerGroup] << item;
    }
    // Moving back calls moveItems() again with a former group, so that step offers its own way
    // back in turn.
    offerToMoveBack(tree, byFormerGroup,
        [tree](const ItemList &moved, quint32 former) { moveItems(tree, moved, former); });
}

static std::optional<Drop> moveInTree(FileTree *tree, ItemList items, quint32 group)
{
    // A mixed drag still moves the items that can go to this group.
    items.removeIf([=](const ItemRef &item) { return !tree->canMove(item->token(), group); });
    if (items.isEmpty())
        return {};
    return Drop{Qt::MoveAction, [=] { moveItems(tree, items, group); }};
}

static std::optional<Drop> copyIntoTree(FileTree *tree, const QList<QUrl> &urls, quint32 group)
{
    QStringList files;
    for (const QUrl &url : urls) {
        if (const QString file = url.toLocalFile(); tree->isOurFile(file))
            files << file;
    }
    if (files.isEmpty())
        return {};
    return Drop{Qt::CopyAction, [=] {
                    for (const QString &file : files) {
                        pmrToken added;
                        // The first error ends the copying, but files copied before it stay in the
                        // tree.
                        if (const Result error = tree->addCopy(file, group, &added))
                            return ioErrorNameRef(Text::ToCopyIntoLibrary, error, file);
                    }
                }};
}

std::optional<Drop> dropInFileTree(const DropRequest &request)
{
    FileTree *tree = request.target ? FileTree::of(request.target->itemClass()) : nullptr;
    // A file of the tree can't take drops, only an item of another class in it, whose ID then
    // serves as the group.
    if (!tree || request.target->itemClass() == tree->kind().fileClass)
        return {};
    const quint32 group = request.target->itemID();
    // Dragged items are moved, even if the data also holds URLs. Anything else is copied from its
    // URLs.
    return request.dragged ? moveInTree(tree, request.dragged->items(), group)
                           : copyIntoTree(tree, request.data.urls(), group);
}
