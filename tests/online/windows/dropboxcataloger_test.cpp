#include "online/windows/clouds/dropboxcataloger.h"

#include "catalog/library/cataloglookups.h"
#include "cataloging/workbench/workbench.h"
#include "online/clouds/dropboxlink.h"
#include "online/standindropbox.h"
#include "online/windows/clouds/dropboxservice.h"

#include <QLabel>
#include <QPushButton>
#include <QTest>

namespace {
struct DropboxWindow : testing::Test {
    DropboxWindow()
    {
        for (const Pref<QString> &address :
            {Prefs::dropboxPageAddress, Prefs::dropboxApiAddress, Prefs::dropboxContentAddress})
            address.set(box.address());
        box.add("/a.txt", "a");
        window.showGUI();
    }
    ~DropboxWindow() override { DropboxLink::singleton().unlink(); }

    template <typename Widget>
    QString shownTexts() const // all visible texts
    {
        QString texts;
        for (const Widget *widget : window.findChildren<Widget *>()) {
            if (widget->isVisible())
                texts += widget->text() + '\n';
        }
        return texts;
    }
    // Polls while events are being handled, since the labels change after replies that arrive
    // through the event loop.
    bool comesToSay(const QString &text) const
    {
        return QTest::qWaitFor([&] { return shownTexts<QLabel>().contains(text); }, 30'000);
    }
    // Hidden buttons are skipped, so null also means that the button exists but isn't shown at the
    // moment. That lets a test wait for a button to appear.
    QPushButton *button(const QString &title) const
    {
        for (QPushButton *each : window.findChildren<QPushButton *>()) {
            if (each->isVisible() && each->text() == title)
                return each;
        }
        return nullptr;
    }

    StandInDropbox box;
    Workbench bench;
    VXDropboxCataloger window;
};
}

TEST_F(DropboxWindow, LeadsFromTheAppKeyToACatalog)
{
    ASSERT_TRUE(button("Connect"));
    EXPECT_FALSE(button("Connect")->isEnabled());
    EXPECT_TRUE(comesToSay("www.dropbox.com/developers/apps"));
    Prefs::dropboxAppKey.set(box.appKey);
    EXPECT_TRUE(button("Connect")->isEnabled());

    DropboxLink &link = DropboxLink::singleton();
    link.handleRedirect(box.redirectFrom(link.begin()).replace("code=", "code=x")); // an invalid code
    EXPECT_TRUE(comesToSay("400"));
    button("OK")->click();
    link.handleRedirect(box.redirectFrom(link.begin()));
    EXPECT_TRUE(comesToSay("Connected as " + box.email));
    ASSERT_TRUE(button("Catalog"));
    button("Catalog")->click();
    const CatalogingOutcome outcome = bench.waitForEnd();
    EXPECT_EQ(outcome.result, 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return button("Update Catalog"); }, 30'000));
    box.add("/b.txt", "b");
    button("Update Catalog")->click();
    EXPECT_EQ(bench.waitForEnd().catalog, outcome.catalog) << "the account has a second catalog";
    EXPECT_EQ(pathsOf(CatalogList::singleton().find(outcome.catalog)), QStringList({"a.txt", "b.txt"}));
}

TEST_F(DropboxWindow, WorkContinuesOnceThereIsAConnection)
{
    Prefs::dropboxAppKey.set(box.appKey);
    int runs = 0;
    DropboxService &service = DropboxService::singleton();
    // Three pieces of work wait for the same connection, and a single successful redirect has to
    // run them once each, which makes 3.
    for (int i = 0; i < 3; ++i)
        service.askToConnect(CloudOutcome::failed("Please connect to Dropbox first."), [&] { ++runs; });
    EXPECT_TRUE(comesToSay("Please connect to Dropbox first."));
    DropboxLink &link = DropboxLink::singleton();
    link.handleRedirect(box.redirectFrom(link.begin()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return runs == 3; }, 30'000));
    link.unlink();
    service.askToConnect(CloudOutcome::failed("Please connect to Dropbox first."), [&] { ++runs; });
    // Closing the window drops the waiting work: the connection below still succeeds, but runs
    // stays at 3 instead of becoming 4.
    window.close(); // people give up
    link.handleRedirect(box.redirectFrom(link.begin()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return link.isLinked(); }, 30'000));
    // Calls that are still queued when isLinked() turns true get their chance here; otherwise, a
    // late fourth run could go unnoticed.
    QCoreApplication::processEvents();
    EXPECT_EQ(runs, 3);
}
