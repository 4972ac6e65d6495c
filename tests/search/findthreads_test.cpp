/*
 * Four threads change, save, unload and replace two catalogs while the main thread repeats one
 * search 60 times. Whatever the threads are doing, each search must give all 2 * 3000 "stays"
 * items and nothing else. The threads use local variables of the test by reference, so they have
 * to be joined before it returns.
 */
#include "findcatalogs.h"

#include "catalog/library/cataloglookups.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/runloop.h"
#include "search/found/founditems.h"

#include <gtest/gtest.h>
#include <thread>

// Meanwhile, people edit a catalog, the periodic save writes it, its memory is released, and an update
// replaces everything. The search must find every item that exists all the time, and none that never existed.
TEST(FindThreads, SearchesWhileCatalogsChange)
{
    FindCatalogs catalogs;
    std::vector<FindableItem> items;
    for (int i = 0; i < 3000; ++i)
        items.push_back({"stays " + QString::number(i), 1, 0, {{ItemField::Comment, "0"}}});
    const CatalogRef edited = catalogs.add("edited", items);
    const CatalogRef updated = catalogs.add("updated", items);

    std::atomic<bool> done = false;
    std::vector<std::thread> threads;
    const auto repeat = [&](auto work) {
        // The work is copied into the thread, because the parameter is gone when repeat returns.
        // Only the flag is shared by reference.
        threads.emplace_back([&done, work] {
            for (int round = 0; !done; ++round) {
                work(round);
                std::this_thread::sleep_for(std::chrono::microseconds(200));
            }
        });
    };
    repeat([&](int round) {
        const QByteArray name = "comes and goes " + QByteArray::number(round);
        addFile(edited, {}, name, 1);
        // The new comment again consists of digits only, so the item matches the comment condition
        // before and after each edit.
        setComment(edited, "stays 7", QByteArray::number(round));
        remove(edited, name);
    });
    repeat([&](int) { CatalogStorage::save(*edited).ignore("others may be busy with it"); });
    repeat([&](int) {
        CatalogStorage::unload(*edited);
        CatalogStorage::unload(*updated);
    });
    repeat([&](int) {
        // The replacement has the same items as before, so a search may see either version and
        // must find the same names.
        NewCatalog fresh = {updated->block(), updated->fields(), findableItems(items), {}};
        CatalogStorage::replace(updated, fresh).ignore("others may be busy with it");
    });

    // Every "stays" item meets all five conditions at any moment. The temporary items fail the
    // first and the third.
    const findQueryRecord query = queryOf({textRow(FindKind::Name, FindText::Contains, "STAYS"),
        textRow(FindKind::Comment, FindText::Regex, "^\\d+$"),
        textRow(FindKind::AnyText, FindText::DoesntContain, "goes"),
        textRow(FindKind::Path, FindPath::DoesntContain, "folder"),
        numberRow(FindKind::Size, FindAmount::Same, 1)});
    for (int i = 0; i < 60; ++i) {
        const QStringList names = catalogs.find(query);
        EXPECT_EQ(names.size(), qsizetype(2 * items.size()));
        RunLoop::runFor(0);
    }
    done = true;
    for (std::thread &thread : threads)
        thread.join();
}
