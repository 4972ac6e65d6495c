/*
 * Lets threads read, save, unload and edit one catalogue at the same time, while a second Catalog
 * object on the same file makes its own edits. Readers check that each state they load is
 * consistent, and both editors number their edits in the comments. After all threads have ended,
 * the last numbers in the file must equal the counts of successful edits, which shows that none
 * was lost.
 */
#include "catalog/fixtures/samplecatalog.h"

#include "catalog/contents/childrenindex.h"
#include "catalog/contents/itemvalues.h"

#include <gtest/gtest.h>
#include <thread>

// All at once on the same catalog: searches read it, people edit it, the periodic save writes it, its memory
// is released, and another computer edits it too.
TEST(CatalogThreads, NoReaderSeesHalfAnEditAndNoEditIsLost)
{
    SharedFolder shared;
    shared.create("a.tavrolind7", sampleItems({{"a/one", 1}, {"a/two", 2}, {"b/theirs", 3}}), true);
    // Two objects for one file share no memory here, so their changes meet only in the file, as
    // those of two computers do.
    const CatalogRef catalog = shared.open("a.tavrolind7");
    const CatalogRef theirs = shared.open("a.tavrolind7");
    const quint32 one = itemAt(catalog, "a/one");
    const quint32 two = itemAt(catalog, "a/two");

    std::atomic<bool> done = false;
    std::vector<std::thread> threads;
    // Each thread keeps its own copy of `work`, but that refers to local variables of the test, so
    // the threads must be joined before those go away.
    const auto repeat = [&](auto work) {
        threads.emplace_back([&done, work] {
            while (!done)
                work();
        });
    };
    for (int i = 0; i < 2; ++i) {
        repeat([&] {
            ItemData data;
            // The file may be in use by others, so a failed load only skips this round.
            if (catalog->load(&data) != 0)
                return;
            // Both comments are written within one edit, so a difference would mean that a reader
            // saw half of it.
            EXPECT_EQ(itemValues(data.fields, one).value(ItemField::Comment),
                itemValues(data.fields, two).value(ItemField::Comment));
            // Edits here touch only comments, so the top level keeps its two folders, a and b.
            EXPECT_EQ(catalog->children(data)->children(0).size(), 2u);
            QByteArray thumbnail;
            const int error =
                CatalogStorage::dbBlockIndexReadBlock(catalog, one, BlockType::Thumbnail, &thumbnail);
            // Reading may fail, but bytes that do arrive must be the right ones and complete.
            EXPECT_TRUE(error || thumbnail == sampleThumbnail(one));
        });
    }
    repeat([&] { CatalogStorage::save(*catalog).ignore("others may be busy with it"); });
    repeat([&] { CatalogStorage::unload(*catalog); });
    std::atomic<int> theirEdits = 0;
    // The number goes up only after success, so a failed edit is tried again with the same text
    // and the last comment written equals the count.
    repeat([&] {
        if (setComment(theirs, "b/theirs", QByteArray::number(theirEdits + 1)) == 0)
            ++theirEdits;
        CatalogStorage::save(*theirs).ignore("others may be busy with it");
    });

    int edits = 0;
    // Waits for both sides, since 300 quick edits here could otherwise be over before the others
    // had made theirs.
    while (edits < 300 || theirEdits < 30) {
        const QByteArray text = QByteArray::number(edits + 1);
        const int error = catalog->edit([&](Catalog::Edit &edit) {
            for (quint32 item : {one, two})
                memChangeFlexData(
                    edit.data.fields, item, ItemField::Comment, quint64(text.size()), text.constData());
            return 0;
        });
        if (error != Result::Busy) { // others can keep the file for longer than an edit waits
            ASSERT_EQ(error, 0);
            ++edits;
        }
    }
    done = true;
    for (std::thread &thread : threads)
        thread.join();

    // With no competing thread left, being busy is no excuse: both saves must succeed, the second
    // on top of what the first wrote.
    ASSERT_EQ(CatalogStorage::save(*catalog), 0);
    ASSERT_EQ(CatalogStorage::save(*theirs), 0);
    // A third object has no earlier state in memory, so the comments it gives come from the file.
    const CatalogRef found = shared.open("a.tavrolind7");
    EXPECT_EQ(comment(found, "a/one"), QByteArray::number(edits));
    EXPECT_EQ(comment(found, "a/two"), QByteArray::number(edits));
    EXPECT_EQ(comment(found, "b/theirs"), QByteArray::number(theirEdits));
}
