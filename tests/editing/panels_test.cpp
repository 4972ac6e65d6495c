/*
 * Operates the panels for metadata through their real controls and compares what they hand to the
 * metadata tool and what the catalog holds afterward. KeptWrites takes the place of the tool: it
 * keeps the last change for each file name and can pretend that another program has written
 * values. Tests prepare the catalog with give, which writes no file, so each kept change comes
 * from the panel or command under test. Modal dialogs block, so inNextDialog must be called before
 * the dialog is opened. Quick Edit instead lives inside a window and saves when it loses the
 * focus, so its tests move the focus and wait for the result.
 */
#include "catalog/changes/itemchange.h"
#include "catalog/changes/presetsengine.h"
#include "catalog/entries/itemedits.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/hooks/metadatatool.h"
#include "catalog/items/annotationselector.h"
#include "catalog/media/filekinds.h"
#include "catalog/records/iptcrecord.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "editing/commands/editorcommands.h"
#include "editing/panels/adjustdates.h"
#include "editing/panels/annotationlisteditor.h"
#include "editing/panels/exifeditor.h"
#include "editing/panels/presetseditor.h"
#include "editing/panels/quickedit.h"
#include "editing/panels/transfermetadata.h"
#include "support/dialogs.h"
#include "support/pictures.h"
#include "support/startagain.h"

#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QSpinBox>
#include <QTest>
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {
struct KeptWrites : MetadataTool {
    // The sample volume's a.xmp is refused by this, which a test of mixed selections uses.
    bool canWrite(const QString &fileName) override { return fteIsPhotoSuffix(fileName); }
    MetadataWritten write(const QString &path, const MetadataChange &change) override
    {
        // Writes for several files can come from different threads.
        const std::lock_guard lock(mutex);
        // A second write to the same file replaces the first, so a test sees only the latest
        // change. The folder isn't part of the key.
        changes.insert(QFileInfo(path).fileName(), change);
        // Reports success, although the file on the disk stays as it is.
        return {.wroteFile = true};
    }
    std::function<Result()> readAgain(quint32 catalog, quint32 item, const QString &, bool) override
    {
        // The work is done when the returned function runs, so this object must still exist then.
        // A file that isn't in inFiles gets an empty change. The dates are updated only if the
        // values were stored, since a nonzero result is an error.
        return [=, this] {
            const ItemRef ref = VextalItem::itemWithCatItem(catalog, item);
            const Result result = changeItem(*ref, inFiles.value(ref->name()), ChangeWhere::CatalogOnly);
            return result ? result : dbUpdateDatesAndSizesForItem(catalog, item);
        };
    }

    std::mutex mutex;
    QMap<QString, ItemChange> inFiles; // values that other programs have written since
    QMap<QString, MetadataChange> changes; // by file name
};

class MetadataPanels : public testing::Test {
protected:
    // Sets the starting values in the catalog alone and leaves the list of kept changes empty.
    static void give(const ItemRef &item, const ItemChange &change)
    {
        ASSERT_EQ(changeItem(*item, change, ChangeWhere::CatalogOnly), 0);
    }
    static void type(QWidget &field, const QString &text)
    {
        field.setFocus();
        // Selects the old text so that the typed one replaces it. Real key presses are used
        // because setText wouldn't count as an edit by the user.
        QTest::keyClick(&field, Qt::Key_A, Qt::ControlModifier);
        QTest::keyClicks(&field, text);
    }

    SampleLibrary library;
    SampleVolume disk{library, {{"a.jpg", 10}, {"b.jpg", 10}, {"c.jpg", 10}, {"a.xmp", 10}}};
    Installed<KeptWrites> tool;
    const ItemRef a = disk.at("a.jpg"), b = disk.at("b.jpg"), c = disk.at("c.jpg");
};
}

TEST_F(MetadataPanels, TheExifEditorWritesOnlyChangedValues)
{
    give(a, {{.exifTexts = {{ExifText::CameraMake, "Maker"}, {ExifText::Software, "One"}}}});
    give(b, {{.exifTexts = {{ExifText::CameraMake, "Maker"}, {ExifText::Software, "Two"}}}});
    inNextDialog([](QWidget &dialog) {
        EXPECT_EQ(control<QLineEdit>(dialog, "Camera maker").text(), "Maker");
        // The two photos differ here, so the field is empty. That must not be taken for a wish to
        // delete both values.
        EXPECT_EQ(control<QLineEdit>(dialog, "Software").text(), "");
        // These characters have a meaning in format strings and command lines and have to arrive
        // unchanged.
        type(control<QLineEdit>(dialog, "Artist"), "-%s $x");
        QTest::keyClick(&control<QLineEdit>(dialog, "Artist"), Qt::Key_Return);
    });
    TavEXIFEditor::editEXIFDataForItems({a, b});
    EXPECT_THAT(tool->changes.keys(), ElementsAre("a.jpg", "b.jpg"));
    const QMap<ExifText::Code, QString> artist = {{ExifText::Artist, "-%s $x"}};
    // Compares the whole map, so maker and software would be noticed if they were written too.
    EXPECT_EQ(tool->changes["b.jpg"].exifTexts, artist);
    EXPECT_FALSE(tool->changes["b.jpg"].captureDate || tool->changes["b.jpg"].lens);
}

TEST_F(MetadataPanels, PastedLineBreaksAreLeftOutUnlessTheValueHadSome)
{
    give(a, {{.exifTexts = {{ExifText::ImageDescription, "two\nlines"}}}});
    QApplication::clipboard()->setText("Ann\nLee\n");
    inNextDialog([](QWidget &dialog) {
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog)); // so that leaving a field ends its edit
        for (const char *name : {"Artist", "Description"}) {
            auto &field = control<QLineEdit>(dialog, name);
            field.setFocus();
            // Puts the cursor behind the old text without selecting it, so that the pasted text is
            // added.
            field.end(false);
            field.paste();
        }
        QTest::keyClick(&control<QLineEdit>(dialog, "Description"), Qt::Key_Return);
    });
    TavEXIFEditor::editEXIFDataForItems({a});
    // In the artist the inner line break becomes a space and the last one is dropped. The
    // description already had a break, so its old text and the pasted one keep theirs.
    const QMap<ExifText::Code, QString> texts = {
        {ExifText::Artist, "Ann Lee"}, {ExifText::ImageDescription, "two\nlinesAnn\nLee\n"}};
    EXPECT_EQ(tool->changes["a.jpg"].exifTexts, texts);
}

TEST_F(MetadataPanels, DifferentExifValuesSurviveATextThatPeopleDeleteAgain)
{
    // Only one photo has a date and the artists differ, so both fields start without a common
    // value.
    give(a,
        {{.captureDate = QDateTime({2020, 3, 1}, {0, 0, 5}, Qt::UTC),
            .exifTexts = {{ExifText::Artist, "Ann"}}}});
    give(b, {{.exifTexts = {{ExifText::Artist, "Bo"}}}});
    inNextDialog([](QWidget &dialog) {
        auto &artist = control<QLineEdit>(dialog, "Artist");
        auto &date = control<DatePickerControl>(dialog, "Capture date");
        for (QLineEdit *field : std::initializer_list<QLineEdit *>{&artist, &date}) {
            type(*field, "2020-01-01");
            // Moving the focus away ends the edit, so the typed text has been accepted before it
            // is cleared.
            control<QLineEdit>(dialog, "Software").setFocus();
            field->setFocus();
            field->clear();
        }
        control<QLineEdit>(dialog, "Software").setFocus();
        control(dialog, "Write").click();
    });
    TavEXIFEditor::editEXIFDataForItems({a, b});
    // A field that is empty again means that the different values stay, for the date as well as
    // for the text.
    EXPECT_TRUE(tool->changes.isEmpty());
}

TEST_F(MetadataPanels, TheExifEditorStaysOpenUntilTheDateIsComplete)
{
    inNextDialog([](QWidget &dialog) {
        auto &date = control<DatePickerControl>(dialog, "Capture date");
        ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog)); // so that the click moves the focus
        type(date, "1925");
        // A year alone is no date, so this click must not close the dialog; the lines below still
        // need it.
        QTest::mouseClick(&control(dialog, "Write"), Qt::LeftButton);
        type(date, "1925-06-01");
        QTest::keyClick(&date, Qt::Key_Return);
    });
    TavEXIFEditor::editEXIFDataForItems({a});
    // A date typed without a time means midnight.
    EXPECT_EQ(a->EXIFCrDate(), QDateTime({1925, 6, 1}, {0, 0}, Qt::UTC));
}

TEST_F(MetadataPanels, CaptureDatesAreShiftedTogether)
{
    give(a, {{.captureDate = QDateTime({2020, 3, 1}, {0, 0, 5}, Qt::UTC)}});
    give(c, {{.captureDate = QDateTime({2021, 1, 1}, {12, 0, 7}, Qt::UTC)}});
    inNextDialog([](QWidget &dialog) {
        // The second direction is backward, as the adjusted dates show.
        control<QComboBox>(dialog, "Direction").setCurrentIndex(1);
        control<QSpinBox>(dialog, "Days").setValue(1);
        control<QSpinBox>(dialog, "Seconds").setValue(6);
        // One day back from March 1, 00:00:05 is February 29, as 2020 is a leap year. Six seconds
        // less end on the day before that.
        EXPECT_EQ(control<QLabel>(dialog, "Adjusted date").text(), "2020-02-28  23:59:59");
        control(dialog, "Adjust").click();
    });
    // The first photo has no capture date, so the preview takes the next one that does.
    VXEXIFAdjustDates::showEXIFAdjustDateWindowForFiles({b, a, c});
    // A photo without a date has nothing to shift and isn't written.
    EXPECT_THAT(tool->changes.keys(), ElementsAre("a.jpg", "c.jpg"));
    EXPECT_EQ(a->EXIFCrDate(), QDateTime({2020, 2, 28}, {23, 59, 59}, Qt::UTC));
    EXPECT_EQ(c->EXIFCrDate(), QDateTime({2020, 12, 31}, {12, 0, 1}, Qt::UTC));
}

TEST_F(MetadataPanels, TransfersJoinAndSplitListsAndEmptyTheSourceLast)
{
    give(a, {{.texts = {{IptcText::Headline, "sea, boat"}}, .keywords = {.add = {"Boat", "Zoo"}}}});
    // Only prepares the answers for the next dialog; the dialog has to be opened after each call.
    const auto transfer = [](const QString &from, const QString &to, bool appends, bool moves) {
        inNextDialog([=](QWidget &dialog) {
            control<QComboBox>(dialog, "From").setCurrentText(from);
            control<QComboBox>(dialog, "To").setCurrentText(to);
            control<QCheckBox>(dialog, "Add to the contents of the second field").setChecked(appends);
            control<QCheckBox>(dialog, "Clear the first field afterward").setChecked(moves);
            control(dialog, "Transfer").click();
        });
    };
    transfer("Headline", "Keywords", true, true);
    TavTransferMetadataController::showTransferMetadataGuiForItems({a, b});
    // The headline is split at the comma. Its boat is the same keyword as Boat apart from the
    // case, so only sea is new.
    EXPECT_THAT(a->xmpMixedKeywordsForDisplay(), UnorderedElementsAre("Boat", "Zoo", "sea"));
    EXPECT_EQ(a->iptcStringForType(IptcText::Headline), "");
    // The second photo has no headline, so there is nothing to transfer or clear.
    EXPECT_THAT(tool->changes.keys(), ElementsAre("a.jpg"));

    give(b, {{.keywords = {.add = {"Smith, John"}}}});
    transfer("Keywords", "People", false, false);
    TavTransferMetadataController::showTransferMetadataGuiForItems({b});
    // From list to list each entry is taken as it is. Joining and splitting would make two people
    // of this one.
    EXPECT_THAT(b->xmpPersonsArray(), ElementsAre("Smith, John"));

    transfer("Keywords", "Comment", false, true);
    TavTransferMetadataController::showTransferMetadataGuiForItems({a});
    // The three keywords are joined with commas into one text. Their order is left open.
    EXPECT_EQ(a->comment().split(", ").size(), 3);
    EXPECT_THAT(a->xmpMixedKeywordsForDisplay(), testing::IsEmpty());
}

TEST_F(MetadataPanels, TransfersAddToTheFilesCurrentValue)
{
    give(a, {{.texts = {{IptcText::Headline, "boat"}, {IptcText::Caption, "old"}}}});
    // The catalog still has the old caption, while the file is said to have a newer one.
    tool->inFiles = {{"a.jpg", {{.texts = {{IptcText::Caption, "written elsewhere"}}}}}};
    inNextDialog([](QWidget &dialog) {
        control<QComboBox>(dialog, "From").setCurrentText("Headline");
        control<QComboBox>(dialog, "To").setCurrentText("Caption");
        control<QCheckBox>(dialog, "Add to the contents of the second field").setChecked(true);
        control(dialog, "Transfer").click();
    });
    TavTransferMetadataController::showTransferMetadataGuiForItems({a});
    // The file is read again before the text is added, or the value from elsewhere would be lost.
    EXPECT_EQ(tool->changes["a.jpg"].texts[IptcText::Caption], "written elsewhere, boat");
}

TEST_F(MetadataPanels, DestroyingQuickEditWritesNothing)
{
    QWidget window;
    new QLineEdit(&window); // gets the focus when Quick Edit is destroyed
    window.resize(900, 600);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window, 30'000));
    TavQuickEditController::singleton().showItem(a, {880, 590}, &window, {a});
    control<StarRatingControl>(window, "Rating").setRating(5);
    // Deletes the panel with an unsaved rating, which moves the focus. Losing the focus normally
    // saves, but must not do so from a panel that is being destroyed.
    delete &control<QWidget>(window, "Quick edit");
    // Gives a write that was only queued the chance to show up.
    QCoreApplication::processEvents();
    EXPECT_TRUE(tool->changes.isEmpty());
}

TEST_F(MetadataPanels, QuickEditWritesItsChangesIntoTheSelection)
{
    // 3600 characters make the panel tall, which matters for its place in the window.
    const QString longCaption = QString("A day at the sea. ").repeated(200);
    give(a,
        {{.texts = {{IptcText::Caption, longCaption}}, .keywords = {.add = {"old", "both"}}, .rating = 2}});
    QWidget window;
    auto *elsewhere = new QLineEdit(&window);
    window.resize(900, 600);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    // Closing has no effect while the panel has the focus; otherwise the controls used after each
    // call wouldn't exist.
    const auto open = [&](const ItemList &selection) {
        TavQuickEditController::singleton().showItem(a, {880, 590}, &window, selection);
        control<StarRatingControl>(window, "Rating").setFocus(); // like after a click
        TavQuickEditController::singleton().closeQuickEdit(); // happens when the view loses the focus
    };
    open({a, b});
    control<StarRatingControl>(window, "Rating").setRating(5);
    QTest::keyClick(&control<StarRatingControl>(window, "Rating"), Qt::Key_Escape);
    EXPECT_EQ(findControl<StarRatingControl>(window, "Rating"), nullptr);

    open({a, b});
    // The panel was asked for 20 by 10 pixels from the lower right corner and has to be moved to
    // fit.
    EXPECT_TRUE(window.rect().contains(control<QWidget>(window, "Quick edit").geometry()));
    control<StarRatingControl>(window, "Rating").setRating(5);
    auto &keywords = control<VextalTokenField>(window, "Keywords");
    keywords.setTokens({"both", "new"});
    keywords.setFocus();
    // Keys go to whatever widget has the focus, which may be an editor inside the token field.
    QTest::keyClicks(QApplication::focusWidget(), "both\r"); // the other photo doesn't have this keyword
    elsewhere->setFocus();
    // The files are written in the background after the focus has left, so the test has to wait
    // for both.
    ASSERT_TRUE(QTest::qWaitFor([&] { return tool->changes.size() == 2; }, 60'000));
    const MetadataChange &written = tool->changes["b.jpg"];
    EXPECT_EQ(written.rating, 5);
    // The keyword typed again is added, although the photo on display already had it.
    EXPECT_THAT(written.keywords.add, ElementsAre("both", "new"));
    // The caption wasn't touched, so the long text of the first photo must not spread to the
    // second.
    EXPECT_TRUE(written.texts.isEmpty());
    EXPECT_EQ(a->rating(), 5);

    // The photo on display isn't in the selection this time, so its changes concern it alone. The
    // checks below find the caption in a and no text in b.
    open({b});
    auto &caption = control<KVTextField>(window, "Caption");
    caption.setPlainText("one\ntwo\nthree\nfour");
    // The field grows with its four lines, and the panel must still fit into the window afterward.
    EXPECT_TRUE(
        QTest::qWaitFor([&] { return caption.height() > 4 * caption.fontMetrics().height(); }, 30'000));
    EXPECT_TRUE(window.rect().contains(control<QWidget>(window, "Quick edit").geometry()));
    elsewhere->setFocus();
    const auto captionBegins = [&](const QString &text) {
        return QTest::qWaitFor(
            [&] { return a->iptcStringForType(IptcText::Caption).startsWith(text); }, 60'000);
    };
    ASSERT_TRUE(captionBegins("one"));
    EXPECT_TRUE(tool->changes["b.jpg"].texts.isEmpty());

    open({b});
    control<KVTextField>(window, "Caption").setPlainText("typed before the window closed");
    // Closing the window has to save an edit just as moving the focus does.
    window.close();
    EXPECT_TRUE(captionBegins("typed"));
}

TEST_F(MetadataPanels, QuickEditOffersToCopyKeywordsIfTheDiskHasGoneAway)
{
    AnsweredAlerts alerts;
    QWidget window;
    auto *elsewhere = new QLineEdit(&window);
    window.resize(900, 600);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    TavQuickEditController::singleton().showItem(a, {880, 590}, &window, {a});
    auto &keywords = control<VextalTokenField>(window, "Keywords");
    keywords.setTokens({"harbor", "storm"});
    keywords.setFocus();
    // The disk disappears after the edit but before the focus leaves, so the save that follows
    // can't succeed.
    disk.isMounted = false;
    elsewhere->setFocus();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !alerts.shown.isEmpty(); }, 30'000));
    // One keyword on each line, so that people can copy what wasn't saved.
    EXPECT_TRUE(alerts.shown.last().information.endsWith("harbor\nstorm"));
}

TEST_F(MetadataPanels, WhatQuickEditCannotSaveIsWrittenAtTheNextStartUnlessItHasChangedSince)
{
    AnsweredAlerts alerts;
    QWidget window;
    TavQuickEditController::singleton().showItem(a, {880, 590}, &window, {a, b, c});
    control<KVTextField>(window, "Caption").setPlainText("Storm");
    control<StarRatingControl>(window, "Rating").setRating(5);
    // From here on the edits can't be written to any of the three photos.
    disk.isMounted = false;
    {
        // Must exist while the notice of quitting is posted, so that the unsaved edits are left
        // for the next start.
        const EditedItems::LeftToNextStart ending;
        Notifications::center().post(Notify::Quitting);
    }
    disk.isMounted = true;
    // Messages from quitting don't count; only those of the next start are compared.
    alerts.shown.clear();
    // The caption of this photo has changed since the edit, so the newer text wins and an alert
    // has to give the unsaved one.
    give(b, {{.texts = {{IptcText::Caption, "Harbor"}}}});
    // These are already the values of the edit, so there is no conflict to report.
    give(c, {{.texts = {{IptcText::Caption, "Storm"}}, .rating = 5}}); // it had been written before the end
    startAgain();
    EXPECT_EQ(a->rating(), 5);
    EXPECT_EQ(a->iptcStringForType(IptcText::Caption), "Storm");
    EXPECT_EQ(b->iptcStringForType(IptcText::Caption), "Harbor");
    ASSERT_EQ(alerts.shown.size(), 1);
    EXPECT_TRUE(alerts.shown.first().message.startsWith("'b.jpg'"));
    EXPECT_EQ(alerts.shown.first().information, "Storm");
}

TEST_F(MetadataPanels, QuickEditTakesKeysOnlyAfterAClickInIt)
{
    QWidget window;
    auto *view = new QLineEdit(&window);
    window.resize(900, 600);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto open = [&] {
        view->setFocus();
        TavQuickEditController::singleton().showItem(a, {100, 100}, &window, {a});
        return &control<QWidget>(window, "Quick edit");
    };
    open();
    // Without a click the focus stays in the view, so the digit is typed there and the panel
    // closes.
    QTest::keyClicks(QApplication::focusWidget(), "1");
    EXPECT_EQ(view->text(), "1");
    EXPECT_EQ(findControl<QWidget>(window, "Quick edit"), nullptr);

    QEvent leave(QEvent::Leave);
    // The panel is opened as the argument is evaluated. Without a click in it, it closes as soon
    // as the mouse leaves.
    QApplication::sendEvent(open(), &leave);
    EXPECT_EQ(findControl<QWidget>(window, "Quick edit"), nullptr);

    QWidget *panel = open();
    // After a click the panel stays when the mouse leaves, and the digit below becomes a rating
    // instead of text in the view.
    QTest::mouseClick(panel, Qt::LeftButton, {}, {5, 5});
    QApplication::sendEvent(panel, &leave);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_3);
    view->setFocus();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !tool->changes.isEmpty(); }, 60'000));
    EXPECT_EQ(tool->changes["a.jpg"].rating, 3);
}

TEST_F(MetadataPanels, PresetsAreEditedInTheirFiles)
{
    VXXMPPresetsEngine &engine = VXXMPPresetsEngine::singleton();
    // The panel has no field for the second tag, which must survive all edits.
    ASSERT_EQ(
        engine.addPreset("<XMPPreset>\n<xmpCity>Kiel</xmpCity>\n<xmpNew>1</xmpNew>\n</XMPPreset>", "Home"),
        0);
    VXXMPPresetsEditorGUI editor;
    editor.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor));
    auto &city = control<QLineEdit>(editor, "City");
    EXPECT_EQ(city.text(), "Kiel");
    type(city, "Bonn");
    QTest::keyClick(&city, Qt::Key_Return);
    type(control<QLineEdit>(editor, "Country"), "Germany");
    control(editor, "Add a preset").click(); // ends the edit
    // Only the line of the changed value is replaced, and the new value goes in front of the
    // closing tag. The unknown tag stays where it was.
    EXPECT_EQ(engine.copyPresetByName("Home"),
        "<XMPPreset>\n<xmpCity>Bonn</xmpCity>\n<xmpNew>1</xmpNew>\n<xmpCountry>Germany</xmpCountry>\n</"
        "XMPPreset>");
    EXPECT_THAT(engine.presets(), ElementsAre("Home", "New preset"));
    // The added preset is now the selected one, so the field no longer shows the city of the
    // first.
    EXPECT_EQ(control<QLineEdit>(editor, "City").text(), "");

    QListWidget &list = control<QListWidget>(editor, "XMP presets");
    list.item(1)->setText("Away");
    // The new name sorts before Home, and the selection has to move along with the renamed entry.
    EXPECT_THAT(engine.presets(), ElementsAre("Away", "Home"));
    EXPECT_EQ(list.currentItem()->text(), "Away");
}

TEST_F(MetadataPanels, AnXmpFileBecomesAPresetInTheMenu)
{
    const QString path = disk.path("Ann & Bo.xmp");
    writeFile(path,
        "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>"
        "<rdf:Description rdf:about='' xmlns:photoshop='http://ns.adobe.com/photoshop/1.0/' "
        "photoshop:City='&lt;Köln&gt; &amp; %d'/></rdf:RDF></x:xmpmeta>");
    // The file's name without its ending becomes the name of the preset, ampersand included.
    VXXMPPresetsEditorGUI().importXMPFilePreset(path);
    EXPECT_THAT(VXXMPPresetsEngine::singleton().presets(), ElementsAre("Ann & Bo"));

    const ItemCommandRows rows{editorCommands()};
    const ItemCommand *apply = itemCommandNamed("xmpPresetSelected");
    // Presets count from tag 1. The state for tag 0 comes first, because the presets are read
    // then.
    EXPECT_TRUE(apply->state({{a, b}, {}, 0}).enabled);
    EXPECT_EQ(apply->state({{a, b}, {}, 1}).title, "Ann & Bo");
    apply->run({{a, b}, {}, 1});
    EXPECT_THAT(tool->changes.keys(), ElementsAre("a.jpg", "b.jpg"));
    // The entities of the XML are resolved once, and the percent sign isn't treated as a format.
    const QMap<int, QString> texts = {{IptcText::City, "<Köln> & %d"}};
    EXPECT_EQ(tool->changes["b.jpg"].texts, texts);
}

TEST_F(MetadataPanels, CommandsSkipSelectedFilesThatCannotHoldTheValue)
{
    ASSERT_EQ(VXXMPPresetsEngine::singleton().addPreset("<xmpCity>Kiel</xmpCity>", "Home"), 0);
    const ItemCommandRows rows{editorCommands()};
    const AnsweredAlerts alerts;
    // Pairs each command with the code that fills in its dialog. The first one opens none, so its
    // function is empty and is tested before use.
    const std::pair<const char *, std::function<void(QWidget &)>> commands[] = {
        {"xmpPresetSelected", {}},
        {"openEXIFEditor",
            [](QWidget &dialog) {
                type(control<QLineEdit>(dialog, "Artist"), "Ann");
                QTest::keyClick(&control<QLineEdit>(dialog, "Artist"), Qt::Key_Return);
            }},
        {"openTavMoveMetadataController",
            [](QWidget &dialog) {
                control<QComboBox>(dialog, "From").setCurrentText("Name");
                control<QComboBox>(dialog, "To").setCurrentText("Caption");
                control(dialog, "Transfer").click();
            }},
    };
    for (const auto &[name, fill] : commands) {
        const ItemCommand *command = itemCommandNamed(name);
        const ItemRequest request{{a, disk.at("a.xmp")}, {}, 1};
        ASSERT_TRUE(command->state({request.items, {}, 0}).enabled) << name; // the menu reads the presets now
        if (fill)
            inNextDialog(fill);
        command->run(request);
        EXPECT_THAT(tool->changes.keys(), ElementsAre("a.jpg")) << name;
        EXPECT_THAT(alerts.shown, testing::IsEmpty()) << name;
        // The next command would otherwise find the file name of this one and pass without
        // writing.
        tool->changes.clear();
    }
}

TEST_F(MetadataPanels, AnnotationNamesKeepTheirOrderAndFit)
{
    VXAnnoationsListEditor editor;
    editor.showGUI();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&editor));
    const auto add = [&](const QString &name) {
        control(editor, "Add an entry").click();
        // The list creates a text field for the new entry, and the last child is the newest one.
        auto *line = editor.findChild<QListWidget *>()->findChildren<QLineEdit *>().last();
        line->setText(name);
        QTest::keyClick(line, Qt::Key_Return);
        // The list deletes its finished editor from the event loop, which has to run before the
        // next entry looks for the last one.
        QTest::qWait(50);
    };
    for (const char *name : {"Client", "a=b", "client", "<x", "Größe"})
        add(name);
    // Three names are refused: one contains an equals sign, one an angle bracket, and one differs
    // from the first only in case.
    const QStringList fitting = {"Client", "Größe"};
    EXPECT_TRUE(QTest::qWaitFor([&] { return library.database->annoationsFieldNames() == fitting; }));
    // Refers to the second name. It moves up with that name and becomes CUST-1, and it is emptied
    // when the name is removed.
    Prefs::iconAnnotation(2).set("CUST-2");
    control(editor, "Move the selected entry up").click();
    EXPECT_EQ(library.database->annoationsFieldNames(), QStringList({"Größe", "Client"}));
    EXPECT_EQ(Prefs::iconAnnotation(2).get(), "CUST-1");
    control(editor, "Remove the selected entry").click();
    EXPECT_EQ(Prefs::iconAnnotation(2).get(), "");

    // The names change behind the open editor. Adding an entry must keep the one from elsewhere
    // and not write back the editor's older list.
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Client", "Theirs"}), 0);
    add("Ours");
    EXPECT_EQ(library.database->annoationsFieldNames(), QStringList({"Client", "Theirs", "Ours"}));
}
