/*
 * Builds catalogs with known thumbnails for tests: the files are added by name, and a callback
 * stores a JPEG block for each record while the catalog is still new.
 */
#pragma once

#include "catalog/fixtures/samplelibrary.h"
#include "support/pictures.h"

// A catalog whose files have these pictures as thumbnails, in the same order. Its medium isn't mounted.
struct PictureFile {
    QString name;
    QImage picture;
};

inline quint32 addPictures(const SampleLibrary &library, const QString &name, const QList<PictureFile> &files)
{
    std::vector<SampleFile> paths;
    for (const PictureFile &file : files)
        paths.push_back({file.name});
    const auto addThumbnails = [&](NewCatalog &catalog) {
        catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(QDir::tempPath(), false);
        quint32 id = 0;
        for (const PictureFile &file : files) {
            // Ids start at 1 and follow the order of the files.
            ++id;
            ItemRecord record = *catalog.data.record(id);
            record.flags |= ItemFlag::HasBlocks;
            std::ignore = storeRecord(catalog.data, record);
            // A null picture gets a block too, but one that can't be decoded.
            catalog.blocks->dbBlockStoreAddBlock(id, BlockType::Thumbnail,
                file.picture.isNull() ? "no picture" : savedAs(file.picture, "jpg"));
        }
    };
    return library.add(name, paths, {}, addThumbnails)->itemID();
}
