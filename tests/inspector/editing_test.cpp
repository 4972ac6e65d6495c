/*
 * Drives an inspector window with key presses and checks which values reach the catalog, the
 * metadata writer and the alerts. The fixture puts two photos and a text file on a sample volume
 * and installs a metadata tool that notes requests instead of touching files. The usual path is to
 * select items, type, leave the field and let the run loop settle, since files may still be being
 * written and fields refilled after the last key. Later tests break into that path with a catalog
 * update, an unmounted disk, quitting or a restart. Edits that must wait are then followed through
 * a file called "Unsaved Edits ..." until they are written or people are told.
 */
#include "inspector/inspector.h"

#include "catalog/changes/itemchange.h"
#include "catalog/database/catalogupdate.h"
#include "catalog/entries/itemeditor.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/hooks/wordlists.h"
#include "catalog/items/itemgetters.h"
#include "catalog/library/cataloglookups.h"
#include "catalog/records/catalogprefs.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/storage/announce.h"
#include "catalog/storage/cataloglist.h"
#include "catalog/storage/catalogstorage.h"
#include "catalog/storage/snapshot.h"
#include "cataloging/cataloging.h"
#include "controls/commands/commands.h"
#include "controls/commands/itemwindows.h"
#include "controls/dialogs/unsavedtext.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/widgets/sectionview.h"
#include "core/base/log.h"
#include "core/base/notifications.h"
#include "core/base/runloop.h"
#include "core/base/undo.h"
#include "core/files/fileengine.h"
#include "core/preferences/preferences.h"
#include "inspector/commands/inspectorprefs.h"
#include "inspector/commands/itemchanges.h"
#include "inspector/editing/fieldmenus.h"
#include "inspector/editing/fieldwriting.h"
#include "inspector/editing/wordchanges.h"
#include "inspector/roweditor.h"
#include "inspector/rowview.h"
#include "online/places/placesengine.h"
#include "search/query/findquery.h"
#include "support/heardinpassing.h"
#include "support/startagain.h"
#include "typing/editeditems.h"

#include <QAbstractButton>
#include <QApplication>
#include <QClipboard>
#include <QDataStream>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenu>
#include <QTest>
#include <QToolButton>
#include <gmock/gmock.h>

using namespace testing;
using Tag = VXInspectorFieldTag;

namespace {
// Instead of writing metadata into files, this only records what should be written.
struct NotedWrites : MetadataTool {
    // Accepts every path, even that of a text file. If an item gets no headline or city in a test,
    // that was decided before the tool was asked.
    bool canWrite(const QString &) override { return true; }
    // Can run outside the main thread, hence the detour for the callback and the lock around the
    // list. `wroteFile` stays true even if a test has set `error`, so the caller gets both pieces
    // of information.
    MetadataWritten write(const QString &path, const MetadataChange &change) override
    {
        // The exchange empties `meanwhile` before it is called. If the callback itself leads to
        // another write, that write finds nothing to call, so one assignment gives exactly one
        // call.
        if (const auto act = std::exchange(meanwhile, {}))
            RunLoop::onMain(act, true);
        // Taken only after the callback has been started. A callback can set off further writes,
        // and these need the same mutex, which can't be locked twice by one thread.
        const std::lock_guard lock(mutex);
        writes.append({path, change});
        return {.error = error, .wroteFile = true};
    }
    // Hands back a function instead of reading at once. The IDs are copied into it because it can
    // run after this call has returned, whereas `inFile` is looked up through `this` when it runs.
    std::function<Result()> readAgain(quint32 catalog, quint32 item, const QString &, bool) override
    {
        return [=, this] {
            const ItemRef photo = VextalItem::itemWithCatItem(catalog, item);
            // The values go into the catalog only, so reading a file again adds nothing to
            // `writes`. Dates and sizes are updated only if that worked; otherwise the first error
            // is returned.
            const Result result = changeItem(*photo, {{.texts = inFile}}, ChangeWhere::CatalogOnly);
            return result ? result : dbUpdateDatesAndSizesForItem(catalog, item);
        };
    }

    std::function<void()> meanwhile; // called during the first write
    // Guards `writes` and nothing else. Tests set `error`, `inFile` and `meanwhile` without it, so
    // they have to do that before the write they are meant for begins.
    std::mutex mutex;
    // One entry for each call, which means one for each file: a headline typed for two photos
    // gives two entries.
    QList<std::pair<QString, MetadataChange>> writes;
    int error = 0;
    QMap<int, QString> inFile; // what another program has written
};

// Keeps a copy of each query and runs none of them.
struct NotedQueries : ItemWindows {
    void runQuery(const findQueryRecord &query) override { queries.push_back(query); }
    std::vector<findQueryRecord> queries;
};

// Each test gets its own volume, alerts and inspector. The helpers below look fields up by tag and
// settle where a test depends on a finished write.
class Editing : public Test {
protected:
    // Keyboard focus needs an active window, so the constructor waits for that before a test sends
    // its first key. A constructor can't use ASSERT macros, as these return from the function, so
    // a failure here is noted and the test still runs.
    Editing()
    {
        Prefs::remembersTypedValues.set(false); // or values from other tests would be suggested
        inspector.resize(400, 800);
        inspector.show();
        inspector.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&inspector));
    }

    // The first wait may end while files are still being written. After the second one, the fields are
    // filled.
    static void settle()
    {
        // Both rounds do the same; the word is there to tell in a failure message which of them
        // got stuck.
        for (const char *const what : {"written", "shown"}) {
            bool done = false;
            // The timer fires through the same run loop that the inspector's own work needs, so
            // waiting for it lets that work go on. The limit of 30 seconds is reached only if the
            // loop is blocked.
            RunLoop::after(0.002, qApp, [&] { done = true; });
            EXPECT_TRUE(QTest::qWaitFor([&] { return done; }, 30'000)) << what;
        }
    }
    // As if the program had ended while the disk was away. Returns the file with the city of b.jpg.
    QString leaveCityToNextStart()
    {
        // The disk has to be away before the write, or "Lisbon" would simply be stored and no file
        // would be left behind.
        disk.isMounted = false;
        {
            // Has to live as long as the write below. While it exists, an edit that can't be
            // carried out is kept in the file for the next start.
            const EditedItems::LeftToNextStart ending;
            writeField(EditedItems({disk.at("b.jpg")}), {.tag = Tag::City}, "Lisbon");
        }
        disk.isMounted = true;
        // Callers count alerts from zero, so whatever the failed write has shown is dropped here.
        alerts.shown.clear();
        const QDir data(tavLogAppSupportFolderPath());
        // `value(0)` gives an empty name if no file was left. The result is then the path of the
        // folder itself, and a test that saves to it fails.
        return data.filePath(data.entryList({"Unsaved Edits *"}).value(0));
    }
    // Changing the selection also ends an edit that is under way, so text typed before this call
    // is written for the earlier items. After settling, the fields belong to the new ones.
    void select(const QStringList &names)
    {
        ItemList items;
        for (const QString &name : names)
            items << disk.at(name);
        inspector.newSelection(items);
        settle();
    }
    // Takes the first row with this tag that has an editor. The result is null if there is none,
    // or if the field is of another class. Tests use the null to show that something isn't
    // editable, and look fields up again because rows can change between two steps.
    template <class Field>
    Field *field(Tag tag) const
    {
        for (const RowView *row : inspector.rows()) {
            if (row->row().tag == tag && row->editor())
                return dynamic_cast<Field *>(row->field());
        }
        return nullptr;
    }
    KVTextField *text(Tag tag) const { return field<KVTextField>(tag); }
    // What the window does when people fill in the same field for one item after the other.
    void goOnTo(const QString &name)
    {
        // Has to be asked for before the selection changes, because it tells which field people
        // are in now. There is deliberately no settling between the two calls below, so the field
        // is requested right after its item.
        const auto field = inspector.currentlyEditedFieldID();
        // Returns from this helper only; the test that called it goes on and is marked as failed.
        ASSERT_TRUE(field);
        inspector.newSelection({disk.at(name)});
        inspector.activateEditFieldByID(*field);
        settle();
    }
    // Arriving by Tab selects the old text, so what is typed replaces it: "Harbor 12.5" typed into
    // the name "a.jpg" doesn't become a mixture of both. The final key leaves or confirms the
    // field, which is what causes the write.
    void type(Tag tag, const QString &typed, Qt::Key end = Qt::Key_Tab) const
    {
        text(tag)->setFocus(Qt::TabFocusReason);
        QTest::keyClicks(text(tag), typed);
        QTest::keyClick(text(tag), end);
        settle();
    }

    // The order of these members matters. The disk is built on the library, and the inspector
    // comes last, so it is created after the tools are installed and destroyed while they are
    // still there.
    SampleLibrary library;
    // The text file is the odd one out: it can have a comment, but no headline or city. Tests with
    // a mixed selection rely on that.
    SampleVolume disk{library, {{"a.jpg", 10}, {"b.jpg", 10}, {"notes.txt", 10}}};
    AnsweredAlerts alerts;
    Installed<NotedWrites> tool;
    Installed<NotedQueries> window;
    VXInspector inspector;
};
}

TEST_F(Editing, EachKindOfFieldIsWrittenOnce)
{
    select({"a.jpg"});
    type(Tag::Headline, "Regatta");
    type(Tag::Comment, "Keep");
    field<StarRatingControl>(Tag::Rating)->setFocus();
    QTest::keyClick(field<StarRatingControl>(Tag::Rating), Qt::Key_4);
    auto *keywords = field<VextalTokenField>(Tag::Keywords);
    keywords->setFocus(Qt::TabFocusReason);
    // Sent to the widget that has the focus, which may be an inner editor of the token field.
    // Semicolon and comma both end a word, so this gives "sea" and "boat" in a single change.
    QTest::keyClicks(QApplication::focusWidget(), "sea;boat,");
    settle();
    auto *date = field<DatePickerControl>(Tag::XmpDate);
    date->setFocus();
    date->selectAll();
    QTest::keyClicks(date, "2024-05-17 14:30");
    QTest::keyClick(date, Qt::Key_Return);
    // The date was already confirmed by Return. Leaving the field afterwards must not write it a
    // second time, or the count below would be five.
    QTest::keyClick(date, Qt::Key_Tab);
    settle();

    const ItemRef photo = disk.at("a.jpg");
    EXPECT_EQ(photo->iptcStringForType(IptcText::Headline), "Regatta");
    EXPECT_EQ(photo->comment(), "Keep");
    EXPECT_EQ(photo->rating(), 4);
    EXPECT_THAT(photo->iptcKeywords(), UnorderedElementsAre("sea", "boat"));
    EXPECT_EQ(photo->iptcDate().toString("yyyy-MM-dd hh:mm"), "2024-05-17 14:30");
    // Headline, rating, keywords and date make four. The two keywords count once because they
    // arrive together.
    EXPECT_EQ(tool->writes.size(), 4) << "a comment isn't metadata";
}

TEST_F(Editing, DatesKeepTheirTimeAndCanBeRemoved)
{
    const ItemRef photo = disk.at("a.jpg");
    // The time of day is the point of this value: people will type a date without a time, and
    // 14:30 has to survive.
    const QDateTime date = QDateTime({2024, 5, 17}, {14, 30}, Qt::UTC);
    ASSERT_EQ(changeItem(*photo, {{.dateCreated = date, .captureDate = date}}), 0);
    select({"a.jpg"});
    for (const Tag tag : {Tag::XmpDate, Tag::ExifDate}) {
        auto *shown = field<DatePickerControl>(tag);
        ASSERT_TRUE(shown);
        EXPECT_EQ(shown->dateValueCanBeNULL(), date);
        shown->setFocus();
        shown->selectAll();
        // Only the day is typed over the selected text. The field then has to combine 2023-05-27
        // with the 14:30 it had before.
        QTest::keyClicks(shown, "2023-05-27");
        QTest::keyClick(shown, Qt::Key_Tab);
        settle();
        EXPECT_EQ(shown->dateValueCanBeNULL(), QDateTime({2023, 5, 27}, {14, 30}, Qt::UTC));
        shown->setFocus();
        shown->selectAll();
        // An emptied field means that the date is to be removed, not that the edit is dropped. The
        // checks after the loop look for invalid dates in the photo.
        QTest::keyClick(shown, Qt::Key_Delete);
        QTest::keyClick(shown, Qt::Key_Tab);
        settle();
    }
    EXPECT_FALSE(photo->iptcDate().isValid());
    EXPECT_FALSE(photo->EXIFCrDate().isValid());
}

TEST_F(Editing, ARenamedPhotoKeepsItsSuffix)
{
    // With this preference, a new name in the inspector is also meant for the file on the disk.
    Prefs::renameRealFile.set(true);
    select({"a.jpg"});
    // The text contains a dot, but "5" is no suffix to be kept, so ".jpg" is added and the photo
    // becomes "Harbor 12.5.jpg". The name typed next ends in ".tif", which is accepted as it is.
    type(Tag::Name, "Harbor 12.5");
    settle();
    EXPECT_TRUE(disk.at("Harbor 12.5.jpg"));
    type(Tag::Name, "Harbor.tif");
    settle();
    EXPECT_TRUE(disk.at("Harbor.tif"));
}

TEST_F(Editing, AListedPlaceFillsItsFieldsAndACompleteNewOneJoinsTheList)
{
    TavPlacesEngine &places = TavPlacesEngine::singleton();
    // The order is location, city, state, country. The state is left empty on purpose: choosing
    // this place later must not wipe out a state that was typed before.
    ASSERT_TRUE(places.addPlaceNoDuplicate({"Harbour", "Oslo", "", "Norway"}));
    select({"a.jpg"});
    type(Tag::State, "East");
    text(Tag::City)->setFocus(Qt::TabFocusReason);
    // Lower case is enough to find "Oslo". Arrow down moves into the suggestions and Return takes
    // the chosen one.
    QTest::keyClicks(text(Tag::City), "osl");
    QTest::keyClick(text(Tag::City), Qt::Key_Down);
    QTest::keyClick(text(Tag::City), Qt::Key_Return);
    settle();
    EXPECT_EQ(text(Tag::City)->stringValue(), "Oslo");
    EXPECT_EQ(text(Tag::Country)->stringValue(), "Norway");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::State), "East") << "the listed place has none";
    EXPECT_EQ(tool->writes.size(), 2) << "city and country at once";
    // The photo now has a city, state and country but not yet a complete place with a location of
    // its own, so nothing is added to the list.
    EXPECT_EQ(places.placesList().size(), 1);

    // The fourth part completes the place. It joins the list with the state that was typed at the
    // beginning, not with the empty one of the listed place.
    type(Tag::Location, "Fjell", Qt::Key_Return);
    EXPECT_EQ(places.placesList().size(), 2);
    EXPECT_EQ(places.placesList().last(), TavOnePlace({"Fjell", "Oslo", "East", "Norway"}));
}

TEST_F(Editing, TabbingThroughWritesNothing)
{
    // Two photos are a case of their own, because a field for several items may show something
    // other than the value of any one of them. Just passing through must not write that.
    for (const QStringList &names : {QStringList{"a.jpg"}, QStringList{"a.jpg", "b.jpg"}}) {
        select(names);
        inspector.setFocus();
        // The widget with the focus is asked for again before each key, so the presses wander from
        // field to field instead of hitting the same one sixty times.
        for (int i = 0; i < 60; ++i)
            QTest::keyClick(QApplication::focusWidget(), Qt::Key_Tab);
        settle();
    }
    EXPECT_TRUE(tool->writes.isEmpty());
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, AnEditBelongsToTheItemItWasStartedFor)
{
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "First");
    // The selection changes without the field being left first. The typed text has to be assigned
    // to a.jpg although b.jpg is already selected when the write takes place.
    inspector.newSelection({disk.at("b.jpg")});
    settle();
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Headline), "First");
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::Headline), "");
    EXPECT_EQ(text(Tag::Headline)->stringValue(), "");
}

TEST_F(Editing, UpdatingAFieldKeepsTypedTextAndEscapeDropsIt)
{
    select({"a.jpg"});
    // The pointer is used again after the update below, so the test also demands that a field with
    // unfinished text isn't replaced by a new one.
    KVTextField *headline = text(Tag::Headline);
    headline->setFocus();
    QTest::keyClicks(headline, "Half a sen");
    // Moves the cursor from 10, the end of the text, to 9. Setting the text anew during the update
    // would lose this position even if the words stayed the same.
    QTest::keyClick(headline, Qt::Key_Left);
    ASSERT_EQ(disk.at("a.jpg")->setComment("from elsewhere"), 0);
    settle();
    EXPECT_EQ(text(Tag::Comment)->stringValue(), "from elsewhere");
    EXPECT_EQ(headline->stringValue(), "Half a sen");
    EXPECT_EQ(headline->textCursor().position(), 9);
    // Escape gives up the typed text, so leaving the field afterwards finds no difference and
    // writes nothing.
    QTest::keyClick(headline, Qt::Key_Escape);
    QTest::keyClick(headline, Qt::Key_Tab);
    EXPECT_TRUE(tool->writes.isEmpty());
}

TEST_F(Editing, TheViewFollowsTheCursorInALongText)
{
    select({"a.jpg"});
    KVTextField *caption = text(Tag::Caption);
    caption->setFocus();
    // The cursor is known in coordinates of the caption's own viewport and has to be mapped to
    // that of the inspector, which is the part that scrolls.
    const auto showsCaret = [&] {
        const QPoint place = caption->cursorRect().center();
        return inspector.viewport()->rect().contains(caption->viewport()->mapTo(inspector.viewport(), place));
    };
    // A hundred lines are more than a window of 800 pixels can show, so the inspector has to
    // scroll while the field grows.
    for (int line = 0; line < 100; ++line)
        QTest::keyClick(caption, Qt::Key_Return);
    EXPECT_TRUE(QTest::qWaitFor(showsCaret, 30'000));
    // Jumps to the start and then to the end, which requires scrolling in both directions.
    for (const Qt::Key end : {Qt::Key_Home, Qt::Key_End}) {
        QTest::keyClick(caption, end, Qt::ControlModifier);
        EXPECT_TRUE(QTest::qWaitFor(showsCaret, 30'000)) << end;
    }
}

TEST_F(Editing, TypedTextSurvivesWhileItsFieldIsHidden)
{
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "Regatta");
    const Pref<bool> isVisible = visibilityPreference("XMPHeadlineID");
    isVisible.set(false);
    // Setting the preference alone is not the signal; the inspector is told by this notification.
    // As `reset()` below posts none, the row is still hidden when the test looks for it.
    Notifications::center().post(Notify::InspectorSettingsChanged);
    settle();
    isVisible.reset();
    // The row is gone, so no field could still hold the text. It must have been stored when the
    // field disappeared.
    EXPECT_FALSE(text(Tag::Headline));
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Headline), "Regatta");
}

TEST_F(Editing, ClosingTheWindowWritesTypedText)
{
    for (const QStringList &names : {QStringList{"a.jpg"}, QStringList{"a.jpg", "b.jpg"}}) {
        select(names);
        text(Tag::Headline)->setFocus();
        // In the second round, the headline of a.jpg is still the "a.jpg" of the first. Selecting
        // it makes the new text replace it.
        text(Tag::Headline)->selectAll();
        // The text differs between the rounds, "a.jpg" and then "b.jpg", so the second check can't
        // succeed with what the first round has written.
        QTest::keyClicks(text(Tag::Headline), names.last());
        inspector.close();
        settle();
        EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Headline), names.last());
        inspector.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&inspector));
    }
}

TEST_F(Editing, GoingToAnotherItemWindowWritesTypedText)
{
    select({"a.jpg"});
    text(Tag::Comment)->setFocus();
    QTest::keyClicks(text(Tag::Comment), "For class 5a");
    // Needs a widget of its own that takes the focus, because the inspector's field has to lose
    // the active window without any key being pressed in it.
    QMainWindow other;
    other.setCentralWidget(new QLineEdit);
    other.centralWidget()->setFocus();
    other.show();
    other.activateWindow();
    EXPECT_TRUE(QTest::qWaitFor([&] { return disk.at("a.jpg")->comment() == "For class 5a"; }));
}

TEST_F(Editing, QuittingWritesWaitingText)
{
    select({"a.jpg"});
    text(Tag::Caption)->setFocus();
    QTest::keyClicks(text(Tag::Caption), "Last words");
    // No settling follows. When the program quits, no run loop is left to finish a write, so the
    // caption must be stored by the time this call returns.
    Notifications::center().post(Notify::Quitting);
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Caption), "Last words");
}

TEST_F(Editing, QuittingWhileSeveralFilesAreWrittenWritesTextTypedMeanwhile)
{
    // Holds up the first file until quitting has begun, so that quitting reliably falls into the
    // middle of a write for two photos.
    struct QuitMeanwhile : MetadataTool {
        bool canWrite(const QString &) override { return true; }
        MetadataWritten write(const QString &path, const MetadataChange &) override
        {
            if (path.endsWith("a.jpg") && !isQuitting) {
                // Started without waiting for its end. The loop below waits for the flag instead,
                // which `quit` sets before it posts the notification. Waiting for all of `quit`
                // could block both threads, as quitting has to finish what is being written here.
                RunLoop::onMain(quit, false);
                while (!isQuitting)
                    std::this_thread::yield();
            }
            return {.wroteFile = true};
        }
        std::function<void()> quit;
        // Set on the main thread and read on the one that writes. It also keeps later writes of
        // a.jpg from starting `quit` again.
        std::atomic<bool> isQuitting = false;
    };
    // Takes the place of the fixture's tool until the test ends.
    const Installed<QuitMeanwhile> quitting;
    select({"a.jpg", "b.jpg"});
    quitting->quit = [&] {
        // The focus went from location to city when the first field was left, so people can
        // already type here while the files are being written.
        QTest::keyClicks(text(Tag::City), "Oslo");
        quitting->isQuitting = true;
        Notifications::center().post(Notify::Quitting);
        VXInspector::writeWhatStillWaits();
        // Checked right after the call, without settling. b.jpg is the file that was not yet
        // reached when quitting began.
        EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::City), "Oslo");
    };
    // `type` settles before it returns, so the callback runs while the local objects it refers to
    // still exist.
    type(Tag::Location, "Harbour");
}

TEST_F(Editing, AFailedWriteRestoresTheOldValueAndSaysWhy)
{
    select({"a.jpg"});
    tool->error = Result::DiskFull;
    type(Tag::City, "Oslo");
    EXPECT_EQ(text(Tag::City)->stringValue(), "");
    ASSERT_EQ(alerts.shown.size(), 1);
    text(Tag::Name)->setFocus(Qt::TabFocusReason);
    // Arriving by Tab has selected the whole name, so this empties it. An empty name is not
    // accepted and the field shows the old one again.
    QTest::keyClick(text(Tag::Name), Qt::Key_Delete);
    QTest::keyClick(text(Tag::Name), Qt::Key_Tab);
    settle();
    EXPECT_EQ(text(Tag::Name)->stringValue(), "a.jpg");
}

TEST_F(Editing, TextCanBeCopiedIfItsDiskHasGoneAwayMeanwhile)
{
    for (const QStringList &photos : {QStringList{"a.jpg"}, QStringList{"a.jpg", "b.jpg"}}) {
        // The number makes the text differ between the rounds. Otherwise the clipboard of the
        // first round would be enough for the second.
        const QString story = QString("A long story about %1 photos").arg(photos.size());
        // Has to come before selecting, because a headline isn't editable while the disk is away.
        // It is taken away again only after the text was typed.
        disk.isMounted = true;
        select(photos);
        text(Tag::Headline)->setFocus();
        QTest::keyClicks(text(Tag::Headline), story);
        disk.isMounted = false;
        QTest::keyClick(text(Tag::Headline), Qt::Key_Tab);
        settle();
        ASSERT_EQ(alerts.shown.size(), 1);
        // Takes the alert off the list, so the next round can expect exactly one again.
        EXPECT_TRUE(alerts.shown.takeFirst().information.endsWith(story));
        EXPECT_EQ(QApplication::clipboard()->text(), story);
    }
    // One request in each round: for two photos on the same disk, people are asked once, not
    // twice.
    EXPECT_EQ(disk.timesAskedFor, 2);
}

TEST_F(Editing, TextForSeveralItemsCanBeCopiedIfTheirDiskIsFull)
{
    select({"a.jpg", "b.jpg"});
    tool->error = Result::DiskFull;
    type(Tag::Headline, "Regatta");
    // Both files fail with the same error, yet there is a single alert with the text to be copied.
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.takeFirst().information.endsWith("Regatta"));
    EXPECT_EQ(QApplication::clipboard()->text(), "Regatta");
}

TEST_F(Editing, ACommentThatIsRefusedCanBeCopied)
{
    Prefs::forbidChanges.set(true);
    // The result tells whether the text was stored. It is false here, and the text is not lost: it
    // ends the alert and lies on the clipboard.
    EXPECT_FALSE(setStringAndTell(*disk.at("a.jpg"), "Windy", StringType::Comment));
    Prefs::forbidChanges.set(false);
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.takeFirst().information.endsWith("Windy"));
    EXPECT_EQ(QApplication::clipboard()->text(), "Windy");

    // A write-protected disk locks a catalog while people type.
    const ItemRef trips = library.add("Trips", {{"a.jpg"}});
    // Changes the status inside the catalog directly; returning 0 means that the edit went well
    // and is kept.
    const auto lock = [](dbmemCatBlock &block, CatalogFields &) {
        block.mCatalogStatus = CatalogStatus::Locked;
        return 0;
    };
    ASSERT_EQ(CatalogList::singleton().find(trips->itemID())->editFields(lock), 0);
    EXPECT_FALSE(setStringAndTell(*itemAt(trips, "a.jpg"), "Calm", StringType::Comment));
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.takeFirst().information.endsWith("Calm"));
}

TEST_F(Editing, NothingIsEditableIfChangesAreForbiddenOrTheFileIsMissing)
{
    select({"a.jpg"});
    // Makes sure that the field exists under normal conditions. Without this, the null pointers
    // expected below would prove nothing.
    EXPECT_TRUE(text(Tag::Headline));
    Prefs::forbidChanges.set(true);
    settle();
    EXPECT_FALSE(text(Tag::Headline) || field<VextalTokenField>(Tag::FinderTags));
    Prefs::forbidChanges.set(false);
    disk.isMounted = false;
    // The inspector is asked to refresh here, whereas settling was enough after the change of the
    // preference above.
    inspector.refreshDisplay();
    settle();
    EXPECT_FALSE(text(Tag::Headline));
    EXPECT_TRUE(text(Tag::Comment)) << "the catalog stores it";
}

TEST_F(Editing, SeveralItemsShowTheirCommonValuesAndAreChangedTogether)
{
    // Only one of three items has a comment. The field then shows no text, but a placeholder that
    // says the values differ, unlike the headline, which is equally empty everywhere.
    ASSERT_EQ(disk.at("a.jpg")->setComment("only here"), 0);
    select({"a.jpg", "b.jpg", "notes.txt"});
    EXPECT_EQ(text(Tag::Comment)->stringValue(), "");
    EXPECT_EQ(text(Tag::Comment)->placeholderText(), "Different values");
    EXPECT_EQ(text(Tag::Headline)->placeholderText(), "");
    type(Tag::Headline, "Regatta");
    EXPECT_EQ(tool->writes.size(), 2) << "a text file can't have a headline";
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::Headline), "Regatta");
    // Both photos now have "Regatta" while the text file still has nothing, so the values have
    // become different.
    EXPECT_EQ(text(Tag::Headline)->placeholderText(), "Different values");

    // Replaces the comment that a.jpg had alone and reaches the text file too, since a comment can
    // be stored for each of the three.
    type(Tag::Comment, "all");
    EXPECT_EQ(disk.at("notes.txt")->comment(), "all");
}

TEST_F(Editing, SeveralItemsShowWhatChangesElsewhere)
{
    select({"a.jpg", "b.jpg"});
    ASSERT_EQ(changeItem(*disk.at("b.jpg"), {{.keywords = {.add = {"Rome"}}}}), 0);
    settle();
    // Words are shown if at least one item has them. A keyword of b.jpg alone appears for the
    // whole selection.
    EXPECT_THAT(field<VextalTokenField>(Tag::Keywords)->tokens(), ElementsAre("Rome"));
}

TEST_F(Editing, SeveralPhotosShowEachPersonOnTheirOwn)
{
    // Cataloging separates names with "\r", edits with "\n".
    storeField(disk.at("a.jpg"), ItemField::Iptc, iptcFullData{.persons = "Anna\rBob"}.encode());
    storeField(disk.at("b.jpg"), ItemField::Iptc, iptcFullData{.persons = "Bob\nCid"}.encode());
    select({"a.jpg", "b.jpg"});
    // Three names come out of two lists with different separators, and "Bob" appears once although
    // both photos have him.
    EXPECT_THAT(field<VextalTokenField>(Tag::People)->tokens(), ElementsAre("Anna", "Bob", "Cid"));
}

TEST_F(Editing, TextsOfSeveralCatalogsAreChangedTogether)
{
    const ItemRef card = library.add("Card", {{"one.txt"}});
    // Here catalogs are the selected items, not files in them.
    inspector.newSelection({disk.catalog, card});
    settle();
    type(Tag::CatalogLocation, "Shelf 3");
    EXPECT_EQ(disk.catalog->stringForType(StringType::Location), "Shelf 3");
    EXPECT_EQ(card->stringForType(StringType::Location), "Shelf 3");
    EXPECT_EQ(text(Tag::CatalogLocation)->stringValue(), "Shelf 3");
}

TEST_F(Editing, StartingToTypeShowsTheLatestTextFromAnotherComputer)
{
    const CatalogRef ours = CatalogList::singleton().find(disk.id());
    ASSERT_EQ(CatalogStorage::save(*ours), 0);
    CatalogRef theirs;
    // Opens the same file a second time. The two objects share nothing in memory, so a change made
    // through one is unknown to the other until that one reads the file again.
    ASSERT_EQ(CatalogStorage::open(ours->path(), 0, &theirs), 0);
    // Stores and saves a comment through the second object. The result is true on failure, and
    // saving is skipped if the edit has already failed.
    const auto theyWrite = [&](const QString &comment) {
        const int error = theirs->edit([&](Catalog::Edit &edit) {
            ItemEditor photo(edit, *edit.data.record(disk.id("a.jpg")));
            const int error = photo.setComment(comment);
            return error ? error : storeRecord(edit.data, photo.record);
        });
        return error || CatalogStorage::save(*theirs);
    };
    select({"a.jpg"});
    ASSERT_FALSE(theyWrite("theirs"));
    // The new text is on the disk but not in `ours`. Focusing the field has to cause the reading,
    // so the test waits for the text rather than for a fixed time.
    text(Tag::Comment)->setFocus(Qt::TabFocusReason);
    EXPECT_TRUE(QTest::qWaitFor([&] { return text(Tag::Comment)->stringValue() == "theirs"; }, 30'000));

    // What the other computer writes after that is replaced, but people are told.
    QStringList told;
    QObject window;
    Notifications::center().observe(
        Notify::UnseenTextsReplaced, &window, [&](const QString &texts) { told << texts; });
    text(Tag::Comment)->selectAll();
    QTest::keyClicks(text(Tag::Comment), "ours");
    ASSERT_FALSE(theyWrite("written meanwhile"));
    // Brings the other text into `ours` while "ours" is still only in the field. Leaving the field
    // then replaces something people have not seen, which is the case they are told about.
    ASSERT_EQ(CatalogStorage::reload(*ours), 0);
    QTest::keyClick(text(Tag::Comment), Qt::Key_Tab);
    settle();
    EXPECT_EQ(disk.at("a.jpg")->comment(), "ours");
    EXPECT_THAT(told, ElementsAre("a.jpg: written meanwhile"));

    // They know what they have typed themselves.
    const EditedItems edited({disk.at("a.jpg")});
    // "twice" replaces "once", but both come from this side, so the number of messages stays at
    // one.
    for (const char *typed : {"once", "twice"})
        edited.whileWriting([&] { setStringAndTell(*disk.at("a.jpg"), typed, StringType::Comment); });
    EXPECT_EQ(told.size(), 1);

    // A text that this computer reads only when it saves the edit is replaced, too.
    Notifications::center().observe(Notify::TextsReplacedInMerge, &window, &tellTextsReplacedInMerge);
    // They save first, so the file is newer than `ours` and saving has to merge the two. Their
    // comment loses against an edit made here since.
    const auto saveAfterThem = [&](const QString &comment) {
        ASSERT_FALSE(theyWrite(comment));
        ASSERT_EQ(CatalogStorage::save(*ours), 0);
        settle();
    };
    // `whileWriting` marks this as an edit by people. The plain `setComment` further down lacks
    // that mark, and its merge shows no further alert.
    edited.whileWriting([&] { setStringAndTell(*disk.at("a.jpg"), "typed", StringType::Comment); });
    saveAfterThem("saved just before");
    EXPECT_EQ(disk.at("a.jpg")->comment(), "typed");
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.last().information.endsWith("\n\na.jpg: saved just before"));
    ASSERT_EQ(disk.at("a.jpg")->setComment("not typed by people"), 0);
    saveAfterThem("saved before that");
    EXPECT_EQ(alerts.shown.size(), 1);
}

TEST_F(Editing, PeopleCanKeepTypingWhileSeveralFilesAreWritten)
{
    select({"a.jpg", "b.jpg"});
    KVTextField *city = text(Tag::City), *state = text(Tag::State);
    // Runs during the write of the location. The focus must already be on the city, and the field
    // must take "Os" although two files are still being written.
    tool->meanwhile = [&] {
        EXPECT_EQ(QApplication::focusWidget(), city);
        QTest::keyClicks(city, "Os");
    };
    type(Tag::Location, "Harbour");
    // Continues the word begun during the write. The result "Oslo" is only possible if the
    // finished write neither refilled nor replaced the field.
    QTest::keyClicks(city, "lo");
    // This time a second field is typed and left while the city is being written. Its own write
    // has to queue up, so b.jpg has no state yet at this moment.
    tool->meanwhile = [&] {
        QTest::keyClicks(state, "Viken");
        QTest::keyClick(state, Qt::Key_Tab);
        EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::State), "") << "one after the other";
    };
    QTest::keyClick(city, Qt::Key_Tab);
    settle();
    auto *date = field<DatePickerControl>(Tag::XmpDate);
    // A date is unfinished and invalid at "2024-05-". It has to stay in the field like that until
    // the rest is typed after the write.
    tool->meanwhile = [&] { QTest::keyClicks(date, "2024-05-"); };
    type(Tag::Country, "Norge");
    QTest::keyClicks(date, "17 14:30");
    QTest::keyClick(date, Qt::Key_Tab);
    settle();
    EXPECT_EQ(disk.at("b.jpg")->iptcDate().toString("yyyy-MM-dd hh:mm"), "2024-05-17 14:30");
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::SubLocation), "Harbour");
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::City), "Oslo");
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::State), "Viken");
}

TEST_F(Editing, DuringAnUpdateMetadataIsWrittenAtOnceAndWhatWaitsIsShown)
{
    const auto headline = [&] { return disk.at("a.jpg")->iptcStringForType(IptcText::Headline); };
    const auto shown = [&](Tag tag) { return text(tag)->stringValue(); };
    const auto stars = [&] { return field<StarRatingControl>(Tag::Rating)->rating(); };
    const auto undo = [] {
        UndoManager::singleton().undo();
        settle();
    };
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "Regatta");
    {
        // The catalog counts as being updated until the end of this block. The headline was begun
        // before and is finished during the update.
        const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
        settle();
        QTest::keyClicks(text(Tag::Headline), " 2024");
        QTest::keyClick(text(Tag::Headline), Qt::Key_Tab);
        // Checked without settling: a metadata field is written at once even now, as long as
        // nothing else is waiting for this photo.
        EXPECT_EQ(headline(), "Regatta 2024");

        type(Tag::Comment, "Windy");
        // A comment has to wait, so it isn't stored yet, but the field shows what was typed.
        // People would otherwise think it was lost.
        EXPECT_EQ(disk.at("a.jpg")->comment(), "");
        EXPECT_EQ(shown(Tag::Comment), "Windy");
        type(Tag::City, "Kiel"); // keeps the order
        EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::City), "");
        EXPECT_EQ(shown(Tag::City), "Kiel");
        // Takes back an edit that is still waiting. The field becomes empty although nothing had
        // been written, and redo puts the edit back among those that wait.
        undo();
        EXPECT_EQ(shown(Tag::City), "");
        UndoManager::singleton().redo();
        settle();
        EXPECT_EQ(shown(Tag::City), "Kiel");

        select({"a.jpg", "b.jpg"});
        type(Tag::Country, "Germany");
        EXPECT_EQ(shown(Tag::Country), "Germany");
        select({"b.jpg"});
        // The waiting country was typed for two photos. It also has to be shown when only one of
        // them is selected.
        EXPECT_EQ(shown(Tag::Country), "Germany");
        field<StarRatingControl>(Tag::Rating)->ratingChosen(3);
        settle();
        EXPECT_EQ(stars(), 3);
        EXPECT_EQ(disk.at("b.jpg")->rating(), 0);
    }
    // The block is over, so the waiting edits are now carried out by the run loop, in the order in
    // which they were made.
    EXPECT_TRUE(QTest::qWaitFor([&] { return disk.at("b.jpg")->rating() == 3; }, 30'000));
    EXPECT_EQ(disk.at("a.jpg")->comment(), "Windy");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Country), "Germany");
    settle();
    EXPECT_EQ(stars(), 3);
    // Takes back the rating and then the country, the last two edits. The city of a.jpg came
    // before these and has to stay.
    undo();
    undo();
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::Country), "");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::City), "Kiel");
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, DuringAnUpdateTextForAMovedPhotoWaits)
{
    // The file is moved behind the catalog's back, as happens while an update is still finding out
    // about such changes. The photo seems to be gone.
    ASSERT_TRUE(QFile::rename(disk.path("a.jpg"), disk.path("moved.jpg")));
    {
        const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
        writeField(EditedItems({disk.at("a.jpg")}), {.tag = Tag::City}, "Kiel");
        EXPECT_TRUE(alerts.shown.isEmpty());
        // The file returns before the update ends. An alert in the meantime would have been
        // premature, and the text can now be written.
        ASSERT_TRUE(QFile::rename(disk.path("moved.jpg"), disk.path("a.jpg")));
    }
    const auto city = [&] { return disk.at("a.jpg")->iptcStringForType(IptcText::City); };
    EXPECT_TRUE(QTest::qWaitFor([&] { return city() == "Kiel"; }, 30'000));
}

TEST_F(Editing, TextTypedDuringAnUpdateBelongsToThePhotoWhateverItsNameIsThen)
{
    // Derives a creation time from the size: 11 gives 30,000,011 and 12 gives 30,000,012. It is
    // applied to the first catalog and to the updated one, so a photo keeps its time under another
    // name.
    const auto born = [](NewCatalog &catalog) { // tells the photos apart
        for (quint64 index = 0; index < catalog.data.count(); ++index) {
            ItemRecord record = *catalog.data.recordAt(index);
            record.created = 30'000'000 + TMTime(record.size());
            memSetItem(catalog.data.items, index, &record);
        }
    };
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}}, nullptr, born);
    {
        const CatalogInUse updating(CatalogList::singleton().find(trips->itemID()), CatalogUse::Update);
        setStringAndTell(*itemAt(trips, "a.jpg"), "Windy", StringType::Comment);
        Notifications::center().post(Notify::CatalogWillUpdate, trips->token());
        NewCatalog exchanged;
        // The names are exchanged: the photo of size 11, for which "Windy" was typed as a.jpg, is
        // now called b.jpg. Going by the name would give the text to the wrong photo.
        exchanged.data = sampleItems({{"a.jpg", 12}, {"b.jpg", 11}});
        born(exchanged);
        ASSERT_EQ(lsDoAnUpdate(std::move(exchanged), trips->itemID()), 0);
        Notifications::center().post(Notify::CatalogUpdated, trips->token());
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return itemAt(trips, "b.jpg")->comment() == "Windy"; }, 30'000));
    EXPECT_EQ(itemAt(trips, "a.jpg")->comment(), "");
    const QDir data(tavLogAppSupportFolderPath());
    // Once the comment is in place, no file with waiting text may be left, or the next start would
    // deal with it again.
    EXPECT_TRUE(QTest::qWaitFor([&] { return data.entryList({"Unsaved Edits *"}).isEmpty(); }, 30'000));
}

TEST_F(Editing, TextIsNotRefusedBecauseAnotherComputerHasJustUpdatedTheCatalog)
{
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}});
    // Obtained before the update on purpose. The additional 0.jpg is put in front of the others,
    // and the text is then set through this earlier reference.
    const ItemRef photo = itemAt(trips, "b.jpg");
    updateElsewhere(trips, sampleItems({{"0.jpg", 10}, {"a.jpg", 11}, {"b.jpg", 12}}));
    setStringAndTell(*photo, "Windy", StringType::Comment); // the window still has the old ID
    EXPECT_TRUE(QTest::qWaitFor([&] { return itemAt(trips, "b.jpg")->comment() == "Windy"; }, 30'000));
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, TextReachesItsPhotoEvenIfAnUpdateComesWhilePeopleReadAMessage)
{
    const ItemRef trips = library.add("Trips", {{"a.jpg", 11}, {"b.jpg", 12}, {"c.jpg", 13}});
    {
        const CatalogInUse updating(CatalogList::singleton().find(trips->itemID()), CatalogUse::Update);
        setStringAndTell(*itemAt(trips, "a.jpg"), "Old", StringType::Comment);
        setStringAndTell(*itemAt(trips, "b.jpg"), "Windy", StringType::Comment);
    }
    // The waiting texts are written by the run loop, which has not run since the block ended. When
    // it does, "Old" has no photo left, and that causes the alert needed here.
    ASSERT_EQ(dbDeleteCatalogItem(trips->itemID(), itemAt(trips, "a.jpg")->itemSubID()), 0);
    alerts.meanwhile = [&] { // on another computer
        NewCatalog update;
        // Arrives while the alert is open. d.jpg now stands second, where b.jpg was, so a position
        // remembered from before the alert would lead to the wrong photo.
        update.data = sampleItems({{"c.jpg", 13}, {"d.jpg", 14}, {"b.jpg", 12}});
        ASSERT_EQ(lsDoAnUpdate(std::move(update), trips->itemID()), 0);
    };
    EXPECT_TRUE(QTest::qWaitFor([&] { return itemAt(trips, "b.jpg")->comment() == "Windy"; }, 30'000));
    EXPECT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(itemAt(trips, "d.jpg")->comment(), "");
}

TEST_F(Editing, TextWaitingForAnUpdateSurvivesACrash)
{
    const auto headline = [&](const char *name) {
        return disk.at(name)->iptcStringForType(IptcText::Headline);
    };
    // Gives the path of the file with waiting edits, or a null string if there is none, so it can
    // be used both to read the file and to wait for its end.
    const auto file = [] {
        const QDir data(tavLogAppSupportFolderPath());
        return data.entryList({"Unsaved Edits *"}).isEmpty()
            ? QString()
            : data.filePath(data.entryList({"Unsaved Edits *"}).first());
    };
    const InspectorRow row{.tag = Tag::Headline};
    QString path;
    QByteArray left;
    {
        const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
        // The rename waits as well. The headline for the same photo is added after it, and both
        // have to arrive at the photo that ends up as c.jpg.
        renameAndTell(*disk.at("b.jpg"), "c.jpg", false);
        writeField(EditedItems({disk.at("a.jpg"), disk.at("b.jpg")}), row, "Regatta");
        setStringAndTell(*disk.at("a.jpg"), "Windy", StringType::Comment);
        setStringAndTell(*disk.at("notes.txt"), "Old", StringType::Comment);
        path = file();
        // Keeps a copy of the file while the edits are still waiting, since the file disappears
        // once they are saved in the catalog.
        ASSERT_EQ(feLoadFile(path, &left), 0);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return file().isNull(); }, 30'000)) << "saved in the catalog";
    EXPECT_EQ(headline("c.jpg"), "Regatta");

    // As if none of that had been written, and one file had been deleted.
    renameAndTell(*disk.at("c.jpg"), "b.jpg", false);
    ASSERT_EQ(dbDeleteCatalogItem(disk.id(), disk.id("notes.txt")), 0);
    // Empties what has been written, so that the values are again those from before the edits.
    // Only then does the copied file describe a state in which they are still to be done.
    writeField({disk.at("a.jpg")}, row, "");
    writeField({disk.at("b.jpg")}, row, "");
    setStringAndTell(*disk.at("a.jpg"), "", StringType::Comment);
    ASSERT_FALSE(feSaveFile(path, left));
    startAgain();
    EXPECT_EQ(headline("a.jpg"), "Regatta");
    EXPECT_EQ(headline("c.jpg"), "Regatta");
    EXPECT_EQ(disk.at("a.jpg")->comment(), "Windy");
    // notes.txt was deleted from the catalog, so its comment is the one text without a place to
    // go. The others are written without a word.
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.first().message.startsWith("'notes.txt' is no longer here"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return file().isNull(); }, 30'000));
}

TEST_F(Editing, WhatCannotBeSavedWhileTheProgramEndsIsWrittenAtTheNextStart)
{
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "Last words");
    disk.isMounted = false;
    {
        const UnsavedTexts notToldYet;
        // The headline goes from "Porto" to "Faro" and back to "Porto". Repeated edits of one
        // field must end with the last one, even if it equals an earlier one.
        for (const auto &[tag, typed] : {std::pair(Tag::City, "Lisbon"), {Tag::Headline, "Porto"},
                 {Tag::Headline, "Faro"}, {Tag::Headline, "Porto"}, {Tag::State, "Lisbon"}})
            writeField(EditedItems({disk.at("b.jpg")}), {.tag = tag}, typed);
        // b.jpg has no comment, so setting an empty one changes nothing and succeeds even now.
        EXPECT_TRUE(setStringAndTell(*disk.at("b.jpg"), "", StringType::Comment));
        const EditedItems::LeftToNextStart ending;
        // The headline of a.jpg is still only typed at this point. Quitting ends that edit, and
        // with the disk away it has to be left for the next start like the others.
        Notifications::center().post(Notify::Quitting);
        renameAndTell(*disk.at("b.jpg"), "c.jpg", true);
    }
    EXPECT_TRUE(disk.at("b.jpg"));
    disk.isMounted = true;
    alerts.shown.clear();
    const CatalogRef catalog = CatalogList::singleton().find(disk.id());
    // The first restart happens without the catalog. Edits for it have to be kept without an
    // alert, because a catalog that isn't there says nothing about its photos.
    CatalogList::singleton().remove(disk.id());
    startAgain();
    EXPECT_TRUE(alerts.shown.isEmpty()) << "the database is away, so nothing is known to be gone";
    CatalogList::singleton().add(catalog);
    // Gives the state a newer value than the one that was left. The old "Lisbon" for the state
    // must not overwrite it and is reported instead, while "Lisbon" for the city is written.
    const ItemChange newer{{.texts = {{IptcText::State, "Algarve"}}}}; // from Quick Edit, a script ...
    ASSERT_EQ(changeItem(*disk.at("b.jpg"), newer), 0);
    startAgain();
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown.first().information, "Lisbon");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Headline), "Last words");
    const ItemRef renamed = disk.at("c.jpg");
    ASSERT_TRUE(renamed);
    EXPECT_EQ(renamed->iptcStringForType(IptcText::City), "Lisbon");
    EXPECT_EQ(renamed->iptcStringForType(IptcText::State), "Algarve") << "typed after the text that was left";
    EXPECT_EQ(renamed->iptcStringForType(IptcText::Headline), "Porto");
}

TEST_F(Editing, ACommentThatCannotBeDeletedWhileTheProgramEndsIsDeletedAtTheNextStart)
{
    // There has to be a comment first, as deleting nothing would succeed and leave nothing to do.
    ASSERT_TRUE(setStringAndTell(*disk.at("a.jpg"), "Windy", StringType::Comment));
    Prefs::forbidChanges.set(true);
    {
        const EditedItems::LeftToNextStart ending;
        // Fails because changes are forbidden. The empty text still has to be kept as an edit;
        // treating it as no text would leave "Windy" in place for good.
        EXPECT_FALSE(setStringAndTell(*disk.at("a.jpg"), "", StringType::Comment));
    }
    Prefs::forbidChanges.set(false);
    startAgain();
    EXPECT_EQ(disk.at("a.jpg")->comment(), "");
}

TEST_F(Editing, AGenreThatWasWrittenBeforeACrashIsNotReportedAsUnsaved)
{
    // Only the path is of interest; the content is replaced below by an edit that was made up
    // here.
    const QString file = leaveCityToNextStart();
    const ItemRef disc = library.add("Album", {{"Tide"}}, nullptr, [](NewCatalog &catalog) {
        catalog.block.mVolumeType = VolumeType::AudioCD;
        catalog.fields[CatalogField::Genre] = "Folk";
    });
    QByteArray left;
    // The edit is put together by hand in the form the file uses: a kind, a list for the item and
    // a list for the change. The stream version is fixed so that the bytes don't depend on the Qt
    // in use.
    QDataStream stream(&left, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    stream << QString("field")
           << QVariantList{QString(), QVariant(), disc->persistentID(), "Album", QStringList{"Rock"}}
           << QVariantList{0, "", "", quint32(Tag::DiscGenre), QStringList{"Blues", "Folk"}, 1};
    ASSERT_FALSE(feSaveFile(file, left));
    startAgain();
    // The catalog already has "Folk", the last word of the change. The edit therefore counts as
    // done, and nothing is left to report.
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, ValuesLeftToTheNextStartReplaceOnlyThoseThatPeopleSaw)
{
    ASSERT_TRUE(TavPlacesEngine::singleton().addPlaceNoDuplicate({"", "Oslo", "East", "Norway"}));
    const QDateTime day({2024, 5, 17}, {14, 30}, Qt::UTC);
    disk.isMounted = false;
    {
        const EditedItems::LeftToNextStart ending;
        // Both photos get the same four edits. Only b.jpg is changed afterwards, so a.jpg shows
        // what happens to values that nobody has touched since.
        for (const char *const name : {"a.jpg", "b.jpg"}) {
            const EditedItems photo({disk.at(name)});
            writeField(photo, {.tag = Tag::Rating}, 3);
            writeField(photo, {.tag = Tag::XmpDate}, day);
            writeField(photo, {.title = "Client", .tag = Tag::Annotation}, "Ada");
            writeField(photo, {.tag = Tag::City}, "Oslo|East|Norway"); // as suggested
        }
    }
    const QDir data(tavLogAppSupportFolderPath());
    const QString file = data.filePath(data.entryList({"Unsaved Edits *"}).value(0));
    QByteArray left;
    // A copy for the second half of the test, because the file is used up by the next start.
    ASSERT_EQ(feLoadFile(file, &left), 0);
    disk.isMounted = true;
    // Differs from the edits in all four values. Each of them is therefore newer than what was
    // left and has to win, which gives the four alerts below.
    const ItemChange newer{{.texts = {{IptcText::City, "Bergen"}},
        .annotations = {{"Client", "Bo"}},
        .rating = 5,
        .dateCreated = day.addDays(1)}};
    ASSERT_EQ(changeItem(*disk.at("b.jpg"), newer), 0);
    alerts.shown.clear();
    startAgain();
    EXPECT_EQ(alerts.shown.size(), 4) << "one for each value of b.jpg";
    const auto values = [&](const char *name) {
        QStringList annotations;
        const ItemRef photo = disk.at(name);
        photo->xmpCustomFields(&annotations);
        return std::tuple(photo->rating(), photo->iptcDate(), annotations.value(0));
    };
    EXPECT_EQ(values("a.jpg"), std::tuple(3, day, "Ada"));
    EXPECT_EQ(values("b.jpg"), std::tuple(5, day.addDays(1), "Bo"));
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::City), "Oslo");

    // As if the program had ended after everything was written, but before it could note that.
    ASSERT_EQ(changeItem(*disk.at("b.jpg"),
                  {{.texts = {{IptcText::City, "Oslo"}},
                      .annotations = {{"Client", "Ada"}},
                      .rating = 3,
                      .dateCreated = day}}),
        0);
    alerts.shown.clear();
    ASSERT_FALSE(feSaveFile(file, left));
    startAgain();
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, TextLeftToTheNextStartDoesNotReplaceWhatAnotherProgramHasWrittenSince)
{
    const QDir data(tavLogAppSupportFolderPath());
    const auto isForgotten = [&] { return data.entryList({"Unsaved Edits *"}).isEmpty(); };
    for (const bool isThere : {true, false}) {
        SCOPED_TRACE(isThere ? "the disk is there" : "people insert the disk when they are asked");
        leaveCityToNextStart();
        tool->writes.clear();
        // What `readAgain` will store for the file: a city that people had not seen when they
        // typed "Lisbon".
        tool->inFile = {{IptcText::City, "Porto"}};
        // The content has another length in each round, so the file differs from what the catalog
        // knows about it both times and has to be read again.
        ASSERT_EQ(feSaveFile(disk.path("b.jpg"), isThere ? "changed" : "changed again"), 0);
        disk.isMounted = isThere;
        // In the second round the disk is away at first and appears when people are asked for it.
        // The file has to be compared after that, not before.
        disk.comesWhenAskedFor = !isThere;
        startAgain();
        EXPECT_TRUE(disk.isMounted);
        // "Lisbon" must not even be sent to the tool. It is shown in the alert instead, and the
        // file with the edit is then given up.
        EXPECT_TRUE(tool->writes.isEmpty());
        ASSERT_EQ(alerts.shown.size(), 1);
        EXPECT_TRUE(alerts.shown.first().information.endsWith("Lisbon"));
        EXPECT_TRUE(QTest::qWaitFor(isForgotten, 30'000));
    }
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::City), "Porto");

    leaveCityToNextStart();
    // This time another program has changed a different field. The file is newer, but its city
    // isn't affected, so the text that was left is written without an alert.
    tool->inFile = {{IptcText::Headline, "Harbor"}};
    ASSERT_EQ(feSaveFile(disk.path("b.jpg"), "another value"), 0);
    startAgain();
    EXPECT_TRUE(alerts.shown.isEmpty());
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::City), "Lisbon");
}

TEST_F(Editing, TextLeftToTheNextStartIsComparedAgainAfterAnUpdate)
{
    leaveCityToNextStart();
    {
        const CatalogInUse updating(CatalogList::singleton().find(disk.id()), CatalogUse::Update);
        // The program starts while the catalog is being updated, so the text that was left goes on
        // waiting instead of being written.
        startAgain();
    }
    // Comes after the update but before the run loop can write the waiting text. A comparison made
    // at the start would be out of date now and would overwrite "Porto".
    ASSERT_EQ(changeItem(*disk.at("b.jpg"), {{.texts = {{IptcText::City, "Porto"}}}}), 0);
    ASSERT_TRUE(QTest::qWaitFor([&] { return !alerts.shown.isEmpty(); }, 30'000));
    EXPECT_EQ(alerts.shown.first().information, "Lisbon");
    EXPECT_EQ(disk.at("b.jpg")->iptcStringForType(IptcText::City), "Porto");
}

TEST_F(Editing, TextLeftByAnOlderVersionIsWrittenAndWhatCannotBeUnderstoodStays)
{
    const QString file = leaveCityToNextStart();
    const QDir data = QFileInfo(file).dir();
    QByteArray left;
    QDataStream stream(&left, QIODevice::WriteOnly);
    stream.setVersion(QDataStream::Qt_6_0);
    // The list for the item has four entries here, while the one in the genre test has a fifth
    // with a list of strings. Reading has to cope with the shorter form.
    stream << QString("field")
           << QVariantList{dbGetCatalogUUID(disk.id()), disk.id("a.jpg"), QString(), "a.jpg"}
           << QVariantList{0, "", "", quint32(Tag::City), QStringList(), "Porto"};
    const auto city = [&] { return disk.at("a.jpg")->iptcStringForType(IptcText::City); };
    // Additional bytes after a complete edit make the file unreadable for this program. It then
    // writes nothing, not even the part it could read, and keeps the file.
    ASSERT_FALSE(feSaveFile(file, left + "newer"));
    startAgain();
    EXPECT_EQ(city(), "");
    // Looked up again instead of using the old path, as only the beginning of the name is certain
    // after a start.
    const QStringList kept = data.entryList({"Unsaved Edits *"});
    ASSERT_EQ(kept.size(), 1);
    ASSERT_FALSE(feSaveFile(data.filePath(kept.first()), left));
    startAgain();
    EXPECT_EQ(city(), "Porto");
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, TextOfAnEarlierRunStaysInItsFileIfItCannotBeKeptInANewOne)
{
    const QFileInfo file(leaveCityToNextStart());
    QDir data = file.dir();
    const QString earlier = file.fileName() + " earlier";
    // A folder now occupies the name the file had, so no file can be saved there. The text itself
    // lies next to it under another name that still begins the same way.
    ASSERT_TRUE(data.rename(file.fileName(), earlier) && data.mkdir(file.fileName()));
    EditedItems::writeAfterCrash();
    // The edit could be written but not kept in a new file, so the earlier file remains the only
    // record of it until the catalog is saved.
    EXPECT_TRUE(data.exists(earlier));
    const auto city = [&] { return disk.at("b.jpg")->iptcStringForType(IptcText::City); };
    EXPECT_EQ(city(), "Lisbon");
    ASSERT_EQ(changeItem(*disk.at("b.jpg"), {{.texts = {{IptcText::City, "Porto"}}}}), 0);
    // The same file is read a second time. "Porto" is newer than the edit in it and must not be
    // replaced by "Lisbon" again.
    EditedItems::writeAfterCrash();
    EXPECT_EQ(city(), "Porto");
    data.remove(earlier); // unless the catalog has been saved by now
    data.rmdir(file.fileName());
}

TEST_F(Editing, TypingIntoADeletedFieldReachesNoOtherPane)
{
    QWidget window;
    // Another field in the same window, which Qt could choose as the next one for the focus when
    // the edited field is deleted. Typing would then end up there.
    QLineEdit filter(&window);
    inspector.setParent(&window);
    // A widget is hidden by `setParent`, so it has to be shown again in its new window.
    inspector.show();
    window.show();
    window.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    disk.isMounted = false;
    inspector.refreshDisplay();
    settle();
    EXPECT_EQ(QApplication::focusWidget(), &inspector);
    // Takes the inspector out before `window` is destroyed. A widget deletes its children, but
    // this one is a member of the fixture.
    inspector.setParent(nullptr);
}

TEST_F(Editing, SeveralItemsCanGetACommentWhileTheirDiskIsNotMounted)
{
    // The disk is away before anything is selected. Comments are stored in the catalog, so this is
    // no reason to refuse or to ask for the disk.
    disk.isMounted = false;
    select({"a.jpg", "b.jpg"});
    type(Tag::Comment, "lent to Ada");
    EXPECT_EQ(disk.at("b.jpg")->comment(), "lent to Ada");
    EXPECT_TRUE(alerts.shown.isEmpty());
}

TEST_F(Editing, PeopleAreToldThatSomeOfSeveralItemsCannotHoldAText)
{
    select({"a.jpg", "notes.txt"});
    type(Tag::City, "Oslo");
    const QList<QLabel *> labels = inspector.findChildren<QLabel *>();
    // The notice appears in a label within the inspector, not as an alert. The photo takes the
    // city and the text file can't, hence 1 of 2.
    EXPECT_TRUE(std::ranges::any_of(labels, [](const QLabel *label) {
        return label->text() == "The changes were saved in 1 of 2 items. The others can't store them.";
    }));
}

TEST_F(Editing, PeopleAreToldHowManyOfSeveralItemsAreOffline)
{
    struct CardReader : Volumes {
        QString mountedPath(quint32 catalog) override
        {
            // Only the card's catalog can be without a path. Otherwise every catalog gets the
            // folder of the sample disk, so b.jpg on the card is found there as soon as the card
            // is in.
            return catalog == card && !holdsCard ? QString() : path;
        }
        QString path;
        quint32 card = 0;
        bool holdsCard = false;
    };
    const ItemRef card = library.add("Card", {{"b.jpg"}, {"c.jpg"}, {"list.txt"}});
    const Installed<CardReader> reader;
    reader->path = disk.path();
    reader->card = card->itemID();
    const ItemRef away = itemAt(card, "b.jpg");
    const auto isTold = [&](const QString &notice) {
        const QList<QLabel *> labels = inspector.findChildren<QLabel *>();
        return std::ranges::any_of(labels, [&](const QLabel *label) { return label->text() == notice; });
    };

    inspector.newSelection({away, itemAt(card, "list.txt"), disk.at("a.jpg")});
    settle();
    type(Tag::City, "Oslo");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::City), "Oslo");
    EXPECT_EQ(away->iptcStringForType(IptcText::City), "");
    // Three items are selected and two are on the card, but only b.jpg is counted. list.txt would
    // not have taken a city even with the card inserted.
    EXPECT_TRUE(isTold("One item was not changed because it is offline.\nb.jpg"))
        << "a list can't have a city";
    inspector.newSelection({away, itemAt(card, "c.jpg"), disk.at("a.jpg")});
    settle();
    // Sets the words from code and reports the change by hand, which does without key presses and
    // needs no focus.
    field<VextalTokenField>(Tag::Keywords)->setTokens({"sea"});
    field<VextalTokenField>(Tag::Keywords)->tagsDidChange();
    settle();
    EXPECT_TRUE(isTold("2 items were not changed because they are offline.\nb.jpg\nc.jpg"));
    EXPECT_TRUE(alerts.shown.isEmpty());

    // If the others can't hold the text, it would be lost.
    reader->holdsCard = true;
    inspector.newSelection({disk.at("notes.txt"), away});
    settle();
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "Regatta");
    reader->holdsCard = false;
    QTest::keyClick(text(Tag::Headline), Qt::Key_Tab);
    settle();
    // Neither item could store the headline: one is offline and the other can't have any. A notice
    // is enough if at least one item has the text; here an alert has to offer it for copying.
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown[0].information.endsWith("Regatta"));

    {
        const EditedItems::LeftToNextStart ending;
        // a.jpg can be written at once and only the photo on the card is left over. While the
        // program ends, that part is kept for the next start instead of being announced in the
        // window.
        writeField(EditedItems({disk.at("a.jpg"), away}), {.tag = Tag::State}, "Viken");
    }
    EXPECT_EQ(away->iptcStringForType(IptcText::State), "");
    reader->holdsCard = true;
    startAgain();
    EXPECT_EQ(away->iptcStringForType(IptcText::State), "Viken") << "nobody could read the notice";
}

TEST_F(Editing, RemovingAWordFromSeveralItemsAsksButAddingHappensAnyway)
{
    select({"a.jpg", "b.jpg"});
    const auto change = [&](const QStringList &now) {
        auto *keywords = field<VextalTokenField>(Tag::Keywords);
        keywords->setTokens(now);
        keywords->tagsDidChange();
        settle();
    };
    change({"sea"});
    alerts.button = "Cancel";
    // Replaces "sea" by "boat", which is one removal and one addition. Cancelling stops only the
    // removal, so both photos end up with both words.
    change({"boat"});
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_EQ(alerts.shown[0].message, "Remove 'sea' from all selected items?");
    EXPECT_THAT(disk.at("a.jpg")->iptcKeywords(), UnorderedElementsAre("sea", "boat"));
    // The field had only "boat" when it was changed. After the refusal it has to show again what
    // is really stored.
    EXPECT_THAT(field<VextalTokenField>(Tag::Keywords)->tokens(), ElementsAre("boat", "sea"));
}

TEST_F(Editing, DifferentValuesAreRemovedFromAllSelectedItems)
{
    const ItemList items = {disk.at("a.jpg"), disk.at("b.jpg")};
    // Uses the name of each item as its value, so the two differ both in the comment and in the
    // annotation.
    for (const ItemRef &item : items)
        ASSERT_EQ(changeItem(*item, {{.annotations = {{"Mood", item->name()}}}, {}, item->name()}), 0);
    alerts.button = "Remove";
    for (const Tag tag : {Tag::Comment, Tag::Annotation}) {
        QMenu menu;
        addFieldCommands(menu, items, {.title = "Mood", .tag = tag, .isEditable = true, .isMixed = true});
        // The last command of the menu is the one that removes the value. It asks first, once for
        // each of the two fields, and the button set above agrees.
        menu.actions().last()->trigger();
        settle();
    }
    EXPECT_EQ(alerts.shown.size(), 2);
    // Joining both texts gives an empty result only if both are gone.
    for (const ItemRef &item : items)
        EXPECT_EQ(item->comment() + item->customFieldValue("Mood"), "");
}

TEST_F(Editing, AWordIsAddedToAllSelectedItemsEvenIfOneHasIt)
{
    // The name with a semicolon was not typed, so it is a single keyword. Changing the others must
    // not split it, although a typed semicolon would end a word.
    ASSERT_EQ(changeItem(*disk.at("a.jpg"), {{.keywords = {.add = {"Rome", "Smith; John"}}}}), 0);
    select({"a.jpg", "b.jpg"});
    field<VextalTokenField>(Tag::Keywords)->setFocus();
    // Typed in lower case while a.jpg already has "Rome". That photo stays as it is, and b.jpg
    // gets the word in the spelling that exists, not a second variant.
    QTest::keyClicks(QApplication::focusWidget(), "rome\r");
    settle();
    EXPECT_THAT(disk.at("a.jpg")->iptcKeywords(), UnorderedElementsAre("Rome", "Smith; John"));
    EXPECT_THAT(disk.at("b.jpg")->iptcKeywords(), ElementsAre("Rome"));
}

TEST_F(Editing, ANameTypedOverAnotherOneIsForTheSameFace)
{
    const auto photo = disk.at("a.jpg");
    ASSERT_EQ(changeItem(*photo, {{.people = {.add = {"Ann", "Bo"}}}}), 0);
    select({"a.jpg"});
    // Moves or deletes with the given keys, types the name, confirms it and returns the change of
    // people from the latest write. This is where `renames` tells a new name for the same face
    // from one person leaving and another arriving.
    const auto type = [&](const QList<Qt::Key> &keys, const char *name) {
        field<VextalTokenField>(Tag::People)->setFocus();
        for (const Qt::Key key : keys)
            QTest::keyClick(QApplication::focusWidget(), key);
        QTest::keyClicks(QApplication::focusWidget(), name);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        settle();
        return tool->writes.last().second.people;
    };
    // Two steps to the left select "Ann", past "Bo". Typing over the selection turns it into
    // "Anna" in the same place.
    EXPECT_TRUE(type({Qt::Key_Left, Qt::Key_Left}, "Anna").renames);
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Anna", "Bo"));
    // "X" replaces the selected "Bo" for a moment, but Escape brings it back. What is typed then
    // is an additional name, so this must not count as renaming.
    EXPECT_FALSE(type({Qt::Key_Left, Qt::Key_X, Qt::Key_Escape}, "Cid").renames);
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Anna", "Bo", "Cid"));

    // People may also delete the old name first.
    EXPECT_TRUE(type({Qt::Key_Left, Qt::Key_Left, Qt::Key_Backspace}, "Bob").renames);
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Anna", "Bob", "Cid"));
    // Deletes the last name and types nothing instead. This is a plain removal.
    EXPECT_FALSE(type({Qt::Key_Backspace}, "").renames);
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Anna", "Bob"));
    const size_t writes = tool->writes.size();
    const auto press = [&](Qt::Key key) { QTest::keyClick(QApplication::focusWidget(), key); };
    // Deletes a name and takes that back, once by Escape and once by the undo command. Return then
    // finds the same names as before and must not cause a write.
    for (const auto &takeBack :
        {std::function([&] { press(Qt::Key_Escape); }), {[] { Commands::run("undo"); }}}) {
        press(Qt::Key_Backspace);
        takeBack();
        press(Qt::Key_Return);
        settle();
        EXPECT_THAT(field<VextalTokenField>(Tag::People)->tokens(), ElementsAre("Anna", "Bob"));
    }
    EXPECT_EQ(tool->writes.size(), writes);
}

TEST_F(Editing, AListOfAllowedWordsAffectsOnlyNewOnes)
{
    struct OnlyListed : WordLists {
        // Neither "old" nor "Ann" is allowed by this, although the photo has them already. They
        // have to survive a change of the same field.
        bool allows(Kind, const QString &word) override { return word == "listed"; }
    };
    const Installed<OnlyListed> lists;
    const Installed<HeardInPassing> heard;
    const auto photo = disk.at("a.jpg");
    ASSERT_EQ(changeItem(*photo, {{.keywords = {.add = {"old"}}, .people = {.add = {"Ann"}}}}), 0);
    select({"a.jpg"});
    for (const Tag tag : {Tag::Keywords, Tag::People}) {
        field<VextalTokenField>(tag)->setFocus();
        // The carriage return ends the word, at which point it is checked. A refused word
        // disappears from the field, so the next one can be typed straight away.
        QTest::keyClicks(QApplication::focusWidget(), "other\r");
        settle();
        QTest::keyClicks(QApplication::focusWidget(), "listed\r");
        settle();
    }
    EXPECT_THAT(photo->iptcKeywords(), UnorderedElementsAre("old", "listed"));
    EXPECT_THAT(photo->xmpPersonsArray(), ElementsAre("Ann", "listed"));
    // One message for each refused word and none for the words that were there before.
    EXPECT_THAT(heard->texts,
        ElementsAre("'other' isn't in the keyword list.", "'other' isn't in the list of people."));
}

TEST_F(Editing, OnlyFieldsOfSeveralLinesTakeLineBreaks)
{
    struct Address : WordLists {
        // The replacement has a break in the middle and one at the end, which are treated
        // differently below.
        QString replacementForCode(const QString &) override { return "Harbor 1\nKiel\n"; }
    };
    const Installed<Address> lists;
    select({"a.jpg"});
    // The code between asterisks is replaced by the address. In a field of one line, the inner
    // break becomes a space and the last one is dropped; a comment keeps the inner one and drops
    // only the last.
    type(Tag::Headline, "At *a*");
    type(Tag::Comment, "*a*");
    EXPECT_EQ(disk.at("a.jpg")->iptcStringForType(IptcText::Headline), "At Harbor 1 Kiel");
    EXPECT_EQ(disk.at("a.jpg")->comment(), "Harbor 1\nKiel");
    type(Tag::Comment, "From Ann\rand Ben");
    EXPECT_EQ(disk.at("a.jpg")->comment(), "From Ann\nand Ben");
}

TEST_F(Editing, TheClickThatOpensAContextMenuShowsItsItemAtOnce)
{
    select({"a.jpg"});
    QMenu menu;
    inspector.newSelection({disk.at("b.jpg")}); // by the mouse press, before the menu opens
    // Unlike `exec()`, this returns at once, so the test can go on while the menu is open.
    menu.popup({});
    // Much less than settling allows. The item has to be shown almost immediately, because people
    // would otherwise see the menu next to the fields of the previous one.
    RunLoop::runFor(0.01);
    EXPECT_EQ(text(Tag::Name)->stringValue(), "b.jpg");
}

TEST_F(Editing, TheSameFieldIsEditedOnTheNextItem)
{
    storeField(disk.at("b.jpg"), ItemField::Comment, "old", ItemFlag::HasComment);
    select({"a.jpg"});
    text(Tag::Comment)->setFocus();
    goOnTo("b.jpg");
    // The whole old text is selected, so people can replace it by typing on.
    EXPECT_EQ(text(Tag::Comment)->textCursor().selectedText(), "old");

    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    // Does the steps of `goOnTo` by hand, so that something else can be put between the change of
    // the selection and the request for the field.
    const auto id = inspector.currentlyEditedFieldID();
    ASSERT_TRUE(id);
    inspector.newSelection({disk.at("b.jpg")});
    QWidget().setFocus();
    inspector.activateEditFieldByID(*id);
    settle();
    EXPECT_EQ(QApplication::focusWidget(), text(Tag::Headline));

    // What is typed here must not land in some other field. The wish for the headline also has to
    // be remembered, as it is available again on the next photo.
    goOnTo("notes.txt"); // this item has no headline
    QTest::keyClicks(QApplication::focusWidget(), "nowhere");
    goOnTo("a.jpg");
    EXPECT_EQ(QApplication::focusWidget(), text(Tag::Headline));
    EXPECT_TRUE(tool->writes.isEmpty());
}

TEST_F(Editing, TypedTextDoesNotReachAnotherSelection)
{
    select({"a.jpg"});
    text(Tag::Headline)->setFocus();
    QTest::keyClicks(text(Tag::Headline), "Trip ");
    select({"b.jpg"}); // as if the program had changed the selection
    // After a change of selection that people did not ask for, the rest of their sentence goes to
    // no field at all. The single write holds just the first part, for a.jpg.
    QTest::keyClicks(QApplication::focusWidget(), "2024");
    select({"a.jpg"});
    ASSERT_EQ(tool->writes.size(), 1);
    EXPECT_EQ(tool->writes[0].second.texts[IptcText::Headline], "Trip ");
}

TEST_F(Editing, AnEditedExcerptKeepsThePartThatIsNotShown)
{
    const ItemRef notes = disk.at("notes.txt");
    // 60,000 bytes, more than the field shows. An edit of the visible beginning has to be joined
    // with the rest.
    const QByteArray draft = QByteArray("draft ").repeated(10'000);
    // Reads the stored field directly, since the excerpt offered for display may be shorter.
    const auto stored = [&] {
        return ItemReader(notes->itemID(), notes->itemSubID()).field(ItemField::TextExcerpt).toByteArray();
    };
    storeField(notes, ItemField::TextExcerpt, draft, ItemFlag::HasTextExcerpt);
    select({"notes.txt"});
    for (const KVSectionView *section : inspector.findChildren<KVSectionView *>()) {
        // The first command of this section's menu makes the excerpt editable; before that, there
        // is no such field.
        if (section->autoSaveName() == SectionID::Content)
            section->headerToolsButton()->menu()->actions().first()->trigger();
    }
    settle();
    ASSERT_TRUE(text(Tag::Excerpt));
    EXPECT_EQ(QApplication::focusWidget(), text(Tag::Excerpt));
    // The region is measured in the field's own coordinates, so this asks whether its upper edge
    // is in view and not just some part further down.
    EXPECT_FALSE(text(Tag::Excerpt)->visibleRegion().intersected(QRect(0, 0, 400, 10)).isEmpty());
    QTest::keyClicks(text(Tag::Excerpt), "My ");
    QTest::keyClick(text(Tag::Excerpt), Qt::Key_Tab);
    settle();
    // The cursor stood at the beginning, so the three characters come first and the complete draft
    // follows, including what was never shown.
    EXPECT_EQ(stored(), "My " + draft);
    // Deleting the visible text is different from editing it: it removes the excerpt as a whole,
    // without leaving the hidden rest behind.
    writeField({notes}, {.text = notes->contentExcerpt(), .tag = Tag::Excerpt}, "");
    EXPECT_EQ(stored(), "");
}

TEST_F(Editing, AClosedSectionNeverHasTheFocus)
{
    select({"a.jpg"});
    // Fetched before the section is closed and used afterwards, so closing has to hide the field,
    // not delete it.
    auto *keywords = field<VextalTokenField>(Tag::Keywords);
    for (const KVSectionView *section : inspector.findChildren<KVSectionView *>()) {
        if (section->isAncestorOf(keywords))
            section->header()->click();
    }
    EXPECT_FALSE(keywords->isVisible());
    // Asking for a field in a closed section has to open the section first, because a hidden
    // widget can't take the focus.
    inspector.activateEditFieldByID({Tag::Keywords, {}});
    EXPECT_TRUE(keywords->isVisible());
    // The focus may be on the token field or on an editor within it; both are fine.
    EXPECT_TRUE(keywords->isAncestorOf(QApplication::focusWidget()) || keywords->hasFocus());
}

TEST(WordChanges, OnlyChangedWordsAreWritten)
{
    // If the order doesn't count, exchanged words are no change at all. If it does, "b, a" instead
    // of "a, b" removes both and adds them in the new order. In the second case "b" is left alone
    // even though the order counts, since dropping "a" and appending "c" doesn't disturb it.
    const struct {
        QStringList before, now;
        bool orderCounts;
        QStringList add, remove;
    } cases[] = {
        {{"a", "b"}, {"a", "b", "c"}, false, {"c"}, {}},
        {{"a", "b"}, {"b", "c"}, true, {"c"}, {"a"}},
        {{"a", "b"}, {"b", "a"}, false, {}, {}},
        {{"a", "b"}, {"b", "a"}, true, {"b", "a"}, {"a", "b"}},
    };
    for (const auto &test : cases) {
        const ListChange change = changeOfWords(test.before, test.now, test.orderCounts);
        EXPECT_EQ(change.add, test.add);
        EXPECT_EQ(change.remove, test.remove);
        // Even if every word is removed and added again, the change is expressed in single words
        // and not as a replacement of the whole list.
        EXPECT_FALSE(change.replaces);
    }
}
