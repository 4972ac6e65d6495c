/*
 * Writes sample catalogs as text and XML lists and reads the files back. The fixture builds two
 * catalogs, Disk and Card, whose names, comments and annotations contain tabs, line breaks, quotes
 * and markup. tabsOfRows() and valuesOf() reduce a list to tab counts or element texts, so the
 * tests can compare its structure without spelling out whole files. Other tests cover file naming,
 * stopping, a full disk, thumbnails, date formats and the collected comments.
 */
#include "catalog/fixtures/samplelibrary.h"
#include "catalog/library/catalogdata.h"
#include "catalog/records/iptcrecord.h"
#include "export/lists/commentsreport.h"
#include "export/lists/listdates.h"
#include "export/lists/textlist.h"
#include "export/lists/xmllist.h"
#include "support/faultydisk.h"

#include <QDirIterator>
#include <QXmlStreamReader>
#include <gmock/gmock.h>

using testing::Each;
using testing::ElementsAre;

namespace {
// Presses Stop while the first catalog is being exported.
struct StopsAtOnce : UnseenProgress {
    void setDone(quint64) override { cancel(); }
};

class Lists : public testing::Test {
protected:
    Lists()
    {
        // Turns on everything except thumbnails, which would add picture files beside the lists.
        // Date form 7 is the last one, such as 2024-03-09 07:05:01.
        settings.parts.set();
        settings.parts.reset(ListPart::Thumbnails);
        settings.dateForm = 7;
        // The tab in the second field name would add a column to the header if it were written as
        // it is.
        library.database->setAnnotationFieldNames({"Shelf", "Two\twords"}).ignore("the test needs them");
        // Names and values that could break a row or an element.
        storeField(
            itemAt(disk, "a\tb\r\nc"), ItemField::Comment, "one\ntwo\t\"three\"\r", ItemFlag::HasComment);
        iptcFullData iptc;
        // "]]>" ends a CDATA section, and XML 1.0 doesn't allow a form feed at all. It is expected
        // to come out as a space, which makes three spaces before the apostrophe.
        iptc.texts[IptcText::Headline] = "]]> <b> & \f '";
        // Mine isn't among the annotation names set above, yet the XML list must still contain it.
        iptc.customFields = "Shelf=top\t<left>\nMine=\"yes\"";
        storeField(itemAt(disk, "Folder/<&\"'>.jpg"), ItemField::Iptc, iptc.encode(), ItemFlag::HasMetadata);
    }

    QString path(const QString &name) const { return folder.filePath(name); }
    QByteArray read(const QString &name) const
    {
        QFile file(path(name));
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    }
    void write(const QString &name, const QByteArray &content) const
    {
        // ASSERT_TRUE needs a function that returns nothing. A failure leaves only this helper,
        // and the test goes on.
        QFile file(path(name));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
    }
    QStringList files() const
    {
        // Hidden files are included so that a leftover temporary file would show up in the
        // comparison.
        QStringList paths;
        QDirIterator all(folder.path(), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (all.hasNext())
            paths << all.next().mid(folder.path().size() + 1);
        paths.sort();
        return paths;
    }
    std::vector<quint32> both() const { return {disk->itemID(), card->itemID()}; }
    // The rvalue reference lets a test pass a temporary such as StopsAtOnce(). The path has no
    // extension: one catalog becomes List.xml, while several catalogs become one file each in a
    // folder named List.
    int toXml(const std::vector<quint32> &catalogs, Progress &&progress = UnseenProgress())
    {
        return exportCatalogsToXML(catalogs, settings, path("List"), progress).result;
    }

    SampleLibrary library;
    QTemporaryDir folder;
    // Needs library, so it must be declared after it. The folders Folder and In:side are created
    // along with the files, which makes five items in this catalog.
    ItemRef disk = library.add("Disk", {{"a\tb\r\nc"}, {"Folder/<&\"'>.jpg"}, {"Folder/In:side/-%d写真", 7}});
    ItemRef card = library.add("Card", {{"one.txt", 3}});
    ListSettings settings;
    UnseenProgress progress;
};

QList<qsizetype> tabsOfRows(const QByteArray &text)
{
    QList<qsizetype> tabs;
    for (const QByteArray &row : text.split('\n')) {
        // The line break at the end of the text leaves an empty last part that isn't a row.
        if (!row.isEmpty())
            tabs << row.count('\t');
    }
    return tabs;
}

// Returns "element=text" for every element that contains text.
QStringList valuesOf(const QByteArray &xml)
{
    QXmlStreamReader reader(xml);
    QStringList values;
    while (!reader.atEnd()) {
        // Text is added to the element that started last, and the whitespace used for indentation
        // is skipped. The name attribute is appended to the element name, so an annotation named
        // Shelf with the text top gives "annotationShelf=top".
        if (reader.readNext() == QXmlStreamReader::Characters && !reader.isWhitespace())
            values.last() += '=' + reader.text().toString();
        else if (reader.isStartElement())
            values << reader.name().toString() + reader.attributes().value("name").toString();
    }
    // The reader also reports an error if the document ends too early, so each call checks that
    // the XML is complete.
    EXPECT_FALSE(reader.hasError()) << qPrintable(reader.errorString());
    return values;
}
}

TEST_F(Lists, EveryRowHasAsManyFieldsAsTheHeader)
{
    settings.parts.reset(ListPart::CatalogInformation);
    ASSERT_EQ(exportManyCatalogs(both(), settings, path("list.txt"), progress).result, 0);
    const QList<qsizetype> tabs = tabsOfRows(read("list.txt"));
    // The header, five items of Disk and one of Card.
    EXPECT_EQ(tabs.size(), 1 + 5 + 1);
    EXPECT_GT(tabs.first(), 80);
    EXPECT_THAT(tabs, Each(tabs.first()));
    // In the name "a\tb\r\nc" the tab becomes a space and the line break becomes a comma with a
    // space. The path is divided by a colon unless a test chooses another divider.
    EXPECT_THAT(read("list.txt").toStdString(), testing::HasSubstr("a b, c\tDisk:a b, c\t1\t"));

    const ListMembers members(
        VextalItem::itemWithCatItem(disk->itemID(), itemAt(disk, "Folder")->itemSubID()));
    ASSERT_EQ(
        exportMembersToText(members, settings, path("folder.txt"), AfterStop::KeepPart, progress).result, 0);
    const QList<qsizetype> fewer = tabsOfRows(read("folder.txt"));
    EXPECT_EQ(fewer.size(), 1 + 2);
    EXPECT_THAT(fewer, Each(tabs.first()));
}

TEST_F(Lists, AQuotationAtTheBeginningOfAFieldDoesNotSwallowTheNextRows)
{
    const ItemRef letters = library.add("Letters", {{"\"Dear\" Anna"}, {"My \"dear\""}, {"\"Unfinished"}});
    settings.parts.reset();
    ASSERT_EQ(exportManyCatalogs({letters->itemID()}, settings, path("list.txt"), progress).result, 0);
    // Many programs take a quotation mark at the start of a field as the beginning of quoted text
    // that can run over several rows. Such a field is therefore enclosed and its marks are
    // doubled: "Dear" Anna gets three marks in front and two after Dear. A mark further inside a
    // field, as in My "dear", stays as it is.
    EXPECT_EQ(read("list.txt").trimmed(), "\"\"\"Dear\"\" Anna\"\nMy \"dear\"\n\"\"\"Unfinished\"");
}

TEST_F(Lists, ContainTheLocationOfTheDisk)
{
    ASSERT_EQ(dbSetCatalogString(disk->itemID(), CatalogString::Location, "Shelf 3"), 0);
    settings.parts.reset();
    settings.parts.set(ListPart::CatalogName);
    const ListMembers members(itemAt(disk, "Folder/In:side"));
    ASSERT_EQ(
        exportMembersToText(members, settings, path("list.txt"), AfterStop::KeepPart, progress).result, 0);
    // The %d in the name must arrive unchanged, so names can't be used as format strings.
    EXPECT_EQ(read("list.txt"), "Disk\tDisk\t-%d写真\tShelf 3\n");
    ASSERT_EQ(toXml({disk->itemID()}), 0);
    EXPECT_THAT(valuesOf(read("List.xml")), testing::Contains("catalogLocation=Shelf 3"));
}

TEST_F(Lists, FollowTheFoldersDownToTheChosenLevel)
{
    settings.parts.reset();
    settings.parts.set(ListPart::Path);
    settings.format = ListFormat::IndentedText;
    // Level 1 holds "a b, c" and Folder, level 2 the contents of Folder. The file in In:side is on
    // level 3 and has to be missing.
    settings.levels = 2;
    settings.divider = '/';
    ASSERT_EQ(exportManyCatalogs({disk->itemID()}, settings, path("list.txt"), progress).result, 0);
    // Each level below the first is indented by one tab. The divider only joins the parts of the
    // path, so the colon in In:side remains.
    EXPECT_EQ(read("list.txt").toStdString(),
        "\n\na b, c\tDisk/a b, c\n"
        "Folder\tDisk/Folder\n"
        "\t<&\"'>.jpg\tDisk/Folder/<&\"'>.jpg\n"
        "\tIn:side\tDisk/Folder/In:side\n");
}

TEST_F(Lists, XmlIsWellFormedWithAnyNames)
{
    ASSERT_EQ(toXml({disk->itemID()}), 0);
    const QStringList values = valuesOf(read("List.xml"));
    EXPECT_THAT(values,
        testing::IsSupersetOf(
            {"name=Disk", "name=<&\"'>.jpg", "path=/Folder/<&\"'>.jpg", "headline=]]> <b> &   '",
                "annotationShelf=top\t<left>", "annotationMine=\"yes\"", "type=Folder"}));
    // Three files and two folders, each as its own element.
    EXPECT_EQ(values.count("Item"), 5);
}

TEST_F(Lists, EachXmlListIsANewFileThatOtherProgramsOpen)
{
    // Takes the name that the next export would like to use, which is why that one becomes "List
    // 1.xml".
    write("List.xml", "<mine/>");
    ASSERT_EQ(toXml({card->itemID()}), 0);
    ASSERT_EQ(toXml(both()), 0);
    ASSERT_EQ(toXml({disk->itemID(), disk->itemID()}), 0); // two with the same name
    // This export gets a folder and names the file after the catalog, so the second round gives
    // "Card 1.xml" beside "Card.xml".
    const ListMembers members(card);
    for (int time = 0; time < 2; ++time)
        ASSERT_EQ(exportMembersToXML(members, settings, folder.path(), progress).result, 0);
    // Two catalogs went into List. The same catalog given twice went into "List 1", because List
    // was taken, and its second file got a number too. The order is that of sort(), where a space
    // comes before a dot and a dot before a slash.
    EXPECT_EQ(files(),
        (QStringList{"Card 1.xml", "Card.xml", "List 1.xml", "List 1/Disk 1.xml", "List 1/Disk.xml",
            "List.xml", "List/Card.xml", "List/Disk.xml"}));
    EXPECT_EQ(read("List.xml"), "<mine/>");
    for (const QString &file : files())
        EXPECT_FALSE(valuesOf(read(file)).isEmpty()) << qPrintable(file);
    EXPECT_THAT(valuesOf(read("List/Card.xml")), testing::Contains("name=one.txt"));
}

TEST_F(Lists, StoppingLeavesNoFileThatLooksComplete)
{
    write("list.txt", "old");
    StopsAtOnce stop;
    EXPECT_EQ(exportManyCatalogs(both(), settings, path("list.txt"), stop).result, Result::Cancelled);
    EXPECT_EQ(read("list.txt"), "old");

    // The first catalog's file stays and can be parsed to its end, while Card.xml must not appear.
    EXPECT_EQ(toXml(both(), StopsAtOnce()), Result::Cancelled);
    EXPECT_THAT(valuesOf(read("List/Disk.xml")), testing::Contains("name=Disk"));

    const ListMembers members(disk);
    EXPECT_EQ(exportMembersToText(members, settings, path("list.txt"), AfterStop::KeepPart, stop).result,
        Result::Cancelled);
    // Even with KeepPart, an export stopped this early must not replace the older list.
    EXPECT_EQ(read("list.txt"), "old");
    EXPECT_EQ(files(), (QStringList{"List/Disk.xml", "list.txt"}));
}

TEST_F(Lists, AFullDiskIsReportedAndKeepsTheOlderFile)
{
    write("list.txt", "old");
    FaultyDisk full;
    full.room = 1000;
    EXPECT_EQ(exportManyCatalogs(both(), settings, path("list.txt"), progress).result, ENOSPC);
    EXPECT_EQ(read("list.txt"), "old");
    settings.parts.set(ListPart::Thumbnails);
    // Sets the room anew, so that the second export doesn't depend on what the first one used.
    full.room = 1000;
    EXPECT_EQ(toXml(both()), ENOSPC);
    // Folders are listed as well, so the export also has to remove the List folder it began.
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
        QStringList{"list.txt"});
}

TEST_F(Lists, ThumbnailsAreBesideTheList)
{
    settings.parts.set(ListPart::Thumbnails);
    // The slash in the catalog name can't be part of a file name and is written as a colon. The
    // stored block is just the letters "jpg", no real picture, so this works only if thumbnails
    // are copied without being decoded.
    const ItemRef photos = library.add("Photos/2", {{"a.jpg"}}, {}, [](NewCatalog &catalog) {
        catalog.blocks = BLOBWriterRef::dbBlockStoreOpen(QDir::tempPath(), true);
        catalog.blocks->dbBlockStoreAddBlock(1, BlockType::Thumbnail, "jpg");
    });
    storeFlags(itemAt(photos, "a.jpg"), ItemFlag::HasBlocks);
    ASSERT_EQ(toXml({photos->itemID()}), 0);
    const QString name = QString("%1-1.jpg").arg(photos->itemID());
    EXPECT_EQ(read("List/Photos:2-Thumbs/" + name), "jpg");
    EXPECT_THAT(valuesOf(read("List/Photos:2.xml")), testing::Contains("image=" + name));
}

TEST_F(Lists, HaveDatesInTheChosenFormat)
{
    const MacSeconds moment = convCFDateRefToMacTime(civilDateTime(2024, 3, 9, 7, 5, 1));
    QStringList texts;
    // The day 9 and the month 3 differ, so swapped numbers would be noticed. Forms 0 and 1 are
    // left out of this comparison.
    for (int form = 2; form < listDateForms; ++form)
        texts << exportMakeDateTimeString(moment, form);
    EXPECT_THAT(texts,
        ElementsAre("09.03.2024, 07:05", "2024:03:09:07:05", "2024:03:09", "09.03.2024", "03/09/2024",
            "2024-03-09 07:05:01"));
    // The time 0 stands for no date and gives a dash.
    EXPECT_EQ(exportMakeDateTimeString(0, 0), "-");
}

TEST_F(Lists, CommentsAreReportedOnce)
{
    // name[6] is the character after "Folder": the terminating zero for the folder itself, a slash
    // for the two files. The folder thus gets its own comment and both files get "Same".
    for (const char *name : {"Folder", "Folder/<&\"'>.jpg", "Folder/In:side/-%d写真"})
        storeField(
            itemAt(disk, name), ItemField::Comment, name[6] ? "Same" : "of a folder", ItemFlag::HasComment);
    // The comments are joined by line breaks and otherwise unchanged, including the carriage
    // return at the end of the first.
    EXPECT_EQ(uniqueCommentsOfItemsInFolder(*disk), "one\ntwo\t\"three\"\r\nof a folder\nSame");
    // The comment of the folder that was asked for isn't part of its result.
    EXPECT_EQ(uniqueCommentsOfItemsInFolder(*itemAt(disk, "Folder")), "Same");
    // No comments at all give a null string, not merely an empty one.
    EXPECT_TRUE(uniqueCommentsOfItemsInFolder(*card).isNull());
}
