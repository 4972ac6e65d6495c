#include "workbench/workbench.h"

#include "catalog/entries/itemedits.h"
#include "catalog/records/iptcrecord.h"
#include "catalog/records/itemdetails.h"
#include "core/files/fileengine.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

namespace {
void storeField(const CatalogRef &catalog, const QString &path, quint32 field, const QByteArray &value)
{
    ASSERT_EQ(dbChangeCatItemExtraNameData(
                  catalog->id(), recordAt(catalog, path).id, ItemField::Code(field), value),
        0);
}

void updateWith(
    Workbench &bench, const CatalogRef &catalog, const std::function<void(catSettingsBlock &)> &change)
{
    catSettingsBlock request = bench.request();
    request.updateExisting = true;
    change(request);
    const auto storeSettings = [&](dbmemCatBlock &, CatalogFields &fields) {
        fields.insert(CatalogField::Settings, request.encode());
        return 0;
    };
    ASSERT_EQ(catalog->editFields(storeSettings), 0);
    const CatalogingOutcome outcome = bench.run(request);
    ASSERT_TRUE(outcome.isUpdate && outcome.result == 0);
}

QByteArray iptcWithCity(const QString &city)
{
    iptcFullData iptc;
    iptc.texts[IptcText::City] = city;
    return iptc.encode();
}

QByteArray pdfWithText(const QByteArray &text)
{
    const QByteArray content = "BT /F 24 Tf 60 700 Td (" + text + ") Tj ET";
    return "%PDF-1.4\n1 0 obj\n<</Type/Catalog/Pages 2 0 R>>\nendobj\n"
           "2 0 obj\n<</Type/Pages/Kids[3 0 R]/Count 1>>\nendobj\n"
           "3 0 obj\n<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources"
           "<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>\nendobj\n"
           "4 0 obj\n<</Length "
        + QByteArray::number(content.size()) + ">>stream\n" + content
        + "\nendstream\nendobj\n5 0 obj\n<</Title(Letter)>>\nendobj\n"
          "trailer\n<</Size 6/Root 1 0 R/Info 5 0 R>>\n%%EOF\n";
}
}

TEST(QuickUpdates, KeepAllValuesOfUnchangedFilesEvenFromOtherPrograms)
{
    const QStringList paths{"Box.unknown/", "film.mov", "frame.unknown", "photo.jpg", "song.mp3"};
    ItemDetails details;
    details.setText(ItemDetail::FurtherText1, "more");
    const std::pair<quint32, QByteArray> fields[] = {{ItemField::TextExcerpt, "words"},
        {ItemField::Isrc, "DE1"}, {ItemField::MoreText, "more words"},
        {ItemField::Iptc, iptcWithCity("Rome")}, {ItemField::Details, details.encode()},
        {0x10020, "of a later version"}};
    Workbench bench;
    for (const QString &path : paths + QStringList{"changed.unknown"})
        bench.write(path);
    bench.writePhoto("photo.jpg");
    bench.writePhoto("frame.unknown");
    catSettingsBlock request = bench.request();
    request.sniffUnknownSuffixes = true;
    const CatalogRef catalog = bench.catalog(request);
    const QByteArray frame = thumbnailAt(catalog, "frame.unknown");
    ASSERT_FALSE(frame.isEmpty());
    for (const QString &path : paths + QStringList{"changed.unknown"}) {
        for (const auto &[field, value] : fields)
            storeField(catalog, path, field, value);
    }

    bench.write("changed.unknown", "longer");
    updateWith(bench, catalog, [](catSettingsBlock &wanted) { wanted.sniffUnknownSuffixes = false; });
    for (const auto &[field, value] : fields) {
        for (const QString &path : paths)
            EXPECT_EQ(fieldAt(catalog, path, field), value) << qPrintable(path) << ", field " << field;
        EXPECT_EQ(fieldAt(catalog, "changed.unknown", field), "");
    }
    EXPECT_EQ(thumbnailAt(catalog, "frame.unknown"), frame);

    updateWith(bench, catalog, [](catSettingsBlock &wanted) { wanted.photoMeta = wanted.audioMeta = false; });
    for (const QString &path : paths) {
        const bool stays = path == "film.mov" || path == "Box.unknown/";
        EXPECT_EQ(fieldAt(catalog, path, ItemField::TextExcerpt), stays ? "words" : "") << qPrintable(path);
    }
    EXPECT_EQ(thumbnailAt(catalog, "photo.jpg"), "");
}

TEST(QuickUpdates, ReadFilesThatMovedToANewDiskAndKeepValuesThatOnlyTheCatalogHas)
{
    Workbench bench;
    bench.writePhoto("photo.jpg");
    bench.write("notes.txt");
    const CatalogRef catalog = bench.catalog();
    for (const char *name : {"notes.txt", "photo.jpg"}) {
        storeField(catalog, name, ItemField::Iptc, iptcWithCity("Rome"));
        if (feSetFileCreationDate(bench.path(name), QDateTime(QDate(1987, 5, 4), QTime(3, 2))) != 0)
            GTEST_SKIP() << "no attributes here";
    }
    EXPECT_TRUE(openedByUpdate(bench, catalog).contains("photo.jpg"));
    for (const char *name : {"notes.txt", "photo.jpg"})
        EXPECT_EQ(fieldAt(catalog, name, ItemField::Iptc), iptcWithCity("Rome")) << name;
    EXPECT_FALSE(thumbnailAt(catalog, "photo.jpg").isEmpty());
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
}

TEST(QuickUpdates, ReadMissingValuesAndRenewThumbnailsWithoutLosingAnything)
{
    Workbench bench;
    const QByteArray photo = savedAs(quarteredPicture(400, 300), "jpg");
    bench.write("photo.jpg", photo);
    bench.write("unreadable.jpg", photo);
    catSettingsBlock request = bench.request();
    request.photoMeta = false;
    const CatalogRef catalog = bench.catalog(request);
    storeField(catalog, "photo.jpg", ItemField::Iptc, iptcWithCity("Rome"));
    const auto width = [&](const char *path) { return QImage::fromData(thumbnailAt(catalog, path)).width(); };

    updateWith(bench, catalog, [](catSettingsBlock &wanted) { wanted.photoThumbSize = 128; });
    EXPECT_EQ(width("photo.jpg"), 128);
    updateWith(bench, catalog, [](catSettingsBlock &wanted) { wanted.photoThumbSize = 256; });
    EXPECT_EQ(width("photo.jpg"), 128);

    bench.write("unreadable.jpg", QByteArray(photo.size(), 'x')); // as if only another desktop could read it
    updateWith(bench, catalog, [](catSettingsBlock &wanted) {
        wanted.photoThumbSize = 256;
        wanted.regeneratePhotoThumbs = true;
    });
    EXPECT_EQ(width("photo.jpg"), 256);
    EXPECT_EQ(width("unreadable.jpg"), 128);
    EXPECT_NE(fieldAt(catalog, "unreadable.jpg", ItemField::MediaInfo), "");
    EXPECT_EQ(fieldAt(catalog, "photo.jpg", ItemField::Iptc), iptcWithCity("Rome"));
}

TEST(QuickUpdates, AddTheTextOfPdfsAndAudioPreviewsThatPeopleTurnOnLater)
{
    Workbench bench;
    bench.write("letter.pdf", pdfWithText("Dear Miller"));
    bench.write("scan.pdf", pdfWithText(""));
    for (const char *song : {"song.mp3", "without preview.wma"}) {
        madeByFfmpeg(bench.path(song), "-f lavfi -i sine=d=1");
        bench.setModified(song, 1'000'000'000); // updates read files again that are as new as the catalog
    }
    const CatalogRef catalog = bench.catalog();
    ASSERT_FALSE(thumbnailAt(catalog, "letter.pdf").isEmpty());
    ASSERT_EQ(fieldAt(catalog, "letter.pdf", ItemField::TextExcerpt), "");
    storeField(catalog, "letter.pdf", ItemField::Iptc, iptcWithCity("Rome")); // people removed the title

    updateWith(bench, catalog, [](catSettingsBlock &wanted) {
        wanted.textPreviews = true;
        wanted.audioPreviewSeconds = 10;
    });
    EXPECT_EQ(fieldAt(catalog, "letter.pdf", ItemField::TextExcerpt).trimmed(), "Dear Miller");
    EXPECT_EQ(fieldAt(catalog, "letter.pdf", ItemField::Iptc), iptcWithCity("Rome"));
    EXPECT_FALSE(thumbnailAt(catalog, "letter.pdf").isEmpty());
    QByteArray preview;
    EXPECT_EQ(
        dbGetBlock(catalog->id(), recordAt(catalog, "song.mp3").id, BlockType::AudioPreview, &preview), 0);
    EXPECT_FALSE(preview.isEmpty());
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
}

TEST(QuickUpdates, KeepTheValuesOfAChangedFileUntilGlintwickCanReadIt)
{
    Workbench bench;
    bench.writePhoto("photo.jpg", 64);
    const CatalogRef catalog = bench.catalog();
    const QByteArray thumbnail = thumbnailAt(catalog, "photo.jpg");
    const auto width = [&] {
        return miGetWidth(*tmMediaInfo::decode(fieldAt(catalog, "photo.jpg", ItemField::MediaInfo)));
    };

    bench.writePhoto("photo.jpg", 96);
    bench.setModified("photo.jpg", 1'700'000'000);
    const QTemporaryDir tools;
    writeFile(tools.filePath("dies"), "#!/bin/sh\nhead -c 9 >/dev/null\n");
    QFile::setPermissions(tools.filePath("dies"), QFile::ReadOwner | QFile::ExeOwner);
    qputenv("TAVROLIND_HELPER", tools.filePath("dies").toUtf8());
    for (int time = 0; time < 2; ++time) { // the second update compares with the dates stored by the first
        EXPECT_EQ(bench.update(catalog).result, 0);
        EXPECT_EQ(thumbnailAt(catalog, "photo.jpg"), thumbnail);
        EXPECT_EQ(width(), 64);
    }
    qunsetenv("TAVROLIND_HELPER");

    EXPECT_EQ(bench.update(catalog).result, 0);
    EXPECT_NE(thumbnailAt(catalog, "photo.jpg"), thumbnail);
    EXPECT_EQ(width(), 96);
    EXPECT_EQ(openedByUpdate(bench, catalog), QStringList());
}
