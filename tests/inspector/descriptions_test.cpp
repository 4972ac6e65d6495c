/*
 * Checks the sections and rows that the inspector shows for files, catalogs and catalog folders.
 * The fixture supplies a library with a catalog named Disk, of() describes one of its items, and
 * idsOf and linesOf turn the result into plain strings for the matchers. A description reflects
 * the moment of the call, so tests change a preference, a stored field, a lock or the connected
 * medium and then call of() again. An Installed<MediumAt> stands for a connected volume as long as
 * the variable exists.
 */
#include "inspector/sections/descriptions.h"

#include "catalog/fixtures/standins.h"
#include "catalog/library/catalogdata.h"
#include "catalog/storage/cataloglist.h"
#include "controls/commands/windowcontrollerprotocol.h"
#include "inspector/fixtures/inspectedlibrary.h"

#include <QDir>
#include <QScopeGuard>
#include <gmock/gmock.h>

using namespace testing;

namespace {
class Descriptions : public InspectedLibrary {
protected:
    // The style matters for the preview, which a preference can limit to some styles.
    static InspectorSections of(const ItemRef &item, VXViewStyle style = VXViewStyle::Icons)
    {
        return describeItem(*item, style);
    }
    // Works for the ID of a whole section as well as for that of a single row.
    void hide(const QString &id) { prefer(visibilityPreference(id).key(), false); }
    // Changes the stored status of the catalog, which its files then follow. The inner 0 reports
    // success from the edit, the outer one expects it from editFields.
    void lockDisk(CatalogStatus status = CatalogStatus::Locked) const
    {
        EXPECT_EQ(CatalogList::singleton()
                      .find(disk->itemID())
                      ->editFields([&](dbmemCatBlock &block, CatalogFields &) {
                          block.mCatalogStatus = status;
                          return 0;
                      }),
            0);
    }
};

// A search result that stands for another item. Its own token says FoundItem, and realToken leads
// to the item whose sections are to be shown.
class Hit : public VextalItem {
public:
    explicit Hit(const pmrToken &real)
        : VextalItem({ItemClass::FoundItem, 0, 1}, {}, false)
        , m_real(real)
    {
    }
    pmrToken realToken() const override { return m_real; }

private:
    pmrToken m_real;
};

// Reports write protection whatever the permissions of the real file are.
struct WriteProtected : VextalItem {
    using VextalItem::VextalItem;
    bool isWriteProtected() const override { return true; }
};

std::vector<std::string> idsOf(const InspectorSections &sections)
{
    std::vector<std::string> ids;
    for (const InspectorSection &section : sections)
        ids.push_back(section.id.toStdString());
    return ids;
}

// "Title: text" for each row of the section with this ID, or only the text if there is no title.
std::vector<std::string> linesOf(const InspectorSections &sections, const QString &id)
{
    // A section that is absent gives no lines at all, so Not(Contains(...)) holds for it too.
    // Where a test expects a row to be gone, another match on the same section shows that it is
    // still there.
    std::vector<std::string> lines;
    for (const InspectorSection &section : sections) {
        for (const InspectorRow &row : section.id == id ? section.rows : QList<InspectorRow>()) {
            // A rating has its value in number and not in text.
            const QString text =
                row.kind == InspectorRow::Kind::Rating ? QString::number(row.number) : row.text;
            lines.push_back((row.title.isEmpty() ? text : row.title + ": " + text).toStdString());
        }
    }
    return lines;
}
}

TEST_F(Descriptions, EachKindOfItemHasItsSections)
{
    const std::vector<std::string> photo = {
        "IID-PREVIEW", "IID-FILE", "IID-PHOTO", "IID-EXIF", "IID-IPTC", "IID-CUST", "IID-CATEXCERPT"};
    // A hit must give the same sections as the item it stands for. The last three rows, a found
    // set and two IDs of 9999 that belong to nothing, must give an empty description and not fail.
    const std::pair<ItemRef, std::vector<std::string>> cases[] = {
        {at("photo.jpg"), photo},
        {std::make_shared<Hit>(at("photo.jpg")->token()), photo},
        {at("song.mp3"), {"IID-FILE", "IID-ID3", "IID-CATEXCERPT"}},
        {at("sound.wav"), {"IID-FILE", "IID-ID3", "IID-CATEXCERPT"}},
        {at("clip.mov"), {"IID-FILE", "IID-VIDEO", "IID-CUST", "IID-AUTA", "IID-CATEXCERPT"}},
        {at("paper.pdf"), {"IID-FILE", "IID-PAGE", "IID-CONTENT", "IID-CATEXCERPT"}},
        {at("book.epub"), {"IID-FILE", "IID-CATEXCERPT"}},
        {at("big"), {"IID-FILE", "IID-CATEXCERPT"}},
        {disk, {"IID-CATALOG"}},
        {std::make_shared<Hit>(disk->token()), {"IID-CATALOG"}},
        {library.addFolder("Shelf"), {"IID-CATFOLDER"}},
        {VextalItem::itemWithFoundSet(0), {}},
        {VextalItem::itemWithCatItem(disk->itemID(), 9999), {}},
        {VextalItem::itemWithCatalog(9999), {}},
    };
    for (const auto &[item, ids] : cases)
        EXPECT_EQ(idsOf(of(item)), ids) << qPrintable(item->description());
}

TEST_F(Descriptions, APhoto)
{
    const InspectorSections sections = of(at("photo.jpg"));
    EXPECT_EQ(sections[0].rows[0].media, at("photo.jpg")->photoThumbnailData());
    EXPECT_EQ(sections[0].rows[0].number, 1) << "it has a geotag";
    EXPECT_THAT(linesOf(sections, SectionID::Photo),
        ElementsAre("Size: 600 x 400", "Resolution: 72 dpi", StartsWith("Format: ")));
    // ElementsAre also fixes the order and allows no further rows. The tags in the camera model
    // have to stay as they were stored.
    EXPECT_THAT(linesOf(sections, SectionID::Exif),
        ElementsAre("Camera maker: Maker", "Camera model: Model <b>1</b>", "Lens: 50mm F1.4",
            "Aperture: f8.0", "Exposure bias: -0.50", "ISO: 200",
            ContainsRegex("GPS position: .*60.5.*5.25")));
    // "Contact" is a heading without a title, and it tells the second City, of the contact, from
    // the first, of the picture. Keywords are sorted, while people keep their order.
    EXPECT_THAT(linesOf(sections, SectionID::Xmp),
        ElementsAre("Rating: 3", "Keywords: Boat\nearly morning\nsea", "Caption: In the harbour",
            "Alternative text: A red boat", "City: Oslo", "People: Zoe\nAda",
            "Digital source type: digitalCapture", "Contact", "City: Bergen"));
    EXPECT_THAT(
        linesOf(sections, SectionID::CatalogExcerpt), ElementsAre("Name: Disk", "Location: Top shelf"));
}

TEST_F(Descriptions, APhotoSaysWhyItsFileTakesNoMetadata)
{
    const QTemporaryDir folder;
    // From here on the volume counts as connected, but it is empty, so the photo is not found at
    // first.
    const Installed<MediumAt> medium(folder.path());
    const ItemRef photo = at("photo.jpg");
    EXPECT_THAT(linesOf(of(photo), SectionID::Xmp), Contains("The file, folder or volume was not found."));
    QFile file(folder.filePath("photo.jpg"));
    // Opening it for writing creates the file, and an empty one is enough: the message gives way
    // to fields that can be filled in, such as the empty Headline.
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    EXPECT_THAT(linesOf(of(photo), SectionID::Xmp), Contains("Headline: "));
    // The file can be written now, so the refusal comes from the item class alone. The empty
    // fields must go when the message appears.
    EXPECT_THAT(linesOf(metadataSections(WriteProtected(photo->token())), SectionID::Xmp),
        AllOf(Contains("You don't have permission for this item, or it is write-protected."),
            Not(Contains("Headline: "))));
}

TEST_F(Descriptions, AnnotationsOfTheDatabaseComeFirst)
{
    EXPECT_THAT(linesOf(of(at("photo.jpg")), SectionID::Annotations), ElementsAre("Job: 42", "Client: ACME"));
    // Names set in the database go first, in its order. "Client" therefore moves before "Job",
    // which the database does not name, and "Unused" gives no row as the photo has no such
    // annotation.
    ASSERT_EQ(library.database->setAnnotationFieldNames({"Unused", "Client"}), 0);
    EXPECT_THAT(linesOf(of(at("photo.jpg")), SectionID::Annotations), ElementsAre("Client: ACME", "Job: 42"));
}

TEST_F(Descriptions, AVeryLongTextIsShownInPart)
{
    InspectorSection section(SectionID::File, "File");
    // The first length must be shown whole and stay editable, the second must be cut. The exact
    // limit is left open: the part shown just has to be shorter than 100,000 characters.
    for (const qsizetype length : {40'000, 5'000'000})
        section.addField(VXInspectorFieldTag::Comment, QString(length, QChar(u'c')), true);
    EXPECT_TRUE(section.rows[0].isEditable);
    EXPECT_EQ(section.rows[0].text.size(), 40'000);
    EXPECT_FALSE(section.rows[1].isEditable); // an edit would replace the whole text with this part
    EXPECT_LT(section.rows[1].text.size(), 100'000);

    // Annotations are added through another method, which has to follow the same rule.
    section.addAnnotation("Client", QString(5'000'000, QChar(u'c')), true);
    EXPECT_FALSE(section.rows.last().isEditable);
    EXPECT_LT(section.rows.last().text.size(), 100'000);
}

TEST_F(Descriptions, SongsMoviesAndDocuments)
{
    // IsSupersetOf ignores the order and further rows, so new fields do not break these checks.
    EXPECT_THAT(linesOf(of(at("song.mp3")), SectionID::Audio),
        IsSupersetOf(
            {"Title: Tide", "Duration: 3:05", "Artist: The Waves", "Year: 1999", "Beats per minute: 120"}));
    EXPECT_THAT(linesOf(of(at("song.mp3")), SectionID::File), Contains(StartsWith("Media information: ")));
    EXPECT_THAT(linesOf(of(at("sound.wav")), SectionID::Audio), Contains("Duration: 1:05"));
    EXPECT_THAT(linesOf(of(at("clip.mov")), SectionID::Video),
        IsSupersetOf(
            {"Size: 640 x 480", "Frame rate: 25", "Capture frame rate: 29.97", "Video bit rate: 800 kb/s"}));
    EXPECT_THAT(linesOf(of(at("clip.mov")), SectionID::Annotations), ElementsAre("Description: Gulls"));
    EXPECT_THAT(linesOf(of(at("paper.pdf")), SectionID::Pages), ElementsAre(HasSubstr("12")));
    EXPECT_THAT(linesOf(of(at("paper.pdf")), SectionID::Content), ElementsAre("Once upon a time"));
}

TEST_F(Descriptions, PeopleCanChooseWhatIsShown)
{
    // Limits the preview to views that do not show large icons themselves. It stays for the three
    // styles below and must be missing further down, where the style is Icons.
    prefer("inspShowIconOnlyInLists", true);
    for (const VXViewStyle style : {VXViewStyle::None, VXViewStyle::List, VXViewStyle::Columns})
        EXPECT_THAT(idsOf(of(at("photo.jpg"), style)), Contains("IID-PREVIEW"));
    for (const QString &id : {SectionID::Exif, SectionID::Annotations, SectionID::CatalogExcerpt})
        hide(id);
    // These are single rows of the metadata section, which itself stays. With the city of the
    // contact hidden, the heading "Contact" has nothing below it and must go too.
    for (const char *id : {"XMPRatingID", "XMPCaptionID", "XMPContactCityID", "XMPDigitalSourceID"})
        hide(id);
    // The keywords then appear as stored, with "sea" first, and not from Boat to sea.
    prefer("sortKeywords", false);

    const InspectorSections sections = of(at("photo.jpg"), VXViewStyle::Icons);
    EXPECT_THAT(idsOf(sections), ElementsAre("IID-FILE", "IID-PHOTO", "IID-IPTC"));
    EXPECT_THAT(linesOf(sections, SectionID::Xmp),
        ElementsAre("Keywords: sea\nBoat\nearly morning", "City: Oslo", "People: Zoe\nAda"));
}

TEST_F(Descriptions, AFileSaysWhereItIs)
{
    const ItemRef file = at("big/a.txt");
    // The label number is kept in the bits from LabelShift up, next to the other flags. Number 2
    // takes its name from the preference "label2", so the row reads "Urgent".
    storeField(file, ItemField::Comment, "Keep", ItemFlag::HasComment | 2 << ItemFlag::LabelShift);
    // The tags are stored as red, blue and shown sorted, as blue, red.
    storeField(file, ItemField::FinderTags, "red\nblue");
    prefer("label2", "Urgent");
    EXPECT_THAT(linesOf(of(file), SectionID::File),
        ElementsAre("Name: a.txt", "Label: Urgent", "Comment: Keep", "Tags: blue\nred", "Size: 20 bytes",
            StartsWith("Created: "), StartsWith("Kind: "), "In catalog: Disk › big › a.txt",
            "Status: Offline: 'Disk' is not connected"));

    // With the volume connected the file has a real path, and its real file can be renamed.
    const Installed<MediumAt> medium("/media/Disk");
    EXPECT_THAT(linesOf(of(file), SectionID::File), Contains("Path: /media/Disk/big/a.txt"));
    EXPECT_EQ(of(file)[0].commands, QList{InspectorCommand::RenameRealFile});

    // The volume is still connected, so it is the lock alone that removes the command.
    lockDisk();
    EXPECT_THAT(linesOf(of(file), SectionID::File), Contains("This item is locked."));
    EXPECT_TRUE(of(file)[0].commands.isEmpty());
}

TEST_F(Descriptions, AFileInsideAnArchiveTakesNoTags)
{
    const Installed<MediumAt> medium("/media/Disk");
    // The file has no tags: this is the empty row in which they can be entered.
    EXPECT_THAT(linesOf(of(at("big/a.txt")), SectionID::File), Contains("Tags: "));
    // The flags go on the parent and not on the file, so the description has to look at the
    // folders above an item.
    storeFlags(at("big"), ItemFlag::Folder | ItemFlag::Archive | ItemFlag::ArchiveFile);
    EXPECT_THAT(linesOf(of(at("big/a.txt")), SectionID::File), Not(Contains("Tags: ")));
}

// The reason has to appear on the catalog as well as on each file in it, and an actual change must
// be refused with the matching result, not just hidden in the inspector.
TEST_F(Descriptions, ACatalogOfANewerVersionAndItsFilesSayWhyTheyAreLocked)
{
    const ItemRef file = at("big/a.txt");
    lockDisk(CatalogStatus::NewerVersion);
    const char why[] = "The catalog was written by a newer version of Tavrolind.";
    EXPECT_THAT(linesOf(of(disk), SectionID::Catalog), Contains(why));
    EXPECT_THAT(linesOf(of(file), SectionID::File), Contains(why));
    EXPECT_EQ(file->renameTo("b.txt", false), Result::NewerVersion);
}

TEST_F(Descriptions, TheCatalogOfAFolderSaysWhereTheFolderIs)
{
    const QTemporaryDir volume;
    QDir(volume.path()).mkdir("Photos");
    // The flag marks a catalog made from one folder of a volume, and FolderPath says where on the
    // volume that folder is.
    const ItemRef photos = library.add("Stick", {}, {}, [](NewCatalog &catalog) {
        catalog.block.mMoreFlags |= CatalogFlag::FolderCatalog;
        catalog.fields[CatalogField::FolderPath] = "Photos";
        catalog.fields[CatalogField::ContentSize] = QByteArray(16, '\0');
    });
    // Without the volume the path starts with the name of the catalog; once the volume is
    // connected below, it starts with the real place of the volume.
    EXPECT_THAT(linesOf(of(photos), SectionID::Catalog),
        IsSupersetOf({StartsWith("Path: Stick/Photos"), StartsWith("Size of contents: ")}));
    const Installed<MediumAt> medium(volume.path());
    EXPECT_THAT(linesOf(of(photos), SectionID::Catalog),
        Contains("Path: " + volume.filePath("Photos").toStdString()));
}

TEST_F(Descriptions, ACatalog)
{
    // The value belongs to the field Extra2, and its title comes from the preference
    // "customField2", so the row reads "Lent to: Anna".
    EXPECT_EQ(dbSetCatalogString(disk->itemID(), CatalogString::Extra2, "Anna"), 0);
    prefer("customField2", "Lent to");
    EXPECT_THAT(linesOf(of(disk), SectionID::Catalog),
        IsSupersetOf({"Disk", "Volume: Disk", "Files: 10", "Folders: 3", "Thumbnails: Yes", "File check: No",
            "Location: Top shelf", "Lent to: Anna"}));
    EXPECT_THAT(linesOf(of(disk), SectionID::Catalog), Contains(StartsWith("Used: ")));
    // The form of the date is left open; it needs a year from 2000 on and a colon later, as in a
    // time.
    EXPECT_THAT(
        linesOf(of(disk), SectionID::Catalog), Contains(ContainsRegex("^Modified: .*20[0-9][0-9].*:")));
    EXPECT_TRUE(of(disk)[0].commands.contains(InspectorCommand::PasteIcon));
    lockDisk();
    // A locked catalog still lets its icon be copied, but no longer replaced.
    EXPECT_EQ(of(disk)[0].commands, QList{InspectorCommand::CopyIcon});
}

// The volume type decides this: an audio disc counts tracks, and rows for size, free space and
// creation date would say nothing. The track was added with a name alone, so its genre is that of
// the catalog.
TEST_F(Descriptions, AnAudioDiscHasTracksInsteadOfSizes)
{
    const ItemRef disc = library.add("Album", {{"Tide"}}, {}, [](NewCatalog &catalog) {
        catalog.block.mVolumeType = VolumeType::AudioCD;
        catalog.fields[CatalogField::Genre] = "Folk";
    });
    EXPECT_THAT(linesOf(of(disc), SectionID::Catalog),
        AllOf(IsSupersetOf({"Genre: Folk", "Tracks: 1"}), Not(Contains(StartsWith("Free")))));
    EXPECT_THAT(linesOf(of(itemAt(disc, "Tide")), SectionID::File),
        AllOf(IsSupersetOf({"Name: Tide", "Genre: Folk"}), Not(Contains(StartsWith("Size"))),
            Not(Contains(StartsWith("Created")))));
}

TEST_F(Descriptions, CatalogFoldersAddUpTheirContents)
{
    const ItemRef shelf = library.addFolder("Shelf");
    // The catalog lies in Box, inside Shelf, so the counts of Shelf have to include deeper levels.
    // The total of 2 is one folder and one file.
    library.add("Other", {{"a/b.txt"}}, library.addFolder("Box", shelf));
    EXPECT_THAT(linesOf(of(shelf), SectionID::CatalogFolder),
        AllOf(IsSupersetOf({"Shelf", "Catalogs: 1", "Folders: 1", "Files: 1", "Total: 2"}),
            Not(Contains("Free memory")), Not(Contains("Synchronization"))));
    // The ID 0 stands for the whole library. Its 11 files are the 10 of Disk and the one added
    // here, and it has rows, such as the free memory, that an ordinary folder must not show.
    EXPECT_THAT(linesOf(of(VextalItem::itemWithCatalogFolder(0)), SectionID::CatalogFolder),
        AllOf(IsSupersetOf({"Catalogs: 2", "Files: 11", "Free memory", "Synchronization",
                  "Show folders inside catalogs"}),
            Contains("Path: " + library.path().toStdString())));
}
