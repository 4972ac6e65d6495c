/*
 * Finds out whether the file at a path is still the one that was cataloged. The constructor keeps
 * what the catalog knows about the item, and check() compares it in steps: first the general test
 * for exchanged files, then size and date, and only if these differ, the photo's metadata and
 * thumbnail.
 */
#include "catalog/entries/changecheck.h"

#include "catalog/entries/exchangedfile.h"
#include "catalog/entries/itemreads.h"
#include "catalog/entries/samephoto.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/catalogprefs.h"
#include "core/files/fileengine.h"
#include "platform/files/files.h"

Result refusalOfChanges()
{
    return Prefs::forbidChanges.get() ? Result::ChangesForbidden : Result::Ok;
}

PhotoFacts photoFactsOf(const ItemValues &values)
{
    const auto exif = exifDataRecord::decodeNumbers(values.value(ItemField::Exif));
    const auto media = tmMediaInfo::decode(values.value(ItemField::MediaInfo));
    // Records that are missing give a date of 0 or an empty size.
    return {exif ? exif->exifDateTime : 0,
        ItemDetails::decode(values.value(ItemField::Details)).number(ItemDetail::CaptureDate),
        media ? QSize(int(miGetWidth(*media)), int(miGetHeight(*media))) : QSize(0, 0)};
}

CatalogedFile::CatalogedFile(quint32 catalog, quint32 id)
{
    const ItemReader item(catalog, id);
    // For these items m_catalog stays empty, so isExchanged() returns false without looking at the
    // file.
    if (!item || itemAttribute(item, ItemAttribute::InsideArchive)
        || itemAttribute(item, ItemAttribute::MetaItem))
        return;
    m_catalog.emplace(item.snapshot()); // an update may give the ID to another item
    m_item = id;
    if (item.record().isFolder())
        return;
    m_size = item.record().size();
    m_modified = item.record().modified;
    if (!(fileKinds(item.nameOnDisk()) & (FileKind::Photo | FileKind::Movie)))
        return;
    ItemValues values;
    for (const quint32 field : {ItemField::Exif, ItemField::MediaInfo, ItemField::Details})
        values.insert(field, item.field(field).toByteArray());
    m_photo = photoFactsOf(values);
}

bool CatalogedFile::hasSameSizeAndDate(const QString &path) const
{
    constexpr qint64 second = 1'000'000'000;
    platform::FileId file;
    // The file's date is in nanoseconds and is cut to whole seconds before it's converted:
    // 5'900'000'000 becomes 5.
    return platform::fileId(fileSystemPath(path), &file) == 0
        && convDarwinTimeToTamblorTime(file.modified / second) == m_modified
        && (file.size == m_size || feGetTotalFileSize(path) == m_size);
}

bool CatalogedFile::isExchanged(const QString &path) const
{
    return m_catalog && !path.isNull() && ::isExchanged(ItemReader(*m_catalog, m_item), path);
}

Result CatalogedFile::check(const QString &path) const
{
    if (isExchanged(path))
        return Result::AnotherFile;
    if (m_photo.isEmpty() || hasSameSizeAndDate(path))
        return Result::Ok;
    const PhotoFacts now = ask<MetadataTool>()->photoFacts(path);
    PhotoFacts cataloged = m_photo;
    cataloged.thumbnail = dbGetBLOBForCatItem(m_catalog->catalog()->id(), m_item, BlockType::Thumbnail);
    // If no facts can be read from the file, that doesn't count as proof of another file.
    return now.isEmpty() || isSamePhoto(now, cataloged) ? Result::Ok : Result::AnotherFile;
}
