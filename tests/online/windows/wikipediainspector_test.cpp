/*
 * Tests the tool window that lists articles about places near the selected photo, with a local
 * server in place of the real one. The fixture points the address preference at that server and
 * gives two photos a position. A test then opens the window with showNear, changes the selection
 * or a preference, and polls the visible labels until the expected text is there. The server keeps
 * its requests, so a test can also check what was asked and how often.
 */
#include "online/windows/articles/wikipediainspector.h"

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/records/iptcrecord.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/toolwindowlist.h"
#include "core/base/notifications.h"
#include "core/preferences/pref.h"
#include "online/services/onlineprefs.h"
#include "support/standinserver.h"

#include <QComboBox>
#include <QLabel>
#include <QMenu>
#include <QTest>
#include <QToolButton>
#include <gmock/gmock.h>

using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {
struct SelectedItems : ItemWindows {
    ItemList frontmostSelection() override { return items; }
    ItemList items;
};

// A server that returns an article named after the requested latitude.
QByteArray articlesNear(const QByteArray &asked)
{
    // Takes two characters after "lat=", so 52.000000 gives 52 and -33 gives -3, which the first
    // test waits for.
    const QByteArray latitude = asked.mid(asked.indexOf("lat=") + 4, 2);
    // The summary is escaped twice. Reading the XML removes one layer, and the window must show
    // what is left as plain characters. The second entry has only a title, to try missing fields.
    return StandInServer::page("<geonames><entry><title>Zoo at " + latitude
        + "</title><summary>&lt;b&gt;Bears&lt;/b&gt; &amp;amp; apes</summary>"
          "<wikipediaUrl>en.example.org/wiki/The_Zoo</wikipediaUrl><distance>0.54</distance></entry>"
          "<entry><title>Empty field</title></entry></geonames>");
}

class WikipediaInspector : public testing::Test {
protected:
    WikipediaInspector()
    {
        Prefs::geoNamesAddress.set(service.address());
        Prefs::geoNamesUserName.set("me");
        Pref<QString>("pWWLang").set("de");
        place(photo, 52);
        place(other, 41);
    }

    // ASSERT_EQ returns from the function it is in, so it needs one that returns void and can't
    // stand in the constructor itself.
    static void place(const ItemRef &item, double latitude)
    {
        ItemChange change;
        change.position = ExifPosition{latitude, 13};
        ASSERT_EQ(changeItem(*item, change), 0);
    }
    void select(const ItemList &items)
    {
        // The items are set first, because whoever hears the notification may ask for the
        // selection at once.
        windows->items = items;
        Notifications::center().post(Notify::SelectionChanged);
    }
    QWidget *window() const
    {
        for (QWidget *widget : QApplication::topLevelWidgets()) {
            if (dynamic_cast<VXWikipediaInspector *>(widget))
                return widget;
        }
        return nullptr;
    }
    QStringList shown() const
    {
        QStringList texts;
        for (const QLabel *label : window()->findChildren<QLabel *>()) {
            if (label->isVisible())
                texts << label->text();
        }
        return texts;
    }
    bool comesToShow(const QString &text) const
    {
        return QTest::qWaitFor([&] { return shown().join('\n').contains(text); }, 60'000);
    }
    QString caption() const { return photo->iptcStringForType(IptcText::Caption); }
    // A request line has a method, a path and a version with spaces between them, so part 1 is the
    // path. A request that hasn't arrived gives an empty string.
    QString asked(int request) const { return service.requests.value(request).split(' ').value(1); }

    StandInServer service{articlesNear};
    SampleLibrary library;
    SampleVolume disk{library, {{"a.jpg"}, {"b.jpg"}, {"notes.txt"}}};
    const Installed<NotedWrites> tool;
    const ItemRef photo = disk.at("a.jpg"), other = disk.at("b.jpg"), text = disk.at("notes.txt");
    Installed<SelectedItems> windows;
    const ToolWindowList tools{{ToolWindowList::toggle<VXWikipediaInspector>(VXWikipediaInspector::command)}};
};
}

TEST_F(WikipediaInspector, FollowsTheSelectionInTheChosenLanguage)
{
    windows->items = {text};
    VXWikipediaInspector::showNear({-33, 18});
    ASSERT_TRUE(comesToShow("Zoo at -3"));
    EXPECT_FALSE(window()->findChild<QToolButton *>()) << "no photo with a caption is there";

    select({other});
    select({photo, text}); // before the inspector asks about the previous selection
    ASSERT_TRUE(comesToShow("Zoo at 52"));
    EXPECT_THAT(shown(), Contains("<b>Bears</b> &amp; apes")) << "a plain text";
    EXPECT_THAT(shown(), Contains("Distance: 0.5 km"));
    EXPECT_THAT(shown(), Contains("Empty field"));
    EXPECT_EQ(asked(1), "/findNearbyWikipedia?lat=52.000000&lng=13.000000&lang=de&username=me");

    auto *languages = window()->findChild<QComboBox *>();
    // Setting the index in code doesn't emit activated, which Qt keeps for choices by the user, so
    // the test emits it too.
    languages->setCurrentIndex(languages->findText("French"));
    Q_EMIT languages->activated(languages->currentIndex());
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return asked(2).contains("lat=52.000000&lng=13.000000&lang=fr"); }, 60'000));
    EXPECT_EQ(Pref<QString>("pWWLang").get(), "fr");

    select({text});
    EXPECT_TRUE(comesToShow("Select an item"));
    EXPECT_THAT(shown(), Not(Contains("Zoo at 52")));
    // One request was for latitude -33, one for 52 in German and one for 52 in French. Neither the
    // photo at 41 nor the text file caused one.
    EXPECT_EQ(service.requests.size(), 3);
}

TEST_F(WikipediaInspector, CopiesAnArticleIntoTheCaption)
{
    VXWikipediaInspector::showNear({52, 13});
    select({photo});
    ASSERT_TRUE(comesToShow("Zoo at 52"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return window()->findChild<QToolButton *>() != nullptr; }, 60'000));
    window()->findChild<QToolButton *>()->menu()->actions().value(0)->trigger();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !caption().isEmpty(); }, 60'000));
    EXPECT_THAT(caption().toStdString(),
        HasSubstr("<b>Bears</b> &amp; apes\n\nhttps://en.example.org/wiki/The_Zoo\n\nText from "));
}

TEST_F(WikipediaInspector, SendsNothingWithoutAnAccountAndSaysWhereToEnterIt)
{
    // A user name of blanks counts as none.
    Prefs::geoNamesUserName.set(" ");
    windows->items = {photo};
    VXWikipediaInspector::showNear({52, 13});
    EXPECT_TRUE(comesToShow("Online Services"));
    EXPECT_TRUE(service.requests.isEmpty());
    // The new name alone must make the window ask, as nothing is selected again.
    Prefs::geoNamesUserName.set("me");
    EXPECT_TRUE(comesToShow("Zoo at 52"));
}
