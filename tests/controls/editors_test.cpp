/*
 * Puts one editor at a time into an active window, sends it keys, clicks and drops, and checks the
 * value it ends with and how often its callback reported a change. Values set by code are expected
 * to go unreported. Keys are sent to the window, so the focus or an open popup decides who gets
 * them. The clipboard, the preferences and the default locale are shared by the tests of the
 * process.
 */
#include "catalog/records/catalogprefs.h"
#include "controls/drops.h"
#include "controls/editors/datepicker.h"
#include "controls/editors/labelbutton.h"
#include "controls/editors/starrating.h"
#include "controls/editors/textfield.h"
#include "controls/editors/tokenfield.h"
#include "controls/editors/vocabularypopup.h"

#include <QApplication>
#include <QClipboard>
#include <QMenu>
#include <QTest>
#include <QVBoxLayout>
#include <ctime>
#include <gtest/gtest.h>

namespace {
// A window in which the editor has the focus. Keys go where the desktop would send them.
class Editors : public testing::Test {
protected:
    // The layout hands the editor to the window, which deletes it. The extra line edit gives Tab a
    // place to go, so that the editor can lose the focus. Call this once per test, since a widget
    // takes a single layout.
    template <typename Editor>
    Editor *shown(Editor *editor)
    {
        auto *layout = new QVBoxLayout(&window);
        layout->addWidget(editor);
        layout->addWidget(new QLineEdit);
        layout->addStretch();
        window.resize(260, 400);
        window.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&window));
        editor->setFocus();
        return editor;
    }

    void press(Qt::Key key) { QTest::keyClick(window.windowHandle(), key, {}, 1); }
    // One byte is one key, so the text has to be ASCII: \r is Return, \t is Tab and \b is
    // Backspace. Events still in the queue are handled before the caller looks at the result.
    void type(const QByteArray &keys)
    {
        for (const char key : keys)
            QTest::keyClick(window.windowHandle(), key, {}, 1);
        QCoreApplication::processEvents();
    }

    int changes = 0;
    const std::function<void()> count = [this] { ++changes; };
    // Declared last and so destroyed first: the editors are gone before count and changes, which
    // their callbacks use.
    QWidget window;
};

QStringList seaWords(const QString &typed)
{
    return typed.startsWith("se") ? QStringList{"Sea", "North Sea"} : QStringList();
}
}

TEST_F(Editors, TextIsReportedOnceAndOnlyIfChanged)
{
    auto *field = shown(new KVTextField);
    field->edited = count;
    field->setStringValue("old");
    type("\rx");
    EXPECT_TRUE(field->contentHasChanged());
    press(Qt::Key_Escape);
    EXPECT_FALSE(field->contentHasChanged());
    EXPECT_EQ(changes, 0);
    // Return reports the new text. Tab then leaves a field that hasn't changed since, so the count
    // stays at 1.
    type("new\r\t");
    EXPECT_EQ(field->stringValue(), "new");
    EXPECT_EQ(changes, 1);

    field->setStringValue("old");
    QMimeData text;
    text.setText("two\nlines");
    // A scroll area gets its drops through the viewport. The dropped text replaces the old one and
    // is reported at once, and its line break becomes a blank until returns are allowed.
    EXPECT_TRUE(dropData(field->viewport(), text));
    EXPECT_EQ(field->stringValue(), "two lines");
    EXPECT_TRUE(field->contentHasChanged());
    EXPECT_EQ(changes, 2);
    field->setAllowReturnsInText(true);
    EXPECT_TRUE(dropData(field->viewport(), text));
    EXPECT_EQ(field->stringValue(), "two\nlines");
}

TEST_F(Editors, TheCaretStaysInPlaceWhenTheTextChangesElsewhere)
{
    auto *field = shown(new KVTextField);
    const struct {
        QString before, now;
        int caret;
        QString typed;
    } cases[] = {
        {"Harbor", "Harbor in Lisbon", 6, "Harbor in Lisbon!"},
        {"", "Lisbon", 0, "Lisbon!"},
        {"Harbor", "Harbor in Lisbon", 3, "Har!bor in Lisbon"},
        {"Harbor", "Old harbor", 3, "Old har!bor"},
        {"Harbor", "Lisbon", 3, "Lisbon!"},
        {"Harbor", "Lisbon", 0, "!Lisbon"},
    };
    // The caret keeps its place in the text around it: after Har in Harbor it moves from 3 to 7 in
    // Old harbor, as bor still follows. A caret at the end stays at the end. One in the middle
    // goes to the end if the texts have nothing in common, as with Lisbon.
    for (const auto &one : cases) {
        field->setStringValue(one.before);
        QTextCursor caret = field->textCursor();
        caret.setPosition(one.caret);
        field->setTextCursor(caret);
        field->setStringValue(one.now);
        type("!");
        EXPECT_EQ(field->stringValue(), one.typed);
    }
    field->selectAll();
    field->setStringValue("Porto");
    type("!");
    EXPECT_EQ(field->stringValue(), "!");
}

TEST_F(Editors, AnEditKeepsNonBreakingSpaces)
{
    auto *field = shown(new KVTextField);
    // QTextDocument::toPlainText turns U+00A0 into a plain blank, so neither the value nor the
    // copied text can simply come from there.
    field->setStringValue("12\u00a0km");
    press(Qt::Key_End);
    type("!");
    EXPECT_EQ(field->stringValue(), "12\u00a0km!");
    field->selectAll();
    field->copy();
    EXPECT_EQ(QApplication::clipboard()->text(), field->stringValue());
}

TEST_F(Editors, TextGrowsAndShrinksOnlyAfterTheEdit)
{
    auto *field = shown(new KVTextField);
    field->setAllowAutoResize(true);
    field->setAllowReturnsInText(true);
    const int oneLine = field->height();
    type("a\rb\rc");
    EXPECT_EQ(field->stringValue(), "a\nb\nc");
    const int threeLines = field->height();
    EXPECT_GT(threeLines, 2 * oneLine);
    // Four of the five characters go, which leaves one line, but the height must not jump while
    // people type. Tab ends the edit, and the field may shrink a little later, hence the wait.
    type("\b\b\b\b");
    EXPECT_EQ(field->height(), threeLines);
    type("\t");
    EXPECT_TRUE(QTest::qWaitFor([&] { return field->height() == oneLine; }));
}

TEST_F(Editors, EditingIsFastEvenWithoutSpaces)
{
    auto *field = shown(new KVTextField);
    field->setAllowAutoResize(true);
    const auto timeFor = [&](const QString &text) {
        QMimeData pasted;
        pasted.setText(text);
        // clock counts processor time, and comparing two runs keeps the speed of the machine out
        // of the result. 49000 letters without a blank may take less than 8 times as long as 42000
        // characters with blanks.
        const std::clock_t start = std::clock();
        field->setStringValue(text);
        type("x");
        dropData(field->viewport(), pasted);
        type("y");
        return double(std::clock() - start);
    };
    constexpr int words = 7000;
    timeFor("loads the fonts");
    const double withoutBlanks = timeFor(QString("nowords").repeated(words));
    const double usual = timeFor(QString("words ").repeated(words));
    EXPECT_LT(withoutBlanks, 8 * usual);
    EXPECT_EQ(field->wordWrapMode(), QTextOption::WrapAtWordBoundaryOrAnywhere);
}

TEST_F(Editors, TokensAreTypedCompletedAndRemoved)
{
    auto *field = shown(new VextalTokenField(VextalTokenField::keywordsType, seaWords));
    field->tagsDidChange = count;
    EXPECT_TRUE(field->needsSave());
    field->didSave();
    // Adds two tokens. BEACH is a duplicate in spite of its case, the empty part between the
    // commas is skipped, and se is still being typed, so it isn't a token yet.
    type("beach, old town\rBEACH,,se");
    EXPECT_EQ(field->tokens(), QStringList({"beach", "old town"}));
    EXPECT_TRUE(field->needsSave());
    press(Qt::Key_Down);
    press(Qt::Key_Down);
    type("\rsel\r");
    EXPECT_EQ(field->tokens(), QStringList({"beach", "old town", "North Sea", "sel"}));
    // Backspace removes sel; two steps left reach old town, which Delete removes. Escape drops no,
    // while du survives setTokens and becomes dune. Five additions and two removals make the 7
    // changes.
    type("\b");
    press(Qt::Key_Left);
    press(Qt::Key_Left);
    press(Qt::Key_Delete);
    type("no");
    press(Qt::Key_Escape);
    type("du");
    field->setTokens(field->tokens());
    type("ne\t");
    EXPECT_EQ(field->tokens(), QStringList({"beach", "North Sea", "dune"}));
    EXPECT_EQ(changes, 7);

    QString asked;
    field->addMenuCommands = [&](QMenu &, const QString &token) { asked = token; };
    QTest::mouseClick(field, Qt::RightButton, {}, field->tokenRect(1).center());
    EXPECT_EQ(asked, "North Sea");
}

TEST_F(Editors, DroppedNamesAreMerged)
{
    auto *field = shown(new VextalTokenField(VextalTokenField::keywordsType));
    field->setTokens({"beach"});
    const std::unique_ptr<QMimeData> names(
        VextalTokenField::dragOf(VextalTokenField::keywordsType, {"Beach", "Sea", "", "Alps"}));
    // Beach is already there in another case and keeps its old spelling, the empty name is
    // skipped, and the merged list is sorted without regard to case.
    EXPECT_TRUE(dropData(field, *names));
    EXPECT_EQ(field->tokens(), QStringList({"Alps", "beach", "Sea"}));

    Prefs::sortKeywords.set(false);
    QMimeData text;
    text.setText("autumn sun");
    EXPECT_TRUE(dropData(field, text));
    EXPECT_EQ(field->tokens().last(), "autumn sun");
    Prefs::sortKeywords.reset();
    EXPECT_FALSE(dropData(field, QMimeData()));
}

TEST_F(Editors, OnlyTypedKeywordsAreSplitAtSemicolons)
{
    const QString smith = "Smith; John";
    const auto suggest = [&](const QString &) { return QStringList(smith); };
    auto *field = shown(new VextalTokenField(VextalTokenField::keywordsType, suggest));
    field->setTokens({smith});
    // A typed semicolon separates keywords, but one inside a name that is copied, suggested or
    // dropped belongs to the name.
    type("sea; sand\r");
    EXPECT_EQ(field->tokens(), QStringList({smith, "sea", "sand"}));

    press(Qt::Key_Left);
    press(Qt::Key_Left);
    press(Qt::Key_Left);
    QTest::keyClick(window.windowHandle(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), smith);
    // Each way starts with an empty field and has to yield the name as one token. The first and
    // the last read the clipboard filled above, so no step in between may copy anything.
    const std::function<void()> ways[] = {
        [&] { QTest::keyClick(window.windowHandle(), Qt::Key_V, Qt::ControlModifier); },
        [&] {
            type("Sm");
            press(Qt::Key_Down);
            type("\r");
        },
        [&] {
            type("Sm");
            press(Qt::Key_Down);
            press(Qt::Key_Backtab);
        },
        [&] {
            type("Sm");
            press(Qt::Key_Down);
            type(",");
        },
        [&] {
            type("Sm");
            press(Qt::Key_Down);
            type(";");
        },
        [&] { dropData(field, *QApplication::clipboard()->mimeData()); },
    };
    for (const auto &giveBack : ways) {
        field->setTokens({});
        giveBack();
        EXPECT_EQ(field->tokens(), QStringList(smith));
    }
}

TEST_F(Editors, AKeywordThatSomeItemsHaveCanBeGivenToAll)
{
    auto *field = shown(new VextalTokenField(VextalTokenField::keywordsType));
    field->setTokens({"Rome", "Oslo"});
    field->tagsDidChange = count;
    // Rome is there already, so this changes nothing. Once isForSeveral is set, the same entry is
    // reported and listed in givenAgain, in the spelling of the token.
    type("rome\r");
    EXPECT_EQ(changes, 0);
    field->isForSeveral = true;
    type("rome\r");
    EXPECT_EQ(changes, 1);
    EXPECT_EQ(field->givenAgain(), QStringList("Rome"));
    type("\b");
    EXPECT_EQ(field->tokens(), QStringList("Rome"));
    EXPECT_TRUE(field->givenAgain().isEmpty());
}

TEST_F(Editors, ADateIsCompleteOrEmpty)
{
    auto *field = shown(new DatePickerControl);
    field->dateChanged = count;
    // Clocks in much of Europe skip 02:30 on that day, yet it has to stay as typed. An incomplete
    // date and a day that doesn't exist bring back the last good text, so three of the five rows
    // count as changes.
    const std::pair<const char *, const char *> cases[] = {{"2024-03-31 02:30\r", "2024-03-31 02:30:00"},
        {"2024-05-1\r", "2024-03-31 02:30:00"}, {"2023-02-29\r", "2024-03-31 02:30:00"}, {"\b\r", ""},
        {"1999-12-24 18:00:05\r", "1999-12-24 18:00:05"}};
    for (const auto &[keys, date] : cases) {
        field->selectAll();
        type(keys);
        EXPECT_EQ(field->text(), date) << keys;
    }
    EXPECT_EQ(changes, 3);
    field->setText("1925");
    press(Qt::Key_Return);
    const auto isToldWhy = [&] {
        return std::ranges::any_of(field->window()->findChildren<QLabel *>(),
            [](const QLabel *label) { return label->text().contains("'1925' is not a complete date"); });
    };
    EXPECT_TRUE(QTest::qWaitFor(isToldWhy));
    // The keys go on from the last good date and not from 1925: Right leads from December 24 to
    // the 25th, and the time is kept.
    press(Qt::Key_Down);
    press(Qt::Key_Right);
    press(Qt::Key_Return);
    EXPECT_EQ(field->stringValue(), "1999-12-25 18:00:05");
    EXPECT_EQ(changes, 4);
    EXPECT_FALSE(field->actions().first()->icon().isNull());
    field->setStringValue("(null)");
    EXPECT_FALSE(field->dateValueCanBeNULL().isValid());
}

TEST_F(Editors, ADateIsWrittenAsInPeoplesCountry)
{
    const struct {
        QLocale::Language language;
        QString typed, shown;
    } cases[] = {
        {QLocale::German, "5.3.2024 7:15", "05.03.2024 07:15:00"},
        {QLocale::German, "2024-03-06", "06.03.2024 00:00:00"},
        {QLocale::English, "3/5/2024", "03/05/2024 00:00:00"},
        {QLocale::Japanese, "2024/03/06", "2024/03/06 00:00:00"},
        {QLocale::Arabic, "٥/٣/٢٠٢٤", "05/03/2024 00:00:00"},
    };
    auto *field = shown(new DatePickerControl);
    for (const auto &[language, typed, text] : cases) {
        // The field already exists when the default locale changes, so it has to follow the
        // change. A missing time becomes midnight, and Arabic digits are shown as Latin ones.
        QLocale::setDefault(QLocale(language));
        field->setText(typed);
        press(Qt::Key_Return);
        EXPECT_EQ(field->text(), text) << typed.toStdString();
    }
    EXPECT_EQ(field->stringValue(), "2024-03-05 00:00:00");
}

TEST_F(Editors, StarsCanBeSetWithKeysAndClicks)
{
    auto *stars = shown(new StarRatingControl);
    QList<int> chosen;
    stars->ratingChosen = [&](int rating) { chosen << rating; };
    // Gives 4, then 5; the second + would pass 5 and 9 is no rating, so neither is reported; -
    // gives 4. The middle star gives 3, and the clicks beside the stars add a single 0 between
    // them.
    type("4++9-");
    QTest::mouseClick(stars, Qt::LeftButton, {}, stars->starsRect().center().toPoint());
    for (const int x : {0, stars->width() - 1}) // beside the stars
        QTest::mouseClick(stars, Qt::LeftButton, {}, {x, stars->height() / 2});
    const int middleOfMargin = int(stars->starsRect().left()) / 2;
    QTest::mouseClick(stars, Qt::LeftButton, {}, {middleOfMargin, stars->height() / 2});
    EXPECT_EQ(chosen, QList<int>({4, 5, 4, 3, 0}));
}

TEST_F(Editors, ALabelAsksOnceForItsCommands)
{
    auto *label = shown(new KVLabelButtonWithMenu("Caption"));
    int asked = 0;
    label->setMenuDelegate([&](QMenu &) { ++asked; });
    QTest::mouseClick(label, Qt::LeftButton);
    type(" ");
    EXPECT_EQ(asked, 1);
    EXPECT_FALSE(QApplication::activePopupWidget());

    label->setMenuDelegate([&](QMenu &menu) { menu.addAction("Find", count); });
    press(Qt::Key_Down);
    press(Qt::Key_Down);
    // Sets by hand what an entering pointer would set. The label isn't told that the pointer
    // leaves while the menu is open, so the flag has to be corrected once the menu closes.
    label->setAttribute(Qt::WA_UnderMouse);
    QCursor::setPos(label->mapToGlobal(QPoint(-50, 50))); // unnoticed while the menu is open
    press(Qt::Key_Return);
    EXPECT_EQ(changes, 1);
    EXPECT_FALSE(label->underMouse());
}

TEST_F(Editors, AStandardValueIsReportedOnceAndAnUnknownOneIsKept)
{
    auto *popup = shown(new TavDigitalSourcePopupButton);
    QStringList chosen;
    popup->valueChosen = [&](const QString &address) { chosen << address; };
    popup->setValue("urn:own value");
    EXPECT_EQ(popup->currentText(), "urn:own value");
    // The first Home picks the item with the empty value and reports it; the second changes
    // nothing and is silent.
    press(Qt::Key_Home);
    press(Qt::Key_Home);
    EXPECT_EQ(popup->value(), "");
    press(Qt::Key_Down);
    EXPECT_EQ(chosen, QStringList({"", "http://cv.iptc.org/newscodes/digitalsourcetype/digitalCapture"}));

    popup->setValue({}); // nullopt: the items have different values
    EXPECT_EQ(popup->currentIndex(), -1);
    EXPECT_EQ(popup->findText("urn:own value"), -1);
}
