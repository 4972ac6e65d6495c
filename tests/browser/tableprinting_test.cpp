/*
 * Prints small tree widgets to PDF files in temporary folders and reads the files back with
 * poppler, either as the words of each page or as the darkest pixel of a rendered page. The words
 * are compared with the rows and columns that the widget shows, and the darkness tells whether
 * text was drawn in black. One test makes the printing fail halfway and expects the earlier file
 * to be left as it was.
 */
#include "controls/dialogs/printing.h"
#include "controls/dialogs/tableprinting.h"
#include "support/faultydisk.h"
#include "support/filecontent.h"

#include <QPainter>
#include <QPrinter>
#include <QTemporaryDir>
#include <QTreeWidget>
#include <gtest/gtest.h>
#include <poppler-document.h>
#include <poppler-page-renderer.h>
#include <poppler-page.h>

// The words of each page.
static QList<QStringList> printed(const QTreeView &list, int fromPage = 0, int toPage = 0,
    QPageLayout::Orientation orientation = QPageLayout::Portrait)
{
    // The folder is deleted with the PDF when this function returns, so the words are copied out
    // before that.
    const QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setPageOrientation(orientation);
    printer.setOutputFileName(folder.filePath("list.pdf"));
    // For QPrinter 0 and 0 mean the whole document, while 2 and 2 ask for the second page alone.
    printer.setFromTo(fromPage, toPage);
    EXPECT_EQ(printTable(list, "Holidays", printer), Result::Ok);
    const std::unique_ptr<poppler::document> document(
        poppler::document::load_from_file(printer.outputFileName().toStdString()));
    QList<QStringList> pages;
    // If the file can't be loaded, the list stays empty instead of the loop using a null document.
    for (int index = 0; document && index < document->pages(); ++index) {
        const std::unique_ptr<poppler::page> page(document->create_page(index));
        // simplified() turns line breaks and runs of blanks into single spaces, so split() gives
        // no empty words. An empty cell therefore leaves no trace in the list.
        pages << QString::fromStdString(page->text().to_latin1()).simplified().split(' ');
    }
    return pages;
}

// From 0 for black to 255 for white.
static int darkestOnPage(const QString &path, int index)
{
    const std::unique_ptr<poppler::document> document(poppler::document::load_from_file(path.toStdString()));
    const std::unique_ptr<poppler::page> page(document->create_page(index));
    const poppler::image shown = poppler::page_renderer().render_page(page.get());
    // QImage doesn't copy these pixels, so `shown` has to live as long as `image`. The bytes per
    // row are passed on because rows may be padded.
    const QImage image(reinterpret_cast<const uchar *>(shown.const_data()), shown.width(), shown.height(),
        shown.bytes_per_row(), QImage::Format_ARGB32);
    // A blank white page keeps this start value.
    int darkest = 255;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x)
            darkest = std::min(darkest, qGray(image.pixel(x, y)));
    }
    return darkest;
}

TEST(TablePrinting, PrintsEveryShownRowOnce)
{
    QTreeWidget list;
    list.setHeaderLabels({"Name", "Secret", "Size"});
    list.hideColumn(1);
    QStringList shown;
    for (int number = 0; number < 60; ++number) {
        const QString name = "row" + QString::number(number);
        auto *row = new QTreeWidgetItem(&list, {name, "hidden", "large"});
        new QTreeWidgetItem(row, {name + "a"});
        // Even rows stay closed, so their child must not be printed: row 0 gives "row0 large" and
        // row 1 gives "row1 large row1a".
        row->setExpanded(number % 2);
        shown << name << "large" << (number % 2 ? QStringList(name + "a") : QStringList());
    }

    const QList<QStringList> pages = printed(list);
    ASSERT_GT(pages.size(), 1);
    QStringList rows;
    for (int page = 0; page < pages.size(); ++page) {
        // The first four words of a page are the title, the page number counted from 1 and the
        // headings of the two visible columns. What follows belongs to the rows.
        EXPECT_EQ(
            pages[page].mid(0, 4), QStringList({"Holidays", QString::number(page + 1), "Name", "Size"}));
        rows << pages[page].mid(4);
    }
    EXPECT_EQ(rows.join(' ').toStdString(), shown.join(' ').toStdString());
    // The whole word lists are compared, so page 2 must still call itself 2 when it is printed
    // alone.
    EXPECT_EQ(printed(list, 2, 2), pages.mid(1, 1));
}

TEST(TablePrinting, ColumnsWithoutRoomAreNamed)
{
    QTreeWidget list;
    list.setHeaderLabels({"Name", "Empty", "Path", "Place", "Comment"});
    for (int column = 0; column < list.columnCount(); ++column)
        list.setColumnWidth(column, 400);
    // The second column has no text in its only row, and the expected words lack its heading too.
    auto *row = new QTreeWidgetItem(&list, {"disk", "", "a", "b", "c"});
    EXPECT_EQ(printed(list).first().join(' '), "Holidays 1 Name Path Place Comment disk a b c");

    // With 200 letters in each of the last three columns a portrait page has no room for the last
    // one and says so beside the title. The wider landscape page fits them and has no such note.
    for (int column = 2; column < list.columnCount(); ++column)
        row->setText(column, QString(200, 'x'));
    EXPECT_TRUE(printed(list).first().join(' ').startsWith("Holidays (no room for: Comment) 1 Name Path"));
    EXPECT_TRUE(printed(list, 0, 0, QPageLayout::Landscape).first().join(' ').startsWith("Holidays 1 Name"));
}

TEST(Printing, AFileIsCompleteOrUnchanged)
{
    const QTemporaryDir folder;
    const QString path = folder.filePath("list.pdf");
    writeFile(path, "old");
    QPrinter printer;
    printer.setOutputFileName(path);
    const QTreeWidget list;
    const auto whole = [&] { return printTable(list, "Holidays", printer); };
    const auto cutOff = [&]() -> Result { // like a printer that finds the disk full
        // This writes just the start of a PDF and still returns Ok, so printWhole has to notice
        // from the file that it isn't complete. The name is asked of the printer at this moment,
        // as it may differ from `path` during the print.
        writeFile(printer.outputFileName(), "%PDF-1.4");
        return Result::Ok;
    };
    EXPECT_EQ(printWhole(printer, cutOff), Result::DiskFull);
    {
        // The block ends the life of `full`, so the reading and the successful print below meet a
        // working disk again.
        FaultyDisk full;
        full.room = 100;
        EXPECT_EQ(printWhole(printer, whole), ENOSPC);
    }
    EXPECT_EQ(contentOf(path), "old");
    EXPECT_EQ(printWhole(printer, whole), Result::Ok);
    EXPECT_TRUE(contentOf(path).startsWith("%PDF"));
    // The caller must find its own file name on the printer afterwards.
    EXPECT_EQ(printer.outputFileName(), path);
}

TEST(TablePrinting, APrinterDoesNotKeepThePenOfTheLastPrint)
{
    const QTemporaryDir folder;
    QPrinter printer;
    for (const char *name : {"first.pdf", "second.pdf"}) {
        printer.setOutputFileName(folder.filePath(name));
        // The painter is destroyed at the end of each turn, which finishes the file before the
        // printer gets the next name. The white pen of the first turn must not carry over, or
        // "black" would be pale in the second file.
        QPainter painter;
        ASSERT_TRUE(beginPrinting(painter, printer));
        painter.drawText(200, 200, "black");
        painter.setPen(Qt::white);
        painter.drawText(200, 300, "white");
    }
    // The limit leaves some slack, because smoothed letters needn't contain a fully black pixel.
    EXPECT_LT(darkestOnPage(folder.filePath("second.pdf"), 0), 100);
}

TEST(TablePrinting, EachPageHasABlackHeading)
{
    const QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("list.pdf"));
    QTreeWidget list;
    list.addTopLevelItems({new QTreeWidgetItem, new QTreeWidgetItem});
    const auto drawPale = [](QPainter &painter, const QRect &, const QModelIndex &) {
        painter.setPen(Qt::white);
    };
    // A row this tall takes a page of its own, so the two rows make two pages. The heading of the
    // second page, index 1, is drawn after drawPale has left a white pen behind.
    constexpr int wholePage = 10'000;
    ASSERT_EQ(printTable(list, "Holidays", printer, {wholePage, drawPale}), Result::Ok);
    EXPECT_LT(darkestOnPage(printer.outputFileName(), 1), 100);
}
