#include "core/files/copycheck.h"

#include "core/files/fileengine.h"
#include "platform/files/attributes.h"
#include "platform/files/files.h"

#include <QScopeGuard>
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <map>
#include <optional>

namespace {
using GoesOn = std::function<bool(quint64 moreBytes)>;

struct ItemInTree {
    platform::FileId file;
    std::string linkTarget;

    bool operator==(const ItemInTree &) const = default;
};
using Tree = std::map<QByteArray, ItemInTree>; // by path relative to the top folder, which is ""

std::optional<ItemInTree> itemAt(const QByteArray &path)
{
    ItemInTree item;
    std::error_code error;
    if (platform::fileId(path, &item.file) != 0
        || (item.file.isRegular() && platform::currentFileId(path, &item.file) != 0))
        return {};
    if (item.file.isLink())
        item.linkTarget = std::filesystem::read_symlink(path.toStdString(), error).string();
    return error ? std::nullopt : std::optional(item);
}

bool addToTree(const QByteArray &top, const QByteArray &inside, Tree *tree)
{
    const QByteArray path = top + inside;
    const std::optional<ItemInTree> item = itemAt(path);
    std::vector<platform::FolderItem> children;
    if (!item || (item->file.isFolder() && platform::listFolder(path, &children) != 0))
        return false;
    tree->emplace(inside, *item);
    return std::ranges::all_of(children,
        [&](const platform::FolderItem &child) { return addToTree(top, inside + '/' + child.name, tree); });
}

// What the file system says is enough to tell most files apart.
bool mayBeCopy(const ItemInTree &item, const ItemInTree &other)
{
    if (item.file.isFolder())
        return other.file.isFolder();
    if (item.file.isLink())
        return other.file.isLink() && item.linkTarget == other.linkTarget;
    return item.file.isRegular() && other.file.isRegular() && item.file.size == other.file.size
        && !item.file.sameFile(other.file);
}

// Finds everything at `top`. Returns false if something there has no item at `copyTop` that may be its copy.
bool findCopies(const QByteArray &top, const QByteArray &copyTop, Tree *items, Tree *copies)
{
    return addToTree(top, {}, items) && std::ranges::all_of(*items, [&](const auto &known) {
        const auto &[inside, item] = known;
        const std::optional<ItemInTree> copy = itemAt(copyTop + inside);
        return copy && mayBeCopy(item, *copy) && copies->emplace(inside, *copy).second;
    });
}

bool haveSameBytes(int one, int other, quint64 size, const GoesOn &goesOn)
{
    constexpr quint64 pieceSize = 1 << 20;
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
    return platform::openRegularFile(one, false, &file, false) == 0
        && platform::openRegularFile(other, false, &otherFile, false) == 0
        && haveSameBytes(file, otherFile, size, goesOn)
        && platform::resourceFork(one).value_or(QByteArray())
        == platform::resourceFork(other).value_or(QByteArray());
}
}

bool feHasCopy(const QString &path, const QString &copy, const GoesOn &goesOn)
{
    const QByteArray top = fileSystemPath(path), copyTop = fileSystemPath(copy);
    if (top.isNull() || copyTop.isNull() || (top + '/').startsWith(copyTop + '/')
        || copyTop.startsWith(top + '/')) // one would be deleted with the other
        return false;
    Tree items, copies, itemsAfterwards;
    if (!findCopies(top, copyTop, &items, &copies))
        return false;
    for (const auto &[inside, item] : items) {
        if (item.file.isRegular() && !haveSameContent(top + inside, copyTop + inside, item.file.size, goesOn))
            return false;
    }
    // Comparing may have taken an hour. New files in the copy's folder don't matter, but nothing else may
    // have changed.
    const auto isAsBefore = [&](const auto &known) {
        return known.second.file.isFolder() || itemAt(copyTop + known.first) == known.second;
    };
    return addToTree(top, {}, &itemsAfterwards) && itemsAfterwards == items
        && std::ranges::all_of(copies, isAsBefore);
}

bool feCopyRemains(const QString &inTrash, const QString &copy)
{
    Tree items, copies;
    return findCopies(fileSystemPath(inTrash), fileSystemPath(copy), &items, &copies);
}
