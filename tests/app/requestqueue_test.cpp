#include "app/requestqueue.h"

#include "catalog/fixtures/samplevolume.h"
#include "core/feedback/panelprogress.h"

#include <QTest>
#include <gtest/gtest.h>

// A script that has the database read again would take the items away from the work on them.
TEST(RequestQueue, WaitsForWorkWhosePanelIsStillToOpen)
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
