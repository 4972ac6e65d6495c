#include "core/formats/objectarchive.h"
#include "importers/binary/binary.h"
#include "importers/values/laterfolders.h"
#include "importers/values/listedfolder.h"

#include <QSet>

// The file is an archive with four arrays. For each tree, they have the top folder, the name, the path and
// the comment.
namespace {
// The members of the program's two classes that matter here.
enum Member { ItemName = 0, FolderItems = 1, FileAttributes = 1, FolderAttributes = 8 };

// In a damaged file, each item could have a huge value.
constexpr qsizetype longestName = 255;
constexpr size_t mostAttributes = 200;

struct NeometricFolder {
    quint32 id = 0;
    ArchivedObject items;
};

ListedItem itemOf(const ArchivedObject &object, bool isFolder)
{
    const ArchivedObject attributes = object.member(isFolder ? FolderAttributes : FileAttributes);
    ListedItem item;
    item.name = object.member(ItemName).text().left(longestName);
    if (attributes.count() > mostAttributes)
        return item;
    item.created = convCFDateRefToTamblorTime(attributes.value("NSFileCreationDate").date());
    item.modified = convCFDateRefToTamblorTime(attributes.value("NSFileModificationDate").date());
    if (isFolder)
        return item;
    item.type = qbswap(quint32(attributes.value("NSFileHFSTypeCode").integer()));
    item.creator = qbswap(quint32(attributes.value("NSFileHFSCreatorCode").integer()));
    const auto size = qint64(attributes.value("NSFileSize").integer());
    // Some sizes are truncated to 32 bits and look negative.
    item.size = size < 0 ? quint32(size) : quint64(size);
    constexpr quint64 sizeOfEmptyFolder = 102; // documents that are really folders have this size
    if (item.size == sizeOfEmptyFolder && attributes.value("NSFileType").text() == "NSFileTypeDirectory")
        item.size = 0;
    return item;
}

// `seen` are the objects that have been read. A damaged file can refer to the same one again and again.
void addItems(const ArchivedObject &top, QSet<quint32> &seen, ListedCatalog &catalog, Progress &progress)
{
    walkLaterFolders(NeometricFolder{0, top.member(FolderItems)}, progress,
        [&](const NeometricFolder &folder, std::vector<NeometricFolder> &found) {
            if (seen.contains(folder.items.number()))
                return;
            seen.insert(folder.items.number());
            for (size_t i = 0; i < folder.items.count(); ++i) {
                const ArchivedObject object = folder.items.at(i);
                const bool isFolder = object.className() == "IndexedFolder";
                const ListedItem item = itemOf(object, isFolder);
                if (isFolder)
                    found.push_back({catalog.addFolder(item, folder.id), object.member(FolderItems)});
                else
                    catalog.addFile(item, folder.id);
                if (!goesOn(progress, catalog.count(), item.name))
                    return;
            }
        });
}
}

ImportOutcome readNeometricCatalog(
    QByteArrayView bytes, const ImportRequest &, ListedVolumes &volumes, Progress &progress)
{
    constexpr qsizetype slashesOfVolume = 3; // maximum
    if (!ObjectArchive::hasItsMagic(bytes))
        return {ImportOutcome::OtherFormat};
    const std::optional<ObjectArchive> archive = ObjectArchive::read(bytes);
    if (!archive)
        return {ImportOutcome::Trouble};
    const ArchivedObject root = archive->root();
    const ArchivedObject folders = root.at(0), names = root.at(1), paths = root.at(2), comments = root.at(3);
    // Total limit for texts, because a damaged file can repeat one long text again and again.
    qsizetype room = bytes.size();
    const auto textOf = [&room](const ArchivedObject &object) {
        const QString text = room > 0 ? object.text().left(room) : QString();
        room -= text.size();
        return text;
    };
    QSet<quint32> seen;
    for (size_t i = 0; i < folders.count() && !progress.isCancelled(); ++i) {
        const ArchivedObject top = folders.at(i);
        if (top.isNull() || seen.contains(top.number()))
            continue;
        seen.insert(top.number());
        const QString name = textOf(names.at(i)), path = textOf(paths.at(i));
        ListedCatalog &catalog = volumes.add();
        catalog.keepEmpty();
        catalog.setText(CatalogField::Name, name);
        catalog.setText(CatalogField::VolumeName, name);
        catalog.setText(CatalogField::Comment, textOf(comments.at(i)));
        if (path.count('/') > slashesOfVolume)
            setListedFolder(catalog, MacFolder::of(path));
        addItems(top, seen, catalog, progress);
    }
    return {ImportOutcome::Imported};
}
