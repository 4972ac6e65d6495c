/*
 * Lets a test write bytes to a file, run one importer on it and look at the catalogs that come
 * out. ForeignFile keeps a temporary folder with one file in it; read() passes the path to a
 * reading function, drops the volumes that stayed empty and stores the others as ForeignCatalog,
 * whose methods look up items by path. The next read() replaces those catalogs, so references into
 * them must not outlive it. The progress classes simulate Stop at two different moments, and
 * gzipped() packs content for formats that expect gzip.
 */
#pragma once

#include "catalog/contents/itemvalues.h"
#include "importers/request/importrequest.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <zlib.h>

// A catalog read from another program's file.
struct ForeignCatalog {
    NewCatalog catalog;

    QString text(quint32 catalogField) const { return QString::fromUtf8(catalog.fields.value(catalogField)); }

    // Climbs from parent to parent until a parent ID has no record. Folders end in a slash, so
    // "x/", "y/" and "p.jpg" join to "x/y/p.jpg"; callers must ask for a folder as "x/", not "x".
    QString pathOf(const ItemRecord &record) const
    {
        const QString name =
            QString::fromUtf8(itemName(catalog.data, record.id)) + (record.isFolder() ? "/" : "");
        const ItemRecord *const parent = catalog.data.record(record.parent);
        return parent ? pathOf(*parent) + name : name;
    }
    // Items with their sizes in the order of their IDs, such as "Photos/ 30" and "Photos/a.jpg 30".
    QStringList tree() const
    {
        QStringList lines;
        for (quint64 i = 0; i < catalog.data.count(); ++i) {
            const ItemRecord &record = *catalog.data.recordAt(i);
            lines << QStringLiteral("%1 %2").arg(pathOf(record)).arg(record.size());
        }
        return lines;
    }
    ItemRecord record(const QString &path) const // all 0 if there is none
    {
        for (quint64 i = 0; i < catalog.data.count(); ++i) {
            if (pathOf(*catalog.data.recordAt(i)) == path)
                return *catalog.data.recordAt(i);
        }
        return {};
    }
    // A path that matches nothing is looked up as ID 0, because record() then returns an empty
    // record.
    QByteArray field(const QString &path, quint32 itemField) const
    {
        return fieldOfItem(catalog.data, record(path).id, itemField).toByteArray();
    }
    QByteArray thumbnail(const QString &path) const
    {
        QByteArray bytes;
        // A catalog can come without a block store; the result is then empty bytes.
        if (catalog.blocks)
            catalog.blocks->dbBlockStoreReadBlock(record(path).id, BlockType::Thumbnail, &bytes);
        return bytes;
    }
};

// A file in its own folder, and what a reading function makes of it.
class ForeignFile {
public:
    explicit ForeignFile(const QString &name, const QByteArray &content = {})
        : m_name(name)
    {
        write(content);
    }

    QString folder() const { return m_folder.path(); }
    QString path() const { return m_folder.filePath(m_name); }
    // ASSERT_TRUE needs a function that returns void, so the constructor leaves the writing to
    // this one. The file is closed on return, which puts all bytes on the disk before a reader
    // opens it.
    void write(const QByteArray &content) const
    {
        QFile file(path());
        ASSERT_TRUE(file.open(QFile::WriteOnly | QFile::Truncate));
        file.write(content);
    }

    ImportOutcome read(ReadForeignFile function)
    {
        UnseenProgress progress;
        return read(function, progress);
    }
    ImportOutcome read(ReadForeignFile function, Progress &progress)
    {
        ListedVolumes volumes(0);
        const ImportOutcome outcome = function({path()}, volumes, progress);
        catalogs.clear();
        for (const auto &catalog : volumes.all()) {
            if (!catalog->isEmpty())
                catalogs.push_back({catalog->take()});
        }
        return outcome;
    }

    std::vector<ForeignCatalog> catalogs; // from the last call of read()

private:
    const QTemporaryDir m_folder;
    const QString m_name;
};

// Presses Stop after this many items.
class StoppedProgress final : public UnseenProgress {
public:
    explicit StoppedProgress(quint64 after)
        : m_after(after)
    {
    }
    // The item that reaches the number already counts: with 300, the report of 300 cancels, and so
    // does each later one.
    void setDone(quint64 done) override
    {
        if (done >= m_after)
            cancel();
    }

private:
    const quint64 m_after;
};

// Presses Stop before anything is found.
class EarlyStop final : public UnseenProgress {
public:
    // Counts the questions instead of the items: the first 100 get false, the 101st and all later
    // ones true.
    bool isCancelled() const override { return ++m_asked > mostAsked; }

private:
    static constexpr int mostAsked = 100;
    mutable int m_asked = 0;
};

inline QByteArray gzipped(const QByteArray &content)
{
    const QTemporaryDir folder;
    const QByteArray path = folder.filePath("a.gz").toUtf8();
    const gzFile file = gzopen(path.constData(), "wb");
    gzwrite(file, content.constData(), unsigned(content.size()));
    // Closing writes the rest of the packed data and the gzip trailer, so it has to come before
    // the file is read back.
    gzclose(file);
    QFile packed(QString::fromUtf8(path));
    EXPECT_TRUE(packed.open(QFile::ReadOnly));
    return packed.readAll();
}
