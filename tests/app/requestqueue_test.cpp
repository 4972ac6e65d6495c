#include "app/requestqueue.h"

#include "catalog/fixtures/samplevolume.h"
#include "core/feedback/panelprogress.h"

#include <QTest>
#include <gtest/gtest.h>

// If a script reloaded the database now, the work would lose its items.
TEST(RequestQueue, WaitsForWorkWhosePanelHasNotOpenedYet)
{
    const SampleLibrary library;
    RequestQueue queue;
    bool hasRun = false;
    {
        constexpr double neverSeen = 60;
        const PanelProgress work({.title = "Work"}, neverSeen);
        queue.add([&] { hasRun = true; });
        QTest::qWait(200);
        EXPECT_FALSE(hasRun);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return hasRun; }, 30'000));
}
