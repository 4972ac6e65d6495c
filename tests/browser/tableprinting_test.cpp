#include "browser/tableprinting.h"
#include "platform/childprocess.h"

#include <QPrinter>
#include <QTemporaryDir>
#include <QTreeWidget>
#include <gtest/gtest.h>

// The words of each page.
static QList<QStringList> printed(const QTreeView &list, int fromPage = 0, int toPage = 0)
{
    const QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("list.pdf"));
    printer.setFromTo(fromPage, toPage);
    printTable(list, "Holidays", printer);
    const auto text = platform::runChild("pdftotext", {"-layout", printer.outputFileName(), "-"}, 30'000);
    QList<QStringList> pages;
    for (const QString &page : QString::fromUtf8(text.output).split('\f', Qt::SkipEmptyParts))
        pages << page.simplified().split(' ');
    return pages;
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
        row->setExpanded(number % 2);
        shown << name << "large" << (number % 2 ? QStringList(name + "a") : QStringList());
    }

    const QList<QStringList> pages = printed(list);
    ASSERT_GT(pages.size(), 1);
    QStringList rows;
    for (int page = 0; page < pages.size(); ++page) {
        EXPECT_EQ(pages[page].mid(0, 4), QStringList({"Holidays", QString::number(page + 1), "Name", "Size"}));
        rows << pages[page].mid(4);
    }
    EXPECT_EQ(rows.join(' ').toStdString(), shown.join(' ').toStdString());
    EXPECT_EQ(printed(list, 2, 2), pages.mid(1, 1));
}
