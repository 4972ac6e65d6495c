#include "importers/markup/markup.h"

#include "catalog/records/id3record.h"
#include "core/formats/imagedata.h"
#include "core/formats/propertylist.h"
#include "importers/foreignfile.h"
#include "support/alertanswers.h"
#include "support/fuzz.h"
#include "support/pictures.h"
#include "support/standinserver.h"

#include <QTest>
#include <future>

// The tracks are one text with a line for each.
static QVariantMap album(const QString &title, const QString &tracks, const QString &cover = {})
{
    return {{"type", "music"}, {"title", title}, {"tracksCompositeString", tracks},
        {"creatorsCompositeString", "Band"}, {"composersCompositeString", "Bach"},
        {"coverImageMediumURLString", cover}, {"publishDate", QDateTime({1999, 5, 6}, {12, 0}, Qt::UTC)}};
}

TEST(DeliciousLibrary, MakesACatalogForEveryAlbumAndMovie)
{
    // Neither music nor a movie, so it must not become a catalog.
    const QVariantMap book = {{"type", "Book"}, {"title", "Left out"}};
    const QVariantMap film = {{"type", "Movie"}, {"title", "Film"}, {"formatSingularString", "blu-ray"}};
    ForeignFile file(
        "library.xml", writePropertyList(QVariantList{album("Müll", "One\n\nTwo: 2\n"), book, film}, false));
    EXPECT_EQ(file.read(readDeliciousLibrary).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 2);
    const ForeignCatalog &first = file.catalogs[0];
    EXPECT_EQ(first.text(CatalogField::Name), "Müll");
    EXPECT_EQ(first.text(CatalogField::Comment), "Import from Delicious Library");
    EXPECT_EQ(first.text(CatalogField::Year), "1999");
    EXPECT_EQ(first.catalog.block.mVolumeType, quint32(VolumeType::AudioCD));
    // The empty line between the tracks makes no item, and a colon in a title does not split it.
    EXPECT_EQ(first.tree(), QStringList({"One 0", "Two: 2 0"}));
    const QByteArray track = first.field("Two: 2", ItemField::Id3);
    EXPECT_EQ(mp3GetStringRef(track, Id3Text::Title), "Two: 2");
    EXPECT_EQ(mp3GetStringRef(track, Id3Text::Artist), "Band");
    EXPECT_EQ(mp3GetStringRef(track, Id3Text::Composer), "Bach");
    EXPECT_EQ(mp3CompressedTags::decode(track)->track, 2);
    EXPECT_EQ(mp3CompressedTags::decode(track)->trackCount, 4);
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Name), "Film");
    EXPECT_EQ(file.catalogs[1].catalog.block.mVolumeType, quint32(VolumeType::BluRay));
    // The film has no publishDate, and its year stays empty instead of showing some default.
    EXPECT_EQ(file.catalogs[1].text(CatalogField::Year), "");

    // Valid property lists, but none holds an entry of this library: a map, an empty list and a
    // list of plain numbers.
    for (const QVariant &other :
        {QVariant(QVariantMap()), QVariant(QVariantList()), QVariant(QVariantList{1, 2})}) {
        file.write(writePropertyList(other, false));
        EXPECT_EQ(file.read(readDeliciousLibrary).kind, ImportOutcome::OtherFormat);
    }
}

static void readInBackground(ForeignFile &file)
{
    auto reading = std::async(std::launch::async, [&] { return file.read(readDeliciousLibrary).kind; });
    // Waiting for zero seconds only asks whether the reader is done. Should the time run out, the
    // destructor of the future still waits for the thread, so the reader never outlives file.
    ASSERT_TRUE(QTest::qWaitFor(
        [&] { return reading.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }, 60'000));
    EXPECT_EQ(reading.get(), ImportOutcome::Imported);
}

TEST(DeliciousLibrary, LoadsCoversOnlyFromServersThatPeopleAllow)
{
    StandInServer server([&](const QByteArray &path) {
        // The same port under another host name. For the reader this is a different server, but a
        // request that follows the redirection would still arrive here and be counted.
        const QByteArray elsewhere = "Location: http://localhost:" + QByteArray::number(server.serverPort());
        return path == "/cover" ? StandInServer::page(savedAs(quarteredPicture(100, 200), "png"))
            : path == "/moved"  ? StandInServer::page("", "302 Found\r\n" + elsewhere + "/in/your/network")
                                : StandInServer::page("gone", "404 Not Found");
    });
    const QTemporaryDir folder;
    writeFile(folder.filePath("local.png"), savedAs(quarteredPicture(100, 200), "png"));
    // Four covers: one that loads, one that is missing on the server, one from a local file and
    // one that is redirected.
    ForeignFile file("library.xml",
        writePropertyList(QVariantList{album("a", "1", server.address() + "/cover"),
                              album("b", "1", server.address() + "/none"),
                              album("c", "1", QUrl::fromLocalFile(folder.filePath("local.png")).toString()),
                              album("d", "1", server.address() + "/moved")},
            false));
    QList<Alert> questions;
    // Captured by reference, so the test can change the answer between the two readings.
    int answer = AlertAnswer::SecondButton;
    const Installed<AlertAnswers> people([&](const Alert &alert) {
        questions << alert;
        return answer;
    });
    readInBackground(file);
    ASSERT_EQ(file.catalogs.size(), 4);
    // After a refusal nothing may be requested, not even to see whether a cover exists. The albums
    // are imported all the same.
    EXPECT_TRUE(server.requests.isEmpty());
    // One question covers all the albums, and it names the host.
    ASSERT_EQ(questions.size(), 1);
    EXPECT_TRUE(questions[0].information.endsWith("\n127.0.0.1")) << qPrintable(questions[0].information);

    answer = AlertAnswer::FirstButton;
    readInBackground(file);
    // The refusal was not remembered: the second reading asks again, once.
    EXPECT_EQ(questions.size(), 2);
    ASSERT_EQ(file.catalogs.size(), 4);
    const QImage icon = imageFromData(file.catalogs[0].catalog.fields.value(CatalogField::Icon), 256);
    EXPECT_EQ(icon.size(), QSize(256, 256));
    // The picture of 100 x 200 is scaled to 128 x 256 and centered, so it covers the columns 64 to
    // 191. Column 4 is therefore transparent, and the point (100, 50) lies in the red upper left
    // quarter.
    EXPECT_EQ(icon.pixelColor(4, 100).alpha(), 0); // a tall cover stays tall
    EXPECT_EQ(icon.pixelColor(100, 50), QColor(Qt::red));
    // The missing, the local and the redirected cover leave their albums without an icon.
    for (size_t i = 1; i < file.catalogs.size(); ++i)
        EXPECT_FALSE(file.catalogs[i].catalog.fields.contains(CatalogField::Icon)) << i;
    // One each for "/cover", "/none" and "/moved". The local file needs none, and a fourth would
    // be the redirection.
    EXPECT_EQ(server.requests.size(), 3) << "a redirection led to another server";
}

static QByteArray toastList(qint64 size, const QVariantList &contents)
{
    const QDateTime date({2004, 5, 6}, {7, 8}, Qt::UTC);
    const QVariantMap disc = {
        {"Name", "Disc"}, {"Size", size}, {"Created", date}, {"Modified", date}, {"Contents", contents}};
    return writePropertyList(
        QVariantMap{{"Toast Version", "Toast 8.0"}, {"Contents", QVariantList{disc}}}, false);
}

static QByteArray toastFile(qint64 size, const QVariantList &contents)
{
    return gzipped(toastList(size, contents));
}

// A plain file of 10 bytes by default. insert() replaces equal keys, so {"Kind", 2} in more turns
// it into a folder.
static QVariantMap toastItem(const QString &name, const QVariantMap &more = {})
{
    QVariantMap item = {{"Name", name}, {"Size", 10}, {"Kind", 1}};
    item.insert(more);
    return item;
}

TEST(Toast, ListsTheItemsOfAFolderBeforeThoseInside)
{
    const auto folder = [](const QString &name, const QVariantList &contents) {
        return toastItem(name, {{"Kind", 2}, {"Size", 99}, {"Contents", contents}});
    };
    const QVariantList contents = {folder("A", {folder("B", {toastItem("deep")}), toastItem("f3")}),
        toastItem("f1", {{"TypeSignature", "JPEGprvw"}, {"Invisible", true}}),
        toastItem(
            "f2", {{"TypeSignature", "JPEGprv"}, {"Modified", QDateTime({2004, 5, 6}, {7, 8}, Qt::UTC)}})};
    ForeignFile file("disc.toastcat", toastFile(700'000'000, contents));
    EXPECT_EQ(file.read(readToast).kind, ImportOutcome::Imported);
    ASSERT_EQ(file.catalogs.size(), 1);
    const ForeignCatalog &disc = file.catalogs[0];
    // Level by level: first the top with "A/", "f1" and "f2", then the inside of "A/", then that
    // of "A/B/". Folders show the 99 from the list and not the sum of their items, as "A/B/"
    // contains only 10.
    EXPECT_EQ(disc.tree(), QStringList({"A/ 99", "f1 10", "f2 10", "A/B/ 99", "A/f3 10", "A/B/deep 10"}));
    // Eight characters are split into type and creator, four each.
    EXPECT_EQ(disc.record("f1").type, fileCode("JPEG"));
    EXPECT_EQ(disc.record("f1").creator, fileCode("prvw"));
    EXPECT_TRUE(disc.record("f1").flags & ItemFlag::Invisible);
    // "JPEGprv" has only seven characters, so no type is taken from it.
    EXPECT_EQ(disc.record("f2").type, 0);
    EXPECT_FALSE(disc.record("f2").flags & ItemFlag::Invisible);
    EXPECT_EQ(disc.record("f2").modified, makeTamblorFullDateTime(2004, 5, 6, 7, 8, 0));
    EXPECT_EQ(disc.text(CatalogField::Name), "Disc");
    EXPECT_EQ(disc.text(CatalogField::VolumeName), "Disc");
    EXPECT_EQ(disc.text(CatalogField::Comment), "Toast 8.0");
    const dbmemCatBlock &block = disc.catalog.block;
    EXPECT_EQ(block.mSizeOfVolume, 700'000'000);
    EXPECT_EQ(convMacTime2TamblorTime(block.mVolumeCreated), makeTamblorFullDateTime(2004, 5, 6, 7, 8, 0));
    EXPECT_EQ(block.mVolumeType, 4);
    const QString number = disc.text(CatalogField::OwnSerialNumber);

    // 720 * 1024 * 1024 bytes. This size already gives another volume type than the 700'000'000
    // above, so the limit must not move past it. The disc has no items, but it still counts as a
    // catalog.
    file.write(toastFile(754'974'720, {}));
    file.read(readToast);
    ASSERT_EQ(file.catalogs.size(), 1);
    EXPECT_EQ(file.catalogs[0].catalog.block.mVolumeType, 6);
    EXPECT_EQ(file.catalogs[0].catalog.block.mFSType, 1);
    // Different discs must not get the same number.
    EXPECT_NE(file.catalogs[0].text(CatalogField::OwnSerialNumber), number);
}

TEST(Toast, ReportsUnreadableFiles)
{
    // Plain text is not gzip and belongs to another format. The other cases start as gzip and
    // therefore count as damaged: one lacks its last 20 bytes, one has no contents, and one lists
    // a string where a disc should be.
    const QByteArray sound = toastFile(1, {toastItem("a")});
    const std::pair<QByteArray, ImportOutcome::Kind> cases[] = {
        {"text", ImportOutcome::OtherFormat},
        {sound.chopped(20), ImportOutcome::Trouble},
        {gzipped("<plist><dict/></plist>"), ImportOutcome::Trouble},
        {gzipped("<plist><dict><key>Contents</key><array><string>x</string></array></dict></plist>"),
            ImportOutcome::Trouble},
    };
    for (const auto &[content, kind] : cases) {
        ForeignFile file("disc.toastcat", content);
        EXPECT_EQ(file.read(readToast).kind, kind);
        EXPECT_TRUE(file.catalogs.empty());
    }
}

TEST(Toast, DamagedListsHaveAnEnd)
{
    // Kept unpacked here, since the damage is done before packing. Otherwise the checksum of gzip
    // would catch it, and the reader of the list would hardly ever see it.
    const QByteArray sound = toastList(
        1, {toastItem("a", {{"Kind", 2}, {"Contents", QVariantList{toastItem("b")}}}), toastItem("c")});
    ForeignFile file("disc.toastcat");
    for (Fuzzer fuzzer; fuzzer.goesOn();) {
        file.write(gzipped(fuzzer.damaged(sound).toByteArray()));
        file.read(readToast);
        // The sound list has the three items "a", "b" and "c". Damage may lose some, but it must
        // not make the reader list any of them over and over.
        for (const ForeignCatalog &disc : file.catalogs)
            ASSERT_LE(disc.catalog.data.count(), 3);
    }
}
