/*
 * Checks what the icon view paints, prints and tells to accessibility clients. The painting tests
 * grab the viewport into an image and look at pixels, at the pictures the view asked its data
 * source for, or at the processor time used. The IconPages tests check the page arithmetic alone,
 * and a print to a PDF file then checks it together with the view.
 */
#include "core/base/results.h"
#include "shownnames.h"

#include <QAccessible>
#include <QPrinter>
#include <QTemporaryDir>
#include <QToolTip>
#include <ctime>

using testing::ElementsAre;

TEST(IconViewPainting, AsksOnlyForVisibleItems)
{
    ShownNames view(10'000);
    view.scrollToFirstItemIndex(4001);
    // Showing the view may already have asked for pictures.
    view.picturesAskedFor.clear();
    const QImage image = view.viewport()->grab().toImage();
    // Item 4001 is in the row that starts at 4000. Two whole rows and a part of the third make 3 x
    // 4 = 12 pictures.
    EXPECT_EQ(view.picturesAskedFor.size(), 12);
    EXPECT_EQ(view.picturesAskedFor.first(), 4000);
    EXPECT_EQ(image.pixelColor(view.middleOf(4005)), Qt::red);
}

TEST(IconViewPainting, TheSelectionIsVisibleAndStrongerWithTheFocus)
{
    ShownNames view;
    // Samples a point near the corner of the cell, away from the picture and the name, so that it
    // shows the background.
    const auto groundOf = [&](int index) {
        return view.viewport()->grab().toImage().pixelColor(
            view.rectForItemAtIndex(index).topLeft() + QPoint(6, 20));
    };
    view.selectItem(1, false);
    const QColor active = groundOf(1);
    view.clearFocus();
    EXPECT_GT(active.saturation(), groundOf(1).saturation());
    EXPECT_GT(groundOf(1).saturation(), groundOf(2).saturation());
}

TEST(IconViewPainting, ToolTipsShowTheNameUnchangedAndTheHelpOfAnAnnotation)
{
    ShownNames view;
    view.names[1] = "<b>&.jpg";
    view.setNumberOfAnnotations(2);
    const auto tipAt = [&](const QPoint &at) {
        QHelpEvent event(QEvent::ToolTip, at, view.viewport()->mapToGlobal(at));
        QCoreApplication::sendEvent(view.viewport(), &event);
        return QToolTip::text();
    };
    // The name must be escaped, or the tip would take <b> for markup.
    EXPECT_TRUE(tipAt(view.middleOf(1)).contains("&lt;b&gt;&amp;.jpg"));
    view.names[2] = QString("a day at the sea ").repeated(50);
    tipAt(view.middleOf(2));
    // The tip is a top-level window of its own, so this fails if 850 letters are not wrapped.
    for (const QWidget *window : QApplication::topLevelWidgets())
        EXPECT_LE(window->width(), view.width()) << window->metaObject()->className();
    // The rectangle is asked for with 1 and the help with 2: annotation lines count from 1 in the
    // data source.
    EXPECT_TRUE(
        tipAt(view.metrics().annotationRect(view.rectForItemAtIndex(1), 1).center()).contains("help 2"));
    QToolTip::hideText();
}

namespace {
class LongCaptions : public ShownNames {
public:
    QString caption;

private:
    QString annotationOfItemAtIndex(int, int) const override { return caption; }
};
}

TEST(IconViewPainting, VeryLongAnnotationsAreFast)
{
    LongCaptions view;
    view.setNumberOfAnnotations(1);
    const auto timeFor = [&](int words) {
        view.caption = QString("words ").repeated(words);
        // Processor time, unlike elapsed time, is hardly disturbed by other programs.
        const std::clock_t start = std::clock();
        view.viewport()->grab();
        return double(std::clock() - start);
    };
    timeFor(1); // loads the fonts
    const double page = timeFor(1000);
    // 200 times the text may take less than 10 times as long, so the cost must not grow with text
    // that can't be seen.
    EXPECT_LT(timeFor(200'000), 10 * page);
}

TEST(IconViewPainting, TooLongAnnotationsLoseWholeValues)
{
    const QFontMetrics metrics{QFont()};
    // A text exactly as wide as the space still fits. At the width of "f5.6, 107mm …", the last
    // two values go, together with the comma before them.
    for (const QString shown :
        {"f5.6, 107mm, 1/80s, ISO400", "f5.6, 107mm, 1/80s …", "f5.6, 107mm …", "f5.6 …"})
        EXPECT_EQ(withoutLastValues("f5.6, 107mm, 1/80s, ISO400", metrics, metrics.horizontalAdvance(shown)),
            shown);
}

TEST(IconPages, DivideTheItems)
{
    // Four columns in 400 give cells of 100. The header takes 32 of the height and leaves six
    // rows, so 24 items fit on a page and 49 need three pages.
    IconPageSetup sheet{.pageRect = {0, 0, 400, 632}, .itemsPerRow = 4, .hasHeader = true};
    EXPECT_EQ(IconPages(sheet, 0).pageCount(), 0);
    EXPECT_EQ(IconPages(sheet, 49).pageCount(), 3);
    // Item 29 is the sixth on its page: second row, second column, so y is 32 + 100.
    EXPECT_EQ(IconPages(sheet, 49).cellRect(29), QRect(100, 132, 100, 100));
    sheet.footerText = "All rights reserved";
    EXPECT_EQ(IconPages(sheet, 49).itemsPerPage(), 20);

    // A cell larger than the page is reduced to it, one item to a page.
    const IconPages huge({.pageRect = {0, 0, 400, 600}, .cell = {1048, 1070}}, 3);
    EXPECT_EQ(huge.pageCount(), 3);
    EXPECT_EQ(huge.cellRect(2), QRect(0, 0, 400, 600));
}

TEST(IconPages, OnlyTheChosenPagesArePrinted)
{
    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("sheet.pdf"));
    printer.setPageSize(QPageSize(QPageSize::A4));
    // 22 items at six to a page make four pages, so the range ends at page 4. Page 3 starts with
    // item 12.
    printer.setFromTo(3, 9);
    ShownNames view;
    view.picturesAskedFor.clear();
    ASSERT_EQ(view.print(printer), Result::Ok); // two columns, three rows
    EXPECT_THAT(view.picturesAskedFor, ElementsAre(12, 13, 14, 15, 16, 17, 18, 19, 20, 21));
    QFile file(printer.outputFileName());
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    // The line break keeps "/Type /Pages", the page tree, out of the count.
    EXPECT_EQ(file.readAll().count("/Type /Page\n"), 2);

    EXPECT_EQ(ShownNames(0).print(printer), Result::Failed);
}

TEST(IconViewAccessibility, IsAListOfNamedItems)
{
    ShownNames view;
    view.setNumberOfAnnotations(2);
    view.selectItem(5, false);
    const QAccessibleInterface *list = QAccessible::queryAccessibleInterface(&view);
    EXPECT_EQ(list->role(), QAccessible::List);
    EXPECT_EQ(list->childCount(), 22);
    QAccessibleInterface *item = list->focusChild();
    ASSERT_TRUE(item);
    EXPECT_EQ(list->indexOfChild(item), 5);
    EXPECT_EQ(item->text(QAccessible::Name), "name 5.jpg");
    EXPECT_EQ(item->text(QAccessible::Description), "line 1, line 2");
    EXPECT_TRUE(item->state().selected);
    // The top left corner of the item's rectangle must lead back to the same object.
    EXPECT_EQ(list->childAt(item->rect().x(), item->rect().y()), item);

    view.changeNames([&] { view.names.clear(); });
    // A client may keep the object after its item is gone, so it must still answer, with empty
    // text.
    EXPECT_FALSE(item->isValid());
    EXPECT_EQ(item->text(QAccessible::Name), "");
}
