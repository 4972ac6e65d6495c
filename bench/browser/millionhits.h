/*
 * Sets up what the benchmarks of large lists share: a temporary database with one large generated
 * catalog, and a search that finds everything in it. The constructor does all the work in a fixed
 * order: open the database, start the found items, generate the catalog, let the caller change it,
 * add it, and search. The static functions also serve to make and add catalogs of other shapes. A
 * failure ends the program, so a benchmark never runs on an incomplete set.
 */
#pragma once

#include "catalog/database/database.h"
#include "catalog/library/catalogadding.h"
#include "catalog/storage/catalogstorage.h"
#include "core/base/runloop.h"
#include "search/findengine.h"
#include "search/found/founditems.h"

#include <QTemporaryDir>
#include <random>

// An open database with a million files and folders, all of which have been found.
class MillionHits {
public:
    static constexpr quint32 count = 1'000'000;

    // `prepare` may add thumbnails.
    explicit MillionHits(const std::function<void(NewCatalog &, const QString &folder)> &prepare = {})
    {
        m_database.initWithPath(m_folder.path(), true).logFailure("initWithPath");
        while (!m_database.doneLoading())
            RunLoop::runFor(0.005);
        initFoundItemsEngine();
        NewCatalog catalog = ofSize(count);
        // The last chance to change the catalog, as it is moved into the database next. The names
        // have to keep matching the search in findAll.
        if (prepare)
            prepare(catalog, m_folder.path());
        catalogID = add(std::move(catalog));
        findAll();
    }
    // Runs before the members are destroyed, so the database is still open at this point.
    ~MillionHits() { disposeFoundItemsEngine(); }

    quint32 catalogID = 0;

    static NewCatalog ofSize(quint32 count)
    {
        NewCatalog catalog;
        catalog.data = items(count, 40);
        catalog.fields = {{CatalogField::Name, "Large"}, {CatalogField::VolumeName, "Large"}};
        return catalog;
    }
    static quint32 add(NewCatalog &&catalog)
    {
        quint32 id = 0;
        if (lsAddNewCatalog(std::move(catalog), &id) != 0)
            qFatal("no room for the large catalog");
        return id;
    }

    // Each folder has `folderSize` items, including itself.
    static ItemData items(quint32 count, quint32 folderSize)
    {
        // The fixed seed makes the same items each time.
        std::mt19937 random(1);
        ItemData data;
        memNewDynArrayOf<ItemRecord>(data.items, count);
        memNewFlexDynArray(data.fields, 0);
        for (quint32 id = 1; id <= count; ++id) {
            // With a folder size of 40, the items 1, 41 and 81 are folders. The size has to be at
            // least 2, since no remainder of 1 would ever occur otherwise.
            const bool isFolder = id % folderSize == 1;
            const QByteArray number = QByteArray::number(quint32(random() % 1'000'000));
            const QByteArray name = isFolder ? "2019 Holiday in K\xC3\xB6ln " + number
                : id % 3                     ? "IMG_" + number + ".jpg"
                                             : "Minutes of the meeting " + number + ".docx";
            ItemRecord record;
            record.id = id;
            // Rounds down to the folder that starts the group: item 85 gets 84 / 40 * 40 + 1 = 81,
            // and item 80 gets 41.
            record.parent = isFolder ? 0 : (id - 1) / folderSize * folderSize + 1;
            record.flags = isFolder ? quint32(ItemFlag::Folder) : 0;
            record.setSize(random() % 10'000'000);
            record.created = record.modified = TMTime(30'000'000 + random() % 5'000'000);
            memAppendItem(data.items, &record);
            memAddFlexDataAtEnd(data.fields, id, ItemField::Name, quint64(name.size()), name.constData());
        }
        return data;
    }

private:
    void findAll() const
    {
        initFindEngine();
        findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, false);
        // Every file name has a dot and every folder name has \"Holiday\", so the two together
        // cover all items.
        for (const char *text : {".", "Holiday"})
            findAddStringParamToQuery(query, FindKind::Name, FindText::Contains, text);
        find(query, false);
        disposeFindEngine();
        if (dbFoundItemsGetAmount() != count)
            qFatal("not all items were found");
    }

    // Declared before the database, so that the folder is removed only after the database has been
    // destroyed.
    QTemporaryDir m_folder;
    VXCoreDatabase m_database;
};
