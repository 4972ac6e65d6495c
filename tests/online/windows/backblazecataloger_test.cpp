#include "online/windows/clouds/backblazecataloger.h"

#include "cataloging/workbench/workbench.h"
#include "online/services/onlineprefs.h"
#include "online/standins/standinservice.h"
#include "online/windows/clouds/backblazeservice.h"

#include <QLineEdit>
#include <QListWidget>
#include <QTest>

namespace {
struct BackblazeWindow : testing::Test {
    BackblazeWindow()
    {
        qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:"); // don't store keys in the tester's keyring
        Prefs::backblazeAddress.set(service.address());
        service.order(R"({"files": {"Holidays": {"a.txt": "abc"}}})");
    }

    StandInService service{"backblaze.py"};
    Workbench bench;
    VXBackblazeB2Cataloger window;
};
}

TEST_F(BackblazeWindow, CanBeUsedWithJustReturnAndClosesAfterTheWorkItOpenedFor)
{
    window.showGUI();
    const QList<QLineEdit *> fields = window.findChildren<QLineEdit *>();
    ASSERT_EQ(fields.size(), 2);
    fields[0]->setText("0012ab34cd56ef7000000001a");
    fields[1]->setText("K001/secret+key");
    QTest::keyClick(fields[1], Qt::Key_Return);
    auto *buckets = window.findChild<QListWidget *>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return buckets->isVisible(); }, 30'000));
    QTest::keyClick(buckets, Qt::Key_Return);
    const CatalogingOutcome outcome = bench.waitForEnd();
    ASSERT_EQ(outcome.result, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return buckets->isVisible(); }, 30'000));

    window.close();
    BackblazeService &b2 = BackblazeService::singleton();
    // The window was closed before this call, so the update has to open it again. It then closes
    // by itself, whereas after the first run the list of buckets stays visible.
    EXPECT_EQ(int(updateStoreCatalog(b2, outcome.catalog, false)), 0);
    EXPECT_TRUE(window.isVisible());
    EXPECT_EQ(bench.waitForEnd().result, 0);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }, 30'000));
}
