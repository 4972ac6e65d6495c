/*
 * Builds a folder of real files together with a catalogue that describes them, and plays the parts
 * of the system and the user around it. While a SampleVolume lives, the global catalogue services
 * ask it whether the volume is mounted, and its public members steer the answers. AnsweredAlerts
 * does the same for alerts, which it records and answers at once. Both install callbacks that
 * point to themselves and take them away in their destructors.
 */
#include "samplevolume.h"

#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemlookups.h"
#include "catalog/entries/itempaths.h"
#include "core/base/bytes.h"

#include <QDirIterator>

// Adds totals, thumbnails and block flags to the plain data. It relies on IDs running from 1
// without gaps and on file records having the order of `files`, so that one iterator can keep step
// with them.
static void complete(NewCatalog &catalog, const std::vector<SampleFile> &files, const QString &spoolFolder)
{
    ItemData &data = catalog.data;
    catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(spoolFolder, true);
    auto file = files.begin();
    for (quint32 id = 1; id <= data.count(); ++id) {
        ItemRecord record = *data.record(id);
        std::vector<quint32> folders;
        // Collects all folders above the item, so "a/b/one.txt" adds its size to both b and a. A
        // folder comes before its contents and still has size 0 when its turn comes, so nothing is
        // added twice.
        for (quint32 folder = record.parent; folder; folder = data.record(folder)->parent)
            folders.push_back(folder);
        addToFolders(data, folders, qint64(record.size()), 1);
        if (record.isFolder())
            continue;
        catalog.block.mRealContentSize += record.size();
        catalog.blocks->dbBlockStoreAddBlock(id, BlockType::Thumbnail, file++->path.toUtf8());
        record.flags |= ItemFlag::HasBlocks;
        // Writing back the copy read above is fine because addToFolders was given only the folders
        // above this item.
        storeRecord(data, record);
    }
    catalog.fields.insert(
        CatalogField::ContentSize, ByteWriter().u64(catalog.block.mRealContentSize).zeros(8).result());
}

SampleVolume::SampleVolume(const SampleLibrary &library, const std::vector<SampleFile> &files,
    const std::function<void(NewCatalog &)> &prepare)
{
    for (const SampleFile &sample : files) {
        // QFile doesn't create missing folders, so they are made first.
        QDir().mkpath(QFileInfo(path(sample.path)).path());
        QFile file(path(sample.path));
        file.open(QIODevice::WriteOnly);
        // The length on disk is that of the path, not SampleFile::size: "a/one.txt" has 9 bytes.
        file.write(sample.path.toUtf8());
    }
    // The caller's `prepare` comes after complete, so it can change the finished totals and
    // thumbnails.
    catalog = library.add("Disk", files, {}, [&](NewCatalog &made) {
        complete(made, files, library.path());
        if (prepare)
            prepare(made);
    });
    catalogServices().mountedPath = [this](quint32) { return isMounted ? path() : QString(); };
    catalogServices().pleaseInsert = [this](quint32 id) {
        ++timesAskedFor;
        // Asking can only mount the volume, never unmount it. When it doesn't come, the answer is
        // an empty path.
        isMounted |= comesWhenAskedFor;
        return catalogServices().mountedPath(id);
    };
}

SampleVolume::~SampleVolume()
{
    // Puts back the copy taken before the constructor's body ran. Volumes with overlapping lives
    // must therefore end in reverse order.
    catalogServices() = m_servicesBefore;
}

quint32 SampleVolume::id(const QString &path) const
{
    const ItemRef item = at(path);
    return item ? item->itemSubID() : 0;
}

QString SampleVolume::path(const QString &inside) const
{
    return QDir::cleanPath(m_folder.filePath("Disk/" + inside));
}

QStringList SampleVolume::filesOnDisk() const
{
    QStringList files;
    for (QDirIterator file(path(), QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
        files << QDir(path()).relativeFilePath(file.next());
    files.sort();
    return files;
}

QStringList SampleVolume::filesInCatalog() const
{
    QStringList files;
    for (quint32 file : AllItemsToList(id(), 0, FileClass::All))
        files << dbGetCatItemPathRef(id(), file, '/', true, false);
    files.sort();
    return files;
}

AnsweredAlerts::AnsweredAlerts(const QString &button)
    : button(button)
{
    setAlertPresenter([this](const Alert &alert) {
        shown << alert;
        // Emptied before it is called, so it runs for one alert only, even if it raises another
        // one itself.
        if (meanwhile)
            std::exchange(meanwhile, {})();
        // Answers count from 1000 in button order, so the third button gives 1002. An unknown or
        // null name has index -1, which is raised to 0 and picks the first button.
        return 1000 + int(qMax(0, alert.buttons.indexOf(this->button)));
    });
}

AnsweredAlerts::~AnsweredAlerts()
{
    setAlertPresenter({});
}
