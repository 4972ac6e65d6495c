/*
 * Checks what happens to a catalog while another computer seems to be in the middle of saving it.
 * SleepingComputer takes the catalog's side file and writes a journal into it, and keeps both
 * until it is destroyed. The tests start that save with other.emplace() and end it with
 * other.reset(), before or after they open the database.
 */
#include "catalog/fileformat/savejournal.h"
#include "catalog/fileformat/sidefile.h"
#include "catalog/fixtures/testdatabase.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "support/alertanswers.h"

#include <QElapsedTimer>
#include <QTest>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <thread>

namespace {
const QString box = "Box.tavrolind7";

// Another computer that has fallen asleep while it was saving the catalog. It wakes up in the destructor.
class SleepingComputer {
public:
    explicit SleepingComputer(const QString &catalog)
    {
        // ASSERT can't be used here because it returns from the function, which a constructor
        // doesn't allow.
        EXPECT_EQ(m_side.take(catalog), 0);
        EXPECT_EQ(SaveJournal().write(m_side.file()), 0);
    }

private:
    SideFile m_side;
};

class OtherSaves : public testing::Test {
protected:
    OtherSaves()
    {
        test.make(box);
        test.make("Shelf.tavrolind7");
    }
    TestDatabase test;
    // Declared after the database, so it is destroyed first if a test ends early.
    std::optional<SleepingComputer> other;
};
}

TEST_F(OtherSaves, TheMainThreadWaitsOnlyOnceAndOnlyForAMoment)
{
    test.open();
    const quint32 id = test.id(box);
    bool isBack = false;
    QObject observer;
    Notifications::center().observe(Notify::CatalogFileReturned, &observer, [&] { isBack = true; });
    other.emplace(test.path(box));
    int found = -1;
    std::jthread search([&] { found = lsLoadCatData(id); });
    QElapsedTimer time;
    time.start();
    // If each call waited only 10 ms, the loop would take 10 seconds and miss the limit below.
    for (int i = 0; i < 1000; ++i)
        ASSERT_EQ(lsLoadCatData(id), Result::Busy);
    EXPECT_LT(time.elapsed(), 5000);
    other.reset();
    // Only after join() may this thread read what the other one has found.
    search.join();
    EXPECT_EQ(found, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return isBack; }));
    EXPECT_EQ(lsLoadCatData(id), 0);
}

TEST_F(OtherSaves, PeopleHearWhichCatalogIsMissingUntilItIsSaved)
{
    QStringList told;
    const Installed<AlertAnswers> answers([&](const Alert &alert) {
        told << alert.information.section("\n\n", 0, 0);
        return 0;
    });
    // The save has to begin before the database opens, so that loading already meets it.
    other.emplace(test.path(box));
    test.open();
    EXPECT_NE(test.id("Shelf.tavrolind7"), 0);
    EXPECT_EQ(test.id(box), 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }, 20'000));
    EXPECT_THAT(told, testing::ElementsAre("Box"));
    other.reset();
    EXPECT_TRUE(QTest::qWaitFor([&] { return test.id(box) != 0; }));
}
