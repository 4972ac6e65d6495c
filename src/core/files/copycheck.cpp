/*
 * Decides whether a file or folder is completely present elsewhere. feHasCopy() lists the
 * original, finds a plausible partner for each item from the file system's facts, and only then
 * reads the regular files. At the end it looks at both sides again, so a change during the
 * comparison makes it return false. Callers can repeat the look at the copies later, by giving
 * feAreAsBefore() what `comparedWith` received.
 */
#include "core/files/copycheck.h"

#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <QScopeGuard>
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <optional>

namespace {
using GoesOn = std::function<bool(quint64 moreBytes)>;

// Returns nothing if any of the queries fails, so an item that can't be examined never passes for
// a match.
std::optional<ItemOnDisk> itemAt(const QByteArray &path)
{
    ItemOnDisk item;
    std::error_code error;
    if (platform::fileId(path, &item.file) != 0
        || (item.file.isRegular() && platform::currentFileId(path, &item.file) != 0))
        return {};
    if (item.file.isLink())
        item.linkTarget = std::filesystem::read_symlink(path.toStdString(), error).string();
    return error ? std::nullopt : std::optional(item);
}

// Adds everything at `top`, by path relative to it.
bool addToTree(const QByteArray &top, const QByteArray &inside, ItemsOnDisk *tree)
{
    const QByteArray path = top + inside;
    const std::optional<ItemOnDisk> item = itemAt(path);
    std::vector<platform::FolderItem> children;
    // A folder that can't be listed fails the whole tree; otherwise its unseen files would seem to
    // be copied.
    if (!item || (item->file.isFolder() && platform::listFolder(path, &children) != 0))
        return false;
    // The top has an empty key and a file in it one like "/b/a.jpg", so the same key fits behind
    // the path of the copy.
    tree->emplace(inside, *item);
    return std::ranges::all_of(children,
        [&](const platform::FolderItem &child) { return addToTree(top, inside + '/' + child.name, tree); });
}

// What the file system says is enough to tell most files apart.
bool mayBeCopy(const ItemOnDisk &item, const ItemOnDisk &other)
{
    if (item.file.isFolder())
        return other.file.isFolder();
    if (item.file.isLink())
        return other.file.isLink() && item.linkTarget == other.linkTarget;
    // Different sizes rule out a copy without reading. Two paths to the same file are no copy
    // either.
    return item.file.isRegular() && other.file.isRegular() && item.file.size == other.file.size
        && !item.file.sameFile(other.file);
}

bool haveSameBytes(int one, int other, quint64 size, const GoesOn &goesOn)
{
    constexpr quint64 pieceSize = 1 << 20;
    // One buffer serves both files: the second piece begins right behind the first.
    const auto buffers = std::make_unique_for_overwrite<char[]>(2 * std::min(size, pieceSize));
    for (quint64 offset = 0; offset < size;) {
        const quint64 wanted = std::min(pieceSize, size - offset);
        quint64 read = 0, readOfOther = 0;
        char *const first = buffers.get(), *const second = first + wanted;
        if (platform::readAt(one, offset, first, wanted, &read) != 0
            || platform::readAt(other, offset, second, wanted, &readOfOther) != 0 || read != wanted
            || readOfOther != wanted || memcmp(first, second, wanted) != 0)
            return false;
        offset += wanted;
        // Stopping gives the same answer as a difference, so an unfinished comparison never counts
        // as a copy.
        if (!goesOn(wanted))
            return false;
    }
    return true;
}

bool haveSameContent(const QByteArray &one, const QByteArray &other, quint64 size, const GoesOn &goesOn)
{
    int file = -1, otherFile = -1;
    const auto close = qScopeGuard([&] {
        feCloseFile(file);
        feCloseFile(otherFile);
    });
    // The resource forks must match, too; having none equals having an empty one.
    return platform::openRegularFile(one, false, &file, false) == 0
        && platform::openRegularFile(other, false, &otherFile, false) == 0
        && haveSameBytes(file, otherFile, size, goesOn)
        && platform::resourceFork(one).value_or(QByteArray())
        == platform::resourceFork(other).value_or(QByteArray());
}
}

bool feHasCopy(const QString &path, const QString &copy, const GoesOn &goesOn, ItemsOnDisk *comparedWith)
{
    const QByteArray top = fileSystemPath(path), copyTop = fileSystemPath(copy);
    // The added slashes compare whole folder names: "/a/bc" doesn't lie in "/a/b". Equal paths
    // fail the first of these tests.
    if (top.isNull() || copyTop.isNull() || (top + '/').startsWith(copyTop + '/')
        || copyTop.startsWith(top + '/')) // one would be deleted with the other
        return false;
    ItemsOnDisk items, copies, itemsAfterwards;
    // Only looks for what the original contains, so additional items in the copy don't matter.
    // `copies` records their state before any byte is read, for the check at the end.
    const auto findCopy = [&](const auto &known) {
        const QByteArray place = copyTop + known.first;
        const std::optional<ItemOnDisk> found = itemAt(place);
        return found && mayBeCopy(known.second, *found) && copies.emplace(place, *found).second;
    };
    if (!addToTree(top, {}, &items) || !std::ranges::all_of(items, findCopy))
        return false;
    for (const auto &[inside, item] : items) {
        // Folders and links were already settled by mayBeCopy().
        if (item.file.isRegular() && !haveSameContent(top + inside, copyTop + inside, item.file.size, goesOn))
            return false;
    }
    // Comparing may have taken an hour.
    if (!addToTree(top, {}, &itemsAfterwards) || itemsAfterwards != items || !feAreAsBefore(copies))
        return false;
    // merge() keeps entries that are already there, so one map can collect the copies of several
    // items.
    if (comparedWith)
        comparedWith->merge(copies);
    return true;
}

bool feAreAsBefore(const ItemsOnDisk &items)
{
    return std::ranges::all_of(items, [](const auto &known) {
        const std::optional<ItemOnDisk> now = itemAt(known.first);
        // The facts of a folder change when files are added to it, so it only has to be a folder
        // still.
        return now && (now == known.second || (now->file.isFolder() && known.second.file.isFolder()));
    });
}
