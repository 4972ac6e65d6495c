/*
 * Runs the picture and film analysis on real sample files and checks what it leaves behind in the
 * catalog, the alerts and the log. The fixture's analyze() starts an analysis, waits for its end
 * and leaves in wasShown whether any progress was displayed meanwhile. The tests then read the
 * stored details back by catalog and item number, so each of them first has to build a catalog in
 * the sample library. The film test needs no catalog and reads its result from the log.
 */
#include "catalog/entries/itemedits.h"
#include "catalog/entries/itemreads.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/storage/cataloglist.h"
#include "core/base/log.h"
#include "core/base/notificationnames.h"
#include "core/base/notifications.h"
#include "core/feedback/multiprogress.h"
#include "mediatools/analysis/filmanalysis.h"
#include "mediatools/analysis/imageanalysis.h"
#include "mediatools/pictures.h"
#include "support/mediafiles.h"
#include "vision/photos.h"
#include "vision/seen.h"

class ImageAnalyses : public testing::Test {
protected:
    ImageAnalyses()
    {
        // The flag is only ever set here, so one notification with a running process is enough. It
        // stays set until analyze() clears it for the next run.
        Notifications::center().observe(
            Notify::ProgressChanged, &observer, [this] { wasShown |= multiProgressGetProcessCount() > 0; });
    }
    static QImage sign()
    {
        QImage sign(640, 480, QImage::Format_RGB32);
        sign.fill(Qt::white);
        QPainter painter(&sign);
        painter.setFont(QFont("DejaVu Sans", 40));
        painter.drawText(60, 120, "Harbour Museum");
        return sign;
    }
    void analyze(const ItemRef &item, PictureAspects aspects, bool isNewLook = false)
    {
        wasShown = false;
        analyzeImages({picturesAmong({item}), aspects, isNewLook});
        // The analysis goes on after analyzeImages() has returned. Waiting this way keeps the
        // event loop running.
        EXPECT_TRUE(QTest::qWaitFor([] { return !isAnalyzingImages(); }, 60'000));
    }
    static ItemDetails details(quint32 catalog, quint32 item) { return dbGetCatItemDetails(catalog, item); }
    static QString excerpt(quint32 catalog, quint32 item)
    {
        return dbGetCatItemString(catalog, item, ItemString::TextExcerpt);
    }

    static constexpr PictureAspects all =
        PictureAspect::Faces | PictureAspect::Tags | PictureAspect::Text | PictureAspect::Print;
    SampleLibrary library;
    QObject observer;
    bool wasShown = false;
};

TEST_F(ImageAnalyses, StoreTheirResultsAndAnalyzeEachPhotoOnce)
{
    // Items are numbered from 1 in the order in which the pictures are added. The enumerator sign
    // hides the function of that name, hence this->sign() below.
    enum { astronaut = 1, sign, broken };
    const quint32 disk =
        addPictures(library, "Disk", {{"astronaut.png", photo("astronaut.png")}, {"sign.jpg", this->sign()}});
    const ItemRef catalog = VextalItem::itemWithCatalog(disk);
    analyze(catalog, all);
    EXPECT_TRUE(wasShown);
    // The two values differ in the lowest bit alone: 15 is 14 + 1, and the sign, which shows
    // nobody, doesn't get it.
    EXPECT_EQ(details(disk, astronaut).number(ItemDetail::MoreFlags), 15u);
    EXPECT_EQ(details(disk, sign).number(ItemDetail::MoreFlags), 14u);
    EXPECT_TRUE(details(disk, astronaut).text(ItemDetail::AutomaticTags).startsWith("person\t0."));
    EXPECT_EQ(excerpt(disk, sign), "Harbour Museum");
    EXPECT_TRUE(FeaturePrint::decode(details(disk, sign).data(ItemDetail::AnalysisCache)));

    analyze(catalog, all);
    EXPECT_FALSE(wasShown);

    // The result is the number of prints removed: two at first, then none. Afterwards only the
    // sign is analyzed, so only the sign may regain its print.
    EXPECT_EQ(deleteFeaturePrints(disk), 2);
    EXPECT_EQ(deleteFeaturePrints(disk), 0);
    analyze(itemAt(catalog, "sign.jpg"), PictureAspect::Print | PictureAspect::Faces);
    EXPECT_TRUE(details(disk, sign).has(ItemDetail::AnalysisCache));
    EXPECT_FALSE(details(disk, astronaut).has(ItemDetail::AnalysisCache));
}

TEST_F(ImageAnalyses, SayThatTheRestIsMissingIfTheCatalogIsUpdatedMeanwhile)
{
    const AnsweredAlerts alerts;
    const quint32 disk = addPictures(library, "Disk", {{"sign.jpg", sign()}});
    const ItemRef catalog = VextalItem::itemWithCatalog(disk);
    {
        // Keeps the catalog in use for the whole first analysis. The block must end before the
        // second one, which is expected to succeed.
        const CatalogInUse updating(CatalogList::singleton().find(disk), CatalogUse::Update);
        analyze(catalog, all);
    }
    EXPECT_FALSE(details(disk, 1).has(ItemDetail::AnalysisCache));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !alerts.shown.isEmpty(); }));
    EXPECT_TRUE(alerts.shown.first().message.startsWith("The photo analysis is incomplete"));
    analyze(catalog, all);
    EXPECT_TRUE(details(disk, 1).has(ItemDetail::AnalysisCache));
    EXPECT_EQ(alerts.shown.size(), 1);
}

TEST_F(ImageAnalyses, ReplaceOnlyValuesFromAnEarlierAnalysis)
{
    enum { coffee = 1, pdf, sign };
    const quint32 disk = addPictures(library, "Disk",
        {{"coffee.png", photo("coffee.png")}, {"letter.pdf", this->sign()}, {"sign.jpg", this->sign()}});
    // Gives every item the values an earlier analysis might have left, so that a later look has
    // something to keep or replace.
    for (const quint32 item : {coffee, pdf, sign}) {
        dbSetCatItemString(disk, item, ItemString::TextExcerpt, "as it stood").logFailure("excerpt");
        dbCatItemSetMoreFlag(disk, item, Seen::AFace | Seen::LookedForFaces, true).logFailure("flags");
        dbReplaceCatItemDetailsString(disk, item, ItemDetail::AutomaticTags, "dog\t0.9").logFailure("tags");
    }
    const ItemRef catalog = VextalItem::itemWithCatalog(disk);
    analyze(catalog, PictureAspect::Text);
    EXPECT_EQ(excerpt(disk, sign), "as it stood");
    // A new look replaces the excerpt of the sign, which the ordinary run above has kept. The PDF
    // keeps its own even now.
    analyze(catalog, all, true);
    EXPECT_EQ(excerpt(disk, sign), "Harbour Museum");
    EXPECT_EQ(excerpt(disk, pdf), "as it stood");
    // The face flag set above is gone again, and so are the tags, as nothing was found to replace
    // "dog".
    EXPECT_EQ(details(disk, sign).number(ItemDetail::MoreFlags), 14u);
    EXPECT_FALSE(details(disk, sign).has(ItemDetail::AutomaticTags));
}

TEST(VideoAnalysis, LogsWhenSomethingAppears)
{
    QTemporaryDir folder;
    // Shows the coffee for four seconds, then the astronaut for six. Both are scaled to one size
    // because concat needs equal frames.
    const QString film = madeByFfmpeg(folder.filePath("film.mp4"),
        QString("-loop 1 -t 4 -i %1 -loop 1 -t 6 -i %2 -filter_complex "
                "[0]scale=512:512,setsar=1[a];[1]scale=512:512,setsar=1[b];[a][b]concat=n=2 -r 10 "
                "-pix_fmt yuv420p")
            .arg(photoPath("coffee.png"), photoPath("astronaut.png")));
    // Empties the log, as the count below must not include lines of earlier tests.
    QFile(tavLogFilePath()).resize(0);
    UnseenProgress progress;
    EXPECT_EQ(analyzeVideoFile(film, progress), 0);
    QFile file(tavLogFilePath());
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    const QString log = QString::fromUtf8(file.readAll());
    EXPECT_EQ(log.count("person  "), 1);
    // Takes the text before the first "person", then the time after the last "frame at" in it. The
    // astronaut appears at second 4 and is reported at 0:00:05, once for all six seconds.
    EXPECT_EQ(log.section("person  ", 0, 0).section("frame at ", -1).left(7), "0:00:05") << qPrintable(log);
}
