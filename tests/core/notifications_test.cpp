/*
 * Checks the center through which parts of the program tell each other about events. Observers are
 * registered with an owner and called directly inside post, in the thread that posts. The tests
 * use the one shared center, so observers have to be gone before the local variables they refer
 * to; a QObject owner takes care of that when it is destroyed. Lists and counters record who was
 * called and how often.
 */
#include "core/base/notifications.h"

#include <QCoreApplication>
#include <gtest/gtest.h>
#include <thread>

static Notifications &center = Notifications::center();
static constexpr Notification<QString> renamed{"renamed"};
static constexpr Notification<> closing{"closing"}, one{"one"}, two{"two"}, tick{"tick"};

TEST(Notifications, ReachTheirObserversImmediatelyWithTheirValue)
{
    QObject owner;
    QStringList heard;
    center.observe(renamed, &owner, [&](const QString &name) { heard << name; });
    // One observer may follow notifications with and without a value if it takes no argument
    // itself.
    center.observe({renamed, closing}, &owner, [&] { heard << "any"; });
    center.observe(one, &owner, [&] { heard << "other"; });
    center.post(renamed, "a");
    center.post(two);
    center.post(closing);
    // For the same post, observers are called in the order in which they were added. Nobody
    // observes "two", so it leaves no trace.
    EXPECT_EQ(heard, QStringList({"a", "any", "any"}));
}

TEST(Notifications, ObserversMayBeRemovedAddedAndDeletedDuringAPost)
{
    QStringList heard;
    auto leaves = std::make_unique<QObject>();
    auto dies = std::make_unique<QObject>();
    QObject late;
    // While it runs, this observer removes itself, deletes the owner of the next one and adds
    // another. The deleted one must be skipped in the same post, and the new one hears only the
    // next.
    center.observe(closing, leaves.get(), [&, text = QString("first")] {
        center.remove(leaves.get());
        dies.reset();
        center.observe(closing, &late, [&] { heard << "late"; });
        heard << text; // the captured values still exist
    });
    center.observe(closing, dies.get(), [&] { heard << "dead"; });
    center.post(closing);
    EXPECT_EQ(heard, QStringList("first"));
    center.post(closing);
    EXPECT_EQ(heard, QStringList({"first", "late"}));
}

TEST(Notifications, AnOwnerCanStopObservingOneNameOrAll)
{
    struct Base {
        int padding = 0;
    };
    // Base comes first and takes up space, so a pointer to the window and one to its QObject
    // differ. Removing must work with the pointer given to observe.
    struct Window : Base, QObject { // its QObject has a different address
    } window;
    int plainOwner = 0, window1 = 0, window2 = 0, plain = 0;
    center.observe(one, &window, [&] { ++window1; });
    center.observe(two, &window, [&] { ++window2; });
    // Any address can be an owner. An int does not announce its end, so this observer has to be
    // removed by hand below.
    center.observe(one, &plainOwner, [&] { ++plain; });
    const auto postBoth = [] {
        center.post(one);
        center.post(two);
    };
    center.remove(&window, one);
    postBoth();
    EXPECT_EQ(QList<int>({window1, window2, plain}), QList<int>({0, 1, 1}));
    center.remove(&window);
    center.remove(&plainOwner);
    postBoth();
    EXPECT_EQ(QList<int>({window1, window2, plain}), QList<int>({0, 1, 1}));
}

TEST(Notifications, ThreadsCanPostWhileObserversAreAddedAndRemoved)
{
    const auto heard = std::make_shared<std::atomic<int>>(0);
    QObject stays;
    center.observe(tick, &stays, [heard] { ++*heard; });
    constexpr int threadCount = 4, posts = 2000;
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i) {
        threads.emplace_back([] {
            for (int n = 0; n < posts; ++n)
                center.post(tick);
        });
        // Each guest is destroyed right after it was added, possibly while another thread is
        // posting. The counter is shared so that a call already under way still has something to
        // count in.
        threads.emplace_back([] {
            const auto shared = std::make_shared<std::atomic<int>>(0);
            for (int n = 0; n < posts / 4; ++n) {
                QObject guest;
                center.observe(tick, &guest, [shared] { ++*shared; });
            }
        });
    }
    for (std::thread &thread : threads)
        thread.join();
    // The lasting observer must hear all 4 * 2000 posts, whatever happens to the guests in the
    // meantime.
    EXPECT_EQ(*heard, threadCount * posts);
}
