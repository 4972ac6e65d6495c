/*
 * Exports three cataloged JPEG photos with gpsExportToKMZ, then opens the archive again and
 * compares the KML text and picture widths with the values expected. The fixture writes the photos
 * before it makes the catalog, because the catalog is built from the files on disk. Two photos
 * have a GPS position and the middle one has none, so gaps in the numbering become visible. The
 * later tests repeat the export under harder conditions: unmounted medium, full disk, catalog
 * changed meanwhile.
 */
#include "export/kmz/kmzexport.h"

#include "catalog/entries/itemedits.h"
#include "catalog/hooks/volumes.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/formats/zipfile.h"
#include "organize/catalogedvolume.h"
#include "support/pictures.h"

#include <QTimer>
#include <QXmlStreamReader>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
class KmzFiles : public OnCatalogedVolume {
protected:
    KmzFiles()
    {
        writePhoto("a & b.jpg",
            {"-GPS:GPSLatitude=33.5", "-GPS:GPSLatitudeRef=S", "-GPS:GPSLongitude=70.25",
                "-GPS:GPSLongitudeRef=W", "-IFD0:Model=<Model>"});
        writePhoto("nowhere.jpg", {});
        writePhoto("z.jpg",
            {"-GPS:GPSLatitude=52", "-GPS:GPSLatitudeRef=N", "-GPS:GPSLongitude=13", "-GPS:GPSLongitudeRef=E",
                "-GPS:GPSImgDirection=90", "-GPS:GPSImgDirectionRef=T"});
        makeCatalog({});
        photos = items({"a & b.jpg", "nowhere.jpg", "z.jpg"});
    }
    void writePhoto(const QString &name, const QStringList &tags)
    {
        bench.write(name, savedAs(quarteredPicture(600, 400), "jpg"));
        if (!tags.isEmpty())
            setTags(bench.path(name), tags);
    }

    QByteArray member(const QString &name) const
    {
        // A missing archive or member gives an empty array, and widthOf() then returns 0, so
        // neither helper fails by itself.
        const auto archive = zipFile::open(settings.path);
        return archive ? archive->read(name).value_or(QByteArray()) : QByteArray();
    }
    int widthOf(const QString &name) const { return QImage::fromData(member(name)).width(); }

    // The texts of all elements with this name.
    QStringList texts(QStringView element) const
    {
        QXmlStreamReader xml(member("My Trip.kml"));
        QStringList found;
        while (!xml.atEnd()) {
            if (xml.readNext() == QXmlStreamReader::StartElement && xml.name() == element)
                found << xml.readElementText(QXmlStreamReader::IncludeChildElements);
        }
        EXPECT_FALSE(xml.hasError()) << qPrintable(xml.errorString());
        return found;
    }

    // Must stay above settings, whose initializer already asks it for a path.
    const QTemporaryDir target;
    KmzExport settings{.path = target.filePath("My Trip.kmz")};
    ItemList photos;
};
}

TEST_F(KmzFiles, HaveAPlacemarkForEachPhotoWithAPosition)
{
    ASSERT_TRUE(gpsExportToKMZ(photos, settings));
    EXPECT_EQ(QProcess::execute("unzip", {"-tqq", settings.path}), 0);
    EXPECT_THAT(texts(u"name"), ElementsAre("My Trip.kmz", "a & b.jpg", "z.jpg"));
    EXPECT_THAT(texts(u"coordinates"), ElementsAre("-70.250000,-33.500000,0", "13.000000,52.000000,0"));
    // The numbers are positions in the exported list, so nowhere.jpg uses up number 1 although it
    // has no placemark.
    EXPECT_THAT(texts(u"href"), ElementsAre("thumbnails/0.jpg", "thumbnails/2.jpg"));
    EXPECT_THAT(texts(u"heading"), ElementsAre("90.000000"));
    // Value 0 isn't a photo's description. The XML reader has already undone one level of
    // escaping, so the entities that remain belong to the HTML of the balloon.
    const QString balloon = texts(u"description").value(1);
    EXPECT_TRUE(balloon.startsWith("a &amp; b.jpg<table><tr><td><img src=\"images/0.jpg\"></td><td><table>"))
        << qPrintable(balloon);
    EXPECT_TRUE(balloon.contains("&lt;Model&gt;"));
    EXPECT_EQ(widthOf("thumbnails/0.jpg"), 40);
    EXPECT_EQ(widthOf("images/2.jpg"), 320);
    EXPECT_TRUE(member("images/1.jpg").isEmpty());
}

TEST_F(KmzFiles, UseStoredThumbnailsWhileTheMediumIsNotMounted)
{
    bench.volumes.write("[]");
    ask<Volumes>()->forgetMount(stored->id());
    // Size 0 leaves the picture cell empty, and without metadata the second cell is omitted.
    settings.previewSize = 0;
    settings.addsMetadata = false;
    ASSERT_TRUE(gpsExportToKMZ(photos, settings));
    EXPECT_THAT(messages(), IsEmpty());
    EXPECT_EQ(widthOf("thumbnails/2.jpg"), 40);
    EXPECT_EQ(texts(u"description").value(2), "z.jpg<table><tr><td></td></tr></table>");
}

TEST_F(KmzFiles, KeepTheOlderFileAfterAFailureOrAnUpdate)
{
    writeFile(settings.path, "older");
    bench.isFull = true;
    EXPECT_FALSE(gpsExportToKMZ(photos, settings));
    bench.isFull = false;
    EXPECT_EQ(messages().size(), 1);

    ItemList many;
    for (int i = 0; i < 50; ++i)
        many += photos;
    // The timer can fire only when the export itself processes events, so the photo disappears
    // during the work. The 150 entries keep the export busy long enough for that.
    QTimer::singleShot(0, [&] {
        EXPECT_EQ(dbDeleteCatalogItem(catalog->itemID(), photos.last()->itemSubID()), 0);
        Notifications::center().post(Notify::CatalogUpdated, catalog->token());
    });
    EXPECT_FALSE(gpsExportToKMZ(many, settings));
    EXPECT_EQ(messages().size(), 1);

    QByteArray content;
    EXPECT_EQ(feLoadFile(settings.path, &content), 0);
    EXPECT_EQ(content, "older");
}
