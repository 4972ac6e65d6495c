/*
 * Exercises the inspector as a real, active window: tests select items, announce changes or press
 * keys, and then read the rows that come to be shown. Filling is delayed and merged, so a test has
 * to let the event loop run before it looks; a counter in the view style callback tells how often
 * the inspector was filled. Totals, folder counts and decoded pictures come later still and are
 * awaited with a time limit. The tests at ValueField use that widget alone, without a library, to
 * check its layout, speed and copied text.
 */
#include "inspector/inspector.h"

#include "catalog/fixtures/standins.h"
#include "catalog/storage/announce.h"
#include "controls/widgets/sectionview.h"
#include "controls/widgets/valuefield.h"
#include "core/base/bulkchange.h"
#include "core/base/runloop.h"
#include "core/formats/jpegdata.h"
#include "core/preferences/preferences.h"
#include "inspector/fixtures/inspectedlibrary.h"
#include "inspector/previewview.h"
#include "inspector/rowview.h"

#include <QAccessible>
#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QComboBox>
#include <QDir>
#include <QMenu>
#include <QPushButton>
#include <QScopeGuard>
#include <QScrollBar>
#include <QTest>
#include <QTextBlock>
#include <QToolButton>
#include <ctime>
#include <gmock/gmock.h>

using namespace testing;

namespace {
class Inspector : public InspectedLibrary {
protected:
    // The window has to be active before a test starts, because the keyboard and focus tests would
    // otherwise find no focus widget.
    Inspector()
    {
        // Called once whenever an item is shown.
        inspector.setViewStyleSource([this] {
            ++displays;
            return VXViewStyle::List;
        });
        inspector.resize(400, 500);
        inspector.show();
        inspector.activateWindow();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&inspector));
    }

    // Waits until all delayed calls have run.
    static void settle()
    {
        bool done = false;
        // Calls that were already due run before this one, so the flag marks the end of the queue.
        // Work that takes longer, such as counting or decoding, is not covered and needs a wait of
        // its own.
        RunLoop::after(0.002, qApp, [&] { done = true; });
        while (!done)
            RunLoop::runFor(0.001);
    }
    void select(const ItemList &items)
    {
        // A new selection is only noted here; the rows change while settle() runs.
        inspector.newSelection(items);
        settle();
    }
    int displaysAfter(const std::function<void()> &change)
    {
        // The count starts again from zero, so that fillings from the preparation of a test are
        // left out.
        displays = 0;
        change();
        settle();
        return displays;
    }

    // Finds a row by the accessible name of its field or by its title. Null means either that
    // there is no such row or that its field is another kind of widget, so the type has to be
    // named for anything but text.
    template <class Widget = QTextEdit>
    Widget *field(const QString &name) const
    {
        for (const RowView *row : inspector.findChildren<RowView *>()) {
            if (row->field()->accessibleName() == name || row->row().text == name)
                return dynamic_cast<Widget *>(row->field());
        }
        return nullptr;
    }
    std::string text(const QString &name) const
    {
        // A missing row gives a text instead of a null access, so that a failed comparison says
        // what was wrong.
        return field(name) ? field(name)->toPlainText().toStdString() : "no such row";
    }
    bool comesToShow(const QString &name, const std::string &start) const
    {
        // Returns as soon as the text begins as wanted and gives up after 30 seconds. Only the
        // beginning is compared, which leaves the rest of the text open.
        return QTest::qWaitFor([&] { return text(name).starts_with(start); }, 30'000);
    }
    KVSectionView *section(const QString &id) const
    {
        for (KVSectionView *view : inspector.findChildren<KVSectionView *>()) {
            if (view->autoSaveName() == id)
                return view;
        }
        return nullptr;
    }

    // Declared before the inspector and so destroyed after it, since the inspector's callback
    // writes to this counter.
    int displays = 0;
    VXInspector inspector;
};
}

TEST_F(Inspector, FollowsTheSelection)
{
    select({at("big/a.txt")});
    EXPECT_EQ(text("In catalog"), "Disk › big › a.txt");
    // The list is a new object but names the same item, so nothing needs to be filled again.
    EXPECT_EQ(displaysAfter([&] { inspector.newSelection({at("big/a.txt")}); }), 0);

    select({at("big/a.txt"), at("photo.jpg")});
    EXPECT_EQ(text("Selection"), "2 items");
    EXPECT_EQ(text("Size"), "120 bytes");

    // Only one of the two items gets a label, so they no longer agree and the box has to stay
    // empty.
    ASSERT_EQ(at("photo.jpg")->setLabelIndex(2), 0);
    select({at("big/a.txt"), at("photo.jpg")});
    EXPECT_EQ(field<QComboBox>("Label")->currentText(), "") << "not the label of one of them";

    select({});
    EXPECT_TRUE(inspector.findChildren<KVSectionView *>().isEmpty());
    EXPECT_EQ(inspector.accessibleDescription(), "Click a file, folder or catalog to see its details.");
}

TEST_F(Inspector, AddsUpALargeSelectionInTheBackground)
{
    // The first selection would add up to 5000 * 100 = 500,000 bytes and is replaced while that
    // may still be going on. The second has 3000 * 3 = 9000 bytes, so a "9" in front shows that no
    // late result of the first has got through.
    select(ItemList(5000, at("photo.jpg")));
    select(ItemList(3000, at("big/inner/b.txt")));
    EXPECT_TRUE(comesToShow("Size", "9")) << text("Size");
}

TEST_F(Inspector, IsFilledOnceForAnyNumberOfChanges)
{
    // Two selections and 100 announcements ask for 102 fillings, but only the last state is worth
    // showing.
    const auto changeMuch = [&] {
        inspector.newSelection({at("song.mp3")});
        inspector.newSelection({at("photo.jpg")});
        for (int i = 0; i < 100; ++i)
            announce(Notify::MetadataChanged, at("photo.jpg")->token());
    };
    EXPECT_EQ(displaysAfter(changeMuch), 1);
    EXPECT_EQ(text("Caption"), "In the harbour");
}

TEST_F(Inspector, IgnoresChangesThatCannotAffectItsItem)
{
    using namespace Notify;
    // These are the three distances that matter: the item shown, the folder around it and an item
    // in another catalog.
    const pmrToken shown = at("big/a.txt")->token(), parent = at("big")->token();
    const pmrToken elsewhere = itemAt(library.add("Other", {{"x"}}), "x")->token();
    select({at("big/a.txt")});
    for (const auto &name :
        {ItemRenamed, ItemMoved, LabelChanged, KeywordsChanged, CommentChanged, CatalogDataChanged,
            CatalogTextChanged, MetadataChanged, RatingChanged, CatalogUpdated, CatalogReconnected}) {
        EXPECT_EQ(displaysAfter([&] { announce(name, shown); }), 1) << name.text;
        // A change announced for the whole catalog may concern the item in it, so it counts like
        // one to the item itself.
        EXPECT_EQ(displaysAfter([&] { announce(name, disk->token()); }), 1) << name.text;
        EXPECT_EQ(displaysAfter([&] { announce(name, elsewhere); }), 0) << name.text;
    }
    // A folder's rating says nothing about its files, but its name is part of their path, so the
    // same folder must be ignored here and heeded below.
    EXPECT_EQ(displaysAfter([&] { announce(RatingChanged, parent); }), 0);
    storeField(at("big"), ItemField::Name, "huge");
    displaysAfter([&] { announce(ItemRenamed, parent); });
    EXPECT_EQ(text("In catalog"), "Disk › huge › a.txt");

    // Names of labels and custom fields are preferences that appear in the rows, so changing them
    // fills the inspector without any change to the item.
    EXPECT_EQ(displaysAfter([&] { prefer("label3", "Later"); }), 1);
    EXPECT_EQ(displaysAfter([&] { prefer("customField1", "Owner"); }), 1);
    // Once loading is announced, no section may remain that still refers to an item of the old
    // database.
    displaysAfter([] { Notifications::center().post(DatabaseWillLoad); });
    EXPECT_TRUE(inspector.sections().isEmpty());
}

TEST_F(Inspector, CatchesUpAfterABulkChangeAndAfterHiding)
{
    // The optional lets the test end the bulk change at a chosen moment: reset() destroys it, and
    // the selection held back until then is shown once.
    std::optional<BulkChange> bulk(std::in_place, true);
    EXPECT_EQ(displaysAfter([&] { inspector.newSelection({at("song.mp3")}); }), 0);
    EXPECT_EQ(displaysAfter([&] { bulk.reset(); }), 1);
    inspector.hide();
    EXPECT_EQ(displaysAfter([&] { inspector.newSelection({at("photo.jpg")}); }), 0);
    EXPECT_EQ(displaysAfter([&] { inspector.show(); }), 1);
}

TEST_F(Inspector, CountsAFolderAndKeepsTheCountUpToDate)
{
    select({at("big")});
    // Counting includes subfolders: a.txt, inner/b.txt and inner/c.txt are three files, and inner
    // is the one folder.
    EXPECT_TRUE(comesToShow("Contents", "Files 3, Folders 1")) << text("Contents");
    // The file is added before the announcement, so that the new count finds it.
    addFile(CatalogList::singleton().find(disk->itemID()), "big/inner", "new.txt", 1);
    announce(Notify::ItemAdded, at("big/inner/new.txt")->token());
    EXPECT_TRUE(comesToShow("Contents", "Files 4, Folders 1")) << text("Contents");

    select({at("small")});
    // Right after the switch, the count of the former folder must not be left standing while the
    // new one is still being worked out.
    EXPECT_THAT(text("Contents"), Not(HasSubstr("4")));
    EXPECT_TRUE(comesToShow("Contents", "Files 1, Folders 0")) << text("Contents");
}

TEST_F(Inspector, ThePreviewHasItsSizeBeforeItIsDecoded)
{
    PreviewView preview;
    preview.setPicture(at("photo.jpg")->photoThumbnailData());
    EXPECT_TRUE(preview.image().isNull());
    // In proportion, a picture of 600 x 400 would need only about 200 at this width, yet 300 is
    // reserved. At 900 the picture is not enlarged and takes its own 400 and 8 more.
    EXPECT_EQ(preview.heightForWidth(300), 300) << "as high as for an upright photo";
    EXPECT_EQ(preview.heightForWidth(900), 400 + 8);
    EXPECT_EQ(preview.toolTip(), "600 x 400");
    ASSERT_TRUE(QTest::qWaitFor([&] { return !preview.image().isNull(); }, 30'000));
    // JPEG does not keep colours exactly, so a nearly full red is enough.
    EXPECT_GT(preview.image().pixelColor(9, 9).red(), 240);

    // The size of a drawing is known only after drawing it, which can take forever.
    for (const char *refused :
        {"no picture", "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"/>"}) {
        preview.setPicture(refused);
        EXPECT_EQ(preview.heightForWidth(300), 0) << refused;
    }
}

TEST_F(Inspector, ThePreviewReturnsWithTheDatabaseFolder)
{
    const QString folder = library.path(), away = folder + " away";
    // With the folder moved away, the thumbnail cannot be read although the item can still be
    // selected. After the folder is back, nothing is selected or announced again, so the inspector
    // has to notice it by itself.
    ASSERT_TRUE(QDir().rename(folder, away));
    select({at("photo.jpg")});
    EXPECT_FALSE(field<PreviewView>("Preview"));
    ASSERT_TRUE(QDir().rename(away, folder));
    EXPECT_TRUE(QTest::qWaitFor([&] { return field<PreviewView>("Preview"); }, 30'000));
}

TEST_F(Inspector, ThePinOnAPreviewIsNotCutOffAndHidesNoTinyPicture)
{
    // The sizes cover a tiny picture, a narrow one, a flat one and an ordinary one, since each
    // leaves the pin a different amount of room.
    for (const QSize size : {QSize(8, 8), QSize(16, 200), QSize(600, 10), QSize(600, 400)}) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        PreviewView preview;
        preview.setPicture(jpegData(picture, 50));
        preview.setHasGeotag(true);
        preview.resize(300, preview.heightForWidth(300));
        preview.show();
        const QRect pin = preview.findChild<QWidget *>()->geometry();
        EXPECT_TRUE(preview.rect().contains(pin)) << size.width();
        // The middle is at 150, so a centred picture 16 pixels wide would end at 158, and a pin
        // beyond that covers none of it.
        EXPECT_GT(pin.left(), 150 + 8) << size.width();
    }
}

TEST_F(Inspector, ClosedSectionsStayClosed)
{
    // Setting the value through prefer() also has the key removed at the end, whatever the clicks
    // below leave in it.
    prefer(SectionID::Preview, true);
    select({at("photo.jpg")});
    QTest::mouseClick(section(SectionID::Preview)->header(), Qt::LeftButton);
    const int header = section(SectionID::Preview)->header()->height();
    EXPECT_GE(header, 27);
    EXPECT_EQ(section(SectionID::File)->y(), header);
    EXPECT_FALSE(field<PreviewView>("Preview")->isVisible());
    // bottom() of a QRect is the last row inside it, hence the 1; the other 2 are the space below
    // the last section.
    EXPECT_EQ(inspector.widget()->height(), section(SectionID::CatalogExcerpt)->geometry().bottom() + 1 + 2);

    // Another item has different sections, so coming back shows whether the closed state outlives
    // them.
    select({at("big")});
    select({at("photo.jpg")});
    EXPECT_EQ(section(SectionID::File)->y(), header);
    QTest::keyClick(section(SectionID::Preview)->header(), Qt::Key_Right);
    EXPECT_GT(section(SectionID::File)->y(), 200);
}

TEST_F(Inspector, NothingIsCutOffAtAnyWidth)
{
    const ItemRef photo = at("photo.jpg");
    // 200 wide letters without a space leave no place for an ordinary line break.
    storeField(photo, ItemField::Name, QByteArray(200, 'W'));
    select({photo});
    // The width shrinks and then grows again, so that heights kept from an earlier width would
    // show.
    for (const int width : {900, 200, 330}) {
        inspector.resize(width, 500);
        settle();
        // Equal widths mean that nothing has to be scrolled sideways.
        EXPECT_EQ(inspector.widget()->width(), inspector.viewport()->width());
        for (const QTextEdit *value : inspector.findChildren<QTextEdit *>()) {
            const QSizeF needed = value->document()->size();
            EXPECT_LE(needed.width(), value->width()) << width << qPrintable(value->accessibleName());
            EXPECT_LE(needed.height(), value->height()) << width << qPrintable(value->accessibleName());
            EXPECT_TRUE(value->parentWidget()->rect().contains(value->geometry()));
        }
    }
}

TEST_F(Inspector, AChangeKeepsFocusSelectedTextAndScrollPosition)
{
    select({at("photo.jpg")});
    QTextEdit *caption = field("Caption");
    // Focus by Tab selects the whole text, which gives the test a selection to look for
    // afterwards.
    caption->setFocus(Qt::TabFocusReason);
    inspector.verticalScrollBar()->setValue(150);
    // The new row changes the layout while the caption is in use. The pointer to its field is
    // compared below, so the widget itself has to be kept and not replaced by an equal one.
    storeField(at("photo.jpg"), ItemField::Comment, "A new row", ItemFlag::HasComment);
    displaysAfter([&] { announce(Notify::CommentChanged, at("photo.jpg")->token()); });
    EXPECT_EQ(text("Comment"), "A new row");
    EXPECT_EQ(QApplication::focusWidget(), caption);
    EXPECT_EQ(caption->textCursor().selectedText(), "In the harbour");
    EXPECT_EQ(inspector.verticalScrollBar()->value(), 150);
}

TEST_F(Inspector, PlaysTheStoredPreviewOfASong)
{
    select({at("song.mp3")});
    EXPECT_TRUE(inspector.canPlayPause());
    select({at("sound.wav")});
    EXPECT_FALSE(inspector.canPlayPause());
    inspector.playKeyPressed(); // must do nothing
}

TEST_F(Inspector, TabVisitsEverythingFromTopToBottomAndEachHasAName)
{
    select({at("song.mp3")}); // reuses some of the widgets
    select({at("photo.jpg")});
    inspector.setFocus();
    QStringList copied;
    // Starts above the first possible position 0. As each stop has to lie strictly below the one
    // before, a cycle that misses the inspector fails instead of looping for ever.
    int top = -1, visited = 0;
    for (QTest::keyClick(&inspector, Qt::Key_Tab); !inspector.hasFocus(); ++visited) {
        QWidget *focus = QApplication::focusWidget();
        const int y = focus->mapTo(inspector.widget(), QPoint()).y();
        ASSERT_GT(y, top);
        top = y;
        EXPECT_FALSE(focus->visibleRegion().isEmpty()) << qPrintable(focus->accessibleName());
        EXPECT_FALSE(QAccessible::queryAccessibleInterface(focus)->text(QAccessible::Name).isEmpty());
        QTest::keyClick(focus, Qt::Key_C, Qt::ControlModifier);
        copied << QApplication::clipboard()->text();
        QTest::keyClick(focus, Qt::Key_Tab);
    }
    const qsizetype picturesAndHeadings = 2;
    const auto gears = std::ranges::count_if(inspector.findChildren<KVSectionView *>(),
        [](const KVSectionView *section) { return section->headerToolsButton()->isVisible(); });
    // Tab stops at each section header, each visible tools button and each row, except for the two
    // rows that take no focus.
    EXPECT_EQ(visited, inspector.sections().size() + gears + inspector.rows().size() - picturesAndHeadings);
    EXPECT_THAT(copied, IsSupersetOf({"Model <b>1</b>", "Boat, early morning, sea"}));
}

TEST_F(Inspector, ScrollsToTheFieldThatTabReachesFromOutside)
{
    select({at("photo.jpg")});
    QWidget *last = inspector.rows().last()->field();
    // The check is meaningful only if the last row starts out of view.
    ASSERT_TRUE(last->visibleRegion().isEmpty());
    Notifications::center().post(Notify::TabKeyHit); // is posted before the focus moves
    last->setFocus(Qt::BacktabFocusReason);
    settle();
    EXPECT_FALSE(last->visibleRegion().isEmpty());
}

TEST(ValueField, LongTextsWithoutSpacesAreFast)
{
    // Processor time is measured, so waiting does not count. Asking for the height forces the
    // layout, which is the costly part.
    const auto timeFor = [](const QString &text) {
        ValueField field;
        const std::clock_t start = std::clock();
        field.setValue(text);
        EXPECT_GT(field.heightForWidth(300), 10'000);
        return double(std::clock() - start);
    };
    constexpr int words = 60'000;
    timeFor(QString("words ").repeated(words)); // loads the fonts
    // Both texts repeat 60,000 times and are compared with each other, so the speed of the machine
    // cancels out.
    EXPECT_LT(timeFor(QString("nowords").repeated(words)), 10 * timeFor(QString("words ").repeated(words)));
}

TEST(ValueField, LinesBreakBetweenWords)
{
    ValueField size, keyword;
    size.setValue("270.55 GB (270,553,174,016 bytes)");
    keyword.setTokens({"Museum of Modern and Contemporary Art"});
    for (ValueField *field : {&size, &keyword}) {
        // This width ends in the middle of "bytes", where a break at any letter would be tempting;
        // the extra 20 leaves room for margins.
        const int width = field->fontMetrics().horizontalAdvance("(270,553,174,016 byt") + 20;
        field->resize(width, field->heightForWidth(width));
        field->show();
        const QTextBlock text = field->document()->firstBlock();
        ASSERT_GT(text.layout()->lineCount(), 1);
        // The first line is skipped because no character stands before it. Every other line must
        // follow a space.
        for (int i = 1; i < text.layout()->lineCount(); ++i)
            EXPECT_TRUE(text.text()[text.layout()->lineAt(i).textStart() - 1].isSpace()) << i;
    }
}

TEST(ValueField, ThousandsOfKeywordsAreFast)
{
    const auto timeFor = [](int keywords) {
        ValueField field;
        const std::clock_t start = std::clock();
        // The text ends with a separator, so the split gives one more, empty entry: 1001 for 1000
        // keywords.
        field.setTokens(QString("keyword\n").repeated(keywords).split('\n'));
        field.resize(300, field.heightForWidth(300));
        // Painting is timed too, but only for the top 900 pixels, as much as a window might show.
        field.grab({0, 0, 300, 900});
        return double(std::clock() - start);
    };
    constexpr int few = 1000;
    timeFor(few); // loads the fonts
    // If each keyword took as long as all before it, ten times as many would take a hundred times as long.
    EXPECT_LT(timeFor(10 * few), 40 * timeFor(few));
}

TEST(ValueField, OnlyTheValueIsCopied)
{
    const auto copied = [](ValueField &field) {
        field.selectAll();
        field.copy();
        return QApplication::clipboard()->text().toStdString();
    };
    ValueField text, tokens;
    // The angle brackets must come back as typed, which they would not if the value were taken for
    // markup.
    text.setValue("IMG_0001 <i>(12 bytes)");
    EXPECT_EQ(copied(text), "IMG_0001 <i>(12 bytes)");
    tokens.setTokens({"Places|New York", "sea"});
    EXPECT_EQ(copied(tokens), "Places|New York, sea");
    text.setValue("/films/القاهرة/فيلم.mov");
    EXPECT_EQ(copied(text), "/films/القاهرة/فيلم.mov");
}

TEST(ValueField, ArabicFoldersComeBeforeTheirFiles)
{
    ValueField field;
    field.resize(600, 100);
    field.show();
    // The two letters searched for occur in only one name each: the first in the folder, the
    // second in the file.
    const auto placeOf = [&](QChar letter) {
        QTextCursor cursor(field.document());
        cursor.setPosition(int(field.toPlainText().indexOf(letter)));
        return field.cursorRect(cursor).x();
    };
    // By the usual rules for mixed directions, two Arabic names joined by a slash run from right
    // to left, which would put the file before its folder. The second path has no Latin folder in
    // front that could set the direction.
    for (const QString &path : {u"/films/القاهرة/فيلم.mov"_qs, u"/القاهرة/فيلم.mov"_qs}) {
        field.setValue(path);
        EXPECT_LT(placeOf(u'ق'), placeOf(u'ف'));
    }
}

TEST_F(Inspector, TheDatabaseFolderHasSwitchesAndAStatus)
{
    prefer("shwFldersInCats", true);
    select({VextalItem::itemWithCatalogFolder(0)});
    auto *box = field<QCheckBox>("Show folders inside catalogs");
    // The switch is tried both ways: a key press has to reach the preference, and a changed
    // preference has to reach the box.
    QTest::keyClick(box, Qt::Key_Space);
    EXPECT_FALSE(VXPrefsManager::singleton().prefGetBOOL("shwFldersInCats", true));
    prefer("shwFldersInCats", true);
    EXPECT_TRUE(box->isChecked());

    Notifications::center().post(Notify::SyncStatus, QString("Looking"));
    // Read without settling, so the status text has to change while the notification is being
    // posted.
    EXPECT_EQ(text("Status"), "Looking");

    // Everything is saved before memory is freed. Afterwards nothing is left in memory, so the
    // button disappears as well.
    EXPECT_EQ(lsSaveAll(false), 0);
    displaysAfter([&] { field<QPushButton>("Free memory")->click(); });
    EXPECT_EQ(text("In memory"), "0");
    EXPECT_FALSE(field<QPushButton>("Free memory"));
}

TEST_F(Inspector, TheMenuOfAFileDecidesWhetherRenamingAffectsTheDisk)
{
    const Installed<MediumAt> medium("/media/Disk");
    prefer("RenameRealFile", false);
    select({at("song.mp3")});
    // The menu is fetched once and used again after the inspector was refilled, so the section has
    // to keep the same menu.
    const QMenu *menu = section(SectionID::File)->headerToolsButton()->menu();
    for (const bool on : {true, false}) {
        displaysAfter([&] { menu->actions().first()->trigger(); });
        EXPECT_EQ(VXPrefsManager::singleton().prefGetBOOL("RenameRealFile"), on);
        EXPECT_EQ(menu->actions().first()->isChecked(), on);
    }
}

TEST_F(Inspector, IconsCanBeCopiedPastedAndRestored)
{
    // An action that is not found is passed over silently; the checks after each call would then
    // fail.
    const auto choose = [&](const QString &id, const QString &title) {
        for (QAction *action : section(id)->headerToolsButton()->menu()->actions()) {
            if (action->text() == title)
                action->trigger();
        }
        settle();
    };
    QImage green(64, 64, QImage::Format_RGB32);
    green.fill(Qt::green);
    for (const ItemRef &item : {disk, library.addFolder("Shelf")}) {
        select({item});
        const QString id = inspector.sections().first().id;
        QApplication::clipboard()->setImage(green);
        choose(id, "Paste icon");
        // Emptied first, so that the green picture can only have come from the item's icon.
        QApplication::clipboard()->clear();
        choose(id, "Copy icon");
        EXPECT_EQ(QApplication::clipboard()->image().pixelColor(1, 1), Qt::green);
        choose(id, "Restore icon");
        EXPECT_TRUE(item->customIcon().isNull());
    }
}
