/*
 * Tests the editor for search conditions, both as single rows and as a whole view. Most tests work
 * in a circle: a query is shown or filled in through the controls, read back with addTo or
 * currentQuery, and compared as XML or as value strings. The helpers find controls by their
 * accessible names, so these names are part of what the tests rely on. Other tests cover typed
 * numbers and dates in several languages, adding and removing rows from the keyboard, and the
 * layout at different widths.
 */
#include "catalog/database/database.h"
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/items/storedcatalogs.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "search/query/findqueryxml.h"
#include "search/windows/findparamview.h"
#include "search/windows/queryeditorrow.h"
#include "search/windows/queryvocabulary.h"
#include "support/dialogs.h"

#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLabel>
#include <QLineEdit>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>
#include <gtest/gtest.h>

namespace {
findQueryRecord read(const QString &xml)
{
    return findNewQueryFromXMLString(xml).value();
}

// The row replaces whatever rows the prepared query has, so the result holds exactly this one
// condition.
findQueryRecord queryOf(const findQueryRow &row)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    query.rows = {row};
    return query;
}

std::unique_ptr<VXFindParamViewController> editorOf(const findQueryRecord &query)
{
    auto editor = std::make_unique<VXFindParamViewController>(query);
    editor->resize(900, 300);
    editor->show();
    return editor;
}

// Collects all descendants of the given class that aren't hidden inside the parent. isVisibleTo
// ignores whether the parent itself is on screen, so this also works for rows that were never
// shown.
template <class Control>
QList<Control *> visible(const QWidget &parent)
{
    QList<Control *> controls;
    for (QWidget *child : parent.findChildren<QWidget *>()) {
        if (auto *control = dynamic_cast<Control *>(child); control && control->isVisibleTo(&parent))
            controls << control;
    }
    return controls;
}

// Picks an entry by its code and not by its title or place. A code that isn't offered gives the
// index -1, which leaves the pop-up without a choice. Qt emits activated only for the user's own
// choices, so it is sent here to make the row react.
void choose(const QWidget &row, const QString &popUp, int code)
{
    auto &box = control<QComboBox>(row, popUp);
    box.setCurrentIndex(box.findData(code));
    Q_EMIT box.activated(box.currentIndex());
}

// Changes all controls from their initial values.
void fillIn(const QWidget &row)
{
    for (QAbstractSpinBox *field : visible<QAbstractSpinBox>(row))
        field->stepDown();
    for (QComboBox *popUp : visible<QComboBox>(row)) {
        // The remainder keeps the place within short pop-ups: with five entries it is 3, with
        // three it is 0 and with two it is 1.
        if (popUp->accessibleName() == "Value" || popUp->accessibleName() == "Unit")
            popUp->setCurrentIndex(3 % popUp->count());
    }
    for (QLineEdit *field : visible<QLineEdit>(row)) {
        if (field->accessibleName() == "Value")
            field->setText(field->validator() ? "7" : "Zoë & <co>");
    }
}

// Gathers the texts a row displays, for comparing two rows. Dates are included, since a Qt spin
// box shows its text in a line edit of its own. Sorting makes the order in which the controls were
// created irrelevant.
QStringList shownIn(const QWidget &row)
{
    QStringList texts;
    for (const QComboBox *popUp : visible<QComboBox>(row))
        texts << popUp->currentText();
    for (const QLineEdit *field : visible<QLineEdit>(row))
        texts << field->text();
    for (const QLabel *label : visible<QLabel>(row))
        texts << label->text();
    texts.sort();
    return texts;
}
}

TEST(QueryEditor, EveryConditionCanBeStoredAndReadBack)
{
    SampleLibrary library;
    // Annotation conditions refer to named fields, so the library gets two of them. The call
    // returns 0 when it succeeds.
    ASSERT_EQ(VXCoreDatabase::instance()->setAnnotationFieldNames({"Client", "Job"}), 0);
    int tested = 0;
    for (const QueryField &field : queryFields()) {
        for (const QueryComparison &comparison : field.comparisons) {
            // Comparisons without a title are passed over here; KeepsConditionsItCannotOffer below
            // deals with conditions that have no controls.
            if (!comparison.title)
                continue;
            const std::string name = (field.title() + ' ' + comparison.title()).toStdString();
            KVQueryEditorRow row;
            choose(row, "What to compare", field.kind);
            choose(row, "How to compare", comparison.code);
            fillIn(row);
            findQueryRecord query;
            row.addTo(query);
            // This check stops the test on failure, because the lines below read the first row.
            ASSERT_EQ(query.rows.size(), 1U) << name;
            EXPECT_EQ(query.rows[0].kind, field.kind) << name;
            EXPECT_EQ(query.rows[0].comparison, comparison.code) << name;

            const QString stored = findQueryAsXMLString(query);
            // The second row is built from the stored XML. It must look the same as the first and
            // also give the same XML again, since a value could be displayed correctly and still
            // be stored differently.
            const KVQueryEditorRow again(read(stored).rows.at(0));
            EXPECT_EQ(shownIn(again), shownIn(row)) << name;
            findQueryRecord sameQuery;
            again.addTo(sameQuery);
            EXPECT_EQ(findQueryAsXMLString(sameQuery), stored) << name;
            ++tested;
        }
    }
    // Makes sure the loops really ran over the vocabulary and didn't skip nearly all of it.
    EXPECT_GT(tested, 200);
}

TEST(QueryEditor, UnderstandsTypedValues)
{
    // A comma before three digits separates thousands and otherwise marks decimals: "1,500 KB" is
    // 1500 KB, but "1,5 MB" is one and a half. A missing number counts as 0, 29.97 frames are
    // rounded to 30, and sizes too large for 64 bits stop at the highest value. Exposures and
    // f-numbers become fractions: 0.5 is stored as 1,2 and 2,8 as 28,10.
    const struct {
        quint16 kind, comparison;
        const char *typed; // with the unit
        const char *stored; // from findQueryGetValueString()
    } cases[] = {
        {FindKind::Size, FindAmount::More, "5 KB", "5000"},
        {FindKind::Size, FindAmount::More, " MB", "0"},
        {FindKind::Size, FindAmount::More, "1.5 MB", "1500000"},
        {FindKind::Size, FindAmount::More, "1,5 MB", "1500000"},
        {FindKind::Size, FindAmount::More, "1,500 KB", "1500000"},
        {FindKind::Size, FindAmount::More, "0.0001 KB", "0"},
        {FindKind::Video, FindVideo::FramesPerSecondIs, "29.97", "30"},
        {FindKind::Size, FindAmount::Less, "99999999999 GB", "9223372036854775807"},
        {FindKind::Size, FindAmount::Less, "99999999999999999999999 bytes", "9223372036854775807"},
        {FindKind::Duration, FindAmount::More, "3 minutes", "180"},
        {FindKind::CreationDate, FindDate::InRecentDays, "2 weeks", "14"},
        {FindKind::Exif, FindExif::ExposureIs, "0.5", "1,2"},
        {FindKind::Exif, FindExif::ExposureIs, "1/250", "1,250"},
        {FindKind::Exif, FindExif::ExposureIs, "2", "2,1"},
        {FindKind::Exif, FindExif::FStopIs, "2,8", "28,10"},
    };
    for (const auto &[kind, comparison, typed, stored] : cases) {
        KVQueryEditorRow row;
        choose(row, "What to compare", kind);
        choose(row, "How to compare", comparison);
        // The value is either a plain field, which gets real key presses, or an editable pop-up.
        // The part before the first space is the number and the rest is the unit, so " MB" types
        // nothing.
        if (auto *field = findControl<QLineEdit>(row, "Value"))
            QTest::keyClicks(field, QString(typed).section(' ', 0, 0));
        else
            control<QComboBox>(row, "Value").setCurrentText(typed);
        if (auto *units = findControl<QComboBox>(row, "Unit"))
            units->setCurrentText(QString(typed).section(' ', 1));
        findQueryRecord query;
        row.addTo(query);
        EXPECT_EQ(findQueryGetValueString(query, 0).toStdString(), stored) << typed;
    }
}

TEST(QueryEditor, UsesTheLocalesDecimalSeparator)
{
    // The size starts in megabytes. In German the point separates thousands, so "1.500" means 1500
    // MB. It still counts as a decimal point where it can't be a separator: in "1.5" too few
    // digits follow, ".500" has none in front, and "0.125" begins with a zero.
    const struct {
        QLocale::Language language;
        const char *typed;
        qint64 bytes;
    } cases[] = {
        {QLocale::French, "1.500", 1'500'000}, // French doesn't separate thousands with a point
        {QLocale::Arabic, "1.500", 1'500'000},
        {QLocale::German, ".500", 500'000},
        {QLocale::German, "1,5", 1'500'000},
        {QLocale::German, "1.5", 1'500'000},
        {QLocale::German, "0.125", 125'000},
        {QLocale::German, "1.500", 1'500'000'000},
    };
    for (const auto &[language, typed, bytes] : cases) {
        // The locale must be set before the row is made. The last case leaves German in force, and
        // the checks after the loop depend on it when they expect "1,5" and "5,6".
        QLocale::setDefault(QLocale(language));
        KVQueryEditorRow row;
        choose(row, "What to compare", FindKind::Size);
        QTest::keyClicks(&control<QLineEdit>(row, "Value"), typed);
        findQueryRecord query;
        row.addTo(query);
        EXPECT_EQ(query.rows.at(0).number, bytes) << typed;
    }
    const KVQueryEditorRow size({.kind = FindKind::Size,
        .comparison = FindAmount::More,
        .valueClass = FindValue::Number,
        .number = 1'500'000});
    EXPECT_EQ(control<QLineEdit>(size, "Value").text(), "1,5");
    KVQueryEditorRow fNumber;
    choose(fNumber, "What to compare", FindKind::Exif);
    choose(fNumber, "How to compare", FindExif::FStopIs);
    EXPECT_EQ(control<QComboBox>(fNumber, "Value").currentText(), "5,6");
    findQueryRecord query;
    // The second text is 5,6 in Arabic-Indic digits with the Arabic decimal sign. addTo appends to
    // the same query, so the two results end up as rows 0 and 1.
    for (const char *typed : {"5,6", "٥٫٦"}) {
        control<QComboBox>(fNumber, "Value").setCurrentText(typed);
        fNumber.addTo(query);
    }
    EXPECT_EQ(query.rows.at(1).ratioNumerator, query.rows.at(0).ratioNumerator);
}

TEST(QueryEditor, ShowsAmountsInTheShortestUnit)
{
    // An amount moves to a larger unit only if it stays short and exact. 730 days are 2 times 365,
    // but 45 and 1000 days fit no larger unit evenly and remain days. Sizes may have decimals, so
    // 1'500'000 becomes 1.5 MB, while 1'234'567 stays in bytes; 90 seconds don't become 1.5
    // minutes.
    const struct {
        quint16 kind, comparison;
        qint64 number;
        const char *shown;
    } cases[] = {
        {FindKind::CreationDate, FindDate::InRecentDays, 730, "2 years"},
        {FindKind::CreationDate, FindDate::InRecentDays, 14, "2 weeks"},
        {FindKind::CreationDate, FindDate::InRecentDays, 45, "45 days"},
        {FindKind::CreationDate, FindDate::InRecentDays, 1000, "1000 days"},
        {FindKind::Size, FindAmount::More, 1'500'000, "1.5 MB"},
        {FindKind::Size, FindAmount::More, 1'234'567, "1234567 bytes"},
        {FindKind::Duration, FindAmount::More, 90, "90 seconds"},
    };
    for (const auto &[kind, comparison, number, shown] : cases) {
        const KVQueryEditorRow row(
            {.kind = kind, .comparison = comparison, .valueClass = FindValue::Number, .number = number});
        EXPECT_EQ(
            (control<QLineEdit>(row, "Value").text() + ' ' + control<QComboBox>(row, "Unit").currentText())
                .toStdString(),
            shown);
    }
}

TEST(QueryEditor, BeforeAndAfterADayExcludeTheDay)
{
    // "Before" is stored with the first second of the day and "after" with the last one, so a file
    // changed at noon on 1 March meets neither.
    const struct {
        quint16 comparison;
        const char *stored;
    } cases[] = {{FindDate::IsBefore, "2024-03-1 00:00:00"}, {FindDate::IsAfter, "2024-03-1 23:59:59"},
        {FindDate::Is, "2024-03-1 02:00:00"}};
    for (const auto &[comparison, stored] : cases) {
        KVQueryEditorRow row;
        choose(row, "What to compare", FindKind::ModificationDate);
        choose(row, "How to compare", comparison);
        visible<QDateTimeEdit>(row).first()->setDate(QDate(2024, 3, 1));
        findQueryRecord query;
        row.addTo(query);
        EXPECT_EQ(findQueryGetSecondValueString(query, 0).toStdString(), stored);
    }
}

TEST(QueryEditor, AcceptsADateInTheFormatItShows)
{
    // All of these mean 5 March 2024. English puts the month first and Arabic the day, so the same
    // digits change places. Two cases leave out the separators, and one leaves out the leading
    // zeros.
    const std::pair<QLocale::Language, const char *> cases[] = {{QLocale::C, "2024-03-05"},
        {QLocale::C, "20240305"}, {QLocale::German, "05.03.2024"}, {QLocale::German, "05032024"},
        {QLocale::German, "5.3.2024"}, {QLocale::English, "03/05/2024"}, {QLocale::Arabic, "05/03/2024"}};
    for (const auto &[language, typed] : cases) {
        QLocale::setDefault(QLocale(language));
        KVQueryEditorRow row;
        choose(row, "What to compare", FindKind::ModificationDate);
        row.show();
        auto *field = visible<QDateTimeEdit>(row).first();
        field->setFocus();
        // Typing starts in the first section of the displayed format, whichever part of the date
        // that is, and moves on from there. The row is shown beforehand because a hidden field
        // can't take the keyboard focus.
        field->setSelectedSection(field->sectionAt(0));
        QTest::keyClicks(field, typed);
        EXPECT_EQ(field->date(), QDate(2024, 3, 5)) << typed;
    }
}

TEST(QueryEditor, KeepsConditionsItCannotOffer)
{
    const findQueryRow rows[] = {
        {.kind = FindKind::Tags, .comparison = FindTags::HasFinderTags, .valueClass = FindValue::Number},
        {.kind = FindKind::Video,
            .comparison = FindVideo::AspectRatioIs,
            .valueClass = FindValue::String,
            .value = "16:9"},
        {.kind = FindKind::Exif,
            .comparison = FindExif::NearPosition,
            .valueClass = FindValue::Coordinate,
            .number = 500,
            .latitude = 0.8,
            .longitude = 0.1},
    };
    // Such a condition has no pop-ups to edit it, yet it must come back from the editor unchanged,
    // and merely opening it must not count as a change.
    for (const findQueryRow &row : rows) {
        const QString stored = findQueryAsXMLString(queryOf(row));
        const auto editor = editorOf(read(stored));
        EXPECT_EQ(findQueryAsXMLString(editor->currentQuery()), stored);
        EXPECT_FALSE(findControl<QComboBox>(*editor, "What to compare"));
        EXPECT_FALSE(editor->hasChanged());
    }
}

TEST(QueryEditor, KeepsCatalogsThatThisLibraryLacks)
{
    SampleLibrary library;
    const QString known = uuidsOfCatalogs({library.add("Disk", {{"file"}})}).first();
    const QString unknown = "11111111-2222-3333-4444-555555555555";
    // One query mixes a known catalog with an unknown one, the other has only the unknown one. In
    // both, the list must return complete and in the same order.
    for (const QStringList &uuids : {QStringList{known, unknown}, QStringList{unknown}}) {
        findQueryRecord query = findDefaultQuery();
        query.source = FindSource::CurrentSelection;
        query.rows.pop_back();
        QString stored = findQueryAsXMLString(query);
        // The identifiers are written straight into the XML, as the library can't supply one for a
        // catalog it doesn't have. The replacement relies on the exact opening line of the list.
        stored.replace(
            "<catIDList>\n", "<catIDList>\n<catID>" + uuids.join("</catID>\n<catID>") + "</catID>\n");
        const auto editor = editorOf(read(stored));
        EXPECT_EQ(findQueryAsXMLString(editor->currentQuery()).toStdString(), stored.toStdString());
    }
}

// An empty query still shows two rows, but the one with the empty text isn't part of currentQuery.
TEST(QueryEditor, StartsWithPhotosAndAnEmptyText)
{
    const auto editor = editorOf({});
    EXPECT_EQ(visible<KVQueryEditorRow>(*editor).size(), 2);
    EXPECT_EQ(editor->currentQuery().rows.size(), 1U); // without the empty text
    EXPECT_FALSE(editor->hasChanged());

    auto &text = control<QLineEdit>(*editor, "Value");
    text.setText("sea");
    EXPECT_TRUE(editor->hasChanged());
    editor->noteSaved();
    EXPECT_FALSE(editor->hasChanged());
    // noteSaved made "sea" the state to compare with, so clearing the field is a change, even
    // though the editor began with an empty text.
    text.clear();
    EXPECT_TRUE(editor->hasChanged());
}

// Follows the focus through adding and removing rows. The texts are typed into whatever has the
// focus, so a wrong focus shows up as text in the wrong row.
TEST(QueryEditor, KeysAddAndRemoveRowsAtTheFocus)
{
    findQueryRecord query = findPrepareFindQuery(FindSource::All, false, false, true);
    for (const char *text : {"one", "two", "three"})
        findAddStringParamToQuery(query, FindKind::Name, FindText::EndsWith, text);
    const auto editor = editorOf(query);
    // Without an active window there is no focus widget for the key presses below.
    ASSERT_TRUE(QTest::qWaitForWindowActive(editor.get()));
    const auto texts = [&] {
        QStringList values;
        for (const findQueryRow &row : editor->currentQuery().rows)
            values << row.value;
        return values.join(' ').toStdString();
    };
    const auto type = [](const char *text) { QTest::keyClicks(QApplication::focusWidget(), text); };
    const auto post = [](const Notification<> &name) { Notifications::center().post(name); };
    const QList<KVQueryEditorRow *> rows = visible<KVQueryEditorRow>(*editor);

    control<QComboBox>(*rows[1], "How to compare").setFocus(); // any of its controls
    // The new row goes below the focused one, "two", takes the focus and copies its comparison.
    // Four rows must still fit without scrolling.
    post(Notify::CommandPlus);
    EXPECT_EQ(editor->findChild<QScrollArea *>()->verticalScrollBar()->maximum(), 0);
    type("new");
    EXPECT_EQ(texts(), "one two new three");
    EXPECT_EQ(editor->currentQuery().rows[2].comparison, FindText::EndsWith);
    // Removing "new" moves the focus to the row that followed it, with the cursor at the end, so
    // "!" is added to "three".
    post(Notify::CommandMinus);
    type("!");
    EXPECT_EQ(texts(), "one two three!");

    // Twenty presses are enough to pass the limit in each direction: adding stops at mostRows, and
    // removing leaves the last row in place.
    for (int row = 0; row < 20; ++row) {
        post(Notify::CommandPlus);
        type("x");
    }
    EXPECT_EQ(editor->currentQuery().rows.size(), findQueryRecord::mostRows);
    for (int row = 0; row < 20; ++row)
        post(Notify::CommandMinus);
    EXPECT_EQ(editor->currentQuery().rows.size(), 1U);
}

TEST(QueryEditor, TheWheelChangesNoCondition)
{
    const auto editor = editorOf(findDefaultQuery());
    for (QComboBox *popUp : visible<QComboBox>(*editor->findChild<QScrollArea *>())) {
        const QPointF middle = popUp->rect().center();
        // A wheel step of -120 is one notch downwards, which would normally move a QComboBox to
        // its next entry. Someone scrolling through the rows would then alter conditions without
        // noticing.
        QWheelEvent wheel(
            middle, popUp->mapToGlobal(middle), {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(popUp, &wheel);
    }
    EXPECT_FALSE(editor->hasChanged());
}

TEST(QueryEditor, NothingIsCutOffInNarrowWindows)
{
    // Annotation rows hold both a field name and a text, and the query is filled up to the limit,
    // so width and height are both scarce.
    findQueryRecord query = findPrepareFindQuery(FindSource::CurrentSelection, true, false, true);
    for (size_t row = 0; row < findQueryRecord::mostRows; ++row)
        findAddTwoStringParamToQuery(
            query, FindKind::Annotations, FindAnnotation::OneContains, "Client", "a");
    QWidget window;
    // The layout makes the window the parent of the editor and of the filler below, and the window
    // deletes them with itself.
    auto *column = new QVBoxLayout(&window);
    column->setContentsMargins({});
    auto *editor = new VXFindParamViewController(query);
    column->addWidget(editor);
    column->addWidget(new QWidget, 1); // takes the place of the hits
    const auto cutOff = [&] {
        QStringList names;
        for (const QWidget *control : visible<QWidget>(*editor)) {
            const int left = control->mapTo(editor, QPoint()).x();
            // A control fits if it lies between the edges and is no narrower than its own minimum.
            // The editor fills the window's width, as the column has no margins, so its
            // coordinates can be compared with that width. Only controls that the Tab key reaches
            // are reported.
            const bool fits = left >= 0 && left + control->width() <= window.width()
                && control->width() >= control->minimumSizeHint().width();
            if ((control->focusPolicy() & Qt::TabFocus) && !fits)
                names << control->accessibleName();
        }
        return names;
    };
    window.show();
    for (const int width : {260, 420, 700, 1200}) {
        window.resize(width, 700);
        editor->setMostHeight(300);
        // Layouts settle through events after resizing, hence the waiting. The height may exceed
        // the requested 300 by up to 10 pixels, and a failure names the controls that were cut
        // off.
        EXPECT_TRUE(QTest::qWaitFor([&] { return editor->height() <= 310 && cutOff().isEmpty(); }))
            << width << ", height " << editor->height() << ": " << cutOff().join(", ").toStdString();
    }
}
