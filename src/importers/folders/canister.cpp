/*
 * Builds a catalog from a folder on disk that mirrors a volume, with a file or folder for each
 * item. The chosen folder is first traced to the folder of its volume, which gives the catalog its
 * name and is then walked completely. Names and dates come from the mirror; sizes are not set,
 * because its files are empty. What could be read stays in the catalog even if some folders fail.
 */
#include "core/desktop/fileinfo.h"
#include "core/files/fileengine.h"
#include "importers/folders/folders.h"
#include "importers/folders/folders.texts.h"
#include "importers/tapes/tapemedium.h"
#include "importers/values/laterfolders.h"
#include "platform/files/folderreading.h"

namespace {
struct Level {
    QByteArray path;
    quint32 folder;
};

// Returns the folder of the volume that contains the chosen folder, or that is the chosen folder. Null if
// people have chosen the folder with all volumes.
QString volumeFolderOf(const QString &chosen)
{
    // The slash at the end lets the base match if the Catalogs folder itself was chosen, and makes
    // sure that the search for the end of the volume's name finds one.
    const QString base = "/Canister/Catalogs/", path = QDir::cleanPath(chosen) + '/';
    const qsizetype found = path.indexOf(base);
    if (found < 0)
        return QDir::cleanPath(chosen);
    const qsizetype start = found + base.size();
    // For /A/Canister/Catalogs/Tape/Photos the result is /A/Canister/Catalogs/Tape. If nothing
    // follows the base, no single volume was chosen.
    return start == path.size() ? QString() : path.first(path.indexOf('/', start));
}

// Leaves out hidden files and the file in which macOS keeps a folder's custom icon; its name ends
// with a carriage return.
bool isOfCanister(QByteArrayView name)
{
    return !name.startsWith('.') && name != "Icon\r";
}

// Adds folder by folder: first all entries of a folder, then those of its subfolders. Returns false if a
// folder could not be read; all others are still added.
bool addFolders(const QString &top, ListedCatalog &catalog, Progress &progress)
{
    platform::FileId root;
    if (platform::fileId(fileSystemPath(top), &root, true) != 0)
        return false;
    bool isWhole = true;
    // The reading function wants a flag for stopping. Here a stop is noticed between the entries
    // instead, through goesOn.
    const std::atomic<bool> neverStops = false;
    const auto addContent = [&](const Level &level, std::vector<Level> &folders) {
        platform::FolderListing listing;
        // Only noted, because the entries that were listed before the error are still added.
        if (platform::readFolder(level.path, root, neverStops, &listing) != 0)
            isWhole = false;
        for (const platform::FolderEntry &entry : listing.entries) {
            if (!isOfCanister(entry.name))
                continue;
            ListedItem item;
            item.name = fileNameText(entry.name.toByteArray());
            item.created = convDarwinTimeToTamblorTime(entry.birth);
            item.modified = convDarwinTimeToTamblorTime(entry.modified);
            // The ID of the new folder travels with its path, so that its entries find their
            // parent when the walk reaches them later.
            if (entry.kind == platform::FolderEntry::Folder)
                folders.push_back(
                    {level.path + '/' + entry.name.toByteArray(), catalog.addFolder(item, level.folder)});
            else
                catalog.addFile(item, level.folder);
            if (!goesOn(progress, catalog.count(), item.name))
                return;
        }
    };
    // Folder 0 is the top level of the catalog; the mirror's own folder doesn't become an item.
    walkLaterFolders(Level{fileSystemPath(top), 0}, progress, addContent);
    return isWhole;
}

void describeCanister(const QString &folder, ListedCatalog &catalog)
{
    const QString name = feCopyDisplayName(QFileInfo(folder).fileName());
    catalog.setText(CatalogField::Name, name);
    catalog.setText(CatalogField::Comment, Text::CanisterComment());
    catalog.setText(CatalogField::VolumeName, feGetVolumeName(folder));
    dynArray path;
    // The path is kept as raw bytes, and only if it could be built and isn't empty.
    if (feBuildPathForFolder(folder, path, false) == 0 && memGetItemCount(path))
        catalog.fields().insert(
            CatalogField::FolderPath, QByteArray(memItem<char>(path, 0), qsizetype(memGetItemCount(path))));
    catalog.block().mMoreFlags |= CatalogFlag::FolderCatalog;
    catalog.block().mVolumeType = VolumeType::Canister;
    catalog.block().mFSType = ltfsFileSystem;
}
}

ImportOutcome readCanister(const ImportRequest &request, ListedVolumes &volumes, Progress &progress)
{
    const QString folder = volumeFolderOf(request.path);
    if (folder.isNull())
        return {ImportOutcome::OtherFormat, Text::CanisterHasVolumes(request.path)};
    ListedCatalog &catalog = volumes.add();
    describeCanister(folder, catalog);
    // The catalog stays in `volumes` after trouble, so that the caller can still save the part
    // that was read.
    if (!addFolders(folder, catalog, progress))
        return {ImportOutcome::Trouble};
    return {};
}
