/*
 * Feeds small XML lists to readWhereIsIt, readBrokenCross and readAdc and compares the catalogs
 * that come out. Helpers build the records of two of the formats, so a test spells out little more
 * than the fields it is about. A ForeignFile holds the text, read passes it to a reader and
 * returns the outcome, and the results are then in its catalogs. A tree is compared in its stored
 * order, each entry being a path and a size, with a slash after the name of a folder.
 */
#include "importers/markup/markup.h"

#include "importers/foreignfile.h"

// XML that Windows programs export from their catalogs.

static QByteArray whereIsItItem(const char *type, const QByteArrayList &lines)
{
    // Each entry of lines goes on an indented line of its own, so a text split over several
    // entries has that indent inside it.
    return QByteArray(" <ITEM ItemType=\"") + type + "\">\r\n  " + lines.join("\r\n  ") + "\r\n </ITEM>\r\n";
}

// The texts are inserted as they are, so a caller writes the entities itself. An own value for
// more replaces the size too.
static QByteArray whereIsItFile(const QByteArray &name, const QByteArray &path, const QByteArray &disk,
    const QByteArray &more = "<SIZE>10</SIZE>")
{
    return whereIsItItem("File",
        {"<NAME>" + name + "</NAME>", "<DISK_NAME>" + disk + "</DISK_NAME>", "<PATH>" + path + "</PATH>",
            more});
}

// Three catalogs are expected, in the order in which their disks first appear: "Tom & Jerry",
// "Other", which is known just from the DISK_NAME of a file, and "Empty", which has no files. The
// file "late" follows one of "Other" and still has to reach the first catalog.
TEST(WhereIsIt, MakesACatalogForEveryDisk)
{
    ForeignFile file("list.xml",
        "<?xml version=\"1.0\" encoding=\"windows-1252\"?>\r\n<REPORT>\r\n"
            + whereIsItItem("Disk",
                {"<NAME>Tom &amp; Jerry</NAME>", "<DISK_NUM>17</DISK_NUM>",
                    "<DISK_TYPE>DVD-ROM (4 GB)</DISK_TYPE>", "<DISK_LOCATION>Shelf</DISK_LOCATION>",
                    "<CATEGORY>Films</CATEGORY>", "<SIZE>4000</SIZE>", "<DATE>2004-05-06</DATE>",
                    "<TIME>07:08:09</TIME>", "<DESCRIPTION><![CDATA[", "line one", "line & two",
                    "]]></DESCRIPTION>"})
            + whereIsItFile("M\xFCll & <", "\\A &amp; B\\C\\", "Tom &amp; Jerry",
                "<EXT>txt</EXT><SIZE>10</SIZE><DATE>2004-05-06</DATE><TIME>07:08:09</TIME>"
                "<DESCRIPTION>R&amp;D</DESCRIPTION>")
            + whereIsItItem("Folder",
                {"<NAME>A &amp; B</NAME>", "<DISK_NAME>Tom &amp; Jerry</DISK_NAME>", "<PATH>\\</PATH>",
                    "<SIZE>77</SIZE>", "<DATE>2004-05-06</DATE>", "<TIME>07:08:09</TIME>"})
            + whereIsItFile("loose", "\\", "Other") + whereIsItFile("late", "", "Tom &amp; Jerry")
            + whereIsItItem("Disk", {"<NAME>Empty</NAME>"}) + "</REPORT>\r\n");
    EXPECT_EQ(file.read(readWhereIsIt).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3);
    const ForeignCatalog &disk = file.catalogs[0];
    EXPECT_EQ(disk.text(CatalogField::Name), "Tom & Jerry");
    EXPECT_EQ(disk.text(CatalogField::OwnSerialNumber), "17");
    EXPECT_EQ(disk.text(CatalogField::Location), "Shelf");
    EXPECT_EQ(disk.text(CatalogField::Extra1), "Films");
    // simplified() removes the indents that whereIsItItem puts inside the CDATA section, where a
    // bare & is ordinary text.
    EXPECT_EQ(disk.text(CatalogField::Comment).simplified(), "line one line & two");
    const dbmemCatBlock &block = disk.catalog.block;
    EXPECT_EQ(block.mVolumeType, 6);
    EXPECT_EQ(confFilesystemToString(block.mFSType), "Other file system");
    // The size comes from the SIZE of the disk itself and not from its files, which add up to 20.
    EXPECT_EQ(block.mSizeOfVolume, 4000);
    const TMTime date = makeTamblorFullDateTime(2004, 5, 6, 7, 8, 0);
    EXPECT_EQ(convMacTime2TamblorTime(block.mVolumeModified), date);

    // The folder C has no record: it is made from the path of the file and gets that file's size,
    // 10. "A & B" keeps its listed 77, though its record comes after the file inside it. The file
    // name holds a bare & and < in the list and must survive them, and its EXT is appended as
    // ".txt".
    EXPECT_EQ(disk.tree(), QStringList({"A & B/ 77", "A & B/C/ 10", "A & B/C/Müll & <.txt 10", "late 10"}));
    EXPECT_EQ(disk.field("A & B/C/Müll & <.txt", ItemField::Comment), "R&D");
    EXPECT_EQ(disk.record("A & B/C/Müll & <.txt").modified, date);
    EXPECT_EQ(disk.record("A & B/").modified, date);

    // "Other" has no Disk record, so its comment is the default one and its size is the total of
    // its files.
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Comment), "Import from WhereIsIt");
    EXPECT_EQ(file.catalogs[1].catalog.block.mSizeOfVolume, 10);
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "Empty");
}

// The name alone cannot tell these two disks apart. Every row must give the same two catalogs,
// Shelf with file a and Box with file b, whether the disk number connects file and disk or, where
// the numbers are empty, the order of the records does.
TEST(WhereIsIt, DisksWithTheSameNameStayApart)
{
    const auto disk = [](const QByteArray &number, const QByteArray &location) {
        return whereIsItItem("Disk",
            {"<NAME>DATA</NAME>", "<DISK_NUM>" + number + "</DISK_NUM>",
                "<DISK_LOCATION>" + location + "</DISK_LOCATION>"});
    };
    const auto file = [](const QByteArray &name, const QByteArray &number) {
        return whereIsItFile(name, "", "DATA", "<SIZE>1</SIZE><DISK_NUM>" + number + "</DISK_NUM>");
    };
    // In the second row the files come before the disk records, so a file can find its disk by
    // number alone. In the third, the file belongs to the disk record just before it.
    const struct {
        const char *what;
        QByteArray list;
        QStringList numbers;
    } cases[] = {
        {"in turn", disk("1", "Shelf") + file("a", "1") + disk("2", "Box") + file("b", "2"), {"1", "2"}},
        {"sorted by name", file("a", "1") + file("b", "2") + disk("1", "Shelf") + disk("2", "Box"),
            {"1", "2"}},
        {"without numbers", disk("", "Shelf") + file("a", "") + disk("", "Box") + file("b", ""), {"", ""}},
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(row.what);
        ForeignFile list("list.xml", row.list);
        list.read(readWhereIsIt);
        ASSERT_EQ(list.catalogs.size(), 2u);
        for (const auto &[i, place, name] : {std::tuple(0, "Shelf", "a 1"), std::tuple(1, "Box", "b 1")}) {
            EXPECT_EQ(list.catalogs[size_t(i)].text(CatalogField::Name), "DATA");
            EXPECT_EQ(list.catalogs[size_t(i)].text(CatalogField::OwnSerialNumber), row.numbers[i]);
            EXPECT_EQ(list.catalogs[size_t(i)].text(CatalogField::Location), place);
            EXPECT_EQ(list.catalogs[size_t(i)].tree(), QStringList(name));
        }
    }
}

// A list is complete once its root element is closed; blank lines after that do no harm.
TEST(WhereIsIt, ReportsTruncatedFiles)
{
    // The Head element and the attribute of REPORT also check that the reader gets past markup
    // other than items.
    const QByteArray list = "<?xml version=\"1.0\"?>\r\n<Head/><REPORT Title=\"a\">\r\n"
        + whereIsItFile("a", "", "D") + whereIsItFile("b", "", "D") + "</REPORT>";
    ForeignFile file("list.xml", list + "\r\n\r\n");
    EXPECT_EQ(file.read(readWhereIsIt).kind, ImportOutcome::Imported);
    // The cuts start just before the end tag of the first item and go up to the whole list less
    // one byte, so even a missing last ">" has to be reported.
    for (qsizetype size = list.indexOf("</ITEM>"); size < list.size(); ++size) {
        file.write(list.first(size));
        EXPECT_EQ(file.read(readWhereIsIt).kind, ImportOutcome::Trouble) << size;
    }
}

// Without a SIZE the folder shows the sum of what it holds, here the 10 of its one file. The items
// also stand without an XML declaration or a REPORT element around them, and the path "\A" has no
// backslash at its end.
TEST(WhereIsIt, AFolderWithoutASizeGetsTheTotalOfItsFiles)
{
    ForeignFile file("list.xml",
        whereIsItItem("Folder", {"<NAME>A</NAME>", "<DISK_NAME>D</DISK_NAME>", "<PATH>\\</PATH>"})
            + whereIsItFile("a", "\\A", "D"));
    file.read(readWhereIsIt);
    EXPECT_EQ(file.catalogs.at(0).tree(), QStringList({"A/ 10", "A/a 10"}));
    EXPECT_EQ(file.catalogs.at(0).catalog.block.mSizeOfVolume, 10);
}

TEST(WhereIsIt, DescriptionsKeepTheirLines)
{
    ForeignFile file("list.xml",
        whereIsItFile("a", "", "D", "<DESCRIPTION><![CDATA[\r\nline one\r\n\r\nline two\r\n]]></DESCRIPTION>")
            + whereIsItFile("b", "", "D", "<DESCRIPTION>short</DESCRIPTION>") + whereIsItFile("c", "", "D"));
    file.read(readWhereIsIt);
    ASSERT_EQ(file.catalogs.size(), 1);
    // The line breaks next to the CDATA marks are dropped, the blank line between the texts stays,
    // and each CR LF becomes one LF.
    EXPECT_EQ(file.catalogs[0].field("a", ItemField::Comment), "line one\n\nline two");
    EXPECT_EQ(file.catalogs[0].field("b", ItemField::Comment), "short");
    // The file c shows that reading goes on properly after both kinds of description.
    EXPECT_EQ(file.catalogs[0].tree().size(), 3);
}

// The direct items of a folder come first, then those of its subfolders: A, Müll and C, then B and
// "2 & 4" in A, then 3 in B. The German names Dateiordner and Nummer must work like File_Folder
// and Number.
TEST(BrokenCross, ListsTheItemsOfAFolderBeforeThoseInside)
{
    ForeignFile file("list.xml",
        "<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><Broken_X_Database>"
        "<CD_DVD Name=\"One\" Date=\"06.05.04 07:08\" Description=\"\" Nummer=\"12\" Size=\"9\">"
        "<File_Folder Name=\"A\" Date=\"06.05.04 07:08\"><Dateiordner Name=\"B\"><File Name=\"3\" "
        "Size=\"5\"/>"
        "</Dateiordner><File Name=\"2 &amp; 4\" Size=\"7\" Date=\"06.05.04 07:08\"/></File_Folder>"
        "<File Name=\"M\xFCll\" Size=\"1\"><File Name=\"no folder\"/></File><File_Folder "
        "Name=\"C\"/></CD_DVD>"
        "<Audio_CD Name=\"Two\" Description=\"Songs\" Number=\"13\"/>"
        "<Network_Drive Name=\"Three\"><File Name=\"x\"/></Network_Drive></Broken_X_Database>");
    EXPECT_EQ(file.read(readBrokenCross).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3);
    const ForeignCatalog &disc = file.catalogs[0];
    // Folder sizes are sums: B has 5, and A has 5 + 7 = 12. The file nested in another file is
    // left out, as a file cannot hold items.
    EXPECT_EQ(disc.tree(), QStringList({"A/ 12", "Müll 1", "C/ 0", "A/B/ 5", "A/2 & 4 7", "A/B/3 5"}));
    // The list writes 06.05.04, which is read with the day first, as 6 May 2004.
    const TMTime date = makeTamblorFullDateTime(2004, 5, 6, 7, 8, 0);
    EXPECT_EQ(disc.record("A/").modified, date);
    EXPECT_EQ(disc.record("A/2 & 4").modified, date);
    EXPECT_EQ(disc.text(CatalogField::VolumeName), "One");
    // An empty Description counts as none, so the default comment is used.
    EXPECT_EQ(disc.text(CatalogField::Comment), "Import from Broken Cross");
    EXPECT_EQ(disc.text(CatalogField::OwnSerialNumber), "12");
    EXPECT_EQ(disc.catalog.block.mVolumeType, 6);
    // 12 for A and 1 for Müll; the Size="9" of the disc is not used.
    EXPECT_EQ(disc.catalog.block.mSizeOfVolume, 13);
    EXPECT_EQ(convMacTime2TamblorTime(disc.catalog.block.mCatalogUpdated), date);
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Comment), "Songs");
    EXPECT_EQ(file.catalogs[1].text(CatalogField::OwnSerialNumber), "13");
    EXPECT_EQ(file.catalogs[1].catalog.block.mVolumeType, quint32(VolumeType::AudioCD));
    EXPECT_EQ(file.catalogs[2].catalog.block.mVolumeType, quint32(VolumeType::Server));

    // A disc without the Broken_X_Database element around it is accepted if it has a Date
    // attribute, even an empty one. The second text differs just in lacking it and is taken for
    // another format.
    file.write("<CD_DVD Name=\"Alone\" Date=\"\" Size=\"\"><File Name=\"x\"/></CD_DVD>");
    EXPECT_EQ(file.read(readBrokenCross).kind, ImportOutcome::Imported);
    // One catalog and not four: a new read does not keep the results of the one before.
    EXPECT_EQ(file.catalogs.size(), 1);
    file.write("<CD_DVD Name=\"Alone\" Size=\"\"><File Name=\"x\"/></CD_DVD>");
    EXPECT_EQ(file.read(readBrokenCross).kind, ImportOutcome::OtherFormat);
}

// The type "Folder" makes the record a folder. Nothing is escaped here, so a caller writes &amp;
// itself.
static QByteArray adcRecord(const QByteArray &disk, const QByteArray &path, const QByteArray &name,
    const QByteArray &type = "Text", const QByteArray &more = {})
{
    return "<File_Info><Disk_Name>" + disk + "</Disk_Name><File_Path>" + path + "</File_Path><File_Name>"
        + name + "</File_Name><Type>" + type + "</Type>" + more + "</File_Info>\n";
}

// Records are taken in turn, and a new catalog starts when the disk name differs from the one
// before. Case does not count, so "a" continues "A", but the "A" after "B" starts a third catalog.
// The first record names no disk and leaves no trace.
TEST(Adc, StartsACatalogWheneverTheDiskChanges)
{
    ForeignFile file("list.xml",
        "<?xml version=\"1.0\"?><DOC_Index><File_Info><File_Name>of no disk</File_Name></File_Info>"
            + adcRecord("A", "C:", "Photos", "Folder", "<File_Size>9 KB</File_Size>")
            + adcRecord("a", "C:\\Photos", "R&amp;D.txt", "Text",
                "<File_Size>1,5 MB</File_Size><File_Date>05/06/2004</File_Date><File_Time>7:08:09 "
                "PM</File_Time>"
                "<Category>Work &amp; more</Category>")
            + adcRecord("A", "C:\\Photos", "2004", "Folder")
            + adcRecord("A", "C:\\Photos\\2004\\", "b", "Text", "<File_Size>20 bytes</File_Size>")
            + adcRecord("A", "C:\\Late\\In", "c")
            + adcRecord("A", "C:", "Late", "Folder", "<Category>x</Category>")
            + adcRecord("A", "\\\\server\\share", "f") + adcRecord("B", "\\", "d") + adcRecord("A", "", "e")
            + "</DOC_Index>");
    EXPECT_EQ(file.read(readAdc).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 3);
    const ForeignCatalog &disk = file.catalogs[0];
    // Photos shows the sum 1500000 + 20 and not its listed 9 KB; "1,5 MB" has a decimal comma and
    // counts in thousands. Late and In are made from the path of c, and the later record of Late
    // adds its comment to that folder without a second entry. The drive and the server share are
    // left out of the paths.
    EXPECT_EQ(disk.tree(),
        QStringList({"Photos/ 1500020", "Photos/R&D.txt 1500000", "Photos/2004/ 20", "Photos/2004/b 20",
            "Late/ 0", "Late/In/ 0", "Late/In/c 0", "f 0"}));
    EXPECT_EQ(disk.field("Late/", ItemField::Comment), "x");
    // The date is read with the month first, so 05/06/2004 is 6 May, and 7 PM becomes 19.
    EXPECT_EQ(disk.record("Photos/R&D.txt").modified, makeTamblorFullDateTime(2004, 5, 6, 19, 8, 0));
    EXPECT_EQ(disk.field("Photos/R&D.txt", ItemField::Comment), "Work & more");
    EXPECT_EQ(disk.text(CatalogField::VolumeName), "A");
    EXPECT_EQ(disk.text(CatalogField::Comment), "Import from ADC");
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "B");
    EXPECT_EQ(file.catalogs[2].text(CatalogField::Name), "A");
    EXPECT_EQ(file.catalogs[2].tree(), QStringList("e 0"));
}

// A drive is left out when it occurs in paths alone, but here it has a folder record of its own,
// so the paths must lead into that folder. Its colon becomes a slash: the first slash in "C//"
// belongs to the name, the second marks a folder.
TEST(Adc, ADriveInTheListBecomesAFolder)
{
    ForeignFile file("list.xml",
        "<DOC_Index>" + adcRecord("A", "", "C:", "Folder") + adcRecord("A", "C:", "Photos", "Folder")
            + adcRecord("A", "C:\\Photos", "a") + "</DOC_Index>");
    file.read(readAdc);
    ASSERT_EQ(file.catalogs.size(), 1);
    EXPECT_EQ(file.catalogs[0].tree(), QStringList({"C// 0", "C//Photos/ 0", "C//Photos/a 0"}));
}

TEST(XmlExport, TextsThatAreNotUtf8UseTheWindowsEncoding)
{
    constexpr qsizetype portion = 65536, beforeBorder = 119;
    // Both spell "€ ü", in 6 bytes as UTF-8 and in 3 as windows-1252. The windows bytes are not
    // valid UTF-8, which is how the two can be told apart.
    const QByteArray utf8 = "\xE2\x82\xAC \xC3\xBC", windows = "\x80 \xFC";
    // The third row declares UTF-8 but holds windows bytes, so the bytes have to decide and not
    // the declaration.
    const struct {
        QByteArray start, name;
    } cases[] = {
        {"", windows},
        {"<?xml version=\"1.0\"?>", windows},
        {"<?xml version=\"1.0\" encoding=\"UTF-8\"?>", windows},
        {"<?xml version=\"1.0\" encoding=\"windows-1252\"?>", windows},
        {"<?xml version=\"1.0\"?>", utf8},
    };
    for (const auto &[start, name] : cases) {
        for (const int shift : {0, 1, 2, 3}) { // so that a character is split between two portions
            QByteArray file = start + "<DOC_Index>";
            // The spaces end 119 + shift bytes before the border. The record has 69 bytes before
            // its name, so the border falls 50 + shift bytes into the name, which is 60 or 120
            // bytes long. In UTF-8, where "€ ü" repeats every 6 bytes, shift 0 cuts after the
            // second byte of € and shift 3 between the two bytes of ü. A change to the start of
            // adcRecord moves these places.
            file += QByteArray(portion - file.size() - beforeBorder - shift, ' ');
            file += adcRecord("A", "", name.repeated(20)) + "</DOC_Index>";
            ForeignFile list("list.xml", file);
            EXPECT_EQ(list.read(readAdc).kind, ImportOutcome::Imported) << start.constData();
            ASSERT_EQ(list.catalogs.size(), 1u);
            EXPECT_EQ(list.catalogs[0].tree().last(), QStringLiteral("€ ü").repeated(20) + " 0")
                << start.constData();
        }
    }
    // The text ends after two of the three bytes of €. Such a cut must not pass for the Windows
    // encoding, and the record completed before it is kept although the outcome is Trouble.
    ForeignFile cut("list.xml", "<DOC_Index>" + adcRecord("A", "", utf8) + "<File_Info><Disk_Name>\xE2\x82");
    EXPECT_EQ(cut.read(readAdc).kind, ImportOutcome::Trouble);
    EXPECT_EQ(cut.catalogs.at(0).tree(), QStringList("€ ü 0"));

    ForeignFile wide("list.xml");
    // The text declares no encoding, so the byte order mark is what announces UTF-16.
    QStringEncoder utf16(QStringEncoder::Utf16LE, QStringConverter::Flag::WriteBom);
    wide.write(utf16.encode(QString::fromUtf8("<DOC_Index>" + adcRecord("A", "", utf8) + "</DOC_Index>")));
    wide.read(readAdc);
    ASSERT_EQ(wide.catalogs.size(), 1u);
    EXPECT_EQ(wide.catalogs[0].tree(), QStringList("€ ü 0"));
}
