/*
 * Builds a temporary database of a million files and writes the same values as lines of text, so
 * that a search for duplicates can be compared with sorting. All of this happens in the
 * constructor. The search parameters come from static methods that read the shared catalog list,
 * so call them only while a ManyTwins exists.
 */
#pragma once

#include "catalog/database/database.h"
#include "catalog/library/catalogadding.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"
#include "search/duplicates/duplicatesearch.h"

#include <QFile>
#include <QTemporaryDir>

// An open database with a million files in 20 catalogs, and a list of the same values for sort.
class ManyTwins {
public:
    // With one name for all, only size and date differ, and with one size and date, only the name
    // does.
    enum class Files { Mixed, OfOneName, OfOneSizeAndDate };
    static constexpr quint32 count = 1'000'000, catalogs = 20, itemsEach = count / catalogs;

    // With mixed files, there are this many pairs of duplicates, in different catalogs.
    ManyTwins(Files files, quint32 pairs)
    {
        m_database.initWithPath(m_folder.path(), true).logFailure("initWithPath");
        while (!m_database.doneLoading())
            RunLoop::runFor(0.005);
        QFile names(listing(false)), all(listing(true));
        names.open(QIODevice::WriteOnly);
        all.open(QIODevice::WriteOnly);
        for (quint32 number = 0; number < catalogs; ++number) {
            NewCatalog catalog;
            catalog.fields = {{CatalogField::Name, "Disk " + QByteArray::number(number)}};
            catalog.block.mNumberOfFiles = itemsEach;
            memNewDynArrayOf<ItemRecord>(catalog.data.items, itemsEach);
            memNewFlexDynArray(catalog.data.fields, 0);
            for (quint32 id = 1; id <= itemsEach; ++id) {
                // Places run through all catalogs without gaps: item 1 of catalogs 0 to 19 has
                // places 0 to 19, item 2 of catalog 0 has place 20. Places 6 and 7 both become
                // file 3, in catalogs 6 and 7. With 100 pairs, files 0 to 99 come twice and the
                // others start at 200, so they never meet.
                const quint32 place = (id - 1) * catalogs + number;
                // Duplicates are next to each other.
                const quint32 file = place < 2 * pairs ? place / 2 : place;
                // Wraps at 32 bits. Since the factor is odd, different files always get different
                // numbers and so, when mixed, different names.
                const quint32 shuffled = file * 2'654'435'761u;
                ItemRecord record = {.id = id};
                record.setSize(files == Files::OfOneSizeAndDate ? 4096 : shuffled % 10'000'000);
                record.modified =
                    files == Files::OfOneSizeAndDate ? 30'000'000 : 30'000'000 + shuffled % 5'000'000;
                const QByteArray name = files == Files::OfOneName
                    ? "index.html"
                    : "IMG " + QByteArray::number(shuffled) + (file % 3 ? ".jpg" : " of the harbour.tif");
                memAppendItem(catalog.data.items, &record);
                memAddFlexDataAtEnd(
                    catalog.data.fields, id, ItemField::Name, quint64(name.size()), name.constData());
                names.write(name + '\n');
                all.write(QByteArray::number(record.size()) + ' ' + QByteArray::number(record.modified) + ' '
                    + name + '\n');
            }
            quint32 id = 0;
            if (lsAddNewCatalog(std::move(catalog), &id) != 0)
                qFatal("no room for the catalogs");
        }
    }

    QString listing(bool withSizeAndDate) const
    {
        return m_elsewhere.filePath(withSizeAndDate ? "all.txt" : "names.txt");
    }

    // Sets only the catalogs and leaves the rest at its defaults.
    static dupSearchParamBlock byName()
    {
        dupSearchParamBlock what;
        for (const CatalogRef &catalog : CatalogList::singleton().all())
            what.catalogs.push_back(catalog->id());
        return what;
    }
    static dupSearchParamBlock byNameSizeAndDate()
    {
        dupSearchParamBlock what = byName();
        what.sameSize = what.sameModificationDate = true;
        return what;
    }

private:
    // Declared before the database, so the folders are removed after it is destroyed.
    QTemporaryDir m_folder, m_elsewhere;
    VXCoreDatabase m_database;
};
