/*
 * Plays two computers that share one catalog file. The fixture opens the file a second time as
 * theirs, and updateWhile() lets this second side work after our update has begun and before it
 * has written its result. The tests then read the file anew and check that the edits of both sides
 * are in it, or that our update gave way. The order in SetUp() matters, because both sides must
 * start from the same saved state.
 */
#include "workbench/workbench.h"

#include "core/files/fileengine.h"
#include "support/pictures.h"

#include <QDir>
#include <thread>

// Another computer changes a catalog while this one updates it.
namespace {
class SharedUpdate : public testing::Test {
protected:
    // Files b and c are cataloged first and a is written later. So an update has something new to
    // store, and the expected order b, c, a shows that old entries keep their places.
    void SetUp() override
    {
        bench.write("b");
        bench.write("c");
        catalog = bench.catalog();
        bench.write("a"); // the update finds this before the others
        theirs = fromFile(catalog->path());
    }
    // Opens its own object for the file and doesn't add it to the list of catalogs. It shows what
    // is really on the disk and not what another object has in memory.
    static CatalogRef fromFile(const QString &path)
    {
        CatalogRef found;
        EXPECT_EQ(CatalogStorage::open(path, 0, &found), 0);
        found->setPlace(0, "any", path);
        return found;
    }
    // Runs an update and calls theyWork when the first folder is about to be read. The callback
    // comes for further folders too, so isDone makes sure that the other side works once.
    int updateWhile(const std::function<void()> &theyWork)
    {
        bench.beforeFolder([&, isDone = false](const QString &) mutable {
            if (!std::exchange(isDone, true))
                theyWork();
            return 0;
        });
        const int result = bench.update(catalog).result;
        // The callback holds a reference to theyWork, which ends with this call, so it must be
        // taken out again.
        bench.beforeFolder({});
        return result;
    }
    void theyComment() const
    {
        EXPECT_EQ(setComment(theirs, "b", "theirs"), 0);
        EXPECT_EQ(CatalogStorage::save(*theirs), 0);
    }
    QStringList files() const { return QDir(bench.database.path()).entryList({"*.tavrolind7"}, QDir::Files); }

    Workbench bench;
    CatalogRef catalog, theirs;
};
}

TEST_F(SharedUpdate, IsDroppedIfAnotherOneFinishedFirst)
{
    const int result = updateWhile([&] {
        // The other computer finishes an update with the same three files first. Ours was made
        // from the state before that, and storing it would lose their comment.
        const ItemData found = sampleItems({{"a"}, {"b"}, {"c"}});
        EXPECT_EQ(CatalogStorage::replace(theirs, {theirs->block(), theirs->fields(), found, nullptr}), 0);
        theyComment();
    });
    EXPECT_EQ(result, Result::UpdateOvertaken);
    EXPECT_EQ(comment(fromFile(catalog->path()), "b"), "theirs");
    // A new update starts from their version, so it succeeds and the comment stays.
    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_EQ(comment(fromFile(catalog->path()), "b"), "theirs");
}

TEST_F(SharedUpdate, FollowsARenamedFileAndKeepsItsNewEdits)
{
    const QString renamed = bench.database.path("Renamed.tavrolind7");
    const int result = updateWhile([&] {
        // The comment is saved before the file gets its new name, so the update has to notice
        // both: where the file is now and what was added to it.
        theyComment();
        EXPECT_TRUE(QFile::rename(theirs->path(), renamed));
    });
    EXPECT_EQ(result, 0);
    EXPECT_EQ(files(), QStringList("Renamed.tavrolind7"));
    EXPECT_EQ(pathsOf(fromFile(renamed)), QStringList({"b", "c", "a"}));
    EXPECT_EQ(comment(fromFile(renamed), "b"), "theirs");
}

TEST_F(SharedUpdate, FindsAFileRenamedBeforeAndRestoresADeletedOne)
{
    ASSERT_TRUE(QFile::rename(theirs->path(), bench.database.path("Renamed.tavrolind7")));
    // The file had another name even before the update, so catalog->path() is read inside the
    // callback, when the update has already found it. Then the file is deleted, and the update has
    // to write a complete one.
    EXPECT_EQ(updateWhile([&] { EXPECT_TRUE(QFile::remove(catalog->path())); }), 0);
    ASSERT_EQ(files().size(), 1);
    EXPECT_EQ(pathsOf(fromFile(bench.database.path(files().first()))), QStringList({"b", "c", "a"}));
}

TEST_F(SharedUpdate, WaitsForARunningSave)
{
    std::jthread saving;
    const int result = updateWhile([&] {
        auto side = std::make_unique<SideFile>();
        EXPECT_EQ(side->take(theirs->path()), 0);
        // The thread owns the side file and gives it up after 300 ms, when its function ends. The
        // update must wait that long instead of failing.
        saving = std::jthread(
            [side = std::move(side)] { std::this_thread::sleep_for(std::chrono::milliseconds(300)); });
    });
    EXPECT_EQ(result, 0);
}

TEST_F(SharedUpdate, DoesNotStartIfTheFileNowContainsAnotherCatalog)
{
    QByteArray other;
    bench.database.make("../other.tavrolind7");
    ASSERT_EQ(feLoadFile(bench.database.path("../other.tavrolind7"), &other), 0);
    QFile file(catalog->path());
    // The path stays valid, but the content belongs to another catalog. Writing our result there
    // would destroy it.
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(other) > 0 && file.flush());
    EXPECT_EQ(bench.update(catalog).result, Result::UpdateNoCatalog);
}

TEST_F(SharedUpdate, KeepsTheirCommentsWithRenamedPhotosOfABurst)
{
    constexpr int size = 6000; // they also have the same date
    // The order of the names changes: 1 becomes z, 2 becomes x and 3 becomes y. Matching the
    // sorted lists would give the comment of 1 to x.
    const std::pair<const char *, const char *> renamed[] = {
        {"1.jpg", "z.jpg"}, {"2.jpg", "x.jpg"}, {"3.jpg", "y.jpg"}};
    // All are filled up to the same size, so size and date don't help, and the pictures themselves
    // have to tell which is which.
    for (int number = 0; const auto &[before, now] : renamed)
        bench.write(before, savedAs(variedPicture(++number), "jpg").leftJustified(size, '\0'));
    ASSERT_EQ(bench.update(catalog).result, 0);
    theirs = fromFile(catalog->path());
    for (const auto &[before, now] : renamed)
        bench.move(before, now);
    const int result = updateWhile([&] {
        // The old name serves as the comment, so the check below can tell where it came from.
        for (const auto &[before, now] : renamed)
            EXPECT_EQ(setComment(theirs, before, before), 0);
        EXPECT_EQ(CatalogStorage::save(*theirs), 0);
    });
    EXPECT_EQ(result, 0);
    for (const auto &[before, now] : renamed)
        EXPECT_EQ(comment(catalog, now), before);
}
