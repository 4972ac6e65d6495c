#pragma once

#include "catalog/storage/catalogstorage.h"

#include <QTemporaryDir>

// Catalogues for tests, made of paths: "a/b/one.txt" brings its folders along.
struct SampleFile {
    QString path;
    quint64 size = 1;
};

ItemData sampleItems(const std::vector<SampleFile> &files);
QByteArray sampleThumbnail(quint32 item, int size = 200);

// A folder with catalogue files, as several computers see it: what one of them opens is a catalogue of its
// own.
class SharedFolder {
public:
    QString path(const QString &name) const { return m_folder.filePath(name); }
    QString folder() const { return m_folder.path(); }

    // Not in the list of catalogues. With blocks, every file has a thumbnail.
    CatalogRef create(
        const QString &name, const ItemData &items, bool withBlocks, int *result = nullptr) const;
    CatalogRef open(const QString &name, int *result = nullptr) const;

private:
    QTemporaryDir m_folder;
};

// Everything that a catalogue says, in words: items by their paths with all their values, thumbnails and the
// catalogue's own fields. Not its dates.
QByteArray description(const CatalogRef &catalog);
quint32 itemAt(const CatalogRef &catalog, const QString &path); // 0 when there is none

int setComment(const CatalogRef &catalog, const QString &path, const QByteArray &comment);
QByteArray comment(const CatalogRef &catalog, const QString &path);
int setLabel(const CatalogRef &catalog, const QString &path, quint32 label);
int rename(const CatalogRef &catalog, const QString &path, const QByteArray &name);
int addFile(const CatalogRef &catalog, const QString &folder, const QByteArray &name, quint64 size);
int remove(const CatalogRef &catalog, const QString &path);
