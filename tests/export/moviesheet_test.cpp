/*
 * Makes contact sheets from short videos generated by ffmpeg and checks their files, their pixels
 * and the alerts shown. The usual video is red, green and blue for ten seconds each, so the colors
 * on a sheet tell which moments were taken and in which order. The fixture answers every alert
 * with the first button and collects its text. The last test needs no files: it asks
 * contactSheetImage directly and records the times requested.
 */
#include "core/feedback/modalprogress.h"
#include "core/files/fileengine.h"
#include "core/preferences/pref.h"
#include "export/sheets/moviesheets.h"
#include "metadata/client/moviegenerators.h"
#include "metadata/ondisk/finderitem.h"
#include "support/alertanswers.h"
#include "support/mediafiles.h"
#include "support/pictures.h"

#include <QDir>
#include <QTemporaryDir>
#include <QUrl>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
// Positions in pixels on a sheet 1024 pixels wide. They have to follow the layout of the sheet, or
// colorsOfFrames() looks at the wrong places.
constexpr int firstFrame = 18, gapBetweenFrames = 25;

class MovieSheetFiles : public testing::Test {
protected:
    MovieSheetFiles()
    {
        sheets.look.columns = 3;
        sheets.look.rows = 1;
        sheets.look.showsTimes = false;
    }

    // Red, green and blue for ten seconds each.
    ItemRef video(const QString &name, const QString &more = {}) const
    {
        // The three parts last 30 seconds together. Three frames taken from the middle of their
        // intervals are at 5, 15 and 25 seconds, one in each color.
        madeByFfmpeg(folder.filePath(name),
            "-f lavfi -i color=red:s=64x48:r=5:d=10 -f lavfi -i color=lime:s=64x48:r=5:d=10 "
            "-f lavfi -i color=blue:s=64x48:r=5:d=10 -filter_complex concat=n=3:v=1 -c:v libx264 "
                + more);
        return item(name);
    }
    ItemRef item(const QString &name) const
    {
        return VextalFinderItem::itemWithURLNoMetadata(QUrl::fromLocalFile(folder.filePath(name)));
    }
    QStringList pictures() const { return QDir(folder.path()).entryList({"*.jpg", "*.png", "*.tiff"}); }

    const QTemporaryDir folder;
    MovieSheets sheets;
    QStringList messages;
    // Declared after messages, which its function fills, so it is removed before them.
    const Installed<AlertAnswers> people{[this](const Alert &alert) {
        EXPECT_FALSE(VXModalProgress::sharedProgress().isVisible()); // it would cover the alert
        messages << alert.message + alert.information;
        return AlertAnswer::FirstButton;
    }};
};

// The strongest color component in the middle of each frame.
QString colorsOfFrames(const QImage &sheet, int columns, int bottomMargin)
{
    // Three columns give (1013 - 75) / 3 = 312 pixels each, so the frames are sampled at x = 174,
    // 511 and 848.
    const int width = (1013 - gapBetweenFrames * columns) / columns;
    QString colors;
    for (int column = 0; column < columns; ++column) {
        const QColor color = sheet.pixelColor(
            firstFrame + column * (width + gapBetweenFrames) + width / 2, sheet.height() - bottomMargin);
        // The limit of 200 leaves room for the losses of video and JPEG compression. A point
        // outside the picture, or a picture that couldn't be loaded, gives "?".
        colors += color.red() > 200 ? 'r' : color.green() > 200 ? 'g' : color.blue() > 200 ? 'b' : '?';
    }
    return colors;
}
}

TEST_F(MovieSheetFiles, ShowTheFramesInOrderAndReplaceNothing)
{
    const ItemRef movie = video("clip.mp4");
    writeFile(folder.filePath("clip.jpg"), "somebody's own");
    EXPECT_TRUE(makeMovieSheets({movie}, sheets));
    EXPECT_THAT(pictures(), ElementsAre("clip 1.jpg", "clip.jpg"));
    // The 14 bytes of "somebody's own" show that the existing file wasn't touched.
    EXPECT_EQ(feGetFileSize(folder.filePath("clip.jpg")), 14u);
    const QImage sheet(folder.filePath("clip 1.jpg"));
    EXPECT_EQ(sheet.width(), 1024);
    EXPECT_EQ(colorsOfFrames(sheet, 3, 100), "rgb");

    const Pref<bool> addsSuffix{"MCSAddTavrolindSuffix"};
    addsSuffix.set(true);
    sheets.format = SheetFormat::Png;
    // With the suffix, the second round replaces the sheet of the first: only one PNG is expected
    // afterwards.
    for (int round = 0; round < 2; ++round)
        EXPECT_TRUE(makeMovieSheets({movie}, sheets));
    // The preference has to be back to normal before the next export, which would otherwise be
    // affected by it.
    addsSuffix.reset();
    sheets.file = folder.filePath("clip.jpg"); // people agreed to replace it
    sheets.format = SheetFormat::Jpeg;
    EXPECT_TRUE(makeMovieSheets({movie}, sheets));
    EXPECT_THAT(pictures(), ElementsAre("clip 1.jpg", "clip.jpg", "clip.tavrolind.png"));
    EXPECT_EQ(colorsOfFrames(QImage(sheets.file), 3, 100), "rgb");
}

TEST_F(MovieSheetFiles, AreUprightLikeTheVideo)
{
    video("flat.mp4");
    QFile::copy(folder.filePath("flat.mp4"), folder.filePath("phone.mp4"));
    // Both files hold the same frames, and only the rotation stored in this one differs.
    setTags(folder.filePath("phone.mp4"), {"-Rotation=90"});
    EXPECT_TRUE(makeMovieSheets({item("phone.mp4")}, sheets));
    const QImage sheet(folder.filePath("phone.jpg"));
    // A frame of 48 x 64 that is 312 pixels wide is 416 pixels high, while an unrotated one would
    // have only 234.
    EXPECT_GT(sheet.height(), 312 * 64 / 48); // frames are taller than wide
    EXPECT_EQ(colorsOfFrames(sheet, 3, 400), "rgb");
}

TEST_F(MovieSheetFiles, TellWhichVideosAreIncomplete)
{
    // faststart puts the index of a MOV file at its beginning, so a file cut at 60 percent can
    // still be opened although its last frames are missing.
    const QString film = "-f lavfi -i testsrc=s=320x240:r=5:d=30 -c:v libx264 -g 20 -movflags +faststart";
    ItemList movies = {item(QFileInfo(madeByFfmpeg(folder.filePath("whole.mov"), film)).fileName())};
    for (const QString name : {"cut.mov", "cut.mkv"}) {
        const QByteArray whole = contentOf(madeByFfmpeg(folder.filePath(name), film));
        writeFile(folder.filePath(name), whole.first(whole.size() * 6 / 10));
        movies << item(name);
    }
    // Incomplete videos still get their sheets, so the result is true and one alert names both in
    // the order of the list.
    EXPECT_TRUE(makeMovieSheets(movies, sheets));
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages[0].startsWith("2 videos are incomplete")) << qPrintable(messages[0]);
    EXPECT_TRUE(messages[0].endsWith("cut.mov\ncut.mkv")) << qPrintable(messages[0]);
}

TEST_F(MovieSheetFiles, ContinueAfterUnreadableVideosAndReportThemOnce)
{
    writeFile(folder.filePath("broken.mp4"), "no video at all");
    // The unreadable video comes first to show that the next one is still processed. One failure
    // is enough for the result false.
    EXPECT_FALSE(makeMovieSheets({item("broken.mp4"), video("clip.mp4")}, sheets));
    EXPECT_THAT(pictures(), ElementsAre("clip.jpg"));
    ASSERT_EQ(messages.size(), 1);
    EXPECT_TRUE(messages.first().contains("broken.mp4"));
    EXPECT_TRUE(messages.first().contains("damaged"));

    sheets.folder = folder.filePath("missing");
    EXPECT_FALSE(makeMovieSheets({item("clip.mp4")}, sheets));
    EXPECT_EQ(messages.size(), 2);
}

TEST(MovieSheetImage, UsesFramesFromTheMiddleOfTheirIntervals)
{
    // Notes each requested time and then lets the base class supply the picture.
    struct Asked : TavMovieThumbnailPreviewGenerator {
        QImage movieThumbnailAtSeconds(double seconds, QSize size) override
        {
            times.push_back(seconds);
            return TavMovieThumbnailPreviewGenerator::movieThumbnailAtSeconds(seconds, size);
        }
        std::vector<double> times;
    } movie;
    movie.setFrameSize({1920, 1080});
    movie.setDuration(60);
    const MovieSheetLook look{.rows = 2, .columns = 3};
    EXPECT_FALSE(contactSheetImage(movie, "a.mov", look, [](int) { return true; }).isNull());
    // Six frames in 60 seconds have intervals of 10 seconds, and the first middle is at 5.
    EXPECT_THAT(movie.times, ElementsAre(5, 15, 25, 35, 45, 55));
    // The function is asked before each frame and agrees to frames 0 and 1, so two more times are
    // added to the six.
    EXPECT_TRUE(contactSheetImage(movie, "a.mov", look, [](int frame) { return frame < 2; }).isNull());
    EXPECT_EQ(movie.times.size(), 8u);
    // 3725.9 seconds are one hour, two minutes and 5.9 seconds. The fraction is cut off, not
    // rounded.
    EXPECT_EQ(movieTimeText(3725.9), "1:02:05");

    // Scaled to a column of 312 pixels, one such frame would be 156,000 pixels high, so a null
    // image is expected.
    movie.setFrameSize({16, 8000});
    EXPECT_TRUE(contactSheetImage(movie, "a.mov", look, [](int) { return true; }).isNull());
}
