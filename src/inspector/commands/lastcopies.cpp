#include "inspector/commands/lastcopies.h"

#include "catalog/entries/itempaths.h"
#include "catalog/entries/itemreads.h"
#include "catalog/storage/snapshot.h"
#include "core/files/fileengine.h"
#include "platform/files.h"
#include "search/duplicates/duplicateitems.h"

#include <QFileInfo>
#include <QRegularExpression>
#include <algorithm>
#include <filesystem>
#include <map>

namespace {
// The folder by device and inode, and what it calls the file, wherever it is mounted or linked to. Hard links
// are different places. A file that is no hard link is also a place by itself, without a name: disks that
// know no upper and lower case have it under many.
using PlaceOnDisk = std::tuple<quint64, quint64, QString>;
using PlacesOnDisk = std::set<PlaceOnDisk>;

struct FileOnDisk {
    DuplicateMember member;
    QString path; // links resolved; null: there is none
    std::vector<PlaceOnDisk> places;
    bool isAsCatalogued = false;
    bool isInArchive = false;
};

// What is there will soon be gone.
bool isInTrash(const QString &path)
{
    static const QRegularExpression trash("/(Trash|\\.Trash-\\d+|\\.Trash/\\d+)/files/");
    return path.contains(trash);
}

// A folder may hold more than its catalogue lists, such as hidden files, but not less.
bool isAsCatalogued(const ItemReader &item, const QString &path, const platform::FileId &file)
{
    const quint64 size = item.record().size();
    if (file.isFolder())
        return feGetFolderSize(path, true) >= size;
    return file.size == size || feGetTotalFileSize(path) == size;
}

std::vector<PlaceOnDisk> placesOf(
    const platform::FileId &file, const platform::FileId &folder, const QFileInfo &real)
{
    std::vector<PlaceOnDisk> places = {{folder.device, folder.inode, real.fileName()}};
    std::error_code error;
    const auto names =
        std::filesystem::hard_link_count(QFile::encodeName(real.filePath()).toStdString(), error);
    if (!error && (names == 1 || file.isFolder()))
        places.emplace_back(file.device, file.inode, QString());
    return places;
}

bool isAmong(const PlacesOnDisk &places, const FileOnDisk &file)
{
    return std::ranges::any_of(file.places, [&](const PlaceOnDisk &place) { return places.contains(place); });
}

// What is in an archive has the archive's path.
quint32 itemOnDisk(const ItemReader &item)
{
    quint32 onDisk = item.id();
    if (itemAttribute(item, ItemAttribute::InsideArchive)) {
        for (const quint32 folder : item.snapshot().ancestors(item.id())) {
            if (ItemReader(item.snapshot(), folder).record().flags & ItemFlag::ArchiveFile)
                onDisk = folder; // the outermost is the last
        }
    }
    return onDisk;
}

FileOnDisk look(const DuplicateMember &member)
{
    const ItemReader item(member.catalog, member.item);
    const QString path = item ? dbGetCatalogItemPath(member.catalog, member.item) : QString();
    platform::FileId file, folder;
    if (path.isNull() || platform::fileId(QFile::encodeName(path), &file, true) != 0)
        return {member};
    const QFileInfo real(QFileInfo(path).canonicalFilePath());
    if (platform::fileId(QFile::encodeName(real.path()), &folder, true) != 0)
        return {member};
    return {member, real.filePath(), placesOf(file, folder, real),
        !isInTrash(real.filePath())
            && isAsCatalogued(ItemReader(item.snapshot(), itemOnDisk(item)), real.filePath(), file),
        itemAttribute(item, ItemAttribute::InsideArchive)};
}

std::vector<FileOnDisk> lookAtAll(const std::vector<DuplicateMember> &members)
{
    std::vector<FileOnDisk> files;
    for (const DuplicateMember &member : members) {
        if (FileOnDisk file = look(member); !file.path.isNull())
            files.push_back(std::move(file));
    }
    return files;
}

// An archive keeps what is in it.
std::vector<FileOnDisk> thoseThatCanGo(const std::vector<DuplicateMember> &members)
{
    std::vector<FileOnDisk> files = lookAtAll(members);
    std::erase_if(files, [](const FileOnDisk &file) { return file.isInArchive; });
    return files;
}

struct Group {
    const VextalItemDuplicate *any = nullptr;
    std::vector<DuplicateMember> chosen;
    std::vector<FileOnDisk> going; // of those
    std::vector<FileOnDisk> staying; // of the others
};

std::map<size_t, Group> groupsOf(const ItemList &items)
{
    std::map<size_t, Group> groups;
    for (const ItemRef &item : items) {
        if (const auto *duplicate = dynamic_cast<const VextalItemDuplicate *>(item.get())) {
            Group &group = groups[duplicate->groupNumber()];
            group.any = duplicate;
            group.chosen.push_back({item->itemID(), item->itemSubID()});
        }
    }
    return groups;
}

// False for a group that is to go as a whole.
bool lookAtGroup(Group &group)
{
    std::ranges::sort(group.chosen);
    const auto isChosen = [&](const DuplicateMember &member) {
        return std::ranges::binary_search(group.chosen, member);
    };
    std::vector<DuplicateMember> others = group.any->group();
    std::erase_if(others, isChosen);
    if (others.empty() && isChosen(group.any->head()))
        return false;
    group.staying = lookAtAll(others);
    group.going = thoseThatCanGo(group.chosen);
    return true;
}
}

std::set<DuplicateMember> lastCopiesAmong(const ItemList &items)
{
    const ManyItemReads reads;
    std::map<size_t, Group> groups = groupsOf(items);
    std::set<DuplicateMember> lastCopies;
    PlacesOnDisk going;
    std::vector<QString> foldersThatGo;
    const auto noteGoing = [&](const Group &group, const FileOnDisk &file) {
        going.insert(file.places.begin(), file.places.end());
        if (group.any->itemIsFolder())
            foldersThatGo.push_back(file.path + '/');
    };
    for (auto &[number, group] : groups) {
        if (!lookAtGroup(group)) {
            for (const FileOnDisk &file : thoseThatCanGo(group.chosen))
                noteGoing(group, file);
            continue;
        }
        PlacesOnDisk staying;
        for (const FileOnDisk &file : group.staying)
            staying.insert(file.places.begin(), file.places.end());
        std::erase_if(group.going, [&](const FileOnDisk &file) {
            const bool stays = !file.isAsCatalogued || isAmong(staying, file);
            if (stays)
                lastCopies.insert(file.member);
            return stays;
        });
        for (const FileOnDisk &file : group.going)
            noteGoing(group, file);
    }
    // Only now it is known what goes by way of another group.
    const auto isCopy = [&](const FileOnDisk &file) {
        return file.isAsCatalogued && !isAmong(going, file)
            && std::ranges::none_of(
                foldersThatGo, [&](const QString &folder) { return file.path.startsWith(folder); });
    };
    for (const auto &[number, group] : groups) {
        if (!group.going.empty() && std::ranges::none_of(group.staying, isCopy)) {
            for (const FileOnDisk &file : group.going)
                lastCopies.insert(file.member);
        }
    }
    return lastCopies;
}

bool isThereAsCatalogued(const DuplicateMember &member)
{
    return look(member).isAsCatalogued;
}
