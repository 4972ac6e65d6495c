/*
 * Checks that the readers of markup lists survive damaged, hostile and extremely deep input. A
 * table pairs each reader with a small document that it accepts. One test cuts and damages these
 * documents, another puts an entity declaration in front of them, and the last builds its own
 * documents with 100,000 levels. The steps are the same throughout: a ForeignFile gets the
 * content, read() runs one reader on it, and the result is then looked up in its catalogs.
 */
#include "importers/markup/markup.h"

#include "importers/foreignfile.h"
#include "support/fuzz.h"

// Files from failing disks and from people with bad intentions.

static const struct {
    ReadForeignFile read;
    // Must import with at least one catalog, or DamagedFilesHaveAnEnd stops before it damages
    // anything.
    QByteArray sound;
} markupFormats[] = {
    {readIView,
        "<CatalogType><Catalog pathType=\"Posix\"/><UserFieldList><U>Room</U></UserFieldList><MediaItemList>"
        "<MediaItem><AssetProperties><Filepath>file:///Volumes/A/x%20y/p.jpg</Filepath><Filename>p.jpg</"
        "Filename>"
        "<MediaType>JPEG</MediaType><FileSize>10</FileSize><Label>3</Label><Created>2005:03:7 "
        "10:20:30</Created>"
        "</AssetProperties><UserFields><UserField_1>hall</UserField_1></UserFields><MetaDataFields>"
        "<ExifVersion>2.2</ExifVersion><Latitude>N 051° 30' "
        "12.34</Latitude></MetaDataFields><AnnotationFields>"
        "<Keyword>a</Keyword></AnnotationFields></MediaItem></MediaItemList></CatalogType>"},
    {readDeliciousLibrary,
        "<plist><array><dict><key>type</key><string>Music</string><key>title</key><string>a</string>"
        "<key>tracksCompositeString</key><string>1\n2</string></dict></array></plist>"},
    {readWhereIsIt,
        "<ITEM ItemType=\"Disk\">\n<NAME>A</NAME>\n</ITEM>\n<ITEM ItemType=\"File\">\n<NAME>a&amp;b</NAME>\n"
        "<DISK_NAME>A</DISK_NAME>\n<PATH>\\x\\y</PATH>\n<DESCRIPTION><![CDATA[\nc\n]]></DESCRIPTION>\n</"
        "ITEM>\n"},
    {readBrokenCross,
        "<Broken_X_Database><CD_DVD Name=\"A\" Date=\"06.05.04 07:08\" Size=\"1\"><File_Folder Name=\"x\">"
        "<File Name=\"y\" Size=\"5\"/></File_Folder></CD_DVD></Broken_X_Database>"},
    {readAdc,
        "<DOC_Index><File_Info><Disk_Name>A</Disk_Name><File_Path>C:</File_Path><File_Name>x</File_Name>"
        "<Type>Folder</Type></File_Info><File_Info><Disk_Name>A</Disk_Name><File_Path>C:\\x</File_Path>"
        "<File_Name>y</File_Name><File_Size>1,5 MB</File_Size></File_Info></DOC_Index>"},
};

TEST(Markup, DamagedFilesHaveAnEnd)
{
    ForeignFile file("list.xml");
    for (const auto &[read, sound] : markupFormats) {
        file.write(sound);
        // Without this check a mistake in the table would go unnoticed: the loops below would only
        // repeat an early refusal.
        ASSERT_EQ(file.read(read).kind, ImportOutcome::Imported);
        ASSERT_FALSE(file.catalogs.empty());
        // Tries each shorter beginning, from the empty file to one byte less than the whole. The
        // outcome is left open, as a text that lacks just its last line break may still be
        // readable. What counts is that the reader returns.
        for (qsizetype size = 0; size < sound.size(); ++size) {
            file.write(sound.first(size));
            file.read(read);
        }
        for (Fuzzer fuzzer; fuzzer.goesOn();) {
            file.write(fuzzer.damaged(sound).toByteArray());
            file.read(read);
            // An item takes more than one byte of markup, so a higher count would mean that the
            // reader makes up items or repeats them.
            for (const ForeignCatalog &catalog : file.catalogs)
                ASSERT_LE(catalog.catalog.data.count(), quint64(sound.size()));
        }
    }
}

// A few kilobytes of entities can expand to gigabytes.
TEST(Markup, FilesThatDeclareEntitiesAreRefused)
{
    for (const auto &[read, sound] : markupFormats) {
        if (read == readWhereIsIt)
            continue; // its reader doesn't expand entities
        // The entity is harmless and isn't used anywhere. The declaration alone must be enough for
        // a refusal.
        ForeignFile file("list.xml", "<!DOCTYPE list [<!ENTITY a 'plist'>]>" + sound);
        EXPECT_NE(file.read(read).kind, ImportOutcome::Imported) << sound.first(20).constData();
        EXPECT_TRUE(file.catalogs.empty()) << sound.first(20).constData();
    }
}

TEST(Markup, FoldersCanBeNestedToAnyDepth)
{
    // Deep enough that a reader or a destructor calling itself for each level would probably
    // exhaust the stack.
    constexpr int depth = 100'000;
    // Without a closing part the elements stay open until the surrounding text or the file ends.
    const auto nested = [](const QByteArray &opening, const QByteArray &closing = {}) {
        return opening.repeated(depth) + closing.repeated(depth);
    };
    const struct {
        ReadForeignFile read;
        QByteArray content;
        // Expected in the first catalog. The path of 100,000 folders gives depth + 1, because the
        // file itself counts too.
        quint64 items;
    } cases[] = {
        {readBrokenCross,
            "<CD_DVD Name=\"A\" Date=\"\" Size=\"\">" + nested("<File_Folder Name=\"x\">", "</File_Folder>")
                + "</CD_DVD>",
            depth},
        {readBrokenCross, "<CD_DVD Name=\"A\" Date=\"\" Size=\"\">" + nested("<File_Folder Name=\"x\">"),
            depth},
        {readWhereIsIt, "<ITEM ItemType=\"File\"><NAME>a</NAME><PATH>" + nested("\\x") + "</PATH></ITEM>",
            depth + 1},
        {readIView,
            "<CatalogType><Catalog pathType=\"MAC\"/><MediaItemList><MediaItem><AssetProperties><Filename>a"
            "</Filename><Filepath>"
                + nested("<b>x:", "</b>")
                + "</Filepath></AssetProperties></MediaItem></MediaItemList></CatalogType>",
            depth},
        {readWhereIsIt, "<ITEM ItemType=\"File\">" + nested("<NAME>"), 0},
        {readDeliciousLibrary, "<plist>" + nested("<array>", "</array>") + "</plist>", 0},
    };
    for (const auto &[read, content, items] : cases) {
        ForeignFile file("list.xml", content);
        file.read(read);
        // Where 0 is expected, no catalog at all is as good as an empty one.
        EXPECT_EQ(file.catalogs.empty() ? 0 : file.catalogs[0].catalog.data.count(), items)
            << content.first(60).constData();
    }
}
